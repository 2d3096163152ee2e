/*
 * Measures the work that one server call costs, for three different calls, by starting batches of
 * fifty in a test town and keeping the best of five rounds.
 */
#include "GameServerApi/GameServerApiHub.h"
#include "ServerConnection/TestTown.h"
#include "testing/Bench.h"
#include "testing/WorkedTime.h"

namespace ReZazerove {
namespace {

// Counts successes alone, so a failed call keeps its batch from becoming complete. The counter
// must outlive the started task.
template <class T>
engine::Task Count(ServerTask<T> call, int* answered) {
    *answered += (co_await std::move(call)).IsSuccess();
}

// Fifty calls at once, as when the game wakes up; the frames meanwhile are part of the price.
template <class T>
void Measure(TestTown& town, std::string_view name, ServerTask<T> (*call)(const GameServerApiHub&)) {
    constexpr int Calls = 50;
    GameServerApiHub hub(town.bridge->executor);
    double best = 1e9;
    for (int round = 0; round < 5; ++round) {
        int answered = 0;
        double begin = engine::WorkedMilliseconds();
        for (int i = 0; i < Calls; ++i) town.stage.application.Start(Count(call(hub), &answered));
        // Without fifty successes nothing is reported for this name.
        if (!town.RunUntil([&] { return answered == Calls; })) return;
        // From milliseconds a batch to microseconds a call: 10 ms * 1000 / 50 is 200 us.
        best = std::min(best, (engine::WorkedMilliseconds() - begin) * 1000 / Calls);
    }
    engine::bench::Report(name, best, "us");
}

}  // namespace

BENCH(serverCall) {
    TestTown town(TestTown::Rich);
    Measure<NoData>(town, "serverCall.smallest", [](const GameServerApiHub& hub) { return hub.user.NotifyVipLogin(); });
    Measure<PlayerProfileModel>(town, "serverCall.profile",
                                [](const GameServerApiHub& hub) { return hub.user.GetProfile(); });
    Measure<FriendCatalogListModel>(town, "serverCall.catalog",
                                    [](const GameServerApiHub& hub) { return hub.friends.GetFriendCatalog(); });
}

}  // namespace ReZazerove
