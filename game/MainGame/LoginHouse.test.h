/*
 * A test fixture that builds the game's panels on a stage with a test device, stored files in a
 * temporary folder and a session bridge to a given server. The folder belongs to Phone, not to
 * LoginHouse, so a second house on the same Phone finds what the first one stored, as after a
 * restart. Tests open the login panel and then step frames through Wait, on which WaitFor and Says
 * are built. The constructor replaces the installation and the default service container for the
 * whole process, so two houses alive together would share the later one's.
 */
#pragma once
#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <pugixml.hpp>
#include <thread>

#include "MainGame/MainGame.h"
#include "MainGame/Services/Localization/ServerMessageResolver.h"
#include "ReZazerove/DataStorage.h"
#include "ReZazerove/LocalStorage.h"
#include "ReZazerove/PanelType.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazerove/SignalBus.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ServerConnection/Installation.h"
#include "ServerConnection/SecureFileServerSessionPersistence.h"
#include "ServerConnection/ServerBridgeRoot.h"
#include "assets/Assets.h"
#include "core/Log.h"
#include "device/TestDevice.h"
#include "localserver/Visitor.h"
#include "storage/Preferences.h"
#include "uitesting/InterfaceStage.h"

namespace MainGame {

// What a phone keeps when the game is closed.
struct Phone {
    Phone() {
        // mkdtemp writes over the six X's in place, so it needs a string of its own that may be
        // changed. Each Phone gets a new folder and shares no files with another.
        std::string name = (std::filesystem::temp_directory_path() / "login-XXXXXX").string();
        folder = mkdtemp(name.data());
    }
    // Declare the Phone before its houses: it is then destroyed after them, and the files go last.
    ~Phone() { std::filesystem::remove_all(folder); }
    std::filesystem::path folder;
};

// The game on a phone, as far as a login needs it, against a server on this machine. Its own clock stands still unless
// it is moved on; only the network takes real time.
struct LoginHouse {
    static constexpr const char* Texts =
        "<package><text name='texts/UserAgreementPanel_ChineseSimplified' "
        "file='texts/UserAgreementPanel_ChineseSimplified.txt'/>"
        "<text name='texts/PrivacyPolicy_ChineseSimplified' "
        "file='texts/PrivacyPolicy_ChineseSimplified.txt'/></package>";

    struct Toasts : IToastService {
        // Messages in the order they came; how long a toast would stay is ignored.
        std::vector<std::string> shown;
        void ShowToast(const std::string& message, float, float, float) override { shown.push_back(message); }
    };

    LoginHouse(Phone& phone, const std::string& serverUrl, InterfaceStage::Options options = {}) : stage(options) {
        // The game's clock starts at the real UTC time, in milliseconds, and so close to that of a
        // server on this machine.
        stage.time.utcMilliseconds =
            std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::system_clock::now().time_since_epoch())
                .count();
        device = &TestDevice::Install();
        device->showsPages = false;
        auto& templates = stage.application.Service<Templates>();
        templates.modules = {"MainGame", "UI"};
        // Only index.xml is answered from Texts; any other path goes to the reader of the
        // templates, of which the lambda keeps its own copy.
        stage.application.Service<Assets>().Open(stage.application, [read = templates.read](const std::string& path) {
            return path == "index.xml" ? std::optional<std::string>(Texts) : read(path);
        });

        pugi::xml_document messages;
        // The path is relative, so the tests have to be started from the folder that holds
        // content.
        messages.load_file("content/tables/ServerMessages.xml");
        ServerMessageResolver::Initialize(messages.document_element());

        auto files = std::make_shared<Files>(phone.folder.string());
        // Installation keeps the shared pointer, so the Files live on after this constructor,
        // though Preferences and the session persistence are handed only the object itself.
        Installation::Current() = {files, {"test.town", "Test", "Town", "test-device"}};
        preferences = std::make_unique<Preferences>(*files);
        auto container = std::make_shared<ServiceContainer>();
        ServiceContainer::SetDefault(container);
        storage = std::make_shared<LocalStorage>(std::make_unique<PreferenceStorage>(*preferences));
        container->Register<ILocalStorage>(storage);
        ServerURLProfileSO profile;
        profile.httpUrl = serverUrl;
        auto persistence =
            std::make_shared<SecureFileServerSessionPersistence>(*files, Installation::Current().identity);
        bridge = std::make_shared<ServerBridgeRoot>(profile, nullptr, persistence);
        container->Register<ServerBridgeRoot>(bridge);

        Node& root = stage.application.world.Persistent().AddChild("UI", Node::Shape::Rectangle);
        root.Add<Canvas>();
        // Added after the services are registered, so that what a panel looks up in the container
        // is already there.
        panels = &root.Add<UIManager>();
        panels->SetToastService(toasts);
    }

    ~LoginHouse() {
        // The captured log is printed only for a test that has failed; a passing one stays quiet.
        if (testing::Test::HasFailure())
            for (const auto& line : log.Lines()) std::printf("  | %s\n", line.text.c_str());
    }

    void Open() {
        panels->LoadPanel(Key(PanelType::LoginPanel));
        stage.Frame();
    }

    // Frames until it holds; each takes so long by the game's clock.
    bool Wait(const std::function<bool()>& holds, double frameSeconds = 0) {
        // The limit is 20 seconds of real time, because the game's clock may be standing still.
        // The condition is tried before the first frame, so one that holds already costs no frame.
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(20);
        while (!holds()) {
            if (std::chrono::steady_clock::now() > end) return false;
            stage.Frame(frameSeconds);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return true;
    }
    bool WaitFor(const std::string& name) {
        // Each frame moves the game on by 0.05 seconds and sleeps for one real millisecond, so
        // delays in the interface pass up to fifty times faster than in reality.
        return Wait([&] { return stage.Has(name); }, 0.05);
    }
    bool Says(const std::string& text) {
        // The element is read only once it exists, and any part of its text is enough.
        return Wait([&] { return stage.Has("status") && stage["status"].Text().find(text) != std::string::npos; },
                    0.05);
    }

    // As the first member it is built before the stage and destroyed after it, so the destructor
    // can still read its lines.
    LogCapture log;
    InterfaceStage stage;
    TestDevice* device;
    std::unique_ptr<Preferences> preferences;
    std::shared_ptr<LocalStorage> storage;
    std::shared_ptr<ServerBridgeRoot> bridge;
    std::shared_ptr<Toasts> toasts = std::make_shared<Toasts>();
    UIManager* panels;
};

}  // namespace MainGame
