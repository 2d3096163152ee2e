/*
 * Drives the catalog through a local server, a folder that plays the device, and a real game
 * stage. A Shop builds bundles and their catalog; Start() publishes it on the server, gives it to
 * a new game as the packaged catalog and returns the Catalog to test. Finish() steps frames until
 * a handle is done, while Serve() answers requests, spoils them as Spoil() has ordered and notes
 * them for Asked(). Test and server share those tables under one lock. The folder outlives a
 * Start(), so a second one plays the next run of the game.
 */
#include "assets/Catalog.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <mutex>

#include "assets/Assets.h"
#include "audio/Audio.h"
#include "audio/AudioOutput.h"
#include "audio/TestMedia.h"
#include "core/Log.h"
#include "core/WorkerPool.h"
#include "core/reflection/DataClass.h"
#include "core/reflection/Template.h"
#include "crypto/Crypto.h"
#include "graphics/Bitmap.h"
#include "graphics/Texture.h"
#include "net/Network.h"
#include "nettesting/TestServer.h"
#include "storage/Files.h"
#include "testing/Stage.h"
#include "testing/Waiting.h"
#include "ui/widgets/Image.h"

namespace engine {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

struct Prices : Record {
    int tea = 0;
    int seen = 0;  // not in the file: what the game adds while it runs
    AssetReference<std::string> menu;
    void OnLoaded() { seen = tea * 10; }
    DESCRIBE(Prices, Record, tea, menu)
};
// A data asset that holds pictures: signs='open,closed' in a file becomes two sprites, in that
// order, and they may come from different bundles.
struct Signs : Record {
    std::vector<SpriteRef> signs;
    DESCRIBE(Signs, Record, signs)
};
// Serves as the wrong type to ask for. It is not registered below, so the content check does not
// miss a file for it.
struct Other : Record {
    DESCRIBE(Other, Record)
};
REGISTER_DATA(Prices, Signs)

// A catalog as the content build writes it.
class Shop {
public:
    // The bytes go into the bundle, and more is put into the entry's tag as it stands, for
    // attributes such as size or seconds. A sprite has no bytes and consists of its attributes.
    struct File {
        std::string kind, key, bytes, more;
    };
    explicit Shop(std::string url) : xml("<catalog url='" + url + "/files/'>") {}

    // Returns the name of the bundle's file.
    std::string Add(const std::string& name, const std::vector<File>& entries, const std::string& needs = "") {
        // Contents are joined without a gap, and each entry notes its offset and length: "cake"
        // and then "red" give from='0 4' and from='4 3'. So the offset has to be taken before the
        // content is appended.
        std::string bytes, list;
        for (const auto& [kind, key, content, more] : entries) {
            list += fmt::format("<{} name='{}' file='{}/{}.xml' from='{} {}' {}/>", kind, key, kind, key, bytes.size(),
                                content.size(), more);
            bytes += content;
        }
        // The file name changes with the content while the bundle's name stays, so two shops with
        // a "shop" bundle have two editions of it.
        const std::string hash = crypto::Hex(crypto::Sha256(bytes)), file = name + "-" + hash.substr(0, 16) + ".bundle";
        xml += fmt::format("<bundle name='{}' file='{}' hash='{}' size='{}' needs='{}'>{}</bundle>", name, file, hash,
                           bytes.size(), needs, list);
        files[file] = bytes;
        return file;
    }
    std::string Text() const { return xml + "</catalog>"; }

    std::map<std::string, std::string> files;

private:
    std::string xml;
};

class CatalogTest : public testing::Test {
protected:
    CatalogTest() { std::filesystem::create_directories(folder); }
    // The game has to end before its folder is removed, or it could still write into it.
    ~CatalogTest() override {
        stage.reset();
        std::filesystem::remove_all(folder);
    }

    // Starts the game anew with what the device has kept.
    Catalog& Start(const Shop& shop, const std::string& place = "data") {
        stage.reset();
        stage.emplace();
        Publish(shop);
        Application& application = stage->application;
        // The catalog's text is copied now, so bundles added to the shop later are unknown to this
        // game. Changes to packaged are seen, as it is read through this.
        application.Service<Assets>().Open(application, [this, text = shop.Text()](const std::string& file) {
            const auto found = packaged.find(file);
            if (file == "catalog.xml") return std::optional(text);
            return found == packaged.end() ? std::nullopt : std::optional(found->second);
        });
        auto& catalog = application.Service<Catalog>();
        catalog.KeepIn(std::make_shared<Files>((folder / place).string()));
        return catalog;
    }
    // Adds to what the server has instead of replacing it: files of earlier shops can still be
    // fetched, and only catalog.hash turns to the shop published last. The catalog file carries
    // its own hash in its name, like a bundle.
    void Publish(const Shop& shop) {
        const std::lock_guard hold(lock);
        files.insert(shop.files.begin(), shop.files.end());
        const std::string hash = crypto::Hex(crypto::Sha256(shop.Text()));
        files["catalog.hash"] = hash + "\n";
        files["catalog-" + hash.substr(0, 16) + ".xml"] = shop.Text();
    }
    // The server spoils the next answers for the file, one for each word.
    void Spoil(const std::string& file, std::vector<std::string> how) {
        const std::lock_guard hold(lock);
        trouble[file] = std::move(how);
    }
    // Gives what has been requested since the last call and forgets it, so each check sees only
    // its own requests. Catalog files are in the list too.
    std::vector<std::string> Asked() {
        const std::lock_guard hold(lock);
        return std::exchange(asked, {});
    }

    // The network and the workers take real time.
    template <class Handle>
    Handle Finish(Handle handle) {
        EXPECT_FALSE(handle.Done()) << "never inside the call that asked";
        EXPECT_TRUE(StepUntil([&] { return !handle.Valid() || handle.Done(); }, [&] { Step(); }));
        return handle;
    }
    // Pauses pass quickly. What takes real time, longer on a busy machine, takes none of the game's, so that it is in
    // time for every limit.
    void Step() {
        Application& application = stage->application;
        // With pace at 0 the clock stands while a request or a worker is busy. Otherwise a frame
        // counts 0.05, so a pause of one second is over after 20 frames.
        const bool isAtWork = application.Service<Network>().UnderWay() > 0 || application.Service<WorkerPool>().Busy();
        stage->Frame(isAtWork ? pace : 0.05);
    }

    double pace = 0;  // seconds of the game for each step meanwhile, for who is to lose patience

    std::string Address() { return server.Address("http"); }

    std::map<std::string, std::string> packaged{
        {"index.xml",
         "<package><text name='texts/menu' file='texts/menu.xml'/><data name='Prices' file='data/Prices.xml'/>"
         "<data name='Broken' file='data/Broken.xml'/></package>"},
        {"texts/menu.xml", "tea and cake"},
        {"data/Prices.xml", "<!-- all in coins -->\n<Prices tea='3'/>"},
        {"data/Broken.xml", "<Prices\ncake='3'/>"}};
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("catalog-test-" + std::to_string(::getpid()));

private:
    void Serve(TestServer::Connection& client) {
        for (std::string request = client.ReadRequest(); !request.empty(); request = client.ReadRequest()) {
            const std::string path = request.substr(4, request.find(' ', 4) - 4),
                              name = path.substr(path.rfind('/') + 1);
            std::unique_lock hold(lock);
            const size_t range = request.find("Range: bytes=");
            // For "Range: bytes=500-" the number starts 13 characters on, and stoul stops at the
            // dash: 500. That is noted as the name with " from 500"; a request from the start is
            // noted by its name alone.
            const size_t from = range == request.npos ? 0 : std::stoul(request.substr(range + 13));
            asked.push_back(name + (from > 0 ? " from " + std::to_string(from) : ""));
            std::string how;
            // Each request uses up one word, also one that asks for a range.
            if (auto& words = trouble[name]; !words.empty()) how = words.front(), words.erase(words.begin());
            const std::string body = files[name];
            // Released before anything is sent: a silent answer lasts until the connection ends,
            // and the test would meanwhile hang in Asked() or Publish().
            hold.unlock();
            // Announces the full length and sends half: of 1000 bytes 500 arrive, and the client
            // can tell that the rest is missing.
            if (how == "cut") {
                client.Write(fmt::format("HTTP/1.1 200 OK\r\nContent-Length: {}\r\n\r\n{}", body.size(),
                                         body.substr(0, body.size() / 2)));
                return;
            }
            if (how == "silent") return client.WaitForEnd();
            // As long as the real file, so the length does not give it away, only the hash. A
            // range is ignored here: the whole length comes with a plain 200.
            if (how == "wrong")
                client.Answer(std::string(body.size(), 'x'));
            else if (!how.empty())
                client.Answer("", how);
            else if (body.empty())
                client.Answer("", "404 Not Found");
            else if (from > 0)
                client.Answer(body.substr(from), "206 Partial Content",
                              fmt::format("Content-Range: bytes {}-{}/{}\r\n", from, body.size() - 1, body.size()));
            else
                client.Answer(body);
        }
    }

    // The order of the members matters at the end: the stage goes first, then the server, and last
    // the lock and the tables that Serve() still uses while the server lives.
    std::mutex lock;
    std::map<std::string, std::string> files;
    std::map<std::string, std::vector<std::string>> trouble;
    std::vector<std::string> asked;

protected:
    TestServer server{[this](TestServer::Connection& client) { Serve(client); }};
    std::optional<Stage> stage;
};

// Two loads of one key share one request and one object but count as two handles. The bundle
// closes with its last user, here the plain pointer prices, not with the last handle.
TEST_F(CatalogTest, WhatIsShownTwiceIsThereOnceAndGoesWithItsLastUser) {
    Shop shop(Address());
    const std::string file =
        shop.Add("shop", {{"data", "小镇/Prices", "<Prices tea='4' menu='menu'/>"}, {"text", "menu", "tea"}});
    Catalog& catalog = Start(shop);

    auto first = catalog.Load<Prices>("小镇/Prices");
    auto second = Finish(catalog.Load<Prices>("小镇/Prices"));
    EXPECT_EQ(Asked(), std::vector{file});
    auto prices = first.Result();
    ASSERT_TRUE(prices);
    EXPECT_EQ(prices, second.Result());
    EXPECT_EQ(prices->seen, 40);
    EXPECT_EQ(*Finish(catalog.Load(prices->menu)).Result(), "tea");
    EXPECT_EQ(catalog.Loads().at("小镇/Prices"), 2);

    const Operation untyped = first;
    EXPECT_FALSE(AssetHandle<Other>(untyped).Result()) << "not of this kind";
    first.Release();
    // Releasing the same handle again takes nothing away: the count goes from 2 to 1, not to 0.
    first.Release();
    EXPECT_FALSE(untyped.Valid());
    EXPECT_EQ(catalog.Loads().at("小镇/Prices"), 1);
    second.Release();
    EXPECT_THAT(catalog.OpenBundles(), ElementsAre(file)) << "still in somebody's hands";
    prices.reset();
    EXPECT_THAT(catalog.OpenBundles(), IsEmpty());
    EXPECT_THAT(catalog.Loads(), IsEmpty());
}

TEST_F(CatalogTest, DataAssetsNamePicturesOfTheirOwnAndOfNeededBundles) {
    Shop shop(Address());
    const std::string page = EncodePng(Bitmap({8, 4}, Color(1, 0, 0, 1)));
    shop.Add("base", {{"texture", "base", page, "size='8 4'"},
                      {"sprite", "open", "", "texture='base' at='0 0 4 4' size='8 8'"}});
    shop.Add("signs",
             {{"texture", "page", page, "size='8 4'"},
              {"sprite", "closed", "", "texture='page' at='4 0 4 4' size='8 8'"},
              {"data", "Signs", "<Signs signs='open,closed'/>"}},
             "base");
    Catalog& catalog = Start(shop);
    auto handle = Finish(catalog.Load<Signs>("Signs"));
    ASSERT_TRUE(handle.Result()) << handle.Error();
    auto closed = handle.Result()->signs.at(1);
    EXPECT_EQ(closed->texture->Size(), glm::ivec2(8, 4));
    EXPECT_EQ(handle.Result()->signs.at(0)->name, "open");
    // Only closed is held from here on. It lies in signs, yet base stays open as well, because
    // signs needs it.
    handle.Release();
    EXPECT_EQ(catalog.OpenBundles().size(), 2u) << "a picture that is shown keeps its bundle";
    closed.reset();
    EXPECT_THAT(catalog.OpenBundles(), IsEmpty());
}

TEST_F(CatalogTest, ListenersHearOnceWheneverTheyComeButNotAfterARelease) {
    Shop shop(Address());
    shop.Add("shop", {{"text", "menu", "tea"}});
    Catalog& catalog = Start(shop);
    std::vector<std::string> heard;
    struct Ear : Object {
    } ear;
    const auto listen = [&](const Operation& handle, std::string who) {
        handle.WhenDone(
            {&ear, [&heard, who](const Operation& done) { heard.push_back(who + EnumName(done.Status())); }});
    };
    auto menu = catalog.Load<std::string>("menu");
    auto dropped = catalog.Load<std::string>("menu");
    listen(menu, "early ");
    listen(dropped, "dropped ");
    dropped.Release();
    listen(catalog.Load<std::string>("nothing"), "lost ");  // nobody holds this handle
    Finish(menu);
    listen(menu, "late ");
    // A listener that comes after the end is not called inside WhenDone() but in the next frame,
    // so the last word is still that of early.
    EXPECT_EQ(heard.back(), "early Succeeded");
    stage->Frame();
    EXPECT_THAT(heard, testing::UnorderedElementsAre("early Succeeded", "late Succeeded", "lost Failed"));
}

// What may pass is tried again, with three requests at most in these cases; a refusal such as 403
// is reported at once. HasSubstr("") fits any text, so for the cases that work in the end the
// error check says nothing and Succeeded() decides.
TEST_F(CatalogTest, DownloadsAreRetriedOrReportedAndNeverKeptWhenCutOrWrong) {
    const struct {
        std::vector<std::string> trouble;
        size_t requests;
        const char* error;  // empty: it works in the end
    } cases[] = {
        {{"cut"}, 2, ""},
        {{"wrong", "503 Service Unavailable"}, 3, ""},
        {{"wrong", "wrong", "wrong"}, 3, "is not what the catalog says"},
        {{"403 Forbidden"}, 1, "403"},
    };
    LogCapture log;
    for (const auto& [trouble, requests, error] : cases) {
        Shop shop(Address());
        const std::string file = shop.Add("shop", {{"text", "menu", "tea" + std::to_string(&error - &cases[0].error)}});
        Catalog& catalog = Start(shop);
        Spoil(file, trouble);
        const auto menu = Finish(catalog.Load<std::string>("menu"));
        EXPECT_EQ(Asked().size(), requests);
        EXPECT_EQ(menu.Succeeded(), *error == 0) << menu.Error();
        EXPECT_THAT(menu.Error(), HasSubstr(error));
        EXPECT_EQ(std::filesystem::exists(folder / "data/assets" / file), menu.Succeeded());
        std::filesystem::remove_all(folder / "data");
    }
}

// A tunnel: the line is cut, for a while nobody is reached, and then a portal answers for everything.
TEST_F(CatalogTest, ADownloadGoesOnWhereItStopped) {
    LogCapture log;
    Shop shop(Address());
    const std::string file = shop.Add("shop", {{"text", "menu", std::string(1000, 't')}});
    Catalog& catalog = Start(shop);
    int requests = 0;
    catalog.announceRequest = [&](const std::shared_ptr<CatalogRequest>& request) {
        // Request 1 brings 500 of 1000 bytes. Requests 2 and 3 go where nobody listens, so the
        // server does not see them. Request 4 asks from 500 and gets 1000 wrong bytes; request 5
        // asks from 500 again, so the good half has survived the portal. That makes five
        // announcements, but three entries in Asked().
        if (++requests == 2 || requests == 3) request->url = "http://127.0.0.1:1/";
    };
    Spoil(file, {"cut", "wrong"});
    const auto menu = Finish(catalog.Load<std::string>("menu"));
    ASSERT_TRUE(menu.Succeeded()) << menu.Error();
    EXPECT_EQ(menu.Result()->size(), 1000u);
    // Four of these fail, although three wrong answers end a download in the test above: not every
    // failure uses up a try.
    EXPECT_EQ(requests, 5);
    EXPECT_THAT(Asked(), ElementsAre(file, file + " from 500", file + " from 500"));
    EXPECT_EQ(menu.ReceivedBytes(), 1000u);
}

TEST_F(CatalogTest, TheDeviceKeepsDownloadsAndSurvivesDamagedOnesAndAFullDisk) {
    Shop shop(Address());
    const std::string file = shop.Add("shop", {{"text", "menu", "tea"}});
    const auto load = [&](Catalog& catalog) { return *Finish(catalog.Load<std::string>("menu")).Result(); };
    LogCapture log;
    EXPECT_EQ(load(Start(shop)), "tea");
    EXPECT_EQ(Asked().size(), 1u);
    EXPECT_EQ(load(Start(shop)), "tea");
    EXPECT_EQ(Asked().size(), 0u) << "from the device";

    // As long as "tea", so only the hash can show the damage. The stream closes at the end of the
    // statement, before the next run reads the file.
    std::ofstream(folder / "data/assets" / file) << "bad";
    EXPECT_EQ(load(Start(shop)), "tea");
    EXPECT_EQ(Asked().size(), 1u);

    std::ofstream(folder / "full") << "a file where the folder should be: every write fails";
    EXPECT_EQ(load(Start(shop, "full")), "tea");
}

// top needs base and left, and left needs base again: 1000 + 200 + 30 = 1230, not 2230. With left
// and base on the device only the 30 bytes of top remain.
TEST_F(CatalogTest, SizesAndProgressCountSharedBundlesOnce) {
    Shop shop(Address());
    shop.Add("base", {{"text", "base", std::string(1000, 'b')}});
    shop.Add("left", {{"text", "left", std::string(200, 'l')}}, "base");
    shop.Add("top", {{"text", "top", std::string(30, 't')}}, "base left");
    Catalog& catalog = Start(shop);
    const auto size = [&](const char* key) { return *Finish(catalog.DownloadSize(key)).Result(); };
    EXPECT_EQ(size("top"), 1230u);
    auto left = Finish(catalog.DownloadDependencies("left"));
    EXPECT_EQ(left.ReceivedBytes(), 1200u);
    EXPECT_EQ(left.TotalBytes(), 1200u);
    EXPECT_EQ(left.Progress(), 1);
    EXPECT_EQ(size("top"), 30u);
    EXPECT_EQ(size("texts/menu"), 0u) << "packaged";
    EXPECT_THAT(Finish(catalog.DownloadSize("")).Error(), HasSubstr("InvalidKey"));
}

TEST_F(CatalogTest, UpdatesReplaceTheCatalogForThisAndTheNextRun) {
    Shop old(Address()), fresh(Address());
    const std::string oldFile = old.Add("shop", {{"text", "menu", "tea"}});
    fresh.Add("shop", {{"text", "menu", "cake"}});
    Catalog* catalog = &Start(old);
    const auto menu = [&] { return *Finish(catalog->Load<std::string>("menu")).Result(); };
    EXPECT_EQ(menu(), "tea");
    EXPECT_THAT(*Finish(catalog->CheckForUpdates()).Result(), IsEmpty());

    Publish(fresh);
    const auto updates = Finish(catalog->CheckForUpdates());
    ASSERT_THAT(*updates.Result(), ElementsAre("catalog"));
    // Three wrong answers are what one download puts up with, so the first update fails and the
    // second finds the server in order.
    Spoil("catalog-" + crypto::Hex(crypto::Sha256(fresh.Text())).substr(0, 16) + ".xml", {"wrong", "wrong", "wrong"});
    LogCapture log;
    EXPECT_FALSE(Finish(catalog->UpdateCatalogs(*updates.Result())).Succeeded());
    EXPECT_EQ(menu(), "tea") << "a broken update changes nothing";
    EXPECT_TRUE(Finish(catalog->UpdateCatalogs(*updates.Result())).Succeeded());
    EXPECT_EQ(menu(), "cake");
    EXPECT_FALSE(std::filesystem::exists(folder / "data/assets" / oldFile));

    // Start() also makes the old list the server's newest again, so cake can only come from the
    // catalog that the device has kept.
    catalog = &Start(old);
    Finish(catalog->Initialise());
    EXPECT_EQ(menu(), "cake");
}

TEST_F(CatalogTest, WhatAnUpdateReplacesServesUntilItsSuccessorHasCome) {
    Shop first(Address()), second(Address()), third(Address());
    const std::string old = first.Add("shop", {{"text", "menu", "tea"}}),
                      lost = second.Add("shop", {{"text", "menu", "cake"}}),
                      last = third.Add("shop", {{"text", "menu", "pies"}});
    LogCapture log;
    Catalog* catalog = &Start(first);
    const auto menu = [&] {
        const auto handle = Finish(catalog->Load<std::string>("menu"));
        return handle.Succeeded() ? *handle.Result() : handle.Error();
    };
    const auto update = [&](const Shop& shop) {
        Publish(shop);
        Finish(catalog->UpdateCatalogs(*Finish(catalog->CheckForUpdates()).Result()));
    };
    EXPECT_EQ(menu(), "tea");
    Spoil(lost, std::vector<std::string>(4, "404 Not Found"));
    update(second);
    EXPECT_EQ(menu(), "tea");
    // Neither the packaged list nor the one downloaded last names the old bundle now; it still has
    // to be found among the kept files.
    catalog = &Start(second);  // a new version of the game, which brings that list with it
    EXPECT_EQ(menu(), "tea");
    std::ofstream(folder / "data/assets/shop-0.bundle.index") << "<bundle><text from='0 ?'/></bundle>";  // damaged
    Spoil(last, {"silent"});
    update(third);
    // Now time passes while the request hangs, so the load loses patience and takes the old
    // bundle. At 0 it would wait on a standing clock.
    pace = 0.05;
    EXPECT_EQ(menu(), "tea") << "while nothing comes";
    pace = 0;
    // This ends the hanging request, and the download goes on without a new load. A bundle in use
    // would still answer with tea, so the next load is made only when none is open.
    server.CutAll();
    EXPECT_TRUE(StepUntil([&] { return catalog->OpenBundles().empty(); }, [&] { stage->Frame(0.05); }));
    EXPECT_EQ(menu(), "pies");
    EXPECT_FALSE(std::filesystem::exists(folder / "data/assets" / old));
}

// Else one run of the game would have tables of two editions.
TEST_F(CatalogTest, AnUpdateLeavesAloneWhatIsStillOnItsWay) {
    Shop first(Address()), second(Address());
    const std::string old = first.Add("shop", {{"text", "menu", "tea"}});
    second.Add("shop", {{"text", "menu", "cake"}});
    LogCapture log;
    Catalog& catalog = Start(first);
    // early hangs on a silent server while the catalog changes. pace stays 0, so the clock stands
    // meanwhile and early cannot lose patience.
    Spoil(old, {"silent"});
    const auto early = catalog.Load<std::string>("menu");
    Publish(second);
    EXPECT_TRUE(Finish(catalog.UpdateCatalogs(*Finish(catalog.CheckForUpdates()).Result())).Succeeded());
    server.CutAll();
    EXPECT_EQ(*Finish(early).Result(), "tea");
    // early still holds its bundle, so the old edition is in use and answers, although the new
    // list is in force.
    EXPECT_EQ(*Finish(catalog.Load<std::string>("menu")).Result(), "tea");
}

TEST_F(CatalogTest, WhatOnlyTheSuccessorHasIsWaitedFor) {
    Shop first(Address()), second(Address());
    first.Add("shop", {{"text", "menu", "tea"}});
    const std::string next = second.Add("shop", {{"text", "menu", "cake"}, {"text", "wine", "red"}});
    LogCapture log;
    Catalog& catalog = Start(first);
    EXPECT_TRUE(Finish(catalog.Load<std::string>("menu")).Succeeded());
    Publish(second);
    Finish(catalog.UpdateCatalogs(*Finish(catalog.CheckForUpdates()).Result()));

    bool isSlow = true;
    // The inner coroutine takes its pointer as a parameter, which is copied into its frame. A
    // capture would lie in the lambda object, which is destroyed while the coroutine still waits.
    catalog.prepareDownload = [&isSlow]() -> Task {
        return [](const bool* isSlow) -> Task { co_await Until([isSlow] { return !*isSlow; }); }(&isSlow);
    };
    pace = 0.05;
    const auto old = Finish(catalog.Load<std::string>("menu"));
    EXPECT_EQ(*old.Result(), "tea");
    // menu had an old edition to fall back on. wine exists only in the new bundle, so this load
    // has to wait as long as the hook holds it up.
    auto wine = catalog.Load<std::string>("wine");
    stage->Run(9);
    EXPECT_FALSE(wine.Done()) << wine.Error();
    Spoil(next, {"404 Not Found"});
    isSlow = false;
    EXPECT_THAT(Finish(wine).Error(), HasSubstr("404"));
    // A folder with something in it takes the name of the index file, so that file cannot be
    // written. The bundle has to be usable all the same.
    std::filesystem::create_directories(folder / "data/assets" / (next + ".index") / "lies in the way of every write");
    wine = Finish(catalog.Load<std::string>("wine"));
    ASSERT_TRUE(wine.Result()) << wine.Error();
    EXPECT_EQ(*wine.Result(), "red") << "although somebody holds the old one";
    EXPECT_EQ(*old.Result(), "tea");
}

TEST_F(CatalogTest, HooksChooseTheAddressOfRealDownloadsOnly) {
    Shop shop("http://127.0.0.1:1");  // nobody answers there
    const std::string file = shop.Add("shop", {{"text", "menu", "tea"}});
    Catalog& catalog = Start(shop);
    std::vector<std::string> locations;
    std::shared_ptr<CatalogRequest> seen;
    LogCapture log;
    EXPECT_FALSE(Finish(catalog.Load<std::string>("menu")).Succeeded());

    bool renewed = false;
    // Waits for a frame before it sets the flag, so transformLocation finds renewed true only if
    // the hook was awaited to its end.
    struct Renewal {
        static Task Run(bool* done) {
            co_await NextFrame();
            *done = true;
        }
    };
    catalog.prepareDownload = [&renewed] { return Renewal::Run(&renewed); };
    catalog.transformLocation = [&](const std::string& location) {
        EXPECT_TRUE(renewed);
        locations.push_back(location);
        return Address() + "/signed/elsewhere";
    };
    catalog.announceRequest = [&](const std::shared_ptr<CatalogRequest>& request) {
        seen = request;
        EXPECT_EQ(request->url, Address() + "/signed/elsewhere");
        // The server has no file "elsewhere" and would answer 404, so success proves that the
        // address set here is the one used.
        request->url = Address() + "/signed/" + file;
    };
    EXPECT_TRUE(Finish(catalog.Load<std::string>("menu")).Succeeded());
    EXPECT_THAT(locations, ElementsAre("http://127.0.0.1:1/files/" + file));
    EXPECT_TRUE(seen->done);
    EXPECT_EQ(seen->status, 200);
    EXPECT_EQ(seen->bytes, 3u);
    EXPECT_EQ(seen->result, "Success");
    EXPECT_TRUE(Finish(catalog.Load<std::string>("menu")).Succeeded());
    EXPECT_EQ(locations.size(), 1u);
}

TEST_F(CatalogTest, AnInstanceGoesWithItsHandle) {
    Shop shop(Address());
    shop.Add("shop", {{"screen", "sign", "<Node name='sign'/>"}});
    Catalog& catalog = Start(shop);
    Node& wall = stage->Scene().AddChild("wall");
    InstanceHandle sign = Finish(catalog.Instantiate("sign", wall));
    ASSERT_TRUE(sign.Node());
    EXPECT_EQ(wall.Children().size(), 1u);
    sign.Release();
    EXPECT_EQ(wall.Children().size(), 0u);

    // Two ways to end too soon: cancelled is released a frame after it was asked for, while
    // homeless keeps its handle but loses the node it was to be built below.
    InstanceHandle cancelled = catalog.Instantiate("sign", wall);
    stage->Frame();
    cancelled.Release();
    InstanceHandle homeless = catalog.Instantiate("sign", wall);
    Destroy(wall);
    EXPECT_THAT(Finish(homeless).Error(), HasSubstr("gone"));
}

TEST_F(CatalogTest, MusicThatContentNamesIsHeardAsSoonAsItHasBeenDownloaded) {
    constexpr double Length = 11;
    // A square wave that changes between 0.5 and -0.5 every 100 frames, so a sounding block of 480
    // has samples far above the 0.1 that hears() looks for.
    const auto tune = TestMedia{
        .container = "ogg", .seconds = Length, .soundCodec = "libvorbis", .channels = 2, .sound = [](int64_t frame) {
            return frame / 100 % 2 ? 0.5f : -0.5f;
        }}.Make();
    Shop shop(Address());
    const std::string file =
        shop.Add("tune", {{"sound", "music/tune", {tune->begin(), tune->end()}, fmt::format("seconds='{}'", Length)}});
    Start(shop);
    Spoil(file, {"403 Forbidden"});
    LogCapture log;
    Audio& audio = stage->application.Service<Audio>();
    auto made = std::make_unique<OfflineOutput>();
    // Taken before the move: the audio owns the output from then on, and the reference stays good
    // because only the pointer moves, not the object.
    OfflineOutput& output = *made;
    audio.SetOutput(std::move(made));
    const auto hears = [&] {
        stage->Frame(0.01);
        return std::ranges::any_of(output.Render(480), [](float sample) { return std::abs(sample) > 0.1f; });
    };

    const auto clip = audio.findClip("music/tune");
    ASSERT_TRUE(clip);
    EXPECT_EQ(clip->Seconds(), Length);
    const Voice voice = audio.Play(clip);
    EXPECT_FALSE(hears());
    EXPECT_TRUE(voice.Playing());
    EXPECT_TRUE(StepUntil(hears, [] {}));
    EXPECT_LT(voice.Time(), 0.5) << "from its beginning";
    // A plain load gives up after one 403, as a test above shows, but the music is asked for
    // again.
    EXPECT_THAT(Asked(), ElementsAre(file, file)) << "one lost request is not the end of it";
}

// Good and Prices must cause no line, since the findings are compared as a whole. The mistake in
// Rows lies inside the row of a list, and Figure is missed although this test does not register
// it.
TEST_F(CatalogTest, TheCheckReadsAllContentAndTellsEverythingThatItsClassesDoNotKnow) {
    packaged["index.xml"] = R"(<package><screen name="Good" file="screens/Good.xml"/>
        <screen name="Bad" file="screens/Bad.xml"/><scene name="Lost" file="scenes/Lost.xml"/>
        <screen name="Rows" file="screens/Rows.xml"/>
        <data name="Prices" file="data/Prices.xml"/><data name="Broken" file="data/Broken.xml"/>
        <data name="Fees" file="data/Fees.xml"/></package>)";
    packaged["data/Fees.xml"] = "<Fees/>";
    packaged["screens/Rows.xml"] = "<List><row>\n<Image colour='ink'/></row></List>";
    packaged["screens/Good.xml"] = "<Node><Image sprite=''/></Node>";
    packaged["screens/Bad.xml"] = "<Node>\n<Image colour='ink'/></Node>";
    Start(Shop(Address()));
    EXPECT_THAT(
        stage->application.Service<Assets>().Check(),
        testing::UnorderedElementsAre(
            HasSubstr("screens/Bad.xml:2: "), HasSubstr("Lost"), HasSubstr("data/Broken.xml:1: Prices has no"),
            HasSubstr("data/Fees.xml:1: the game knows no data class Fees"), HasSubstr("no file begins with <Signs>"),
            HasSubstr("no file begins with <Figure>"), HasSubstr("screens/Rows.xml:2: ")));
}

TEST_F(CatalogTest, PackagedAssetsAreFoundByNameAndEachMistakeIsToldOnce) {
    Catalog& catalog = Start(Shop(Address()));
    Assets& assets = stage->application.Service<Assets>();
    EXPECT_EQ(*assets.Load<std::string>("texts/menu"), "tea and cake");
    EXPECT_EQ(assets.Load<Prices>("Prices")->tea, 3);
    EXPECT_EQ(assets.Load<AnyAsset>("Prices")->As<Prices>()->tea, 3);
    EXPECT_FALSE(assets.Load<AnyAsset>("Prices")->As<std::string>());
    EXPECT_EQ(Finish(catalog.Load<Prices>("Prices")).Result()->tea, 3) << "where an asset lies may change";

    LogCapture log;
    // The second round makes the same three mistakes and must add nothing, so three lines are
    // expected, not six.
    for (int i = 0; i < 2; ++i) {
        EXPECT_FALSE(assets.Load<std::string>("../../etc/passwd"));
        EXPECT_FALSE(assets.Load<Other>("Prices"));
        EXPECT_FALSE(assets.Load<Prices>("Broken"));
    }
    std::vector<std::string> told;
    for (const auto& line : log.Lines()) told.push_back(line.text);
    EXPECT_THAT(told,
                ElementsAre(HasSubstr("No text \"../../etc/passwd\": it is not in the package"),
                            HasSubstr("No Other \"Prices\": it is of another kind"), HasSubstr("data/Broken.xml:1: ")));
}

}  // namespace
}  // namespace engine
