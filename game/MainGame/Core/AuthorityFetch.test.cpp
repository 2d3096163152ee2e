/*
 * Drives a cached service on a simulated stage: the test decides when the server answers, and lets
 * frames pass to move time. What reaches the cache's listeners and the callers is written into one
 * string, so that a single comparison shows both who heard and in what order. The count of
 * requests shows what a step has cost.
 */
#include "MainGame/Core/AuthorityFetch.h"

#include <gtest/gtest.h>

#include "core/Application.h"
#include "core/Log.h"
#include "testing/Stage.h"

namespace MainGame {
namespace {

// A domain whose server answers when the test says so.
struct Domain : CachedDataService {
    Domain(DataCache& cache, FetchPolicy policy) : CachedDataService("Domain", cache, policy), cache(cache) {}
    TaskOf<bool> FetchAuthority() override {
        ++requests;
        // A new answer per request, so that a test can keep an old one and let it speak too late.
        reply = {};
        co_return co_await reply;
    }
    void Forget() override { cache.Clear(); }

    DataCache& cache;
    Answer<bool> reply;
    int requests = 0;
};

struct Fetches : testing::Test, Object {
    Domain& With(FetchPolicy policy) {
        cache.CacheUpdated.Clear();
        cache.ClearSilently();
        cache.CacheUpdated.Add({this, [this] { heard += "cache "; }});
        heard.clear();
        return domain.emplace(cache, policy);
    }
    Domain& Loaded(FetchPolicy policy) {
        With(policy).EnsureLoaded();
        Reply(true);
        return *domain;
    }
    void Listen(const Answer<bool>& answer, std::string name) {
        answer.Then(this, [=, this](bool succeeded) { heard += name + (succeeded ? " " : "-failed "); });
    }
    void Reply(bool succeeded) {
        domain->reply.Give(succeeded);
        // A frame of no length lets the waiting coroutines go on without ageing anything.
        stage.Frame(0);
    }
    void Pass(double seconds) {
        // Steps of 0.125 s add up exactly in binary: 1.25 s are ten frames.
        for (; seconds > 0.01; seconds -= 0.125) stage.Frame(0.125);
    }
    Answer<bool> Start(TaskOf<bool> task) {
        const Answer<bool> answer;
        // The lambda captures nothing, because it is gone before its coroutine ends; parameters
        // live on in the coroutine's frame.
        stage.application.Start([](TaskOf<bool> task, Answer<bool> answer) -> Task {
            answer.Give(co_await std::move(task));
        }(std::move(task), answer));
        return answer;
    }

    LogCapture log;
    DataCache cache;
    std::optional<Domain> domain;
    Stage stage;
    std::string heard;
};

TEST_F(Fetches, AreSharedAndAnsweredInTheDomainsOrder) {
    using enum FetchPolicy::Order;
    for (const auto& [order, expected] : {std::pair{CacheQueuedStarter, "cache second third first "},
                                          {QueuedStarterCache, "second third first cache "},
                                          {CacheStarterQueued, "cache first second third "}}) {
        Listen(With({.order = order}).EnsureLoaded(), "first");
        Listen(domain->EnsureLoaded(), "second");
        // The callback that throws stands between two others: it must be logged and must not keep
        // the third from hearing.
        domain->EnsureLoaded().Then(this, [](bool) { throw std::runtime_error("broken"); });
        Listen(domain->EnsureLoaded(), "third");
        Reply(true);
        EXPECT_EQ(heard, expected);
        EXPECT_EQ(domain->requests, 1);
    }
    EXPECT_EQ(log.Count(Severity::Warning, "[Domain] 回调异常: broken"), 3u);
}

TEST_F(Fetches, ARunOfMutationsCostsOneAndOneDuringItOneMore) {
    Loaded({.isDebounced = true});
    for (int i = 0; i < 10; ++i) {
        domain->NotifyMutation();
        Pass(0.125);
    }
    EXPECT_EQ(domain->requests, 1);
    // Ten mutations took 1.25 s, and with these 0.5 s the 1.5 s since the first are over.
    Pass(0.5);
    EXPECT_EQ(domain->requests, 2);

    domain->NotifyMutation();
    domain->RefreshFromServer();
    Reply(false);  // the wish outlives a failure
    Pass(1.25);
    EXPECT_EQ(domain->requests, 2);
    Pass(0.5);
    Reply(true);
    Pass(5);
    EXPECT_EQ(domain->requests, 3);
    EXPECT_FALSE(cache.IsDirty());
}

TEST_F(Fetches, GoStaleWithAgeOrAPatchAndRestAfterAFailure) {
    Loaded({.failureBackoffSeconds = 10});
    const auto fetchesAfter = [&](double seconds) {
        Pass(seconds);
        domain->RefreshIfStale();
        return domain->IsBusy();
    };
    EXPECT_FALSE(fetchesAfter(29));
    // 29 + 1.125 s is past the 30 s of the default policy.
    EXPECT_TRUE(fetchesAfter(1.125));
    Reply(false);
    EXPECT_TRUE(cache.IsLoaded());
    EXPECT_FALSE(fetchesAfter(1.125)) << "too early for a screen, and for what repeats itself";
    EXPECT_TRUE(fetchesAfter(9));
    Reply(true);
    cache.MarkDirty();
    EXPECT_TRUE(fetchesAfter(0));
}

TEST_F(Fetches, OneThatIsSupersededStartsOverForTheSameCallers) {
    Listen(With({}).EnsureLoaded(), "first");
    const Answer<bool> old = domain->reply;
    domain->Supersede();
    // The first request speaks up after it was stopped, and nobody may hear it.
    old.Give(true);
    Pass(1);
    EXPECT_EQ(heard, "");
    Reply(true);
    EXPECT_EQ(heard, "cache first ");
}

TEST_F(Fetches, AwaitingTheAuthorityAlwaysEnds) {
    Listen(Start(With({}).AwaitAuthoritative(true)), "silent");
    // Past the 5 s of the default timeout, while the request still runs; the next call shares it.
    Pass(5.25);
    Listen(Start(domain->AwaitAuthoritative(true)), "refused");
    Reply(false);
    Pass(0.25);
    EXPECT_EQ(heard, "silent-failed refused-failed ");

    Loaded({.isDebounced = true});
    cache.MarkDirty();
    const Answer<bool> patched = Start(domain->AwaitAuthoritative(true));
    // The debounce ends after 1.5 s and its request stays unanswered. At 4.25 s the wait has run
    // out, and true comes from the data already loaded.
    Pass(3.75);
    EXPECT_TRUE(domain->IsBusy() && !patched.IsReady());
    Pass(0.5);
    EXPECT_TRUE(patched.IsReady() && patched.Value());
}

TEST_F(Fetches, NothingOfOneSessionReachesTheNext) {
    Loaded({.isDebounced = true}).NotifyMutation();
    heard.clear();
    Listen(domain->RefreshFromServer(), "starter");
    Listen(domain->RefreshFromServer(), "queued");
    const Answer<bool> late = domain->reply;
    cache.CacheUpdated.Add({this, [this] { domain->EnsureLoaded(); }});  // an open screen
    domain->ResetForLogout();
    // Longer than the debounce begun before the logout. Neither that nor the open screen may send
    // a request now, so the count stays at 2.
    Pass(3);
    EXPECT_EQ(heard, "cache starter-failed ");
    EXPECT_EQ(domain->requests, 2);

    domain->InitializeForSession();
    const Answer<bool> next = domain->EnsureLoaded();
    late.Give(true);
    Pass(1);
    EXPECT_TRUE(domain->IsBusy() && !next.IsReady() && !cache.IsLoaded());
    Reply(true);
    EXPECT_TRUE(next.IsReady() && next.Value());
}

}  // namespace
}  // namespace MainGame
