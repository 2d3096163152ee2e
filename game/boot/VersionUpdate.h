/*
 * Describes the manifest's content and the outcomes it can lead to; what GetManifest answers is
 * meant to be passed to Resolve.
 */
#pragma once
#include <optional>
#include <string>

#include "ReZazerove/Engine.h"
#include "core/Task.h"
#include "core/reflection/Reflect.h"

namespace Boot {
using namespace ReZazerove;

// "update.json": whether this version may be played now.
struct MaintenanceSection {
    // Off unless the manifest sets it, so a message alone stops nobody.
    bool status = false;
    std::string message;
    DESCRIBE(MaintenanceSection, Record, status, message)
};
struct AppUpdateSection {
    bool status = false;
    std::string message, url;
    DESCRIBE(AppUpdateSection, Record, status, message, url)
};
struct VersionUpdateManifest {
    // Either section may be absent, which Resolve treats like a status of false.
    std::optional<MaintenanceSection> maintenance;
    std::optional<AppUpdateSection> update;
    DESCRIBE(VersionUpdateManifest, Record, maintenance, update)
};

// Only Continue lets UpdateScene go on.
enum class VersionUpdateOutcome : int32_t { Continue, NetworkError, Maintenance, AppUpdate };

namespace VersionUpdateClient {
constexpr double TimeoutSeconds = 10;
constexpr const char* ManifestFileName = "update.json";

// GetManifest fills one of the two: a manifest with an empty error, or an error alone.
struct Answer {
    std::optional<VersionUpdateManifest> manifest;
    std::string error;  // why there is none
};
TaskOf<Answer> GetManifest(std::string url);
VersionUpdateOutcome Resolve(const std::optional<VersionUpdateManifest>& manifest);
}  // namespace VersionUpdateClient

}  // namespace Boot
