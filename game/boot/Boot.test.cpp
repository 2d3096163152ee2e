/*
 * Plays the start of the game against a test server and checks what the player sees, what is
 * logged and which tables are in use. Most tests drive a GameStage: set up trouble on its server,
 * run it until a text or panel appears, and often close and restart it to see what the device has
 * kept. Files stands for a file server with a second edition of the tables, PackageDisk for
 * content that cannot be listed or written. Smaller tests check frames, manifests and backgrounds
 * on lighter stages.
 */
#include <algorithm>
#include <fstream>

#include "GameStage/GameStage.h"
#include "MainGame/Bag/ItemCatalog.h"
#include "MainGame/Core/ServerMessageResolver.h"
#include "assets/Assets.h"
#include "audio/AudioClip.h"
#include "boot/Assembly.h"
#include "boot/UpdateScene.h"
#include "boot/WholeFrames.h"
#include "crypto/Crypto.h"
#include "device/TestDevice.h"
#include "graphics/FrameStatistics.h"
#include "graphics/Texture.h"
#include "motion/NodeTweens.h"
#include "net/Network.h"
#include "nettesting/TestServer.h"
#include "storage/Files.h"
#include "testing/Stage.h"
#include "testing/Waiting.h"
#include "tour/ScratchFolder.h"
#include "ui/Sprites.h"
#include "uitesting/InterfaceStage.h"

namespace Boot {
namespace {

// False means that the stage gave up waiting, which the tests of a stopped start count on.
bool Arrives(GameStage& stage) {
    return stage.RunUntil([&] { return stage.App().scenes.Active() == UpdateScene::NextScene; });
}

// The wait has to be measured in time and not in frames, so it is tried at 60, 30 and 10 frames a
// second.
TEST(WholeFrames, KeepAHoleFromTheEyeForHalfASecondOnAnyPhone) {
    Stage stage;
    for (const double frameSeconds : {1.0 / 60, 1.0 / 30, 0.1}) {
        WholeFrames frames;
        double waited = 0;
        // The 5 seconds only end the loop if the hole is never let through; the check below would
        // then fail.
        for (; waited < 5 && !frames.MayShow({.holes = 1}); waited += frameSeconds) stage.Frame(frameSeconds);
        // The wait can end only on a whole frame. At 0.1 seconds a frame, one frame too many gives
        // 0.6, which the tolerance of 0.11 still covers.
        EXPECT_NEAR(waited, 0.5, 0.11) << frameSeconds;
        // A frame without holes is shown at once and ends the wait, so the next hole has to wait
        // from the beginning.
        EXPECT_TRUE(frames.MayShow({}));
        EXPECT_FALSE(frames.MayShow({.holes = 1})) << "that is another one";
    }
}

TEST(Start, LeadsToTheGameAndBringsWhatItWants) {
    GameStage stage;
    ASSERT_TRUE(Arrives(stage));
    EXPECT_EQ(stage.log.Count(Severity::Error), 0u);
    EXPECT_EQ(stage.log.Count(Severity::Info, "依赖下载完成"), 2u);
    EXPECT_EQ(stage.log.Count(Severity::Info, "请求结束 code=200"),
              3u);  // the catalog's hash, the outfits and the film
    EXPECT_EQ(stage.log.Count(Severity::Info, "当前服务器: <RuntimeInstance>（来源: 构造入参）"), 1u);
}

TEST(Start, ShowsWithoutAGapThatItWaits) {
    GameStage stage;
    // Every answer takes a second, which makes the waiting long enough for a missing frame to be
    // noticed.
    stage.server.Delay("*", 1s, 99);
    stage.See("start/waiting");
    int gaps = 0;
    EXPECT_TRUE(stage.RunUntil([&] {
        if (stage.Has("LoginPanel")) return true;
        // Adds one for each check at which neither the login nor the waiting picture is there.
        gaps += !stage.Has("start/waiting");
        return false;
    }));
    EXPECT_LE(gaps, 1) << "frames, while the scenes change";
}

// There is nothing to wait for then, however long the server has taken before.
TEST(Start, FindsWhatIsOnTheDeviceAlsoWhenTheTimeIsUp) {
    GameStage stage;
    // The first start fetches everything, so that the second finds the files on the device.
    ASSERT_TRUE(Arrives(stage));
    stage.Close();
    // Holds back only the catalog's hash on the second start: asking for news fails, while loading
    // what is there must not.
    stage.server.Delay("/files/catalog.hash", 8s, 2);
    stage.Restart();
    ASSERT_TRUE(Arrives(stage));
    EXPECT_EQ(stage.log.Count(Severity::Error, "Catalog 更新失败"), 1u);
    EXPECT_EQ(stage.log.Count(Severity::Error, "依赖下载失败"), 0u);
    // The log runs on over the restart: two lines from each of the two starts.
    EXPECT_EQ(stage.log.Count(Severity::Info, "依赖下载完成"), 4u);
}

// The server's files, of which the tables get a second edition.
struct Files {
    const std::filesystem::path original = "build/content/remote";
    Tour::ScratchFolder scratch;
    std::string tables;  // the file of the new ones

    Files() {
        // Links are enough, as most files stay as they were built. Write replaces a link by a real
        // file where a new text is needed.
        for (const auto& file : std::filesystem::directory_iterator(original))
            if (file.is_regular_file())
                std::filesystem::create_symlink(std::filesystem::absolute(file), scratch.path / file.path().filename());
    }
    std::vector<std::string> Names() const {
        std::vector<std::string> names;
        for (const auto& file : std::filesystem::directory_iterator(scratch.path))
            names.push_back(file.path().filename());
        return names;
    }
    static std::string Replaced(std::string text, const std::string& old, const std::string& fresh) {
        // Goes on behind the inserted text, so a replacement that contains the old word is not
        // replaced again.
        for (size_t at = 0; (at = text.find(old, at)) != text.npos; at += fresh.size())
            text.replace(at, old.size(), fresh);
        return text;
    }
    static std::string Read(const std::filesystem::path& path) {
        std::ifstream file(path, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    void Write(const std::string& name, const std::string& text) const {
        // Without this the stream would follow the link and overwrite the built file itself.
        std::filesystem::remove(scratch.path / name);
        std::ofstream(scratch.path / name, std::ios::binary) << text;
    }
    // Files are named after the first 16 hex digits of their hash, so one changed word runs up the
    // chain: new tables get a new name, the catalog that names them changes and gets a new name
    // too, and catalog.hash comes last. The old tables stay beside the new ones.
    void PublishNewTables() {
        std::string catalog, old;
        for (const std::string& name : Names())
            if (name.starts_with("tables-"))
                old = name;
            else if (name.starts_with("catalog-"))
                catalog = Read(original / name);
        const std::string bytes = Replaced(Read(original / old), "财富", "财宝"),
                          hash = crypto::Hex(crypto::Sha256(bytes));
        tables = "tables-" + hash.substr(0, 16) + ".bundle";
        Write(tables, bytes);
        // The catalog holds both the file's name and its full hash. The name has only 16 digits of
        // the hash, so the two replacements do not get in each other's way.
        catalog = Replaced(Replaced(catalog, old, tables), crypto::Hex(crypto::Sha256(Read(original / old))), hash);
        const std::string catalogHash = crypto::Hex(crypto::Sha256(catalog));
        Write("catalog-" + catalogHash.substr(0, 16) + ".xml", catalog);
        Write("catalog.hash", catalogHash);
    }
};

// As on a phone, whose package is no folder.
struct PackageDisk : Disk {
    static constexpr std::string_view Root = "/package";
    std::unique_ptr<Disk> real = SystemDisk();
    // "/package/index.xml" becomes "build/content/index.xml". Anything outside the package leads
    // to "/none".
    static std::string Built(const std::string& path) {
        return path.starts_with(Root) ? "build/content" + path.substr(Root.size()) : "/none";
    }
    static bool IsCertificates(const std::string& path) { return path.ends_with(".pem"); }
    Status Look(const std::string& path) override {
        return IsCertificates(path) ? Status{.kind = Kind::File} : real->Look(Built(path));
    }
    std::optional<std::string> Read(const std::string& path) override {
        return IsCertificates(path) ? "trusted" : real->Read(Built(path));
    }
    // An empty optional, not an empty list: there is no folder to look through. With this and the
    // refusals below, assembling has to get by with looking at and reading files whose names it
    // knows.
    std::optional<std::vector<std::string>> List(const std::string&) override { return {}; }
    bool Write(const std::string&, std::string_view) override { return false; }
    bool Flush(const std::string&) override { return false; }
    bool Rename(const std::string&, const std::string&) override { return false; }
    bool Delete(const std::string&) override { return false; }
    bool MakeFolder(const std::string&) override { return false; }
    bool SetWrittenAt(const std::string&, int64_t) override { return false; }
    std::string LastError() override { return real->LastError(); }
};

TEST(Assembly, ReadsAPackageThatIsNoFolder) {
    const auto package =
        std::make_shared<engine::Files>(std::string(PackageDisk::Root), std::make_unique<PackageDisk>());
    for (const bool isDiskFull : {false, true}) {
        LogCapture log;
        // Declared before the application, so it is destroyed after it, and the folder lasts as
        // long as anything that uses it.
        const Tour::ScratchFolder data;
        if (isDiskFull) {
            std::ofstream(data.path / "certificates.pem") << "trusted by the version before";
            std::filesystem::create_directory(data.path / "certificates.pem.tmp");  // in the way of a new one
        }
        Application application;
        TestDevice::Install();
        ShaderLibrary shaders{ShadersIn(package)};
        Assemble(application, shaders, {package, data.path.string()});

        // Finding something is not proof enough, because shaders and textures have substitutes for
        // what cannot be read. So the test asks whether this is the real one.
        EXPECT_FALSE(shaders.Find("UI/Mixed")->IsFallback());
        EXPECT_TRUE(application.Service<Templates>().Panel("LoginPanel"));
        const SpriteRef board = application.Service<Sprites>().Find("ui/board");
        ASSERT_TRUE(board);
        EXPECT_FALSE(board->texture->IsStandIn());
        EXPECT_TRUE(application.Service<Assets>().Load<AudioClip>("clickUI"));
        // Opens the very path that the network was given. In the second round the new text could
        // not be written, so the old file has to be the one in use.
        std::ifstream trusted(application.Service<NetworkSettings>().certificates);
        EXPECT_EQ(std::string(std::istreambuf_iterator<char>(trusted), {}),
                  isDiskFull ? "trusted by the version before" : "trusted");
        EXPECT_EQ(log.Count(Severity::Error), 0u);
    }
}

TEST(Assembly, KeepsWhatMovesInStepWithTheClocksOfASlowPhone) {
    GameStage stage;
    stage.See("LoginPanel");
    // A frame of about 0.083 seconds stays below the longest tween step of 0.1 that Assemble sets,
    // so no time is cut off. With a lower limit the tween would fall behind the clock.
    stage.frameSeconds = 1.0 / 12;
    Node& piece = stage["LoginPanel"].node.AddChild("piece");
    ScaleTo(piece, glm::vec3(3), 2);
    // A little longer than the tween's 2 seconds, so it has to be at its end, and exactly there.
    stage.Run(2.2);
    EXPECT_EQ(piece.Scale().x, 3);
}

// The first start leaves the old tables on the device, then new ones are published and the trouble
// begins. However the second start fares, it must reach the login with a full set of tables, old
// or new.
TEST(Start, ReachesTheLoginWithAllTablesWhateverTheFileServerDoes) {
    const std::pair<const char*, std::function<void(GameStage&, const Files&)>> troubles[] = {
        {"none", [](GameStage&, const Files&) {}},
        {"silent",
         [](GameStage& stage, const Files& files) {
             for (const std::string& name : files.Names()) stage.server.Delay("/files/" + name, 1h, 99);
         }},
        {"slow",
         [](GameStage& stage, const Files& files) {
             for (const std::string& name : files.Names()) stage.server.Delay("/files/" + name, 3s, 99);
         }},
        {"silent after the catalog",
         [](GameStage& stage, const Files& files) { stage.server.Delay("/files/" + files.tables, 1h, 99); }},
        {"half updated", [](GameStage& stage, const Files& files) { stage.server.HideFile(files.tables); }},
        {"in trouble",
         [](GameStage& stage, const Files& files) {
             stage.server.Refuse("/files/" + files.tables, "", {.status = 503, .times = 99});
         }},
    };
    for (const auto& [name, trouble] : troubles) {
        SCOPED_TRACE(name);
        Files files;
        GameStage stage({.files = files.scratch.path});
        stage.See("LoginPanel");
        // Taken while all is well, as the measure for the start in trouble: a table that failed to
        // load would lower it.
        const size_t messages = MainGame::ServerMessageResolver::LoadedCount();
        stage.Close();
        files.PublishNewTables();
        // Has to follow the publishing, since the troubles use the new file names, and
        // files.tables is empty before.
        trouble(stage, files);
        stage.Restart();
        stage.See("LoginPanel", 15);
        // The item's name tells the editions apart. Only the start without trouble gets the new
        // one; in all other cases the old one must still be there.
        EXPECT_EQ(MainGame::ItemCatalog::GetName("03301", ""), name == std::string("none") ? "财宝" : "财富");
        EXPECT_EQ(MainGame::ServerMessageResolver::LoadedCount(), messages);
    }
}

// What comes too late for one start is there for the next.
TEST(Start, BringsNewTablesOverAnySlowLine) {
    Files files;
    GameStage stage({.files = files.scratch.path});
    stage.See("LoginPanel");
    stage.Close();
    files.PublishNewTables();
    // Delays each file by 6 seconds, the hash and the catalog included, for as many requests as
    // the test will make.
    for (const std::string& name : files.Names()) stage.server.Delay("/files/" + name, 6s, 99);
    stage.frameSeconds = 0.1;
    int starts = 0;
    do {
        stage.Restart();
        stage.See("LoginPanel", 15);
        // Leaves time after the login for downloads that the start did not wait for.
        stage.Run(60);
    } while (++starts < 5 && MainGame::ItemCatalog::GetName("03301", "") != "财宝");
    // The loop would go on to 5. Expecting exactly 3 shows a slower way to the new tables as well
    // as a quicker one.
    EXPECT_EQ(starts, 3);
}

// Maintenance and a forced update are both set, and maintenance has to be told first, without a
// button for the update.
TEST(Start, SaysWhatStopsItAndStaysStoppedUntilItIsStartedAnew) {
    GameStage stage;
    stage.server.SetMaintenance("小镇正在打扫，六点开门。");
    stage.server.SetForcedUpdate("有新版本了。", "https://example.com/town");
    stage.See("小镇正在打扫，六点开门。");
    EXPECT_FALSE(stage.Has("update-button"));
    stage.server.SetMaintenance("");
    // The maintenance is over by now, but a stopped start does not ask again by itself.
    EXPECT_FALSE(Arrives(stage));
    stage.Close();
    stage.Restart();
    stage.See("有新版本了。");
    // The button stays usable: after the second tap the device has been given the same link twice.
    for (size_t taps = 1; taps <= 2; ++taps) {
        stage.Tap("update-button");
        EXPECT_EQ(stage.Device().links, std::vector<std::string>(taps, "https://example.com/town"));
    }
    EXPECT_TRUE(stage.Has("有新版本了。"));
}

TEST(Start, OpensWebPagesAndTheStoreButNoStrangeLinks) {
    // The second link has capitals, a space in front and a line break behind, and must still open.
    for (const std::string link : {"http://example.com/town", " HTTPS://example.com/town\n", "market://details?id=town",
                                   "mailto:a@example.com"}) {
        GameStage stage;
        stage.server.SetForcedUpdate("有新版本了。", link);
        stage.Tap("update-button");
        // The comparison gives 1 for a link that has to open and 0 for the mail address.
        EXPECT_EQ(stage.Device().links.size(), !link.starts_with("mailto")) << link;
    }
}

TEST(Start, WithoutAServerItTriesTenTimesAndThenStops) {
    GameStage stage;
    stage.server.Cut("/game/resource/folder", 2 * 10);  // a question that is lost leaves twice
    stage.See("start/waiting");
    stage.See("网络请求失败");
    // Ten tries have nine pauses of 1.5 seconds between them, so 13.5 seconds, give or take 3 for
    // the rest of the start.
    EXPECT_NEAR(stage.Now(), 9 * 1.5, 3);
    EXPECT_FALSE(Arrives(stage)) << "although there is a network now";
}

TEST(Start, GivesUpOnASlowServerAndAsksAgain) {
    GameStage stage;
    // Only the first two requests are held up. The single warning about try 1 of 10 below shows
    // that the second try got through.
    stage.server.Delay("/game/resource/folder", 1min, 2);
    EXPECT_TRUE(Arrives(stage));
    EXPECT_EQ(stage.log.Count(Severity::Warning, "第 1/10 次"), 1u);
}

TEST(Start, SpeaksTheLanguageOfLastTime) {
    GameStage stage({.language = "en-US"});
    // Without the manifest the start fails early, which brings up a message whose language can be
    // checked.
    stage.server.HideFile("update.json");
    stage.See("The network request failed");
}

TEST(Start, WithoutAManifestItStops) {
    GameStage stage;
    stage.server.HideFile("update.json");
    stage.See("网络请求失败");
    EXPECT_FALSE(Arrives(stage));
}

TEST(Manifest, ThatIsNoneLetsNobodyIn) {
    // An empty value, no text at all, a list where an object belongs, and an object that breaks
    // off.
    for (const char* body : {"null", "", "[]", "{"}) {
        TestServer server([body](TestServer::Connection& client) {
            client.ReadRequest();
            client.Answer(body);
        });
        Stage stage;
        std::optional<VersionUpdateClient::Answer> answer;
        // The url is taken by value because the coroutine still needs it after its first pause,
        // when a temporary of the caller would be gone.
        const auto ask = [](std::string url, std::optional<VersionUpdateClient::Answer>* into) -> Task {
            *into = co_await VersionUpdateClient::GetManifest(url);
        };
        stage.application.Start(ask(server.Address("http"), &answer));
        // Frames of zero length let the task go on while the real server answers, without any game
        // time passing.
        EXPECT_TRUE(StepUntil([&] { return answer.has_value(); }, [&] { stage.Frame(0); }));
        EXPECT_EQ(VersionUpdateClient::Resolve(answer->manifest), VersionUpdateOutcome::NetworkError) << body;
    }
}

TEST(Backgrounds, ThereIsOneForAllScenes) {
    InterfaceStage stage;
    LogCapture log;
    const auto show = [&](const std::string& path) {
        // Each call parses and instantiates a fresh component, as if another scene with it had
        // been loaded.
        stage.application.Service<Templates>()
            .Parse("<GlobalBackgroundBootstrap resourcePath='" + path + "'/>", "test")
            ->Instantiate(stage.Scene());
    };
    show("Boot/None");
    EXPECT_EQ(log.Count(Severity::Error, "背景不会生效。"), 1u);
    // The failure above left no instance behind, so this call may make one; the next finds it and
    // only logs.
    show("Boot/StartScreen");
    show("Boot/StartScreen");
    EXPECT_EQ(log.Count(Severity::Info, "已存在常驻背景实例"), 1u);
    EXPECT_EQ(stage.application.world.Persistent().Children().size(), 1u);
}

TEST(Backgrounds, TheSkyOfTheStartStaysUntilTheTownComes) {
    GameStage stage;
    // The reference does not keep the node alive. It turns false when the node is destroyed, so it
    // tells the same sky from a new one that looks alike.
    const Ref<Node> first = &stage.See("AFTERNOON TOWN").node;
    stage.See("LoginPanel");
    EXPECT_TRUE(first) << "what was in the air is still there";
    EXPECT_EQ(stage.All("AFTERNOON TOWN").size(), 1u);
    stage.LogInAs(Returning);
    // The scene after the login has no background component, so the service lets the sky go.
    EXPECT_FALSE(first);
}

TEST(RandomOne, ShowsOneOfThree) {
    InterfaceStage stage;
    Node& row =
        stage.ShowText("<RandomOne objects='a,b,c'><Node name='a'/><Node name='b'/><Node name='c'/></RandomOne>");
    // Which of the three is shown depends on the time, so only their number can be checked.
    EXPECT_EQ(
        std::count_if(row.Children().begin(), row.Children().end(), [](const Node* child) { return child->Active(); }),
        1);
}

}  // namespace
}  // namespace Boot
