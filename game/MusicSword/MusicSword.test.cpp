/*
 * Checks the music game in three ways. The rules of boxes, arc and tuning are tested by
 * themselves. Rehearsal takes the shapes, the speed and the schedule of a prepared song and plays
 * it with simulated hands, so that each level can be judged without its running time. GymRound
 * drives the real game on a stage, through Enter, Begin and the helpers of the road. What a test
 * changes in a held asset must be changed before the round that is to use it starts.
 */
#include "MusicSword/MusicSword.road.h"

#include <gmock/gmock.h>

#include "MiniGames/Rounds.test.h"
#include "MusicSword/View/Backgrounds.h"
#include "ReZazeroveUI/Audio/AudioManager.h"
#include "assets/Catalog.h"
#include "audio/SoundStream.h"
#include "device/TestDevice.h"
#include "localserver/World.h"

namespace MusicSword {
namespace {
using namespace Road;

// Kept in memory, so that each round finds it as it was left.
struct LevelTable {
    AssetHandle<MusicSwordLevelConfigSO> held =
        Application::Current().Service<Catalog>().Load<MusicSwordLevelConfigSO>("MusicSword/Levels");
    std::vector<MusicSwordLevelEntry> hidden;
};
// A swap with a list that starts empty: the first call takes the levels away and the second brings
// them back, so it serves to spoil as well as to mend.
void HideOrShowLevels(GameStage& stage) {
    auto& table = stage.App().Service<LevelTable>();
    stage.Await("the table", [&] { return table.held.Done(); });
    table.held.Result()->levelConfigs.swap(table.hidden);
}

// Notes fall over the whole height of every screen.
BoardPlace PlaceOfTheFall(GameStage& stage) {
    // The width is that of the area, the height that of the screen.
    const Box screen{{0, 0}, stage.Ui().Screen()}, area = OnScreen(stage, stage["area"].node);
    return {{{area.min.x, screen.min.y}, {area.max.x, screen.max.y}}, screen};
}

INSTANTIATE_TEST_SUITE_P(Gym, RoundTroubles,
                         testing::Values(RoundRow{.venue = Gym,
                                                  .win = CutToTheEnd,
                                                  .spoil = HideOrShowLevels,
                                                  .mend = HideOrShowLevels,
                                                  .complaint = "关卡表或随机池为空",
                                                  .board = PlaceOfTheFall}));

// ---- Rules

Corners Upright(glm::vec2 low, glm::vec2 high) {
    // Lower left, upper left, upper right, lower right.
    return {low, {low.x, high.y}, high, {high.x, low.y}};
}

TEST(Boxes, MeetWhenTheyTouchAlsoBetweenTwoFrames) {
    // The block at x 0 to 1 lies clear of both places of the sword, at -3 to -2.5 and 2.5 to 3, so
    // only the way between them can hit it.
    const Corners left = Upright({-3, 0}, {-2.5f, 2}), right = Upright({2.5f, 0}, {3, 2});
    const Obb2D sword = Obb2D::FromCorners(right), between = Obb2D::FromCorners(Upright({0, 1}, {1, 2}));
    EXPECT_TRUE(SweepHit(left, right, between, between.Center));
    EXPECT_FALSE(SweepHit(right, right, between, between.Center));
    // The last argument is where the block's centre was before: from 4 to -2.5 it passes the
    // sword, which stands at 0 to 2.
    const Obb2D below = Obb2D::FromCorners(Upright({2, -3}, {3, -2}));
    EXPECT_TRUE(SweepHit(right, right, below, {2.5f, 4})) << "it fell through the sword in one frame";

    // The two boxes share just the corner (3, 2), and that counts.
    EXPECT_TRUE(OverlapObbObb(sword, Obb2D::FromCorners(Upright({3, 2}, {4, 3}))));
    // From the block's lower edge at 7 down to the sword's top at 2. There is no distance for a
    // block beside the sword or already below it, as the next two lines ask.
    EXPECT_EQ(TryGetVerticalContactDistance(sword, Obb2D::FromCorners(Upright({2, 7}, {3, 8}))), 5);
    EXPECT_FALSE(TryGetVerticalContactDistance(sword, between));
    EXPECT_FALSE(TryGetVerticalContactDistance(sword, below));
    // Its peak at x 0 is not under the block, which begins at x 0.5. There the diamond's edge is
    // 0.5 high, so a block at 3 falls 2.5.
    const Obb2D diamond = Obb2D::FromCorners({{{0, -1}, {-1, 0}, {0, 1}, {1, 0}}});
    EXPECT_NEAR(*TryGetVerticalContactDistance(diamond, Obb2D::FromCorners(Upright({0.5f, 3}, {2, 4}))), 2.5f, 1e-5);
}

TEST(SwordArc, LiesFlatAtItsEndsAndStandsAtRestInTheMiddle) {
    // x runs from right to left: 0 puts the sword's tip at 250 and 1 at -250.
    for (const auto& [x, tip] : {std::pair(0.0f, glm::vec2(250, -100)), {0.5f, {0, 50}}, {1.0f, {-250, -100}}})
        EXPECT_NEAR(glm::distance(SwordArc().EvaluatePose(x).Place({0, 50}), tip), 0, 1e-3) << x;
    EXPECT_NEAR(SwordArc{.trajectoryM = 1}.EvaluatePose(0).degrees, 0, 1e-3);
    // Half of a circle with radius 2, which is 2 pi.
    EXPECT_NEAR(EllipticArcLength(2, 2, 1, 0), 6.2832, 1e-3);
    const MusicSwordConfigSO round{.swordEllipseA = 1, .swordEllipseB = 1};
    // Half pi, a quarter of the unit circle, less 1.
    EXPECT_NEAR(round.GetXPositionTimeOffset(0), 0.5708, 1e-3);
    EXPECT_EQ(round.GetXPositionTimeOffset(0, 1, 1, 1), 0);
}

TEST(Tuning, FiltersBeatsRepeatsLevelsAndFillsInDefaults) {
    MusicTrackSO track;
    track.beats = {{.score = 0}, {.score = 0.5f}, {.score = 1}};
    // Thresholds up to 0 keep all three beats and 0.0001 drops the one with score 0. At 1.5 the
    // beat with score 1 still stays, so a threshold above 1 acts like 1.
    for (const auto& [threshold, kept] : {std::pair(-0.5f, 3u), {0.0f, 3u}, {0.0001f, 2u}, {1.5f, 1u}}) {
        track.beatScoreThreshold = threshold;
        EXPECT_EQ(track.EffectiveBeats().size(), kept) << threshold;
    }
    // The three beats are still in the list, but they no longer count.
    track.manualOverride = true;
    EXPECT_TRUE(track.EffectiveBeats().empty());

    MusicSwordLevelConfigSO table;
    // An empty table has no level to repeat and answers with none.
    EXPECT_FALSE(table.GetLevelConfigByLevel(1));
    table.levelConfigs.resize(3);
    // With three entries, level 4 is the first again and level 8 the second, since 7 leaves 1 when
    // divided by 3. Level 0 gets the first too.
    for (const auto& [level, index] : {std::pair(0, 0), {3, 2}, {4, 0}, {8, 1}})
        EXPECT_EQ(table.GetLevelConfigByLevel(level) - table.levelConfigs.data(), index) << level;
    const MusicSwordLevelEntry& fresh = table.levelConfigs[0];
    EXPECT_LE(fresh.scoreTarget, fresh.totalBlockCount * MusicSwordConfigSO().scorePerHit) << "a new level can be won";

    MusicBlockTypeSO type;
    // The 7 is kept; the speed that is not given and the negative force are filled in with 80 and
    // 300.
    type.shatterParams = {.splitHorizontalSpeed = 7, .explodeForce = -1};
    const ShatterParams params = type.EffectiveShatterParams({});
    EXPECT_EQ(std::tuple(params.splitHorizontalSpeed, params.splitVerticalSpeed, params.explodeForce),
              std::tuple(7, 80, 300));
}

// ---- Rounds

struct GymRound : testing::Test {
    void Enter(int level) {
        stage.frameSeconds = 0.05;
        Arrange(stage.LogInAs(Rich), Gym, level);
        GoToVenue(stage, Gym);
    }
    // Comes back in the lead-in, before the first block has to be cut.
    void Begin(int level) {
        Enter(level);
        StartRound(stage);
        AwaitMusic(stage);
    }
    // The very asset that the game will load, to read or to spoil.
    template <class T>
    AssetPtr<T> Hold(const std::string& key) {
        const auto handle = stage.App().Service<Catalog>().Load<T>(key);
        // The handle stays until the test ends, so the asset remains loaded and a change in it is
        // what the next round finds.
        held.push_back(handle);
        stage.Await(key, [&] { return handle.Done(); });
        return handle.Result();
    }
    static std::vector<MusicBlockView*> ShownBlocks() {
        std::vector<MusicBlockView*> shown;
        Application::Current().world.Scene().EachInSubtree<MusicBlockView>([&](MusicBlockView& view) {
            // Views of blocks that are through may still be in the scene, and they do not count.
            if (view.Running()) shown.push_back(&view);
        });
        return shown;
    }
    static std::vector<float> Heights() {
        std::vector<float> heights;
        for (const auto& block : TheGame().BlockSpawner().ActiveBlocks())
            heights.push_back(block.view->node.WorldPosition().y);
        return heights;
    }

    // Declared before the handles, so that it is destroyed after them.
    GameStage stage;
    std::vector<Operation> held;
};

struct GymTiming : GymRound, testing::WithParamInterface<int> {};

// Judged by the place of the voice in its clip, and by the beat map: neither is what the blocks are moved by.
TEST_P(GymTiming, EachBlockReachesTheSwordWithinAFrameOfItsBeat) {
    Enter(60);
    const auto track = Hold<MusicTrackSO>("MusicSword/Tracks/last-lap-13");
    // The entry of level 60. No score reaches this target, so the song plays to its last note and
    // the round is lost, as the revival below needs.
    Hold<MusicSwordLevelConfigSO>("MusicSword/Levels")->levelConfigs[59].scoreTarget = 99999;
    const double frame = stage.frameSeconds = 1.0 / GetParam();
    std::vector<double> heard;
    const AudioSource& voice = *TheGame().node.Get<AudioSource>();
    TheGame().BlockHit.Add({&TheGame(), [&](const CollisionResult&) { heard.push_back(voice.Time()); }});
    const auto expectAllOnTheirBeats = [&](size_t least) {
        ASSERT_GE(heard.size(), least);
        for (size_t i = 0; i < heard.size(); ++i) {
            // A hit may come up to one frame after its beat, here about 33 milliseconds at 30
            // frames, with one more millisecond of tolerance at both ends.
            const double late = heard[i] - track->GetBeatTime(track->beats[i].beatIndex);
            ASSERT_TRUE(late > -0.001 && late < frame + 0.001) << "block " << i << " is late by " << late;
        }
        // Emptied for the next call, which starts at the first beat again, because a revived song
        // begins anew.
        heard.clear();
    };

    StartRound(stage);
    AwaitMusic(stage);
    ASSERT_EQ(TheGame().State(), GameState::Preparing);
    // A pause in the lead-in must lead back to the lead-in, not into the song.
    Pause(stage);
    stage.Run(1.37);
    Resume(stage);
    ASSERT_EQ(TheGame().State(), GameState::Preparing);

    Cut(stage, 12);  // he pauses in a rest of the tune, where his hand is free
    // Goes on cutting until the next block is more than 0.75 seconds away.
    CutUntil(stage, [] { return NextBlock()->due.hitTime - TheGame().BeatPlayer().MusicTime() > 0.75; });
    Pause(stage);
    const auto heights = Heights();
    stage.Run(2.11);
    // Compared exactly: while the game is paused, no block may move at all.
    EXPECT_EQ(Heights(), heights);
    stage.Tap("PausePanel/resume");

    Cut(stage, 30);
    // The app is away for 90 seconds with the song running, and the blocks after that must still
    // meet their beats.
    stage.Suspend(90s);
    CutToTheEnd(stage);
    EXPECT_EQ(TheGame().MissCount(), 0);
    expectAllOnTheirBeats(track->beats.size());

    Revive(stage);
    CutToTheEnd(stage);
    expectAllOnTheirBeats(30);
    // The clock runs on through the revival, which adds 20 seconds to the length of the round.
    EXPECT_NEAR(TheGame().CurrentGameState().elapsedTime, TheGame().Config().EffectiveGameDuration + 20, 2 * frame);
}
INSTANTIATE_TEST_SUITE_P(FramesASecond, GymTiming, testing::Values(30, 60));

// How much sharper the sound is just after a moment than just before it.
double Attack(const AudioClip& clip, double seconds) {
    // 20 milliseconds on each side of the moment.
    constexpr int64_t Window = SampleRate / 50;
    const int64_t from = std::llround(seconds * SampleRate) - Window;
    const auto stream = std::static_pointer_cast<SoundStream>(clip.Open(from));
    // Nobody plays this stream, so it is filled by hand; the two blocks have to cover both
    // windows.
    for (int block = 0; block < 2; ++block) stream->FillOne();
    // Starting at 1 keeps the division below defined when there is silence before the moment.
    double energy[2] = {1, 1}, last = stream->At(from).samples[0];
    for (int64_t i = 0; i < 2 * Window; ++i) {
        const double sample = stream->At(from + i).samples[0];
        // Sums the squared steps from sample to sample, so a sudden change weighs more than a loud
        // but even tone. The index is 0 before the moment and 1 after it.
        energy[i / Window] += std::pow(sample - std::exchange(last, sample), 2);
    }
    return energy[1] / energy[0];
}

// ---- Who wins a song

int32_t PointsOf(const MusicBlockSpawner::ScheduledBeat& due) {
    // Indexed by the type, which must be 0 to 3: a beat of type 1 is worth 30.
    constexpr int32_t Points[] = {10, 30, 20, 10};
    return Points[due.beat.beatType];
}

// Says where the sword goes in each frame, and may look at the note that comes next.
using Hand = std::function<float(double now, float x, const MusicBlockSpawner::ScheduledBeat* next)>;
constexpr float HandFrames = 30;  // a second

// What hands get out of the song that has been prepared, by the game's own shapes but without its frames.
class Rehearsal {
public:
    Rehearsal() {
        MusicBlockSpawner& spawner = TheGame().BlockSpawner();
        // Spawned to be measured: the half sizes of its box serve for all notes in At.
        spawner.SpawnBlock(0);
        block = Obb2D::FromCorners(WorldCorners(spawner.ActiveBlocks().back().view->node));
        speed = spawner.BlockFallSpeed();
        bottom = WorldCorners(*Application::Current().world.Scene().FindDeep("area"))[0].y;
        for (size_t i = 0; i < poses.size(); ++i) {
            poses[i] = Sword().GetPoseCorners(static_cast<float>(i) / (poses.size() - 1));
            // A block whose centre is higher than this is passed over in Play without a test.
            for (const glm::vec2 corner : poses[i]) reach = std::max(reach, corner.y + 0.1f);
        }
        // Lets a block down from height 5 onto the sword at its target: a fall of 6 gives -1, the
        // height of its centre on the beat.
        for (const auto& due : spawner.Schedule())
            notes.push_back({&due, Top - *TryGetVerticalContactDistance(SwordAt(due.targetSwordX), At(due, Top))});
    }

    int32_t All() const {
        return Points([](const auto&) { return true; });
    }
    // Of the notes that fall onto a sword which stands still there, before so many seconds are over.
    int32_t Stand(float x, double seconds) const {
        // Asks only whether the block comes down on the sword, so no frames need to be played.
        return Points([&, sword = SwordAt(x)](const auto& due) {
            return due.hitTime < seconds && TryGetVerticalContactDistance(sword, At(due, Top));
        });
    }
    // Whatever is cut before `revival` counts twice: that much of the song comes again.
    int32_t Play(const Hand& hand, double seconds, double revival = 0) const {
        // Steps through the song 30 times a second. In each step new notes join, the hand moves
        // the sword, and notes that are cut or have fallen out go. That relies on the notes being
        // in the order of their spawn times.
        std::vector<Note> falling;
        auto coming = notes.begin();
        int32_t points = 0;
        float x = 0.5f;
        Corners sword = PoseAt(x);
        for (double now = 0; now < seconds; now += 1.0 / HandFrames) {
            while (coming != notes.end() && coming->due->spawnTime <= now) falling.push_back(*coming++);
            const MusicBlockSpawner::ScheduledBeat* next = nullptr;
            for (const Note& note : falling)
                if (note.due->hitTime > now - 0.15 && (!next || note.due->hitTime < next->hitTime)) next = note.due;
            x = std::clamp(hand(now, x, next), 0.0f, 1.0f);
            // Keeps the sword of the step before, as the sweep needs both ends of its way.
            const Corners before = std::exchange(sword, PoseAt(x));
            std::erase_if(falling, [&](const Note& note) {
                // Above its meeting height before the beat and below it afterwards: at a speed of
                // 4, half a second early means 2 higher.
                const float y = note.meetsAt + speed * static_cast<float>(note.due->hitTime - now);
                if (y > reach) return false;
                const Obb2D box = At(*note.due, y);
                // One step earlier the block was higher by a thirtieth of its speed, and the sweep
                // covers that way as well.
                const bool isCut =
                    SweepHit(before, sword, box, box.Center + glm::vec2(0, speed / HandFrames)).has_value();
                if (isCut) points += PointsOf(*note.due) * (now < revival ? 2 : 1);
                // Gone either way, so no note can score twice.
                return isCut || y <= bottom;
            });
        }
        return points;
    }

private:
    static constexpr float Top = 5;
    struct Note {
        // Points into the spawner's schedule, so a Rehearsal must not be used once another level
        // is prepared.
        const MusicBlockSpawner::ScheduledBeat* due;
        float meetsAt;
    };
    static const SwordController& Sword() { return TheGame().Sword(); }
    // Takes the nearest of 1001 poses: x 0.2504 gives number 250.
    const Corners& PoseAt(float x) const { return poses[std::lround(x * (poses.size() - 1))]; }
    static Obb2D SwordAt(float x) { return Obb2D::FromCorners(Sword().GetPoseCorners(x)); }
    Obb2D At(const MusicBlockSpawner::ScheduledBeat& due, float y) const {
        return {.Center = {due.positionX, y}, .HalfX = block.HalfX, .HalfY = block.HalfY};
    }

    int32_t Points(const auto& counts) const {
        int32_t sum = 0;
        for (const Note& note : notes) sum += counts(*note.due) ? PointsOf(*note.due) : 0;
        return sum;
    }

    Obb2D block;
    std::array<Corners, 1001> poses;    // from one end of the arc to the other
    float speed, bottom, reach = -Top;  // the sword's highest place
    std::vector<Note> notes;            // in the order in which they come
};

// From side to side and back, so many times a second; `start` is a share of that way.
Hand Wagging(double swings, double start) {
    return [=](double now, float, const auto*) {
        // One swing a second with a start of 0.25 begins at x 1, is at 0 half a second later and
        // back at 1 after a full one.
        return 0.5f + 0.5f * static_cast<float>(std::sin(2 * glm::pi<double>() * (swings * now + start)));
    };
}

// One who looks, but oversees some notes and is neither quick nor exact.
struct Skill {
    // Both in shares of the arc: 0.8 arcs a second cross four fifths of it, and an error of 0.15
    // misses the target by up to that much on either side.
    float arcsPerSecond, error;
    // The seconds before the hand answers a new note, and the chance that it does not notice the
    // note.
    double reaction, overseen;

    Hand Hands(uint64_t seed) const {
        // What the hand has seen lives in the lambda, so each round needs a fresh one; the same
        // seed plays the same round again.
        return [*this, random = Random(seed), seen = (const MusicBlockSpawner::ScheduledBeat*)nullptr, since = 0.0,
                target = 0.5f](double now, float x, const auto* next) mutable {
            if (next && engine::Changes(seen, next)) {
                since = now;
                // An overseen note leaves the old target standing, but the reaction time starts
                // again all the same.
                if (!random.Chance(overseen)) target = next->targetSwordX + random.Real(-error, error);
            }
            const float most = arcsPerSecond / HandFrames;
            // Rests until the reaction time is over, then moves by at most one step: about 0.027
            // of the arc at 0.8 arcs a second.
            return now < since + reaction ? x : x + std::clamp(target - x, -most, most);
        };
    }
};
constexpr Skill SlowFingers{.arcsPerSecond = 0.8f, .error = 0.15f, .reaction = 0.3, .overseen = 0.12};
constexpr Skill Beginner{.arcsPerSecond = 0.9f, .error = 0.1f, .reaction = 0.25, .overseen = 0.06};
constexpr Skill Practised{.arcsPerSecond = 1.5f, .error = 0.1f, .reaction = 0.12, .overseen = 0.07};

TEST_F(GymRound, EveryLevelHasItsBlocksOnNotesAndIsWonByLookingAlone) {
    Begin(1);
    const auto levels = Hold<MusicSwordLevelConfigSO>("MusicSword/Levels");
    int64_t count = 0;
    // The number of levels that the server knows. The table must have as many, since it repeats
    // its entries beyond its end.
    stage.server.Edit(stage.Number(), [&](const localserver::World& world, const localserver::Player&) {
        count = world.tables.Find("StageScenes", "SceneName", Gym).Integer("Levels");
    });
    ASSERT_EQ(std::ssize(levels->levelConfigs), count) << "none begins again from the start";
    struct Heard {
        // The values of a song not heard yet: any notes, any target and any fall time below 99
        // pass as harder.
        size_t notes = 0;
        float target = 0, fall = 99;
    };
    std::map<std::string, Heard> songs;
    // The first level is compared with this, so its pace must lie between 0.7 and 1.0.
    double mostBefore = 0.9;                    // notes a second
    float slowBefore = 0, practisedBefore = 0;  // what they get of the target
    for (int32_t level = 1; level <= count; ++level) {
        SCOPED_TRACE(level);
        TheGame().SetCurrentLevel(level);  // in the lead-in, so the round begins again
        AwaitMusic(stage);
        const auto track = TheGame().Track();
        const auto& schedule = TheGame().BlockSpawner().Schedule();
        ASSERT_EQ(schedule.size(), track->beats.size());
        EXPECT_GT(schedule.front().spawnTime, -MusicSwordManager::MusicLeadInSeconds) << "the first comes from the top";

        const double pace = static_cast<double>(schedule.size()) / (schedule.back().hitTime - schedule.front().hitTime);
        EXPECT_LT(pace, mostBefore + 0.1) << "a wall";
        EXPECT_GT(pace, mostBefore - 0.2) << "a step back";
        // Keeps the highest pace so far, so an easier level does not lower the bar: after 1.5 the
        // next must lie between 1.3 and 1.6.
        mostBefore = std::max(mostBefore, pace);

        const Rehearsal song;
        const auto target = static_cast<float>(TheGame().ScoreTarget);
        // Puts this level in the place of the song's last one and hands that back for the
        // comparison.
        const Heard now{schedule.size(), target, TheGame().Config().blockMoveDuration},
            before = std::exchange(songs[track->clipReference.key], now);
        EXPECT_TRUE(now.notes > before.notes && now.target > before.target && now.fall < before.fall)
            << "a song comes back as it was";
        const double whole = TheGame().RoundSeconds();
        const double revival = TheGame().ReviveSeconds();
        // 21 places in steps of 0.05; the bound of 1.01 lets in the last one in spite of rounding.
        // The target must be a tenth above what the whole song and the revived part bring
        // together.
        for (float x = 0; x < 1.01f; x += 0.05f)
            EXPECT_GT(target, 1.1f * (song.Stand(x, whole) + song.Stand(x, revival))) << "a sword left at " << x;
        // The average of four rounds, with the number as the start of the swing or as the seed of
        // the player.
        const auto inFourRounds = [](const auto& points) {
            return static_cast<float>(points(0) + points(1) + points(2) + points(3)) / 4;
        };
        for (const double swings : {0.5, 1.0, 2.0, 3.0})
            EXPECT_GT(target, inFourRounds([&](int i) { return song.Play(Wagging(swings, i / 4.0), whole, revival); }))
                << swings << " swings a second, revived";
        const auto shareOf = [&](const Skill& player) {
            return inFourRounds([&](int i) { return song.Play(player.Hands(i), whole); }) / target;
        };
        const float slow = shareOf(SlowFingers), practised = shareOf(Practised);
        // Levels up to 5 must be within reach of the slowest, those up to 20 of the beginner and
        // the rest of the practised one, each with 5 percent to spare.
        EXPECT_GT(level <= 5 ? slow : level <= 20 ? shareOf(Beginner) : practised, 1.05f) << "of " << song.All();
        // A player's share of the target may fall by less than a fifth from one level to the next:
        // after 1.5 it must stay above 1.2.
        EXPECT_GT(slow, 0.8f * std::exchange(slowBefore, slow)) << "a wall";
        EXPECT_GT(practised, 0.8f * std::exchange(practisedBefore, practised)) << "a wall";

        if (level != 36 && level < 57) continue;  // the last map of each song has nearly every note
        const auto clip = Hold<AudioClip>(track->clipReference.key);
        // Every fifth block, whose beat must be a fifth sharper than the sound just before it.
        for (size_t i = 0; i < schedule.size(); i += 5)
            EXPECT_GT(Attack(*clip, schedule[i].hitTime), 1.2) << "block " << i;
    }
    EXPECT_EQ(songs.size(), 5u);
}

// The same in the game itself.
TEST_F(GymRound, TheFirstSongIsLostByWaggingAndWonByASlowHandThatBeginsLate) {
    Begin(1);
    // The wagging has to lose twice, the second time with the revival's extra time.
    for (const bool isRevived : {false, true}) {
        if (isRevived) Revive(stage);
        AwaitMusic(stage);
        stage.Press(glm::vec2(540, 300));
        // Two swings a second. As 108 units move the sword by 0.15, 338 take it about 0.47 to each
        // side, nearly from end to end.
        for (double seconds = 0; TheGame().IsUnderWay(); seconds += stage.frameSeconds)
            stage.Slide(glm::vec2(540 + 338 * std::sin(4 * glm::pi<double>() * seconds), 300), 0);
        stage.Lift();
        EXPECT_EQ(TheGame().State(), GameState::GameOver) << TheGame().Score();
        stage.See("FailPanel");
    }
    GiveUpAndRestart(stage);
    AwaitMusic(stage);
    // Misses the first nine seconds, lead-in included, and then moves at no more than 0.6 arcs a
    // second.
    stage.Run(9);
    CutUntil(stage, [] { return false; }, 0.6);
    EXPECT_EQ(TheGame().State(), GameState::Victory) << TheGame().Score();
}

TEST_F(GymRound, ABlockIsCutOrMissedExactlyOnceAtAnyFrameRate) {
    Begin(11);
    const Color usual = stage["misses"].As<Label>().color;
    std::set<int32_t> misses;
    // The sword stands still, so the misses depend on the fall alone. Steps of 0.3 and of 0.05
    // seconds must count the same number, which leaves one entry in the set.
    for (const double frame : {0.3, 0.05}) {
        stage.frameSeconds = frame;
        stage.See("FailPanel", 100);
        const GameStateData& state = TheGame().CurrentGameState();
        EXPECT_EQ(state.missCount + state.totalBlocksHit, std::ssize(TheGame().Track()->beats));
        misses.insert(state.missCount);
        // Time for the red flash of the last miss to end.
        stage.Run(0.5);
        EXPECT_EQ(stage["misses"].As<Label>().color, usual) << "also after two misses in a row";
        GiveUpAndRestart(stage);
    }
    EXPECT_EQ(misses.size(), 1u);
}

TEST_F(GymRound, ALevelWithACountEndsWithItsLastBlockAndARevivalHoldsWhatIsLeft) {
    Enter(1);
    auto& entry = Hold<MusicSwordLevelConfigSO>("MusicSword/Levels")->levelConfigs[0];
    // Three blocks at 10 points reach 30 only if each of them is cut, so the win cannot come
    // before the last.
    entry.totalBlockCount = 3;
    entry.scoreTarget = 30;
    StartRound(stage);
    Win(stage, [&] { CutToTheEnd(stage); });
    MusicSwordGameService service(&TheGame());
    const GameResultData result = *service.GetCurrentResult();
    EXPECT_EQ(std::tuple(result.finalScore, result.hitBlocks, result.isVictory), std::tuple(30, 3, true));
    EXPECT_LT(result.totalTime, 8) << "long before the song's end";

    NextLevel(stage);
    LetTimeRunOut(stage);
    Revive(stage);
    LetTimeRunOut(stage);  // in the middle of the song
    const auto heights = Heights();
    const int32_t score = TheGame().Score();
    ASSERT_FALSE(heights.empty());
    // Sent as an event, without the panel, so that the heights taken above are still those of this
    // moment.
    EventCenter::Trigger(RoundEvents::Revive);
    // The blocks hang still for these 0.9 seconds and must have moved 0.3 seconds later, so the
    // hold ends in between.
    stage.Run(0.9);
    EXPECT_THAT(Heights(), testing::Pointwise(testing::FloatNear(1e-4f), heights));
    EXPECT_EQ(TheGame().Score(), score);
    stage.Run(0.3);
    EXPECT_LT(Heights().back(), heights.back());
}

TEST_F(GymRound, ALineThatIsLostOnTheStartCardCostsNoRound) {
    Arrange(stage.LogInAs(Rich), Gym, 1);
    stage.server.Cut("/files/{bundle}", 4);
    GoToVenue(stage, Gym);
    stage.Run(20);
    // From here on a file that the round still had to fetch would be lost; the 20 seconds on the
    // start card must have been enough.
    stage.server.Cut("/files/{bundle}", 99);
    StartRound(stage);
    AwaitMusic(stage);
    EXPECT_EQ(TheGame().State(), GameState::Preparing);
}

TEST_F(GymRound, TheSongOfARevivalWaitsForAQuestionAboveIt) {
    Begin(1);
    LetTimeRunOut(stage);
    stage.Open("MiniGameFeedbackPanel");
    EventCenter::Trigger(RoundEvents::Revive);
    stage.Run(3);
    // The revival has been granted, but the open panel keeps the game paused until it is closed.
    EXPECT_EQ(TheGame().State(), GameState::Paused);
    Panels::Close("MiniGameFeedbackPanel");
    AwaitMusic(stage);
    EXPECT_EQ(TheGame().State(), GameState::Preparing);
}

TEST_F(GymRound, ARestartInMidShatterLeavesNothingBehindAndLeavingGivesTheSongBack) {
    Begin(2);
    Cut(stage, 1);
    // Two starts and a pause come while the round is still loading. Once it is ready it must be
    // paused, not running, and the pause must not be forgotten.
    EventCenter::Trigger(MyEventType::GameStart);
    EventCenter::Trigger(MyEventType::GameStart);
    EventCenter::Trigger(MyEventType::GamePause);
    stage.Await("the round is ready", [] { return !TheGame().IsLoading(); });
    EXPECT_EQ(TheGame().State(), GameState::Paused);
    // The pieces of the block that was just cut would still be running here.
    EXPECT_TRUE(ShownBlocks().empty());
    EXPECT_EQ(stage["score"].Text(), fmt::format("Score: 0/{}", TheGame().ScoreTarget));
    EventCenter::Trigger(MyEventType::GameResume);
    Cut(stage, 2);

    LeaveRound(stage);
    stage.Await("the match has failed", [&] { return Matches(stage).back()["result"].To<std::string>() == "fail"; });
    stage.Await("the round's files are let go", [&] {
        return std::ranges::none_of(stage.App().Service<Catalog>().Loads(), [](const auto& load) {
            return load.first.starts_with("music/") || load.first.starts_with("MusicSword/");
        });
    });
}

TEST_F(GymRound, ASongThatCannotBePlayedLeadsBackToTheStartAndCostsNothingMore) {
    Enter(1);
    const auto track = Hold<MusicTrackSO>("MusicSword/Tracks/warm-up-1");
    // A copy by value, written back after each spoiled try so that the faults do not add up.
    const MusicTrackSO sound = *track;
    const std::pair<void (*)(MusicTrackSO&), const char*> spoils[] = {
        {[](MusicTrackSO& it) { it.clipReference.key = "music/none"; }, "关卡音乐加载失败"},
        {[](MusicTrackSO& it) { it.beats[3].xPosition = 1.2f; }, "拍点[3] 时间或 X 无效"},
        {[](MusicTrackSO& it) { it.beats[2].beatType = 9; }, "拍点[2] 未配置方块类型 9"},
        {[](MusicTrackSO& it) { it.beats.clear(); }, "没有有效拍点"},
    };
    stage.Expect("[MusicSwordManager]").Expect("music/none");
    for (const auto& [spoil, complaint] : spoils) {
        spoil(*track);
        stage.Expect(complaint).Tap("StartPanel/start").SeeToast("这一局没能摆好").See("StartPanel");
        // One complaint for each try, not one for each beat or frame.
        EXPECT_EQ(stage.log.Count(Severity::Error, complaint), 1u);
        *track = sound;
    }

    // The player's silence refuses no song.
    AudioManager::Instance()->SetMusicMute(true);
    stage.Tap("StartPanel/start");
    // Start was tapped five times, and there is still just one match.
    EXPECT_EQ(Matches(stage).size(), 1u);
    AwaitMusic(stage);
    EXPECT_EQ(TheGame().node.Get<AudioSource>()->Volume(), 0);
}

TEST_F(GymRound, TheSwordGoesOnFromWhereItIsWhoeverMovesIt) {
    Begin(1);
    const auto x = [] { return TheGame().Sword().CurrentX(); };
    // 108 units to the left raise x from 0.5 by 0.15.
    stage.Press(glm::vec2(540, 300)).Slide(glm::vec2(432, 300));
    EXPECT_NEAR(x(), 0.65, 1e-4);
    // The second finger moves from 900 to 1000 while the first is down, and the sword does not
    // follow.
    stage.Press(glm::vec2(900, 300), 1).Slide(glm::vec2(1000, 300), 0.1, 1);
    EXPECT_NEAR(x(), 0.65, 1e-4) << "the first finger has it";
    // With the first finger gone the second takes over: its 108 units from 1000 to 892 add another
    // 0.15, and its place does not make the sword jump.
    stage.Lift(0).Slide(glm::vec2(892, 300), 0.1, 1);
    EXPECT_NEAR(x(), 0.8, 1e-4);
    // The way is longer than the arc, so x stops at 1.
    stage.Slide(glm::vec2(0, 300), 0.1, 1).Lift(1);
    EXPECT_EQ(x(), 1);
    // The key drives x down by about half the arc in a second.
    stage.Device().keys.Press("Right");
    stage.Run(1);
    EXPECT_NEAR(x(), 0.5, 0.03);
}

TEST_F(GymRound, ABlockOutsideTheSongFallsAndIsJudgedLikeAnyOther) {
    Begin(1);
    MusicBlockSpawner& spawner = TheGame().BlockSpawner();
    // No pool has type 99, so the block comes as type 0.
    spawner.SpawnBlock(99);
    const auto extra = spawner.ActiveBlocks().back();
    EXPECT_EQ(extra.due.beat.beatType, 0) << "for a type without a pool";
    EXPECT_EQ(std::ranges::max(Heights()), Heights().back());
    // A little longer than the fall takes, so by now it has been cut or missed.
    stage.Run(TheGame().Config().blockMoveDuration + 0.2);
    EXPECT_EQ(std::ranges::count(spawner.ActiveBlocks(), extra.id, &MusicBlockSpawner::ActiveBlock::id), 0);
    const GameStateData& state = TheGame().CurrentGameState();
    // Each spawned block is either hit, missed or still falling, the extra one included.
    EXPECT_EQ(state.totalBlocksHit + state.missCount + std::ssize(spawner.ActiveBlocks()), spawner.BlocksSpawned());
}

TEST_F(GymRound, TheBackdropsAnswerCutsAndResultsAndComeToRest) {
    Begin(1);
    Node& scene = stage.App().world.Scene();
    const Material &sky = *scene.InSubtree<PaletteBackgroundController>()->OwnMaterial(),
                   &sun = *scene.InSubtree<NoiseBackgroundController>()->OwnMaterial();
    // One value from each backdrop, so that both are compared at once.
    const auto now = [&] { return glm::vec2(sky.GetFloat("_GradOpacity"), sun.GetFloat("_ColorBias")); };
    const glm::vec2 atRest = now();
    Cut(stage, 2);
    stage.Run(0.1);
    EXPECT_TRUE(glm::all(glm::greaterThan(now(), atRest)));
    LetTimeRunOut(stage);
    // Long enough for the answer to the lost round to fade out. Both values return to rest, while
    // the sky keeps the colour of defeat.
    stage.Run(3);
    EXPECT_NEAR(glm::distance(now(), atRest), 0, 1e-5);
    EXPECT_EQ(Color::From(sky.GetVector("_GradColor1")), Color::Hex(0x7F1D1D));
}

TEST_F(GymRound, ThePlainScorePanelsAskForTheirNextRoundLikeAnyOther) {
    Enter(1);
    // Opened by hand with the score as its argument, since the round itself does not lead to this
    // panel here.
    stage.Open("GameOverPanel", int32_t{70}).See("Final Score: 70");
    PayForRound(stage, "GameOverPanel", "restart");
    AwaitMusic(stage);
    stage.Open("ScoreWinPanel", int32_t{90}).See("Perfect! You're a Music Master!");
    stage.Tap("ScoreWinPanel/close").See("StartPanel");
}

}  // namespace
}  // namespace MusicSword
