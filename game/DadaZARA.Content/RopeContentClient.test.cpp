/*
 * Runs the client against a real local server and a temporary device folder, with a stage that
 * supplies frames and time. A test changes the series in memory, publishes it to the server's
 * folder, starts a client and loads levels; a second start on the same device folder shows what
 * was kept. Download counts tell which requests brought a body: the pointer and the manifest make
 * 2, and the two files of a level add 2 for each attempt. The last tests cover URLs, the level
 * store and the built content.
 */
#include "DadaZARA.Content/RopeContentClient.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <thread>

#include "DadaZARA.Content/RopeLevelStore.h"
#include "DadaZARA.Levels/Book/TestLevels.h"
#include "DadaZARA.Levels/Published/RopePublishedSeries.h"
#include "assets/Catalog.h"
#include "crypto/Crypto.h"
#include "localserver/LocalServer.h"
#include "net/Network.h"
#include "testing/Stage.h"

namespace DadaZARA {
namespace {

namespace fs = std::filesystem;
using enum RopeContentErrorKind;
using testing::ElementsAre;
using testing::HasSubstr;

// A device, and a local server that hands out the first levels as a series.
class RopeContent : public testing::Test {
protected:
    RopeContent() {
        catalog->Boards = {BoardEntryOf(BookLevel(1))};
        for (const int number : {1, 2, 3}) AddLevel(number);
        Publish();
        server.Start();
    }
    ~RopeContent() override { fs::remove_all(folder); }

    void AddLevel(int number) { series.Add(BookLevel(number).Layout, BookLevel(number).Solution, ""); }
    // Each call raises the revision by one, so the constructor leaves the server at revision 1.
    // Changes to `series` do not reach the server before this, and files from earlier calls stay
    // there unless they are overwritten.
    void Publish() {
        series.Publish();
        for (const auto& [name, bytes] : series.files) served.Write(name, bytes);
    }
    RopePublishedEntry& Entry(int number) { return series.manifest.Entries[number - 1]; }
    // Other bytes for level 1, which its entry then promises.
    void PinLayoutFile(const std::string& bytes) {
        // Hash and file name both fit the new bytes, so a refusal must come from what the bytes
        // contain.
        Entry(1).LayoutFileSha256 = Sha256Hex(bytes);
        series.files[Entry(1).LayoutFile = RopePublishedContract::LayoutFileName(Sha256Hex(bytes))] = bytes;
    }

    // The game starts anew.
    void Start(RopeContentClientOptions options = {}, RopePackagedContent packaged = {}) {
        // The slash at the end is deliberate work for the client, which has to join paths without
        // doubling it. Offline means an empty BaseUrl, not a server that fails.
        options.BaseUrl = online ? server.Url() + "/files/" : "";
        client = std::make_unique<RopeContentClient>(catalog, options, packaged, folder / "device");
    }
    // The clock waits for the network. Other threads get as many frames as they need.
    void RunUntil(const std::function<bool()>& done) {
        // The limit is 20 seconds of real time, while the stage moves by 0.1 a frame. No stage
        // time passes while a request is under way, so a slow machine does not use up the client's
        // refresh interval.
        const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(20);
        while (!done() && std::chrono::steady_clock::now() < deadline) {
            while (stage.application.Service<engine::Network>().UnderWay() > 0) std::this_thread::yield();
            stage.Frame(0.1);
        }
    }
    RopeContentLoadResult Load(int number) {
        std::optional<RopeContentLoadResult> result;
        client->LoadPublished(number, [&](const auto& answer) { result = answer; });
        RunUntil([&] { return result.has_value(); });
        // If no answer came before the deadline, value() throws and the test fails here.
        return result.value();
    }

    // The new id keeps runs from sharing a folder. It must be declared before the members below
    // that build their paths from it.
    fs::path folder = fs::temp_directory_path() / ("ropes-" + engine::crypto::NewId());
    engine::Files served{folder / "server"}, device{folder / "device"};
    localserver::LocalServer server{{.files = folder / "server"}};
    engine::Stage stage;
    std::shared_ptr<RopeContentCatalog> catalog = std::make_shared<RopeContentCatalog>();
    RopePublishedSeries series;
    std::unique_ptr<RopeContentClient> client;
    bool online = true;
};

TEST_F(RopeContent, ALevelComesOnceForAllWhoAskAndIsThereOfflineAfterwards) {
    // Tickets 1, 2 and 3 all ask for level 2, the third through Load. Ticket 2 is cancelled and
    // Load has its own callback, so `note` hears of generation 1 alone.
    Start({.ManifestTtlSeconds = 0});
    std::vector<int> generations;
    const auto note = [&](const RopeContentLoadResult& result) { generations.push_back(result.Generation); };
    client->LoadPublished(2, note);
    client->Cancel(client->LoadPublished(2, note));
    EXPECT_EQ(Load(2).Layout, BookLevel(2).Layout);
    EXPECT_THAT(generations, ElementsAre(1));
    EXPECT_EQ(client->DownloadCount, 4);  // pointer, manifest, layout, solution

    // The manifest is ready by now, so the job starts inside the call. Cancelling its one ticket
    // must stop it before a body is counted.
    client->Cancel(client->LoadPublished(3, note));
    stage.Run(1);
    EXPECT_EQ(client->DownloadCount, 4);

    online = false;
    Start();
    EXPECT_EQ(Load(2).Source, RopeContentSource::Cache);
    // The cached manifest lists level 3 but its files were never fetched, so the message differs
    // from the one for an unknown number.
    EXPECT_EQ(Load(3).Error, "该关卡尚未下载");
    EXPECT_EQ(Load(0).ErrorKind, NotFound);
}

TEST_F(RopeContent, TheOneWhoIsToldMayDestroyTheClient) {
    Start();
    client->LoadPublished(1, [&](const auto&) { client.reset(); });
    // This ticket shares the job of the first one and comes after it. RunJob must notice that the
    // client is gone and not go on to call it.
    client->LoadPublished(1, [](const auto&) { ADD_FAILURE(); });
    RunUntil([&] { return !client; });
    EXPECT_FALSE(client);
}

// The count shows what was tried again. A hash mismatch or a failed cache write gives 2 + 3 × 2 =
// 8 downloads, for three attempts; damage that another download cannot mend stops at 4. Refused
// manifests and layouts that yield no body stay at 2.
TEST_F(RopeContent, EachKindOfDamageIsRefusedAndOnlyWhatMayPassIsTriedAgain) {
    const RopePublishedSeries sound = series;
    const std::string file = Entry(1).LayoutFile, bytes = series.files[file];
    // Adding the spoiled level anew gives it an entry that matches its bytes, so the layout is
    // refused for its content and not for a wrong hash.
    const auto republish = [&](void (*spoil)(RopeLayoutV2&)) {
        RopeBookLevel level = BookLevel(1);
        spoil(level.Layout);
        series.manifest.Entries.clear();
        series.Add(level.Layout, level.Solution, "");
    };
    const struct {
        std::function<void()> damage;
        RopeContentErrorKind kind;
        std::string_view text;
        int downloads;
    } cases[] = {
        {[&] { Entry(1).LayoutFile = "gone.json"; }, NotDownloaded, "下载失败（重试上限 3）：HTTP 404", 2},
        {[&] { series.files[file] = ""; }, Network, "响应为空", 2},
        {[&] { series.files[file].resize(50001, ' '); }, TooLarge, "响应超过大小上限 50000", 2},
        {[&] { series.files[file].pop_back(); }, Hash, "文件实际 SHA 与 manifest 不一致", 8},
        {[&] { series.files[Entry(1).SolutionFile] += ' '; }, Hash, "文件实际 SHA 与 manifest 不一致", 8},
        {[&] { series.files[Entry(1).LayoutFile = "a.json"] = bytes; }, Validation, "content-addressed", 4},
        {[&] { PinLayoutFile("\xEF\xBB\xBF" + bytes); }, Utf8, "BOM", 4},
        {[&] { PinLayoutFile("\xFF" + bytes); }, Utf8, "不是严格 UTF-8", 4},
        {[&] { PinLayoutFile(bytes + "}"); }, Parse, "末尾存在多余内容", 4},
        {[&] { Entry(1).ContentHash = Entry(2).ContentHash; }, Hash, "canonical contentHash", 4},
        {[&] { Entry(1).SolutionRef = "other"; }, Validation, "解法身份", 4},
        {[&] { Entry(1).LayoutRevision = 2; }, Validation, "布局身份字段", 4},
        {[&] { Entry(1).GameplayHash = Entry(1).ContentHash; }, Validation, "随包 board pin", 4},
        {[&] { Entry(1).BoardRevision = 2; }, UnknownBoard, "未知 board ropes-4x5 R2：需要内容更新", 4},
        {[&] { republish([](auto& layout) { layout.Ropes.clear(); }); }, Validation, "布局没有非空 ropes", 4},
        {[&] { republish([](auto& layout) { layout.RulesVersion = "new"; }); }, Validation,
         "不支持的 rulesVersion：new", 4},
        {[&] { device.Write("n1", "a file in the folder's place"); }, Cache, "写 cache 失败", 8},
        {[&] { series.manifest.SeriesId = "other"; }, NotDownloaded, "没有可用的发布内容前缀：远端 manifest 系列不可用",
         2},
        {[&] { Entry(2).Number = 7; }, NotDownloaded, "远端 manifest 解析失败：编号必须从 1 连续", 2},
    };
    for (const auto& [damage, kind, text, downloads] : cases) {
        // The device is emptied before the damage is done, because one case puts a file where the
        // folder "n1" would go. Restoring `series` lets Publish write the sound files over the
        // last case's damage.
        fs::remove_all(folder / "device");
        series = sound;
        damage();
        Publish();
        // One below the 50001 bytes to which a case pads its layout.
        Start({.MaxLayoutBytes = 50000});
        const RopeContentLoadResult result = Load(1);
        EXPECT_EQ(result.ErrorKind, kind) << text;
        EXPECT_THAT(result.Error, HasSubstr(text));
        EXPECT_EQ(client->DownloadCount, downloads) << text;
        // Whatever was refused must not be left on the device.
        EXPECT_TRUE(device.List("n1").empty()) << text;
    }
}

TEST_F(RopeContent, ASeriesMayGrowButNotChange) {
    // The package lists levels 1 to 3 but holds the files of level 1 alone. "manifest" is a name
    // without its ".json".
    const RopePackagedContent packaged{.Manifest = {{"manifest", series.manifest.ToJson()}},
                                       .LayoutFiles = {{Entry(1).LayoutFile, series.files[Entry(1).LayoutFile]}},
                                       .SolutionFiles = {{Entry(1).SolutionFile, series.files[Entry(1).SolutionFile]}}};
    Start({}, packaged);
    EXPECT_EQ(Load(1).Source, RopeContentSource::Packaged);
    EXPECT_EQ(client->DownloadCount, 0);
    // An unknown number forces a look at the server, which still has revision 1. That is no newer
    // than the package, so nothing changes.
    EXPECT_EQ(Load(4).Error, "该关卡尚未下载（编号 4 不在已知前缀中）");

    AddLevel(4);
    // Level 4 is a proper addition, but the new name alters an entry that is already known, which
    // is enough to refuse revision 2 as a whole.
    Entry(1).DisplayName = "renamed";
    Publish();
    EXPECT_FALSE(Load(4).Success);
    EXPECT_THAT(client->ManifestError(), HasSubstr("append-only 前缀校验，已保留旧前缀：旧编号 1"));

    Entry(1).DisplayName = "";
    Publish();
    // Revision 3 would be a valid successor, but the added space breaks the hash that the pointer
    // promises.
    served.Write("manifest-r000003.json", series.manifest.ToJson() + " ");
    EXPECT_FALSE(Load(4).Success);
    EXPECT_EQ(client->ManifestError(), "manifest 文件 SHA 与 latest 指针不一致");

    Publish();
    // One second more than the default interval of 120, so that the unforced request below is due.
    stage.Run(121);
    client->RequestManifestFetch(false);  // which alone would not ask the server
    // The load forces a refresh while the unforced run is still waiting for its frame. That run
    // must take up the force and ask the server, which brings revision 4.
    EXPECT_EQ(Load(4).ManifestRevision, "4");

    server.Stop();
    Start({}, packaged);
    // The cached revision 4 continues the packaged revision 1 and so wins over it. Level 3 is
    // listed there too but was never stored, hence the network error that follows.
    EXPECT_EQ(Load(4).Source, RopeContentSource::Cache);
    EXPECT_EQ(Load(3).ErrorKind, Network);
}

TEST_F(RopeContent, ADamagedCopyIsFetchedAgainButAGoodOneOutlivesAGameThatCannotPlayIt) {
    Start();
    Load(1);
    // These bytes no longer match the hash in the manifest, so the copy counts as one validation
    // failure and is replaced from the server.
    device.Write("n1/" + Entry(1).LayoutFile, "{}");
    EXPECT_EQ(Load(1).Source, RopeContentSource::Remote);
    EXPECT_EQ(client->ValidationFailureCount, 1);

    // The client shares this catalog, so emptying it acts on the running client. An unknown board
    // is no damage: the copy has to survive and serve again once the board is back.
    const auto boards = std::exchange(catalog->Boards, {});
    EXPECT_EQ(Load(1).ErrorKind, UnknownBoard);
    catalog->Boards = boards;
    EXPECT_EQ(Load(1).Source, RopeContentSource::Cache);
}

// Level 1 is protected and does not count. Levels 2, 3 and 4 make six files, and fewer than 5 may
// stay, so two must go. Loading level 2 a second time made level 3 the oldest.
TEST_F(RopeContent, AFullCacheDropsWhatWasUsedLongestAgoUnlessItIsProtected) {
    AddLevel(4);
    Publish();
    Start({.MaxCacheFiles = 5});
    client->MarkCompleted(1);
    Load(1);
    client->ProtectNumber(1);
    for (const int number : {2, 3, 2, 4}) Load(number);
    const auto kept = [&](const char* level) { return device.List(level).size(); };
    EXPECT_THAT((std::array{kept("n1"), kept("n2"), kept("n3"), kept("n4")}), ElementsAre(2, 2, 0, 2));
    // Progress was saved at the start so that this can show the sweep leaving it alone, along with
    // the manifest and its pointer.
    EXPECT_THAT(device.List(""), ElementsAre("latest.json", "manifest-r000002.json", "progress.json"));
}

TEST_F(RopeContent, ACacheThatCannotBeListedIsNamedAsTheReasonButAMissingOneIsNot) {
    online = false;
    const auto reason = [this] {
        Start();
        EXPECT_FALSE(Load(1).Success);
        return client->ManifestError();
    };
    EXPECT_THAT(reason(), testing::Not(HasSubstr("读取缓存")));
    fs::remove_all(folder / "device");
    // A plain file named "device" exists but cannot be listed, unlike the missing folder of the
    // first call, which is no problem worth naming.
    engine::Files(folder).Write("device", "a file in the folder's place");
    EXPECT_THAT(reason(), HasSubstr("读取缓存 manifest 失败："));
}

TEST_F(RopeContent, ProgressIsNeverLostInSilence) {
    // The JSON breaks off in the middle of its list. The client must start without progress and
    // keep these exact bytes under the other name.
    device.Write("progress.json", R"({"schema":1,"completed":[1,2,)");
    Start();
    EXPECT_TRUE(client->MarkCompleted(5));
    EXPECT_EQ(device.Read("progress.json.damaged"), R"({"schema":1,"completed":[1,2,)");

    // A folder in this place makes the write fail.
    fs::create_directory(folder / "device/progress.json.tmp");
    EXPECT_FALSE(client->MarkCompleted(3));
    fs::remove(folder / "device/progress.json.tmp");
    // 3 is in the set already, so it is the unsaved flag alone that causes this write. No manifest
    // was loaded, which is why the default series id is stored.
    EXPECT_TRUE(client->MarkCompleted(3));
    EXPECT_EQ(device.Read("progress.json"), R"({"schema":1,"seriesId":"rope-series-1","completed":[3,5]})");
    Start();
    EXPECT_THAT(client->CompletedNumbers(), ElementsAre(3, 5));
}

TEST(RopeContentClient, SpeaksPlainHttpOnlyToThisMachine) {
    std::string error;
    EXPECT_EQ(RopeContentClient::TryNormalizeBaseUrl("http://localhost:8280/a//", error), "http://localhost:8280/a");
    EXPECT_TRUE(RopeContentClient::TryNormalizeBaseUrl("HTTPS://example.com", error));
    // The last one begins like the local host name but is another host, so comparing the start of
    // the name would not do.
    for (const char* url : {"", "levels", "ftp://localhost", "http://example.com", "http://localhost.example.com"})
        EXPECT_FALSE(RopeContentClient::TryNormalizeBaseUrl(url, error)) << url;
}

TEST_F(RopeContent, TheStoreKeepsLevelsApartAndRemembersTheLastGoodOne) {
    engine::Preferences preferences(device);
    RopeLevelStore store(device, preferences);
    std::string error;
    EXPECT_FALSE(store.TryLoadLast(error));
    // Six saves give five files: "a/b" and "a_b" would share a file name, so one gets "-2", and
    // saving "a/b" again reuses its own file.
    for (const char* name : {"c", "a/b", "B", "a_b", "a/b", "../x"}) ASSERT_TRUE(store.TrySave({.name = name}, error));
    std::vector<std::string> names;
    for (const std::string& path : store.ListLevelFiles()) names.push_back(RopeLevelStore::DisplayName(path));
    EXPECT_THAT(names, ElementsAre(".._x", "a_b-2", "a_b", "B", "c"));

    const std::string c = store.Directory() + "/c.json";
    // The order ignores case, and so does the search: "b.json" finds "B" at index 3 of 5. Then 3 -
    // 9 = -6, which wraps to 4, the index of "c". Without a current file, -1 starts from the end.
    EXPECT_EQ(store.CycleLevelFile(store.Directory() + "/b.json", -9), c);
    EXPECT_EQ(store.CycleLevelFile("", -1), c);
    device.Write("RopeLevels/c.json", "{");
    EXPECT_FALSE(store.TryLoad(c, error));
    // The failed load of "c" has not replaced the memory of "../x", which was saved last. The
    // level keeps its real name though its file is called ".._x".
    EXPECT_EQ(store.TryLoadLast(error)->name, "../x");
}

// ---- What the content build has made, from the local server

TEST_F(RopeContent, TheGamesOwnCatalogAndSeriesAreServedAndFitOneAnother) {
    // Needs the output of the content build, with paths relative to the working directory.
    localserver::LocalServer real({.files = "build/content/remote"});
    real.Start();
    auto& remote = stage.application.Service<engine::Catalog>();
    // The catalog is written for a fixed port, so its address is replaced by that of the server
    // just started.
    remote.Open(Replaced(*engine::Files("build/content").Read("catalog.xml"), "http://127.0.0.1:8280", real.Url()));
    const auto games = remote.Load<RopeContentCatalog>(std::string(RopeContentCatalog::Address));
    RunUntil([&] { return games.Done(); });
    ASSERT_TRUE(games.Result()) << games.Error();
    // With no package and no cache folder, the level can come from the server alone.
    client = std::make_unique<RopeContentClient>(
        games.Result(), RopeContentClientOptions{.BaseUrl = real.Url() + "/files/series/rope-series-1"},
        RopePackagedContent(), "");
    const RopeContentLoadResult last = Load(100);
    EXPECT_EQ(last.Layout, BookLevel(100).Layout) << last.Error;
}

}  // namespace
}  // namespace DadaZARA
