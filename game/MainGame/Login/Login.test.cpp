/*
 * Checks parts the login rests on without opening a panel: what the session store leaves on disk,
 * how a typed number is reduced, how server codes become text, and how marquee entries are merged.
 * The store tests share a scratch folder reached through Installation::Current(), so a new
 * QuarnSessionStore of the same name reads what an earlier one wrote. The Stage supplies the time
 * and LogCapture counts the warnings, so expiry and faults can be checked without waiting.
 */
#include <gtest/gtest.h>

#include <pugixml.hpp>

#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Core/Commands.test.h"
#include "MainGame/Core/ServerMessageResolver.h"
#include "MainGame/Login/LoginPanelService.h"
#include "MainGame/Notices/WorldNoticeMarqueeConfigSO.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"
#include "ServerConnection/Session/Installation.h"
#include "core/Log.h"
#include "core/formats/Time.h"
#include "testing/Stage.h"
#include "tour/ScratchFolder.h"

namespace MainGame {
namespace {

// The stores of two phones with the same files on them.
struct SessionStore : testing::Test {
    Tour::ScratchFolder phone;
    LogCapture log;
    Stage stage;
    std::shared_ptr<Files> files = std::make_shared<Files>(phone.path.string());
    // Stores are built from a name at most, so folder and device identity must be set here before
    // a test makes one.
    SessionStore() { Installation::Current() = {files, {"test.town", "Test", "Town", "phone-1"}}; }
    // One minute past the stage's clock: a login saved with it still waits at first, and 61
    // seconds expire it.
    std::string Later() const { return DateTime::At(stage.time.utcMilliseconds + 60'000, TimeZone::Utc).RoundTrip(); }
};

TEST_F(SessionStore, KeepsALoginThatWaitsForThisPhoneOnly) {
    QuarnSessionStore store("kept");
    store.SavePending({.status = "waiting", .sessionId = "abc", .expiresAt = Later()}, "13800000001");
    store.SavePending({.status = "waiting"}, "13800000009");  // says nothing, so it changes nothing
    store.SaveLastInputPhone("13800000001");
    ASSERT_TRUE(files->Exists("kept.session") && files->Exists("kept.lastinput"));
    // The number must not stand in the file as plain text, though the next store can get it back.
    EXPECT_EQ(files->Read("kept.session")->find("13800000001"), std::string::npos);

    auto pending = QuarnSessionStore("kept").TryLoadPending();
    ASSERT_TRUE(pending);
    EXPECT_EQ(pending->phone, "13800000001");
    EXPECT_FALSE(pending->IsPendingExpired());
    // The snapshot loaded before the jump changes its answer, so expiry is asked of the clock at
    // each call.
    stage.time.seconds += 61;
    EXPECT_TRUE(pending->IsPendingExpired());

    // The same files seen from another device id: both reads give nothing, and the file stays
    // where it is.
    Installation::Current().identity.deviceId = "phone-2";
    EXPECT_FALSE(QuarnSessionStore("kept").TryLoad());
    EXPECT_FALSE(QuarnSessionStore("kept").TryLoadLastInputPhone());
    EXPECT_EQ(log.Count(Severity::Warning), 0u) << "a foreign file is none, not a fault";
    EXPECT_TRUE(files->Exists("kept.session"));

    // Cut to 40 characters the file is broken, not just foreign: still no session, but now one
    // warning.
    files->Write("kept.session", files->Read("kept.session")->substr(0, 40));
    EXPECT_FALSE(store.TryLoad());
    EXPECT_EQ(log.Count(Severity::Warning, "将重新走登录流程"), 1u);
}

TEST_F(SessionStore, ClearsOnlyWhatWaitsAndForgetsEverythingWhenAsked) {
    QuarnSessionStore store;
    QuarnSessionSnapshot approved;
    approved.phone = "13800000001";
    approved.accessToken = "secret";
    approved.refreshToken = "refresh";
    store.SaveApproved(approved);
    // An approved session is not a waiting one, so this must leave it on disk.
    store.ClearPending();
    ASSERT_TRUE(store.TryLoad());
    EXPECT_EQ(store.TryLoad()->accessToken, "") << "it never reaches the disk";
    EXPECT_TRUE(store.TryLoad()->HasRefreshSession());
    EXPECT_EQ(QuarnLoginCacheCleaner::ClearLoginCache(), 2);
    EXPECT_FALSE(std::filesystem::exists(phone.path / "MainGame/Quarn"));
}

TEST(LoginPhone, IsTheDigitsOfWhateverWasTyped) {
    EXPECT_EQ(LoginPanelService::TryBuildLoginPhone("+86 138-0000 0001"), "8613800000001");
    // Full-width digits count as digits and are passed on as typed, not turned into ASCII.
    EXPECT_EQ(LoginPanelService::TryBuildLoginPhone("１３８"), "１３８");
    EXPECT_FALSE(LoginPanelService::TryBuildLoginPhone(" + "));
}

TEST(ServerMessages, AreFilledFromTheTable) {
    LogCapture log;
    Stage stage;
    pugi::xml_document table;
    table.load_string(
        "<data><any><info Code='A' Text='旧'/><info Code='A' Text='缺少{0}' Args='1'/><info Code='B' Text='原样{0}'/>"
        "<info Code='C' Text='错误{1}' Args='1'/><info Code='D'/></any></data>");
    ServerMessageResolver::Initialize(table.document_element());
    const auto resolve = [](const char* code, std::vector<std::string> arguments) {
        return ServerMessageResolver::TryResolve({code, std::move(arguments)});
    };
    // Three codes remain: the second A replaces the first, and D has no text to offer.
    EXPECT_EQ(ServerMessageResolver::LoadedCount(), 3u);
    EXPECT_EQ(resolve("A", {"金币"}), "缺少金币");
    EXPECT_EQ(resolve("A", {}), "缺少");
    // B declares no Args, so its braces are plain text; C declares one argument but asks for index
    // 1, which fails, warns and leaves the template as it is.
    EXPECT_EQ(resolve("B", {"x"}), "原样{0}");
    EXPECT_EQ(resolve("C", {"x"}), "错误{1}");
    EXPECT_EQ(log.Count(Severity::Warning, "模板格式化失败"), 1u);
    EXPECT_FALSE(resolve("a", {}));
    EXPECT_FALSE(resolve("D", {}));
}

TEST(ServerMessages, PlayersOfOtherLanguagesReadOfATimeOutToo) {
    PlayerStage stage;
    stage.Enter(Returning);
    ServiceContainer::Find<ILocalizationModule>()->SetLanguage("en-US");
    stage.server.Delay("/game/mail/list", 60s, 2);
    const GameServerApiHub hub = GameServerApiHub::CreateFromContainer();
    EXPECT_EQ(stage.Wait(hub.mail.GetMailList(1, 20)).errorMessage, "No answer from the server (>10s)");
    stage.server.Refuse("/game/mail/list", "", {.code = 4711});
    EXPECT_EQ(stage.Wait(hub.mail.GetMailList(1, 20)).errorMessage, "The server refused this (4711)");
}

TEST(MarqueeConfig, TakesTheLaterOfTwoEntriesAndRefusesOnesWithoutAnItem) {
    LogCapture log;
    WorldNoticeMarqueeConfigSO config;
    config.entries = {{"system", 10, {"first"}}, {"system", 20, {"second"}, 5}, {"vip_login", 90, {}}};
    config.OnLoaded();
    EXPECT_EQ(config.DefaultPriority("system"), 20);
    EXPECT_EQ(config.Lifespan("system"), 5);
    // The entry without items is refused, so its own 90 must not come through.
    EXPECT_EQ(config.DefaultPriority("vip_login"), 50);
    EXPECT_EQ(log.Count(Severity::Warning), 2u);
}

}  // namespace
}  // namespace MainGame
