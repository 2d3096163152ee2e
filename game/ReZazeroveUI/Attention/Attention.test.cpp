/*
 * Runs a random crowd against Attention and checks each start against a second, simpler statement
 * of the rules. Guests wait through Take, while covers and tutorials push in through Seize; the
 * crowd records them in its own list and counters. Begin compares a guest who was let in with
 * those records, and Teach does the same for IsClear. Play drives the frames, then removes the
 * obstacles and expects the crowd to drain.
 */
#include "ReZazeroveUI/Attention/Attention.h"

#include <gtest/gtest.h>

#include <list>

#include "ReZazerove/Contracts/IModalGate.h"
#include "ReZazerove/ServiceContainer.h"
#include "core/Now.h"
#include "core/maths/Random.h"
#include "testing/Stage.h"

namespace {
using namespace ReZazerove;
using Rank = Attention::Rank;

// People who come, wait, are stopped and let go at random, in a scene that closes now and then. It keeps books of its
// own, and holds what begins against them.
struct Crowd {
    struct Gate : IModalGate {
        bool CanShowModal() const override { return isOpen; }
        bool isOpen = true;
    };
    struct Guest {
        Rank rank;
        double calmSeconds;
        bool wants = true, begun = false;
        double troubledAt = 0;  // when it last was not his moment
    };
    // In the books for as long as its task lives.
    struct Ticket {
        // Added at the end, so the list stays in order of arrival. A list's iterators survive the
        // coming and going of others, so place stays good until this ticket erases it.
        Ticket(Crowd& crowd, Guest guest) : crowd(crowd), place(crowd.guests.insert(crowd.guests.end(), guest)) {}
        Ticket(const Ticket&) = delete;
        ~Ticket() { crowd.guests.erase(place); }
        Guest* operator->() { return &*place; }
        Crowd& crowd;
        std::list<Guest>::iterator place;
    };

    Stage stage;
    Random random;
    Gate gate;
    std::list<Guest> guests;
    std::vector<TaskHandle> tasks;
    int covers = 0, tutorials = 0;  // of those who did not ask
    int turns = 0, steps = 0;

    explicit Crowd(uint64_t seed) : random(seed) {
        // A fresh container for each crowd, as the gate is registered by address and dies with the
        // crowd.
        ServiceContainer::SetDefault(std::make_shared<ServiceContainer>());
        ServiceContainer::Default().Register<IModalGate>(&gate);
    }

    bool IsCovered() const { return covers > 0 || std::ranges::any_of(guests, &Guest::begun); }
    bool IsMomentFor(const Guest& guest) const {
        // A guest who has begun or a cover shuts everybody out; a tutorial alone still lets PopUp
        // and Question through. A closed gate stops all but Question.
        const bool mayCome = !IsCovered() && (tutorials == 0 || guest.rank >= Rank::PopUp);
        return mayCome && guest.wants && (gate.isOpen || guest.rank == Rank::Question);
    }
    // Somebody who could begin at once.
    static bool IsReady(const Crowd& crowd, const Guest& guest) {
        // Guests who need some calm first are left out, since passing over them is right while
        // their time still runs.
        return !guest.begun && guest.calmSeconds == 0 && crowd.IsMomentFor(guest);
    }

    void Begin(Guest& guest) {
        ++turns;
        // The checks come before begun is set: once it is, the screen counts as covered and nobody
        // would seem ready any more.
        EXPECT_TRUE(IsMomentFor(guest));
        EXPECT_GE(Now(Clock::Unscaled) - guest.troubledAt, guest.calmSeconds - 1e-6);
        for (const Guest& other : guests) {
            // Those behind this guest in the list came later, so the comparison among equals ends
            // here.
            if (&other == &guest) break;
            EXPECT_FALSE(other.rank == guest.rank && IsReady(*this, other)) << "who came first goes first";
        }
        for (const Guest& other : guests) EXPECT_FALSE(other.rank > guest.rank && IsReady(*this, other));
        guest.begun = true;
    }

    // The condition refers to the ticket rather than to a copy, so Play can change the guest's
    // mind while he waits.
    static Task Visit(Crowd& crowd, Guest wanted, double seconds) {
        Ticket guest(crowd, wanted);
        const Attention::Turn turn = co_await Attention::Current().Take(
            {"guest", wanted.rank, [&] { return guest->wants; }, wanted.calmSeconds});
        crowd.Begin(*guest.place);
        // The tutorial takes its turn while the guide still holds his, so its first step has to
        // wait until he lets go.
        if (wanted.rank == Rank::Guide && seconds > 0.5)
            crowd.tasks.push_back(Application::Current().Start(Teach(crowd)));
        co_await Seconds(seconds);
    }

    // Counts by scope, so a task that is stopped midway also takes its number back.
    struct Count {
        explicit Count(int& number) : number(number) { ++number; }
        Count(const Count&) = delete;
        ~Count() { --number; }
        int& number;
    };
    static Task Cover(Crowd& crowd, double seconds) {
        const Count cover(crowd.covers);
        const Attention::Turn turn = Attention::Current().Seize("cover");
        co_await Seconds(seconds);
    }
    // A tutorial, whose steps pass over nobody who waits.
    static Task Teach(Crowd& crowd) {
        const Count tutorial(crowd.tutorials);
        const Attention::Turn turn = Attention::Current().Seize("tutorial", Attention::Lets::PopUps);
        for (int step = 0; step < 3; ++step) {
            // IsClear is asked anew for each step, because pop-ups may have come in since the last
            // one.
            co_await Until([] { return Attention::Current().IsClear(); });
            ++crowd.steps;
            EXPECT_FALSE(crowd.IsCovered());
            for (const Guest& guest : crowd.guests) EXPECT_FALSE(guest.rank >= Rank::PopUp && IsReady(crowd, guest));
            // Awaited, so this cover's turn and count are both gone before the next step looks.
            co_await Cover(crowd, 0.3);
        }
    }

    void Come() {
        // The calm of a new guest starts at his arrival, as it does in Waiting, hence troubledAt
        // is now. Stays run up to 0.6 seconds, so only the longest guides pass the 0.5 that starts
        // a tutorial.
        const Guest guest{.rank = static_cast<Rank>(random.Range(4)),
                          .calmSeconds = random.Chance(0.3) ? 0.4 : 0,
                          .wants = random.Chance(0.8),
                          .troubledAt = Now(Clock::Unscaled)};
        tasks.push_back(stage.application.Start(Visit(*this, guest, random.Real(0, 0.6f))));
    }
    void Frame() {
        // Brought up to date before the frame runs, because Begin reads troubledAt during it.
        for (Guest& guest : guests)
            if (!guest.begun && !IsMomentFor(guest)) guest.troubledAt = Now(Clock::Unscaled);
        stage.Frame();
    }
    void Play(int frames) {
        for (int frame = 0; frame < frames; ++frame) {
            // A chance of 0.08 over 4000 frames brings about 320 guests at most, fewer whenever
            // twelve are already there.
            if (guests.size() < 12 && random.Chance(0.08)) Come();
            if (random.Chance(0.01)) tasks.push_back(stage.application.Start(Cover(*this, random.Real(0, 1))));
            if (random.Chance(0.02)) gate.isOpen = !gate.isOpen;
            for (Guest& guest : guests)
                if (random.Chance(0.02)) guest.wants = !guest.wants;
            // May hit a waiting guest, one with his turn, a cover or a tutorial; each must let go
            // without help.
            if (!tasks.empty() && random.Chance(0.03)) tasks[random.Range(static_cast<int>(tasks.size()))].Stop();
            std::erase_if(tasks, [](const TaskHandle& task) { return !task.Running(); });
            Frame();
        }
        // With the gate open and everybody willing, nothing lasting stands in the way. The loop
        // allows 1800 frames and ends early once the list is empty.
        gate.isOpen = true;
        for (Guest& guest : guests) guest.wants = true;
        for (int frame = 0; frame < 60 * 30 && !guests.empty(); ++frame) Frame();
        EXPECT_TRUE(guests.empty()) << "nobody waits for ever";
    }
};

}  // namespace

TEST(Attention, IsGivenToOneAtATimeInOrderAndAtTheRightMoment) {
    int turns = 0, steps = 0;
    // Stops after the first seed that fails, and the trace names it, so the run can be repeated
    // with that seed alone.
    for (uint64_t seed = 1; seed <= 12 && !testing::Test::HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        Crowd crowd(seed);
        crowd.Play(4000);
        turns += crowd.turns, steps += crowd.steps;
    }
    // Guards against an empty success: the checks sit inside turns and steps, so a run without
    // them would pass. Over twelve seeds this asks for some 84 turns each.
    EXPECT_GT(turns, 1000);
    EXPECT_GT(steps, 50);
}
