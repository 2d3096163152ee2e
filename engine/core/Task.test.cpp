/*
 * Checks tasks by the text they leave in a diary. Coroutines append a mark as they run and another
 * when their locals are freed, so one string comparison shows both what ran and in which order.
 * The tests start tasks on a stage, move it on by frames or seconds, and compare the diary after
 * each step. Lambdas that are coroutines take references as parameters and capture nothing, since
 * the frame keeps parameters but not the lambda object.
 */
#include "core/OwnTask.h"

#include <gtest/gtest.h>

#include "core/Application.h"
#include "core/Log.h"
#include "testing/Stage.h"

namespace {
using namespace engine;

// Writes its text when it is destroyed, which makes the freeing of a coroutine's locals visible in
// the diary.
struct Note {
    std::string& diary;
    std::string text;
    ~Note() { diary += text; }
};

// Hides the type engine::Wait in this namespace, so the type has to be spelled out below. With 2
// frames it writes 0, 1, ! and then x as the Note goes.
Task Wait(std::string& diary, int frames) {
    const Note end{diary, "x"};
    for (int i = 0; i < frames; ++i) {
        diary += std::to_string(i);
        co_await NextFrame();
    }
    diary += "!";
}

TaskOf<int> Answer(int frames) {
    for (int i = 0; i < frames; ++i) co_await NextFrame();
    co_return 42;
}

TEST(Task, RunsToItsFirstWaitInsideStartAndAnEndedChildCostsNoFrame) {
    std::string diary;
    Stage stage;
    Tasks& tasks = stage.application.tasks;
    {
        // The body never begins, so there is no Note to write its x.
        const Task cold = Wait(diary, 1);
    }
    EXPECT_EQ(diary, "") << "a cold task does nothing";
    const TaskHandle handle = tasks.Start(Wait(diary, 2));
    EXPECT_EQ(diary, "0");
    stage.Frame();
    EXPECT_EQ(diary, "01");
    EXPECT_TRUE(handle.Running());
    stage.Frame();
    EXPECT_EQ(diary, "01!x");
    EXPECT_FALSE(handle.Running());

    int answer = 0;
    tasks.Start([](int& answer) -> Task {
        // Both children finish within their awaits and hand control straight back, so the sum is
        // there when Start returns.
        answer = co_await Answer(0) + co_await Answer(0);
        co_await Task();
    }(answer));
    EXPECT_EQ(answer, 84);
    EXPECT_FALSE(tasks.Start(Task()).Running()) << "an empty task is nothing to wait for";
}

TEST(Task, StoppingFreesTheInnermostLocalsFirstAndOwnedChildrenWithThem) {
    std::string diary;
    Stage stage;
    Tasks& tasks = stage.application.tasks;
    const auto parent = [](std::string& diary) -> Task {
        const Note end{diary, "parent"};
        co_await Wait(diary, 9);
    };
    TaskHandle owner = tasks.Start(parent(diary));
    owner.Stop();
    owner.Stop();
    // The 0 dates from the start. Destroying the parent's frame frees the awaited child before the
    // parent's own Note, and the second Stop finds the task ended.
    EXPECT_EQ(diary, "0xparent");

    diary.clear();
    TaskHandle shared = tasks.Start(Wait(diary, 2));
    TaskHandle watcher = tasks.Start([](TaskHandle shared) -> Task { co_await shared; }(shared));
    watcher.Stop();
    EXPECT_TRUE(shared.Running()) << "whoever only watches does not take it along";
    watcher = tasks.Start([](TaskHandle shared, std::string& diary) -> Task {
        co_await shared;
        diary += "seen";
    }(shared, diary));
    stage.Frame();
    stage.Frame();
    EXPECT_EQ(diary, "01!xseen") << "the watcher goes on in the same frame";
}

TEST(Task, ThatStopsItselfRunsOnToItsNextWait) {
    std::string diary;
    Stage stage;
    TaskHandle self;
    const auto run = [](TaskHandle& self, std::string& diary) -> Task {
        const Note end{diary, "freed"};
        co_await NextFrame();
        self.Stop();
        diary += "on ";
        // The condition is not even asked: with a stop pending the await suspends, and the run
        // ends as soon as control returns to it.
        co_await Until([] { return true; });
        diary += "never";
    };
    self = stage.application.tasks.Start(run(self, diary));
    stage.Frame();
    EXPECT_EQ(diary, "on freed");
    stage.Frame();
    EXPECT_EQ(stage.application.tasks.Waiting(), 0u);
}

TEST(Task, ThatIsOwnedStopsWithItsOwnerAndWhenAnotherTakesItsPlace) {
    std::string diary;
    Stage stage;
    Tasks& tasks = stage.application.tasks;
    {
        std::vector<OwnTask> owned;
        owned.push_back(tasks.Start(Wait(diary, 9)));
        owned.emplace_back(tasks.Start(Wait(diary, 9)));  // moves the first
        EXPECT_EQ(diary, "00");
        // The new task writes its 0 before the assignment stops the old one, hence the x at the
        // end.
        owned[0] = tasks.Start(Wait(diary, 9));
        EXPECT_EQ(diary, "000x");
        // Erasing moves the second task into the first place; the one that stood there stops, the
        // moved one runs on.
        owned.erase(owned.begin());
        EXPECT_EQ(diary, "000xx");
        EXPECT_TRUE(owned[0].Running());
    }
    EXPECT_EQ(diary, "000xxx");
}

TEST(Task, IsFreedAfterTheConditionThatStopsIt) {
    std::string diary;
    Stage stage;
    TaskHandle self;
    const auto run = [](TaskHandle& self, std::string& diary) -> Task {
        const Note end{diary, "freed"};
        // The first look, inside Start, returns false, so the second comes from Step. It reads its
        // own captured words after Stop, which works because the frame is destroyed after the
        // condition has returned.
        co_await Until([&self, &diary, first = true, words = std::string("stopped by its own condition ")]() mutable {
            if (std::exchange(first, false)) return false;
            self.Stop();
            diary += words;
            return true;
        });
        diary += "never";
    };
    self = stage.application.tasks.Start(run(self, diary));
    stage.Frame();
    EXPECT_EQ(diary, "stopped by its own condition freed");
}

TEST(Task, WaitsOnTheClockThatItNames) {
    std::string diary;
    Stage stage;
    Tasks& tasks = stage.application.tasks;
    const auto wait = [](std::string& diary, std::string name, Clock clock) -> Task {
        co_await Seconds(1, clock);
        diary += name;
    };
    for (auto [name, clock] :
         {std::pair{"scaled ", Clock::Scaled}, {"unscaled ", Clock::Unscaled}, {"real ", Clock::Real}})
        tasks.Start(wait(diary, name, clock));
    const auto limited = [](std::string& diary) -> Task {
        diary += co_await Until([] { return false; }, 2) ? "met " : "late ";
    };
    tasks.Start(limited(diary));
    stage.application.clocks.SetTimeScale(0);
    stage.application.Suspend();
    // Scale 0 holds the scaled clock and the suspension the unscaled one, so the real clock alone
    // passes 1.
    stage.Run(1.1);
    EXPECT_EQ(diary, "real ");
    stage.application.Resume();
    stage.Run(1.1);
    EXPECT_EQ(diary, "real unscaled ");
    stage.application.clocks.SetTimeScale(2);
    // 0.6 seconds at scale 2 make 1.2 scaled seconds, past the 1 awaited. The unscaled clock
    // stands near 1.7, still short of the limit of 2.
    stage.Run(0.6);
    EXPECT_EQ(diary, "real unscaled scaled ");
    stage.Run(0.5);
    EXPECT_EQ(diary, "real unscaled scaled late ");
}

TEST(Task, TellsForHowLongNobodyNeedsAFrame) {
    Stage stage;
    Tasks& tasks = stage.application.tasks;
    const auto wait = [](double seconds, Clock clock) -> Task { co_await Seconds(seconds, clock); };
    EXPECT_GT(tasks.SecondsToNext(), 1e6);
    tasks.Start(wait(9, Clock::Real));
    tasks.Start(wait(4, Clock::Scaled));
    EXPECT_NEAR(tasks.SecondsToNext(), 4, 1e-6);
    stage.application.clocks.SetTimeScale(2);
    EXPECT_NEAR(tasks.SecondsToNext(), 2, 1e-6);
    stage.application.clocks.SetTimeScale(0);
    EXPECT_NEAR(tasks.SecondsToNext(), 9, 1e-6) << "a paused game waits for nobody";
    stage.Frame(8);
    EXPECT_NEAR(tasks.SecondsToNext(), 1, 1e-6);
    const TaskHandle next = tasks.Start([]() -> Task { co_await NextFrame(); }());
    EXPECT_EQ(tasks.SecondsToNext(), 0);
    stage.Frame(0);
    EXPECT_FALSE(next.Running());
    EXPECT_NEAR(tasks.SecondsToNext(), 1, 1e-6);
}

TEST(Task, ExceptionReachesTheParentOrEndsThatTaskAlone) {
    // Declared before the stage and so destroyed after it: one task is still waiting at the end,
    // and its Note writes here when it is stopped.
    std::string diary;
    LogCapture log;
    Stage stage;
    const auto broken = []() -> Task {
        co_await NextFrame();
        throw std::runtime_error("no milk");
    };
    const auto parent = [](Task child, std::string& diary) -> Task {
        try {
            co_await std::move(child);
        } catch (const std::runtime_error& error) {
            diary = error.what();
        }
    };
    stage.application.tasks.Start(parent(broken(), diary));
    stage.application.tasks.Start(broken());
    const TaskHandle other = stage.application.tasks.Start(Wait(diary, 3));
    diary.clear();
    stage.Frame();
    // The parent was started first, so it sets the diary before the other task appends its 1; the
    // other way round the 1 would be overwritten.
    EXPECT_EQ(diary, "no milk1");
    EXPECT_TRUE(other.Running());
    // The error that the parent caught is not logged; the one line comes from the task that had no
    // parent.
    EXPECT_EQ(log.Lines().size(), 1u);
}

TEST(Task, WokenByASignalOnceAndNeverAfterItsEnd) {
    engine::Wait kept;
    int runs = 0;
    Stage stage;
    const auto run = [](engine::Wait& kept, int& runs) -> Task {
        while (true) {
            co_await Signalled{[&](engine::Wait wait) { kept = wait; }};
            ++runs;
        }
    };
    TaskHandle task = stage.application.tasks.Start(run(kept, runs));
    const engine::Wait first = kept;
    first.Wake();
    first.Wake();
    stage.Frame();
    EXPECT_EQ(runs, 1);
    // This wait is stale by now and queues nothing. The one in kept is queued, but the stop makes
    // it stale before the frame gets to it.
    first.Wake();
    kept.Wake();
    task.Stop();
    stage.Frame();
    EXPECT_EQ(runs, 1);
}

}  // namespace
