/*
 * Tests the picture cache by itself and then the loader against a local server. The server notes
 * each name it is asked for and holds the answer until the test opens that name, so a test decides
 * which download finishes first. Answers from the loader are appended to one string, which shows
 * both their order and their absence. Server handlers share the notes and open names with the test
 * under a mutex, and the test steps frames while it waits.
 */
#include <gtest/gtest.h>

#include <condition_variable>
#include <set>

#include "ReZazeroveUI/Avatars/AvatarLoader.h"
#include "core/Log.h"
#include "graphics/Bitmap.h"
#include "graphics/Texture.h"
#include "nettesting/TestServer.h"
#include "testing/Stage.h"
#include "testing/Waiting.h"

namespace {
using namespace ReZazerove;

TEST(AvatarCaches, WhatMattersLeastGoesFirst) {
    LogCapture log;
    AvatarCache cache;
    const auto picture = std::make_shared<const Sprite>();
    const auto add = [&](const char* prefix, int count, int property) {
        for (int i = 0; i < count; ++i) cache.Add(prefix + std::to_string(i), picture, property);
    };
    // Ninety and ten pictures reach the common limit of 100, and pool 8 is full with its ten.
    add("a", 90, 1);
    add("b", 10, 8);
    EXPECT_EQ(cache.TotalEntries(), 100u);
    // Pool 4 does not exist, so the search goes on to pool 8 and makes b0 its most recently used
    // entry.
    EXPECT_TRUE(cache.GetCache("b0", 4)) << "found in another pool, and used just now";
    // One more picture exceeds the common limit. Pool 8 has the highest number, so it gives up its
    // oldest, which is now b1.
    add("c", 1, 3);
    EXPECT_TRUE(cache.GetCache("b0"));
    EXPECT_FALSE(cache.GetCache("b1"));
    EXPECT_EQ(cache.TotalEntries(), 100u);
    // Pool 11 holds one picture, so d1 pushes out d0.
    add("d", 2, 11);
    EXPECT_FALSE(cache.GetCache("d0")) << "a pool of one";
    EXPECT_TRUE(cache.GetCache("d1"));
    EXPECT_TRUE(cache.Remove("d1"));
    EXPECT_FALSE(cache.Remove("d1", 11));
    cache.Clear();
    // Picture 101 does not fit a pool of 100, and the oldest, a0, makes way.
    add("a", 101, 1);
    EXPECT_FALSE(cache.GetCache("a0"));
    EXPECT_EQ(cache.TotalEntries(), 100u);
}

// A server that holds its answers back until the test lets them go.
struct Avatars : testing::Test {
    LogCapture log;
    std::mutex mutex;
    std::condition_variable changed;
    std::vector<std::string> asked;
    std::set<std::string> open;
    bool ending = false;
    TestServer server{[this](TestServer::Connection& client) {
        while (true) {
            const std::string request = client.ReadRequest();
            if (request.empty()) return;
            // Skips the five characters of "GET /" and reads to the next space, so "GET /b
            // HTTP/1.1" gives "b".
            const std::string name = request.substr(5, request.find(' ', 5) - 5);
            {
                std::unique_lock lock(mutex);
                // The name is noted before the wait, so Asked also counts requests whose answers
                // are still held back.
                asked.push_back(name);
                changed.wait(lock, [&] { return ending || open.contains(name) || open.contains("all"); });
            }
            // These fail at different steps: missing in the HTTP answer, text in decoding, and
            // huge because 3000 pixels exceed the 2048 allowed for a side.
            if (name == "missing")
                client.Answer("", "404 Not Found");
            else if (name == "text")
                client.Answer("no picture");
            else
                client.Answer(EncodePng(Bitmap({name == "huge" ? 3000 : 32, 32}, Color::Hex(0xFFC93F))));
        }
    }};
    Stage stage;
    AvatarLoader& loader = *AvatarLoader::Instance();
    std::string answers;

    ~Avatars() override {
        const std::lock_guard lock(mutex);
        // Handlers that still wait are let go before the members they use are destroyed.
        ending = true;
        changed.notify_all();
    }
    // The name is captured by value, because the answer may come after this call has returned. A
    // picture of the wrong size would add a question mark.
    void Load(const std::string& name, int priority = 0) {
        loader.Load(server.Address("http", "/" + name),
                    {&loader,
                     [=, this](const SpriteRef& avatar) {
                         answers += name + (avatar->texture->Size() == glm::ivec2(32) ? " " : "? ");
                     }},
                    priority, {&loader, [=, this](const std::string&) { answers += "no-" + name + " "; }});
    }
    void Open(const std::string& name) {
        const std::lock_guard lock(mutex);
        open.insert(name);
        changed.notify_all();
    }
    std::vector<std::string> Asked() {
        const std::lock_guard lock(mutex);
        return asked;
    }
    template <class Condition>
    void Wait(const Condition& condition) {
        EXPECT_TRUE(StepUntil(condition, [&] { stage.Frame(0); })) << answers;
    }
};

TEST_F(Avatars, ThreeAtATimeAndTheImportantOnesFirst) {
    // The first three take the places and d waits. The urgent request comes last but has the lower
    // number, so it overtakes d.
    for (const char* name : {"a", "b", "c", "d"}) Load(name, 5);
    Load("urgent", 1);
    Wait([&] { return Asked().size() == 3; });
    Open("b");
    Wait([&] { return Asked().size() == 4; });
    EXPECT_EQ(answers, "b ");
    EXPECT_EQ(Asked().back(), "urgent");
    // The places are held by a, c and urgent, so even a cached picture has to queue.
    Load("b");
    EXPECT_EQ(answers, "b ") << "it waits for its turn, though it is cached";
    // This drops d and stops a and c. The queue is looked at within the same call, which answers b
    // from the cache.
    loader.ClearRequestByPriority(5);
    EXPECT_EQ(answers, "b b ") << "then it comes at once";
    Open("all");
    Wait([&] { return answers.ends_with("urgent "); });
    EXPECT_EQ(answers, "b b urgent ") << "nobody hears of what was taken back";
    // The server saw a, b, c and urgent, but never d.
    EXPECT_EQ(Asked().size(), 4u);
}

TEST_F(Avatars, AListenerMayTakeBackWhatHeWaitedForWithoutLosingAPlace) {
    // The listener clears the priority of its own request while that request is being answered.
    loader.Load(server.Address("http", "/a"), {&loader, [this](const SpriteRef&) { loader.ClearRequestByPriority(1); }},
                1);
    for (const char* name : {"b", "c", "d", "e"}) Load(name, 2);
    Wait([&] { return Asked().size() == 3; });
    Open("a");
    // The fourth request is d, which shows that the place of a was given back.
    Wait([&] { return Asked().size() == 4; });
    // Stops b, c and d and drops e, so all three places are free for the last one.
    loader.ClearRequestByPriority(2);
    Load("last");
    Open("all");
    Wait([&] { return answers.ends_with("last "); });
    EXPECT_EQ(answers, "last ") << "all others were taken back";
}

TEST_F(Avatars, WhatIsNoPictureIsRefusedAndBlocksNobody) {
    Open("all");
    // Four requests share three places, so the good one is loaded only if a failed one gives its
    // place back.
    for (const char* name : {"missing", "text", "huge", "good"}) Load(name);
    Wait(
        [&] { return answers.find(" good ") != answers.npos && std::count(answers.begin(), answers.end(), ' ') == 4; });
    for (const char* name : {"no-missing ", "no-text ", "no-huge "})
        EXPECT_NE(answers.find(name), answers.npos) << name;
    answers.clear();
    loader.Load("file:///etc/passwd", {}, 0, {&loader, [this](const std::string&) { answers += "refused "; }});
    loader.Load("", {}, 0, {&loader, [this](const std::string& reason) { answers += reason; }});
    // The empty address is answered before Load returns, while the other refusal may come earlier
    // or later, so both orders count.
    Wait([&] { return answers == "URL为空refused " || answers == "refused URL为空"; });
}

}  // namespace
