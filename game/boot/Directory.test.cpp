/*
 * Runs the directory and the bridge against a small local server whose reply each test chooses.
 * Load stores the reply and drives a load to its end, after which names are looked up in the
 * directory or through the catalog's transformLocation. Time moves only when a test asks for a
 * frame with seconds in it, so that expiry can be checked to a fraction of a second. The last
 * tests leave this fixture: one plays a whole game stage past the expiry, two check the Utility
 * functions.
 */
#include "GameStage/GameStage.h"
#include "assets/Catalog.h"
#include "boot/CatalogRemoteUrlBridge.h"
#include "boot/Utility.h"
#include "nettesting/TestServer.h"
#include "testing/Stage.h"
#include "testing/Waiting.h"
#include "tour/ScratchFolder.h"

namespace Boot {
namespace {

// The directory before a server that says what a test wants.
struct Directory : testing::Test {
    // Read by the server's lambda through `this`, so they stand before the server: made earlier
    // and destroyed later than it.
    std::string status = "200 OK", body;
    // Each request gets what body and status hold at that moment, so a test may change them
    // between two loads.
    TestServer server{[this](TestServer::Connection& client) {
        while (!client.ReadRequest().empty()) client.Answer(body, status);
    }};
    LogCapture log;
    Stage stage;
    CatalogRemoteUrlBridge& bridge = CatalogRemoteUrlBridge::Current();

    static OssResourceListClient::Question QuestionFor(const TestServer& server) {
        // The ending slashes and the blanks around the channel are there on purpose: BuildUrl has
        // to remove both.
        return {.baseUrl = server.Address("http", "/prod-api//"),
                .channel = " dev ",
                .platform = "Android",
                .version = "1.0"};
    }
    std::shared_ptr<OssResourceUrlService> directory = std::make_shared<OssResourceUrlService>(QuestionFor(server));

    // The load is forced, because a directory that is still good would otherwise send no request
    // and never see the new answer.
    void Load(const std::string& answer, const std::string& newStatus = "200 OK") {
        body = answer;
        status = newStatus;
        Finish(directory->LoadAsync(true));
    }
    // Frames of 0 seconds let the task go on without moving the game's clock, so waiting for the
    // network uses up none of an address's lifetime.
    void Finish(Task task) {
        const TaskHandle loading = stage.application.Start(std::move(task));
        EXPECT_TRUE(engine::StepUntil([&] { return !loading.Running(); }, [&] { stage.Frame(0); }));
    }
    // Gives an empty text for a missing and for an expired file alike; tests that must tell them
    // apart look at the result.
    std::string Find(const std::string& name) { return directory->Resolve(name).url; }
};

// Five items make two entries: null and the empty name are skipped, and the two cups are one name
// once trimmed and compared without case, so the later address, /files/b, wins.
constexpr const char* TwoFiles =
    R"({"data":{"folderPath":"dev","expiresInSeconds":{0},"items":[null,{"fileName":" Tea Cup.PNG ","url":"files/a"},
    {"fileName":"tea cup.png","url":"/files/b"},{"fileName":"x","url":"HTTPS://elsewhere/x?Signature=secret"},{"fileName":"","url":"y"}]}})";
std::string TwoFilesFor(int seconds) {
    std::string text = TwoFiles;
    return text.replace(text.find("{0}"), 3, std::to_string(seconds));
}

TEST_F(Directory, AsksWithOneSlashAndEscapedWords) {
    EXPECT_EQ(
        OssResourceListClient::BuildUrl(
            {.baseUrl = "http://a//", .channel = " dev ", .platform = "a b&c", .version = "1", .endpoint = "x/y"}, 7),
        "http://a/x/y?channel=dev&platform=a+b%26c&version=1&t=7");
}

TEST_F(Directory, FindsFilesByTheLastPartOfTheirAddress) {
    Load(TwoFilesFor(0));
    EXPECT_EQ(directory->EntryCount(), 2u);
    const std::string cup = server.Address("http", "/prod-api/files/b");
    EXPECT_EQ(Find("tea cup.png"), cup);
    // Query and fragment are cut off, the last part is taken, %20 becomes a blank and case is
    // ignored.
    EXPECT_EQ(Find("https://cdn/assets/TEA%20CUP.png?v=1#top"), cup);
    EXPECT_EQ(Find("x"), "HTTPS://elsewhere/x?Signature=secret");
    // A broken escape leaves the name as it was written, and no file is listed under that.
    EXPECT_EQ(Find("tea%zzcup.png"), "");
    directory->LogEntries("探针", 1);
    // One of two entries may be shown, so the closing line counts one left out.
    EXPECT_EQ(log.Count(Severity::Info, "...（省略 1 条）"), 1u);
    directory->LogEntries("", 30);
    EXPECT_EQ(log.Count(Severity::Info, "secret"), 0u);
}

// As of a server that does not know of the proxy before it.
TEST_F(Directory, AsksOtherMachinesOverTlsOnly) {
    // Only the first address is changed: the second names this machine itself and keeps plain
    // HTTP.
    Load(
        R"({"data":{"items":[{"fileName":"a","url":"http://cdn.example.com/a?x=1"},{"fileName":"b","url":"http://127.0.0.1:9/b"}]}})");
    EXPECT_EQ(Find("a"), "https://cdn.example.com/a?x=1");
    EXPECT_EQ(Find("b"), "http://127.0.0.1:9/b");
}

TEST_F(Directory, KeepsItsFilesWhenAnAnswerIsNone) {
    Load(TwoFilesFor(0));
    // Each reason comes with the body and status that cause it. An empty body is not a parsing
    // error; it ends as an answer without data, like the one that has only a code.
    const std::pair<const char*, std::pair<const char*, const char*>> answers[] = {
        {"HTTP 500 坏了", {R"({"detail":"坏了"})", "500 Broken"}},
        {"没有权限", {R"({"code":500,"msg":"没有权限"})", "200 OK"}},
        {"响应缺少 data", {R"({"code":200})", "200 OK"}},
        {"响应缺少 data", {"", "200 OK"}},
        {"响应解析失败: ", {"<html>", "200 OK"}},
    };
    for (const auto& [reason, answer] : answers) {
        // The warnings of the earlier answers would otherwise be counted again, as two of the
        // reasons are the same.
        log.Clear();
        Load(answer.first, answer.second);
        EXPECT_EQ(log.Count(Severity::Warning, std::string("保留既有映射: ") + reason), 1u) << reason;
        EXPECT_FALSE(directory->LastLoadSucceeded());
        EXPECT_EQ(directory->EntryCount(), 2u);
    }
    // An empty list is a good answer, unlike those above, and so it does empty the directory.
    Load(R"({"data":{"items":[]}})");
    EXPECT_TRUE(directory->LastLoadSucceeded());
    EXPECT_TRUE(directory->IsEmpty());
}

// Whoever reads the log must find there why it stopped.
TEST_F(Directory, SaysThatItGivesUp) {
    status = "503 Service Unavailable";
    bridge.Install(directory);
    Finish(OssResourceUrlBootstrap::Current().WarmUpWithRetryAsync(3, 0));
    // The directory's own warning for each failed load has other words and is not counted here.
    EXPECT_EQ(log.Count(Severity::Warning, "渠道目录拉取失败"), 2u);
    EXPECT_EQ(log.Count(Severity::Error, "渠道目录拉取重试 3 次仍失败"), 1u);
}

TEST_F(Directory, AddressesEndTogether) {
    Load(TwoFilesFor(10));
    // 9.9 seconds are still within the 10 of the answer; the 0.2 that follow make 10.1 and end
    // every address at once.
    stage.Frame(9.9);
    EXPECT_NE(Find("x"), "");
    stage.Frame(0.2);
    EXPECT_EQ(directory->Resolve("x").result, OssUrlResolveResult::Expired);
    EXPECT_FALSE(directory->IsLoaded());
}

TEST_F(Directory, ReportsAFileThatIsNotListedOnceAndSendsItNowhere) {
    Load(TwoFilesFor(10));
    bridge.Install(directory);
    std::vector<OssResourceDownloadFailedSignal> failures;
    bridge.DownloadFailed.Add(
        {&stage.application, [&](const OssResourceDownloadFailedSignal& signal) { failures.push_back(signal); }});
    const auto& transform = stage.application.Service<Catalog>().transformLocation;
    const std::string missing(CatalogRemoteUrlBridge::MissingUrlPrefix);
    EXPECT_EQ(transform("data/local.png"), "data/local.png");
    EXPECT_EQ(transform("HTTP://cdn/Catalog%201.xml?v=2"), missing + "Catalog 1.xml");
    // The same file in other letters is sent to the dead address again but not reported again,
    // which is why two failures are expected below and not three.
    EXPECT_EQ(transform("http://cdn/catalog 1.XML"), missing + "catalog 1.XML");
    // The end itself counts as expired: after exactly 10 seconds the listed file x is refused too.
    stage.Frame(10);
    EXPECT_EQ(transform("http://cdn/x"), missing + "x");
    ASSERT_EQ(failures.size(), 2u);
    EXPECT_TRUE(failures[0].IsCatalogFile);
    EXPECT_EQ(failures[0].Kind, OssResourceUrlFailureKind::MissingUrlMapping);
    EXPECT_EQ(failures[1].Kind, OssResourceUrlFailureKind::ExpiredUrlMapping);
    bridge.StrictMode = false;
    // Outside strict mode an unlisted file keeps its address, and no failure is added.
    EXPECT_EQ(transform("http://cdn/y"), "http://cdn/y");
    EXPECT_EQ(failures.size(), 2u);
}

TEST_F(Directory, IsEmptyAfterALogoutUntilARetryFillsIt) {
    Load(TwoFilesFor(600));
    bridge.Install(directory);
    const auto& transform = stage.application.Service<Catalog>().transformLocation;
    const std::string address = transform("http://cdn/x");
    bridge.ResetForLogout();
    // The file was listed a moment ago; after the reset it counts as missing and leaves one
    // pending failure.
    EXPECT_EQ(transform("http://cdn/x"), std::string(CatalogRemoteUrlBridge::MissingUrlPrefix) + "x");
    EXPECT_EQ(bridge.PendingFailures().size(), 1u);
    Finish(OssResourceUrlBootstrap::Current().RetryAsync());
    // The retry has to bring back the same address and also empty the list of pending failures.
    EXPECT_EQ(transform("http://cdn/x"), address);
    EXPECT_TRUE(bridge.PendingFailures().empty());
}

TEST(ExpiredAddresses, AreRenewedBeforeADownload) {
    GameStage stage;
    stage.server.ExpireFilesAfter(60s);
    stage.See("LoginPanel");
    // The 100 seconds outlast the 60 that the server grants, so the load below begins after the
    // first addresses have ended.
    stage.Skip(100s);
    auto film = stage.App().Service<Catalog>().Load<AnyAsset>("adverts/cafe");
    ASSERT_TRUE(stage.RunUntil([&] { return film.Done(); }));
    EXPECT_TRUE(film.Succeeded()) << film.Error();
}

TEST(Utility, NamesSystemsAsTheServerDoes) {
    EXPECT_EQ(Utility::GetPlatformName("Android"), "Android");
    EXPECT_EQ(Utility::GetPlatformName("Mac OS X"), "OSX");
    EXPECT_EQ(Utility::GetPlatformName("Linux"), "");
}

TEST(Utility, CopiesAndKeepsTexts) {
    const Tour::ScratchFolder scratch;
    const std::string folder = scratch.path.string() + "/";
    EXPECT_TRUE(Utility::WriteToFile(folder + "from/a/b.txt", "hello"));
    EXPECT_TRUE(Utility::CopyFilesToDirectory({"a/b.txt"}, folder + "from/", folder + "to/", "xml"));
    EXPECT_EQ(Utility::MD5OfFile(folder + "to/a/b.xml"), "5d41402abc4b2a76b9719d911017c592");
    // A path that climbs out of the folder with .. is refused, although the file it leads to
    // exists.
    EXPECT_FALSE(Utility::CopyFilesToDirectory({"../from/a/b.txt"}, folder + "to/", folder + "to/"));
    const auto dict = Utility::ConvertStringToDictionary("a=1\n\nb=\nc=d=e\nnone\n");
    // Empty lines, lines without = and lines with more than one are dropped; an empty value is
    // kept.
    EXPECT_EQ(Utility::ConvertDictionaryToString(dict), "a=1\nb=\n");
    EXPECT_THROW(Utility::ConvertStringToDictionary("a=1\na=2"), std::invalid_argument);
}

}  // namespace
}  // namespace Boot
