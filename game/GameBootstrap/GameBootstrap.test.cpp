/*
 * Puts a GameBootstrap into a real stage and looks at what it leaves behind: registered services,
 * files, requests and what the player sees. The tests on the Bootstrap fixture add the component
 * by hand, because their stage does not boot on its own, while the settings and shop door tests
 * start the whole game and wait for the login panel. Time moves only when a test runs frames, so
 * the order of Run, Suspend and the checks is part of what is tested.
 */
#include "GameBootstrap/GameBootstrap.h"

#include "GameBootstrap/StoryAssetProvider.h"
#include "GameStage/GameStage.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Guide/Reach.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ReZazeroveUI/Platform/PlatformBridge.h"
#include "ServerConnection/ServerBridgeRoot.h"
#include "ServerConnection/Session/Installation.h"
#include "assets/Assets.h"
#include "graphics/LatePicture.test.h"
#include "nettesting/TestServer.h"
#include "ui/Sprites.h"
#include "ui/widgets/Image.h"

namespace ReZazerove {
namespace {

struct Bootstrap : testing::Test {
    GameStage stage{{.boots = false}};
    // The attributes go inside the GameBootstrap tag and the second text becomes its sibling, so
    // both need markup with single quotes or none. One frame is run at the end, so the caller
    // finds the scene one frame old.
    void Add(const std::string& attributes = "", const std::string& beside = "") {
        stage.App()
            .Service<Templates>()
            .Parse("<Node><Use screen='Boot/StartScreen'/><GameBootstrap screen='start' " + attributes + "/>" + beside +
                       "</Node>",
                   "test")
            ->Instantiate(stage.App().world.Scene());
        stage.Frame();
    }
    // Reads the stored file and not the storage in memory, so a test can tell a value that was
    // only set from one that was written. No file gives an empty string.
    std::string Saved() { return Installation::Current().files->Read("preferences").value_or(""); }
};

// The second bootstrap must give way to the first, with exactly one warning and the same
// container. Then an empty scene is loaded, which would take the first one along if it belonged to
// its scene.
TEST_F(Bootstrap, PutsTheGameTogetherOnce) {
    Add();
    GameBootstrap* first = GameBootstrap::Instance();
    ASSERT_NE(first, nullptr);
    auto& container = ServiceContainer::Default();
    EXPECT_TRUE(container.IsRegistered<ILocalizationModule>() && container.IsRegistered<ISettingModule>());
    Add();
    EXPECT_EQ(GameBootstrap::Instance(), first);
    EXPECT_EQ(&ServiceContainer::Default(), &container);
    EXPECT_EQ(stage.log.Count(Severity::Warning, "已销毁重复实例"), 1u);
    stage.App().scenes.source = [](const std::string&) -> Scenes::Builder { return [](Node&) {}; };
    stage.App().scenes.Load("next");
    stage.Frame();
    EXPECT_EQ(GameBootstrap::Instance(), first);
}

TEST_F(Bootstrap, LogsInThroughThePlatformUntilTheGameBringsItsOwnWay) {
    TestServer server([](TestServer::Connection& client) {
        // Only a login that names the EDITOR platform and has a code starting with MOCK_ gets a
        // token. Any other request gets an empty object, so a wrong login leaves the token unset
        // and the test fails.
        const bool isLogin = client.ReadRequest().find(R"("platform_x":"EDITOR","code":"MOCK_)") != std::string::npos;
        client.Answer(isLogin ? R"({"code":200,"data":{"game_access_token":"t","game_user_id":7}})" : "{}");
    });
    Add();
    ServerSessionService& session = ServiceContainer::Find<ServerBridgeRoot>()->session;
    // Has to be set before the check starts, or the login would not go to the local server.
    session.ServerUrlEndPoint().httpUrl = server.Address("http");
    const TaskHandle check = stage.App().Start(session.CheckTokenCor());
    stage.RunUntil([&] { return !check.Running(); });
    EXPECT_EQ(session.AccessToken(), "t");
    // The server sends the id as the number 7, and the platform adapter holds it as text. Clearing
    // the session below must empty it there too.
    EXPECT_EQ(PlatformBridge::Instance().Adapter().GetPlayerInfo().game_user_id, "7");
    session.ClearSession();
    EXPECT_EQ(PlatformBridge::Instance().Adapter().GetPlayerInfo().game_user_id, "");
}

TEST_F(Bootstrap, SaysSoWhenThereIsNoStorage) {
    // Two components share the one start screen here, and the message about the storage has to
    // stay on it.
    Add("storageBackendId='cloud'", "<LoadingSceneEntry screen='start'/>");
    stage.Run(3);
    EXPECT_TRUE(stage.Has("message")) << "whatever else stands in the scene";
    EXPECT_NE(stage["message"].Text().find("存档无法打开"), std::string::npos);
}

TEST_F(Bootstrap, SavesWhenThePhoneGoesToSleep) {
    Add();
    stage.RunUntil([&] { return ServiceContainer::Default().Resolve<ILocalizationModule>()->IsReady(); });
    stage.Run(0.1);
    stage.App().Suspend();
    // The first suspension writes whatever the start has left unsaved. That makes this a steady
    // base: the note set after Resume must not change the file until the second suspension.
    const std::string before = Saved();
    stage.App().Resume();
    ILocalStorage::Current().SaveToMemory("note", std::make_shared<std::string>("bread"));
    EXPECT_EQ(Saved(), before);
    stage.App().Suspend();
    EXPECT_NE(Saved().find("bread"), std::string::npos);
    EXPECT_FALSE(ILocalStorage::Current().IsDirty());
}

TEST(SettingsOfThePlayer, SurviveAKillInTheBackground) {
    GameStage stage;
    // Resolved anew at each call, since a reference taken before Restart would belong to the run
    // that was killed.
    const auto settings = [&]() -> ISettingModule& {
        stage.See("LoginPanel");
        return ServiceContainer::Default().ResolveOrThrow<ISettingModule>();
    };
    settings().SwitchConfig(ConfigType::Music, false);
    stage.Suspend(1s);
    stage.Kill();
    stage.Restart();
    EXPECT_FALSE(settings().CurrentConfig().isMusicOn);
}

TEST(ShopDoor, ComesDownWholeAndUntilThenItsShutterCoversAll) {
    GameStage stage;
    stage.See("LoginPanel");
    const SpriteRef first = UIManager::Instance()->GetPanel("ShopDoor")->node.FindDeep("door")->Get<Image>()->Own();
    EXPECT_TRUE(first && first->name == "doors/town") << "it is asked for before anybody has logged in";
    LatePicture picture;
    // Holds back the picture of the café's door only, so the house counts as incomplete while the
    // shutter is already there.
    picture.Delay(stage.App().Service<Sprites>().Find("doors/cafe"));
    const auto isSeen = [&] {
        return IsVisible(stage["ShopDoor/room"].node) || IsVisible(stage["ShopDoor/place"].node);
    };
    const auto show = [] { UIManager::Instance()->ShowGlobal("ShopDoor", std::string("咖啡厅")); };
    show();
    // Ten looks of 0.1 seconds: for one second the shutter alone may be visible.
    for (int look = 0; look < 10; ++look) {
        stage.Run(0.1);
        ASSERT_FALSE(isSeen());
        EXPECT_TRUE(IsVisible(stage["ShopDoor/shutter"].node))
            << "his tap is answered, and no scene changes in the open";
    }
    EXPECT_FALSE(UIManager::Instance()->GetPanel("ShopDoor")->IsPlayingAnimation()) << "the next scene may come";
    // Now 1 + 1.5 = 2.5 seconds have passed since the door was shown, and the picture is still
    // missing. The wait has run out, so the house appears without it.
    stage.Run(1.5);
    EXPECT_TRUE(isSeen()) << "better than none for ever";
    UIManager::Instance()->Close("ShopDoor");
    stage.Gone("ShopDoor");
    // The same panel is opened again with the picture still late, so it must hide its house anew.
    // Once the picture arrives, half a second covers the slide of 0.2 seconds.
    show();
    stage.Run(0.5);
    ASSERT_FALSE(isSeen());
    picture.Arrive();
    stage.Run(0.5);
    EXPECT_TRUE(isSeen());
}

TEST_F(Bootstrap, LooksForStoriesInTheirFoldersFirst) {
    // Story "a" lies in an owner's folder and in the root, and the folder wins. Story "b" has an
    // empty file in its folder, which is passed over for the root. Story "c" is nowhere.
    const std::map<std::string, std::string> files = {
        {"index.xml", R"(<package><text name="stories/胶囊/a" file="1"/><text name="stories/a" file="2"/>
        <text name="stories/vad/b" file="empty"/><text name="stories/b" file="2"/></package>)"},
        {"1", "capsule"},
        {"2", "root"},
        {"empty", ""}};
    stage.App().Service<Assets>().Open(stage.App(), [&](const std::string& name) -> std::optional<std::string> {
        const auto file = files.find(name);
        return file == files.end() ? std::nullopt : std::optional(file->second);
    });
    StoryAssetProvider stories;
    EXPECT_EQ(stories.LoadStoryAsset("a"), "capsule");
    EXPECT_EQ(stories.LoadStoryAsset("b"), "root");
    EXPECT_EQ(stories.LoadStoryAsset("c"), std::nullopt);
}

}  // namespace
}  // namespace ReZazerove
