#pragma once
#include <functional>

#include "DadaZARA.Levels/Layout/RopeLayoutV2.h"
#include "DadaZARA.Levels/Layout/RopeSolution.h"
#include "DadaZARA.Levels/Published/RopePublishedContract.h"

// A series of numbered levels that may grow after the game is out. Its files lie side by side, and none but the first
// ever changes:
//
//     latest.json → manifest-r000002.json → layout-<SHA-256>.json, solution-<SHA-256>.json for each level
namespace DadaZARA {

class RopeContentCatalog;

struct RopePublishedEntry {
    int Number = 0;
    std::string BoardId;
    int BoardRevision = 0;
    std::string GameplayHash, LayoutId;
    int LayoutRevision = 0;
    std::string ContentHash, LayoutFile, LayoutFileSha256;
    std::string SolutionRef, SolutionFile, SolutionFileSha256;
    std::string RulesVersion, PhysicsProfileId, Difficulty, DisplayName;

    // All of it is contract: a later manifest changes nothing, not even the name.
    bool operator==(const RopePublishedEntry&) const = default;
};

struct RopePublishedManifest {
    int Schema = RopePublishedContract::ManifestSchema;
    std::string SeriesId;
    int Revision = 0;
    std::vector<RopePublishedEntry> Entries;

    const RopePublishedEntry* Find(int number) const;
    std::string ToJson() const;
    std::string PointerJson() const;  // what "latest.json" says of it
    bool operator==(const RopePublishedManifest&) const = default;
};

// What "latest.json" says.
struct RopePublishedPointer {
    int Revision = 0;
    std::string Manifest, ManifestSha256;
};

struct RopePublishedSolutionIdentity {
    std::string SolutionId, Difficulty, TemplateId;
    int StepCount = 0;

    static RopePublishedSolutionIdentity Of(const RopeSolution& solution);
};

// What makes a level the same level.
struct RopePublishedIdentity {
    std::string BoardId;
    int BoardRevision = 0;
    std::string GameplayHash, LayoutId;
    int LayoutRevision = 0;
    std::string ContentHash;

    static RopePublishedIdentity FromEntry(const RopePublishedEntry& entry);
    static RopePublishedIdentity FromLayout(const RopeLayoutV2& layout);
    bool SameAs(const RopePublishedIdentity& other) const { return *this == other; }
    bool operator==(const RopePublishedIdentity&) const = default;
};

struct RopePublishedLevel {
    RopeLayoutV2 Layout;
    RopePublishedSolutionIdentity Solution;
};

// Reading: each gives up at the first fault.
namespace RopePublishedContent {

std::optional<RopePublishedPointer> TryParsePointer(std::string_view json, std::string& error);
std::optional<RopePublishedManifest> TryParseManifest(std::string_view json, std::string& error);
std::optional<RopeSolution> TryParseSolution(std::string_view json, std::string& error);
std::optional<RopePublishedSolutionIdentity> TryParseSolutionIdentity(std::string_view json, std::string& error);

bool ValidateManifestShape(const RopePublishedManifest& manifest, std::string& error);
// `previous` may be none.
bool ValidateAppendOnly(const RopePublishedManifest* previous, const RopePublishedManifest& next, std::string& error);
bool ValidatedBoardPin(const RopePublishedEntry& entry, const RopeContentCatalog* catalog, std::string& error);

// For those who publish: all that an entry promises, with a reason that says which promise is broken.
using ReadFile = std::function<std::optional<std::string>(const std::string& path, std::string& error)>;
std::optional<RopePublishedLevel> ValidateEntryFiles(const RopePublishedEntry& entry, const RopeContentCatalog* catalog,
                                                     const ReadFile& readFile, std::string& error);

}  // namespace RopePublishedContent

}  // namespace DadaZARA
