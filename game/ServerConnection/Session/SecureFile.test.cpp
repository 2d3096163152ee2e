/*
 * Tests the encrypted session store against real files in a temporary folder. They cover which
 * fields survive a save, what a changed, copied or cut file reads as, and how a session in the
 * older storage is moved over. The log is captured because it tells a broken file, which warns,
 * from one that merely does not open here, which is silent.
 */
#include <gtest/gtest.h>
#include <stdlib.h>

#include <filesystem>

#include "ReZazerove/Storage/LocalStorage.h"
#include "ServerConnection/Session/SecureFileServerSessionPersistence.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/formats/Json.h"
#include "storage/Files.h"
#include "storage/Preferences.h"

namespace ReZazerove {
namespace {

// The order of the members matters: folder is made first, files works in it, and store is built
// from files and device.
struct SecureFile : ::testing::Test {
    ~SecureFile() override { std::filesystem::remove_all(folder); }

    // at throws when the folder is empty, so a save that wrote nothing shows up here.
    std::string OnlyFile() { return files.List(SecureFileServerSessionPersistence::Folder).at(0); }

    std::string folder = [] {
        // mkdtemp replaces the six X with letters of its own, which gives each test its own
        // folder.
        std::string name = (std::filesystem::temp_directory_path() / "session.XXXXXX").string();
        return std::string(::mkdtemp(name.data()));
    }();
    Files files{folder};
    DeviceIdentity device{.applicationId = "town", .companyName = "us", .productName = "Town", .deviceId = "phone-1"};
    SecureFileServerSessionPersistence store{files, device};
    ServerSessionState session{
        .accessToken = "access", .refreshToken = "refresh", .userId = "7", .phone = "13800000000", .nickname = "小满"};
    LogCapture log;
};

}  // namespace

TEST_F(SecureFile, KeepsWhatTheNextLoginNeeds) {
    store.Save("key", session);
    std::string content = *files.Read(OnlyFile());
    // Neither the kept secrets nor the dropped access token may show in the file.
    for (const char* secret : {"refresh", "access", "13800000000"}) EXPECT_EQ(content.find(secret), content.npos);
    auto loaded = store.TryLoad("key");
    ASSERT_TRUE(loaded);
    EXPECT_EQ(loaded->refreshToken, "refresh");
    EXPECT_EQ(loaded->nickname, "小满");
    // Left out on saving; the next start has to refresh to get them.
    EXPECT_TRUE(loaded->accessToken.empty() && loaded->userId.empty());
    EXPECT_FALSE(store.TryLoad("another key"));

    session.refreshToken.clear();
    // Without a refresh token, saving deletes the file.
    store.Save("key", session);
    EXPECT_TRUE(files.List(SecureFileServerSessionPersistence::Folder).empty()) << "of no use to the next start";
}

TEST_F(SecureFile, ReadsAsNothingWhenItIsChangedOrCopied) {
    store.Save("key", session);
    std::string name = OnlyFile(), whole = *files.Read(name);
    DeviceIdentity other = device;
    // One differing part of the identity is enough to give other keys, so the seal does not match.
    other.deviceId = "phone-2";
    EXPECT_FALSE(SecureFileServerSessionPersistence(files, other).TryLoad("key"));
    for (const char* field : {"\"salt\":\"", "\"iv\":\"", "\"cipherText\":\"", "\"hmac\":\""}) {
        std::string changed = whole;
        // The third letter of the value. Swapping it for A or B keeps the Base64 valid, so the
        // envelope still parses and the seal has to notice the change.
        char& letter = changed[changed.find(field) + std::string(field).size() + 2];
        letter = letter == 'A' ? 'B' : 'A';
        files.Write(name, changed);
        EXPECT_FALSE(store.TryLoad("key")) << field;
    }
    EXPECT_TRUE(log.Lines().empty()) << "that is a new login, not an error";
    // Cuts at 0, 40, 80 and so on lose the closing brace, so these are broken envelopes and warn
    // once each.
    for (size_t length = 0; length < whole.size(); length += 40) {
        files.Write(name, whole.substr(0, length));
        EXPECT_FALSE(store.TryLoad("key"));
        EXPECT_EQ(log.Count(Severity::Warning, "读取安全 SessionState 失败，将重新走登录流程"), 1u);
        log.Clear();
    }
}

TEST_F(SecureFile, TakesOverWhatEarlierVersionsKeptInTheClear) {
    Application application;
    Preferences preferences(files);
    LocalStorage storage(std::make_unique<PreferenceStorage>(preferences));
    SecureFileServerSessionPersistence migrating(files, device, &storage);
    // With neither a sealed file nor an older entry there is nothing to load.
    EXPECT_FALSE(migrating.TryLoad("key"));

    auto put = [&](const Json& entry) {
        storage.SaveData("key", std::make_shared<Json>(entry), StorageSpace::LocalData);
    };
    put(WriteJson(session));
    auto loaded = migrating.TryLoad("key");
    ASSERT_TRUE(loaded);
    // The first load returns the older session whole, with its access token; the sealed file gets
    // the reduced one.
    EXPECT_EQ(loaded->accessToken, "access");
    EXPECT_EQ(files.Read("preferences")->find("access"), std::string::npos);
    // store knows no older storage, so this can only come from the sealed file.
    EXPECT_EQ(store.TryLoad("key")->refreshToken, "refresh");

    // The sealed file has to go, or TryLoad would not ask the older storage again.
    store.Clear("key");
    put(Json::Of({{"code", 200}, {"data", Json::Of({{"game_access_token", "access"}})}}));
    EXPECT_FALSE(migrating.TryLoad("key"));
    EXPECT_EQ(files.Read("preferences")->find("access"), std::string::npos) << "of no use, but a secret all the same";
}

}  // namespace ReZazerove
