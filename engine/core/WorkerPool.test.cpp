/*
 * Checks that work done on pool threads comes back to the main thread, that tasks stopped midway
 * never write from a wrong one, and that loops visit each item once. Results return through the
 * application, so the tests step the Stage's frames while the workers run in real time. Loops need
 * no frames, as Complete blocks and lends its own thread.
 */
#include "core/WorkerPool.h"

#include <gtest/gtest.h>

#include <atomic>
#include <numeric>

#include "testing/Stage.h"

namespace engine {
namespace {

// Frames until the condition holds; the workers' time is real, so a few may pass.
template <class Condition>
bool FramesUntil(Stage& stage, Condition condition) {
    for (int i = 0; i < 100'000 && !condition(); ++i) {
        stage.Frame();
        std::this_thread::yield();
    }
    return condition();
}

Task Await(WorkerPool& pool, std::string& log) {
    auto main = std::this_thread::get_id();
    bool elsewhere = co_await pool.Compute([main] { return std::this_thread::get_id() != main; });
    log += elsewhere && std::this_thread::get_id() == main ? "back " : "wrong thread ";
    try {
        // The return type is spelled out because a body that only throws would give void, which
        // the job's std::optional can't hold.
        co_await pool.Compute([]() -> int { throw std::runtime_error("no board"); });
    } catch (const std::exception& error) {
        log += error.what();
    }
}

TEST(WorkerPool, BringsResultsAndErrorsBackToTheMainThread) {
    Stage stage;
    std::string log;
    auto task = stage.application.Start(Await(stage.application.Service<WorkerPool>(), log));
    EXPECT_TRUE(FramesUntil(stage, [&] { return !task.Running(); }));
    EXPECT_EQ(log, "back no board");
}

TEST(WorkerPool, AStoppedTaskOrAnEndingApplicationMissNothing) {
    std::string log;
    {
        Stage stage;
        auto& pool = stage.application.Service<WorkerPool>();
        for (int i = 0; i < 50; ++i) {
            auto task = stage.application.Start(Await(pool, log));
            if (i % 2) task.Stop();
            if (i % 5 == 0) stage.Frame();
        }
    }
    EXPECT_EQ(log.find("wrong"), std::string::npos);
}

TEST(WorkerPool, ALoopCoversEveryItemOnceAlsoWhenAllWorkersAreBusy) {
    Stage stage;
    std::atomic<bool> release = false;  // outlives the workers that wait for it
    WorkerPool pool(3);
    for (int busy = 0; busy < 2; ++busy) {
        // With all three workers blocked, Complete's own thread can still take all 125 batches of
        // the 1000 items.
        if (busy)
            for (int i = 0; i < 3; ++i) pool.Run([&] { release.wait(false); });
        for (int count : {0, 1, 7, 1000}) {
            std::vector<int> visits(static_cast<size_t>(count));
            pool.Complete(pool.Schedule(count, 8, [&](int begin, int end) {
                for (int i = begin; i < end; ++i) ++visits[static_cast<size_t>(i)];
            }));
            EXPECT_EQ(visits, std::vector<int>(static_cast<size_t>(count), 1));
        }
    }
    // Help counts a batch that threw as done, so Complete returns from its wait and rethrows
    // there.
    EXPECT_THROW(pool.Complete(pool.Schedule(20, 1,
                                             [](int begin, int) {
                                                 if (begin == 13) throw std::runtime_error("13");
                                             })),
                 std::runtime_error);
    // The pool's destructor joins its threads and would hang on those still waiting here.
    release = true;
    release.notify_all();
}

}  // namespace
}  // namespace engine
