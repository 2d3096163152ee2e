#pragma once
#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <thread>

#include "ServerConnection/Installation.h"
#include "assets/Assets.h"
#include "assets/Catalog.h"
#include "boot/GameServer.h"
#include "core/Log.h"
#include "core/Template.h"
#include "device/TestDevice.h"
#include "localserver/LocalServer.h"
#include "uitesting/InterfaceStage.h"

namespace Boot {

// What a phone keeps when the game is closed.
struct Phone {
    Phone() {
        std::string name = (std::filesystem::temp_directory_path() / "start-XXXXXX").string();
        folder = mkdtemp(name.data());
    }
    ~Phone() { std::filesystem::remove_all(folder); }
    std::filesystem::path folder;
};

// These tests play with the real content, which ./test builds first.
inline bool HasContent() {
    return std::filesystem::exists("build/content/index.xml");
}
#define NEEDS_CONTENT \
    if (!Boot::HasContent()) GTEST_SKIP() << "there is no build/content"

// For tests: a game that has just been started, on a phone of its own and with a server on this machine. Only the
// network takes real time.
struct StartHouse {
    StartHouse() {
        server.Start();
        GameServer::Current().address = server.Url();
        device = &TestDevice::Install();
        auto& templates = stage.application.Service<Templates>();
        stage.application.Service<Assets>().Open(stage.application, templates.read);
        const auto files = std::make_shared<Files>(phone.folder.string());
        stage.application.Service<Catalog>().KeepIn(files);
        Installation::Current() = {files, {"test.town", "Test", "Town", "test-device"}};
        stage.application.scenes.source = [&templates](const std::string& scene) -> Scenes::Builder {
            const TemplateRef found = templates.Scene(scene);
            return found ? [found](Node& root) { found->Instantiate(root); } : Scenes::Builder();
        };
    }
    ~StartHouse() {
        if (testing::Test::HasFailure())
            for (const auto& line : log.Lines()) std::printf("  | %s\n", line.text.c_str());
    }

    // Frames until it holds; each takes so long by the game's clock.
    bool Wait(const std::function<bool()>& holds, double frameSeconds = 1.0 / 60) {
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(10);
        while (!holds()) {
            if (std::chrono::steady_clock::now() > end) return false;
            stage.Frame(frameSeconds);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return true;
    }
    bool Says(const std::string& text) {
        return Wait([&] { return stage.Has("message") && stage["message"].Text().find(text) != std::string::npos; });
    }

    Phone phone;
    localserver::LocalServer server{{.files = "build/content/remote", .approveLogins = true}};
    InterfaceStage stage;
    LogCapture log;
    TestDevice* device;
};

}  // namespace Boot
