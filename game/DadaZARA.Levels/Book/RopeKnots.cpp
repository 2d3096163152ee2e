// A knot is tied the way it is untied. Ropes are laid out apart; then one end after another is carried across the
// others by the finger that replays solutions. An end that comes from under a rope and goes back over it hooks it, so
// later levels are real tangles and not just heaps. A move is kept if it adds crossings and carrying the end back
// undoes it; the kept moves, last first, are the solution. Since ropes don't quite repeat themselves, the finished
// level is read back from its file and must then be won at every pace. A large one takes a minute or two.
#include "DadaZARA.Levels/Book/RopeKnots.h"

#include <algorithm>
#include <numeric>

#include "DadaZARA.Levels/Layout/Refusals.h"
#include "DadaZARA.Levels/Making/RopeGenerationSandbox.h"
#include "DadaZARA.Levels/Making/RopeLayoutGenerator.h"
#include "DadaZARA/Solver/RopeGeo.h"
#include "core/Changes.h"
#include "core/maths/Color.h"

namespace DadaZARA::RopeKnots {

using engine::Task;
using engine::TaskOf;

namespace {

constexpr float Dt = 1.0f / 60, SegmentLength = 0.08f;
constexpr float MostLengthening = 1;  // by one move; the rules allow 1.25
constexpr float ClearOfCups = 0.18f;  // between a straight rope and another's handle
constexpr float OnTopOfCup = 0.155f;
constexpr int TriesForEachMove = 14, MostDeadEnds = 4;

// The look's hues, those that are easiest to tell apart first.
constexpr uint32_t Tints[] = {0xF0694A, 0x74C8EA, 0xFFC93F, 0x86C765, 0xA78BE0,
                              0xF58BA3, 0x17847F, 0xA0623D, 0x24528C, 0x94355F};

using Sandbox = std::unique_ptr<RopeGenerationSandbox>;
using Path = std::span<const Vec3>;
using Chord = std::array<Vec3, 2>;

// Each segment must part the two ends of the other. Testing `> 0` puts a joint that lies exactly
// on the line on one fixed side, so a rope that passes right through a joint counts as one
// crossing, not two or none.
bool Cross(Path a, size_t i, Path b, size_t j) {
    const auto parts = [](Vec3 from, Vec3 to, Vec3 p, Vec3 q) {
        return (RopeIntersection::Side(from, to, p) > 0) != (RopeIntersection::Side(from, to, q) > 0);
    };
    return parts(a[i - 1], a[i], b[j - 1], b[j]) && parts(b[j - 1], b[j], a[i - 1], a[i]);
}

int Crossings(Path a, Path b) {
    int count = 0;
    for (size_t i = 1; i < a.size(); ++i)
        for (size_t j = 1; j < b.size(); ++j) count += Cross(a, i, b, j);
    return count;
}

// The last joint of `path` that passes under the other; 0 for none.
size_t LastUnder(Path path, Path other) {
    // The search runs from the back, so the first hit is the one nearest the path's last joint;
    // callers put the end to be moved there. Segments are numbered from 1 by their later joint,
    // which leaves 0 free to mean none.
    for (size_t i = path.size() - 1; i > 0; --i)
        for (size_t j = 1; j < other.size(); ++j)
            if (Cross(path, i, other, j) && path[i].y < other[j].y) return i;
    return 0;
}

// For each rope, how often it crosses each.
using CrossingTable = std::vector<std::vector<int>>;

// Symmetric, with a diagonal that stays 0: a rope that crosses itself counts for nothing, here and
// in all that is worked out from the table.
CrossingTable TableOf(const RopeLayoutV2& layout) {
    const auto& ropes = layout.Ropes;
    CrossingTable table(ropes.size(), std::vector<int>(ropes.size()));
    for (size_t i = 0; i < ropes.size(); ++i)
        for (size_t j = 0; j < i; ++j) table[i][j] = table[j][i] = Crossings(ropes[i].Points, ropes[j].Points);
    return table;
}

bool IsFree(const std::vector<int>& row) {
    return std::ranges::max(row) == 0;
}

// Taut ropes that cross twice are hooked around one another.
int CountHooks(const CrossingTable& table) {
    int twice = 0;
    for (const std::vector<int>& row : table)
        for (const int crossings : row) twice += std::max(crossings - 1, 0);
    return twice / 2;
}

// One knot in the middle, with ends all over the board.
bool FillsBoard(const RopeBookLevel& level) {
    const CrossingTable table = TableOf(level.Layout);
    // A mere pair makes a plain X.
    const auto halfway = [&](size_t rope) {
        const Path path = level.Layout.Ropes[rope].Points;
        return Horizontal(path[path.size() / 2]);
    };
    if (table.size() == 2 && Length(halfway(0) - halfway(1)) > 0.35f) return false;

    // `joined` grows while it is walked: from rope 0 it gathers whatever crosses a rope already
    // gathered. If it ends up shorter than the table, the ropes lie in two or more separate heaps.
    std::vector<size_t> joined{0};
    for (size_t i = 0; i < joined.size(); ++i)
        for (size_t other = 0; other < table.size(); ++other)
            if (table[joined[i]][other] > 0 && !std::ranges::count(joined, other)) joined.push_back(other);

    std::vector<Vec3> joints;
    for (const auto& rope : level.Layout.Ropes) joints.insert(joints.end(), rope.Points.begin(), rope.Points.end());
    // Joints are evenly spaced, so their mean weighs each rope by its length. The leeway around
    // the board's centre grows with the number of ropes: 0.12 for two, 0.6 for ten.
    const Vec3 middle = std::accumulate(joints.begin(), joints.end(), Vec3(0)) / static_cast<float>(joints.size());
    const Bounds3 bounds = Bounds3::Of(joints);
    const BoardRect sockets = RopeMatrixBoard::ComputeAxisRange(level.Columns, level.Rows);
    return joined.size() == table.size() && Length(Horizontal(middle)) < 0.06f * static_cast<float>(table.size()) &&
           bounds.Max.x - bounds.Min.x > 0.9f * sockets.Width() &&
           bounds.Max.z - bounds.Min.z > 0.7f * sockets.Height();
}

// Heights are left out, so a rope that passes high above a place is as near to it as one that
// touches it.
float DistanceOnBoard(Path path, Vec3 place) {
    float least = LargestFloat;
    for (size_t i = 1; i < path.size(); ++i) {
        const Vec3 nearest =
            RopeGeo::ClosestPointOnSegment(Horizontal(path[i - 1]), Horizontal(path[i]), Horizontal(place));
        least = Min(least, Length(nearest - Horizontal(place)));
    }
    return least;
}

// Neither comes so near an end of the other.
bool AreClear(Path a, Path b, float distance) {
    return std::min({DistanceOnBoard(a, b.front()), DistanceOnBoard(a, b.back()), DistanceOnBoard(b, a.front()),
                     DistanceOnBoard(b, a.back())}) >= distance;
}

bool ShowsAllHandles(const RopeLayoutV2& layout) {
    for (size_t i = 0; i < layout.Ropes.size(); ++i)
        for (size_t j = 0; j < i; ++j)
            if (!AreClear(layout.Ropes[i].Points, layout.Ropes[j].Points, OnTopOfCup)) return false;
    return true;
}

// Evenly spaced joints along the same path.
void Resample(RopeLayoutStrandV2& rope) {
    const float path = RopeGeo::PolylineLength(rope.Points);
    // Rounding down makes steps a little longer than SegmentLength: a path of 1.0 gets 12 segments
    // of 0.083. Below 0.64 the minimum of 8 segments makes them shorter instead.
    const int segments = std::max(static_cast<int>(path / SegmentLength), 8);
    const float step = path / static_cast<float>(segments);
    std::vector<Vec3> joints{rope.Points.front()};
    float behind = 0;
    for (size_t i = 1; i < rope.Points.size(); ++i) {
        const float length = Length(rope.Points[i] - rope.Points[i - 1]);
        // `next` is measured along the whole path and `behind` is the length before this segment,
        // so rounding doesn't pile up. The loop stops one joint short, because the last one is
        // copied from the old end and keeps the handle exactly in place.
        for (float next; std::ssize(joints) < segments && (next = step * joints.size()) <= behind + length;)
            joints.push_back(Lerp(rope.Points[i - 1], rope.Points[i], (next - behind) / length));
        behind += length;
    }
    joints.push_back(rope.Points.back());
    rope.Segments = static_cast<int>(joints.size()) - 1;
    rope.Points = std::move(joints);
    rope.SegLen = step;
    rope.Rest.reset();
    rope.StartPayout = rope.EndPayout = 0;
}

Sandbox Stage(const RopeBookLevel& level, const RopeLayoutV2& layout,
              RopeSettings settings = CreateRulesSettings(false)) {
    std::string error;
    Sandbox sandbox = RopeGenerationSandbox::TryCreate(
        level.Board, layout, {.settings = settings, .attachmentDepth = RopeBookLevel::AttachmentDepth}, error);
    Demand(sandbox != nullptr, "sandbox:{0}", error);
    sandbox->World->solver.MeasureResponsiveCrossings = true;
    return sandbox;
}

Task RunUntilAsleep(RopeWorld& world, float mostSeconds) {
    // Running out of time is no fault here. DemandSettled checks for sleep itself, while
    // PlayAndLook takes the ropes as they then lie.
    for (float seconds = 0; seconds < mostSeconds && !world.Sleeping; seconds += Dt) {
        co_await engine::NextFrame();
        world.TickContentReplay(Dt);
    }
}

// Used three times: Tie adds moves until it holds, its handler uses it to tell a finished knot
// from an unfinished one, and Prove asks again after the file has been read.
bool Meets(const RopeBookLevel& level, Recipe recipe) {
    const CrossingTable table = TableOf(level.Layout);
    return CountCrossings(level.Layout) >= recipe.crossings && CountHooks(table) >= recipe.hooks &&
           std::ssize(level.Solution.Steps) >= recipe.Moves() && std::ranges::none_of(table, IsFree);
}

Task DemandSettled(const RopeBookLevel& level) {
    const Sandbox sandbox = Stage(level, level.Layout);
    RopeWorld& world = *sandbox->World;
    co_await RunUntilAsleep(world, 2.5f);
    Demand(world.Sleeping, "restless");
    for (int i = 0; i < std::ssize(world.Ropes); ++i) {
        Demand(world.judge.HasProjectedIntersection(i), "free-rope");
        // Measured from each saved joint to the settled rope as a line, not to the joint of the
        // same number. A rope may thus slide along itself, but not sideways by 0.02 or more.
        for (const Vec3 joint : level.Layout.Ropes[i].Points)
            Demand(DistanceOnBoard(world.Ropes[i].P, joint) < 0.02f, "drifts");
    }
    Demand(ShowsAllHandles(level.Layout), "hidden-handle");
}

// The level as it is read back from its file.
TaskOf<RopeBookLevel> Prove(RopeBookLevel tied) {
    std::string error;
    const auto level = RopeBookLevel::TryRead(tied.ToXml(), error);
    Demand(level.has_value(), "reparse:{0}", error);
    co_await DemandSettled(*level);
    Demand(Meets(*level, RecipeOf(level->Number)), "came-loose");
    for (const Pace& pace : Paces) {
        const RopeSolutionReplayStats stats = co_await Solve(*level, pace.options);
        Demand(stats.Success, "replay-{0}:{1}", pace.name, stats.Failure);
        // Asked separately from Success, so that a replay which reaches its goal with ropes
        // slipping through one another is still refused.
        Demand(stats.Crossings == 0, "replay-{0}:passed-through", pace.name);
    }
    co_return *level;
}

// Ties one knot by search with steps back. `level` is the knot so far, with the moves that undo
// it; AddMove lengthens it by the best move that works, and Tie takes the last one back at a dead
// end. All chance comes from `random`, so one draw more or less, or a different order of draws,
// changes every level made after it from the same number and attempt.
class KnotMaker {
public:
    KnotMaker(int number, int attempt)
        : recipe(RecipeOf(number)),
          level(RopeBookLevel::Blank(number, recipe.columns, recipe.rows)),
          random(RopeDeterministicRandom::ForAttempt(number, attempt)) {
        level.Attempt = attempt;
    }

    TaskOf<RopeBookLevel> Tie() {
        std::string lastFault;
        // `random` runs on between tries, so each starts from different sockets. The hundredth
        // failure gives up the attempt.
        for (int tries = 1; !TryLayApart(); ++tries) Demand(tries < 100, "no-room");
        while (true) {
            // Whatever goes wrong in here arrives as a Refusal: no move left, a lopsided knot,
            // ropes that don't settle or a failed proof. All are answered alike, by undoing one
            // move and going on from there.
            try {
                while (!Meets(level, recipe)) co_await AddMove();
                Demand(FillsBoard(level), "lopsided");
                co_await Settle();
                co_return co_await Prove(level);
            } catch (const Refusal& refusal) {
                // What is wrong with the finished knot twice alike lies deeper than its last move.
                const bool again = Meets(level, recipe) && !engine::Changes(lastFault, refusal.what());
                // The order of these tests matters: a dead end is counted only if there is a move
                // to take back. Four are allowed; the fifth passes the refusal on to whoever asked
                // for the level.
                if (again || history.empty() || ++deadEnds > MostDeadEnds) throw;
            }
            // The last move is taken back, and the knot may have a crossing more from now on.
            level = std::move(history.back());
            // With this, history.size() is again the number of the move to be made. `tried` keeps
            // its entries, so the move just undone isn't chosen again in that place.
            history.pop_back();
        }
    }

private:
    struct Move {
        size_t rope;
        bool isStart;
        const BoardSocket* target;
        float promise;
    };

    Vec3 PlaceOf(const BoardSocket& socket) const { return {socket.X, level.Board->HandleRestHeight(), socket.Z}; }
    const BoardSocket& AnySocket() {
        const auto sockets = level.Board->Sockets();
        return sockets[random.RangeInt(0, static_cast<int>(sockets.size()) - 1)];
    }

    // Long ropes while there is room for them, shorter ones after that.
    bool TryLayApart() {
        auto& ropes = level.Layout.Ropes;
        ropes.clear();
        // Each draw lowers the least length, whether or not the rope is kept. With 4 columns it
        // starts at 1.7 and reaches the limit of 1.2 after about a thousand draws, with 6 columns
        // after about three thousand.
        for (float shortest = 0.5f * recipe.columns - 0.3f; std::ssize(ropes) < recipe.ropes; shortest -= 0.0005f) {
            if (shortest < 1.2f) return false;
            const BoardSocket &start = AnySocket(), &end = AnySocket();
            const Chord chord{PlaceOf(start), PlaceOf(end)};
            const float length = Length(chord[1] - chord[0]);
            const auto avoids = [&](const RopeLayoutStrandV2& other) {
                const Chord its{other.Points.front(), other.Points.back()};
                // The distance also keeps two ropes from sharing a socket, since they would then
                // be 0 apart. One socket drawn for both ends fails the test of length below.
                return Crossings(chord, its) == 0 && AreClear(chord, its, 0.25f);
            };
            if (length < shortest || length > shortest + 0.7f || !std::ranges::all_of(ropes, avoids)) continue;
            const RopeLayoutGenerator::Curve curve{.segments = static_cast<int>(length / SegmentLength),
                                                   .clearance = RopeBookLevel::RopeRadius};
            ropes.push_back(
                RopeLayoutGenerator::NewStrand(engine::Format("r{0}", ropes.size()), start, end,
                                               RopeLayoutGenerator::BuildCurve(*level.Board, start, end, curve, random),
                                               RopeBookLevel::RopeRadius, 0));
            // The rope has just been added, hence the - 1. There are ten tints and no recipe has
            // more than ten ropes; a recipe with more needs more tints.
            ropes.back().Tint = engine::Color::Hex(Tints[ropes.size() - 1]).ToVector();
        }
        return true;
    }

    // The end that may be moved, at the back of its rope's path, and where that passes under each other rope.
    struct LooseEnd {
        // `under` has one entry for each rope of the layout, in the same order, with 0 for the
        // rope itself and for those it doesn't pass under.
        size_t rope;
        std::vector<Vec3> path;
        std::vector<size_t> under;
    };

    // What a move is likely to gain; nothing for one that will not do.
    float Promise(const CrossingTable& table, const LooseEnd& end, Vec3 target, float hookWorth) const {
        const auto& ropes = level.Layout.Ropes;
        const Chord carried{end.path.back(), target};
        size_t pivot = 0;  // at the rope that it will hook
        // An odd number of crossings means that the end finishes on the far side of a rope it came
        // from under, and so hooks it. Of several such ropes the one nearest the end counts: with
        // joints 12 and 20 the pivot is 20.
        for (size_t i = 0; i < ropes.size(); ++i)
            if (end.under[i] > 0 && Crossings(carried, ropes[i].Points) % 2) pivot = std::max(pivot, end.under[i]);
        // Estimates the pulled rope as a straight line from the pivot to the target. What lies
        // before the pivot is taken to stay put; without a hook the pivot is 0 and the whole rope
        // is redrawn from its other end.
        const Chord after{end.path[pivot], target};
        const float swing = Length(after[1] - after[0]);
        // How much longer the moving part would get, or shorter if negative. If 2.0 of rope lies
        // behind the pivot, a swing of 2.6 passes with 0.6, and one of 3.2 is dropped.
        const float change = swing - RopeGeo::PolylineLength(Path(end.path).subspan(pivot));
        if (swing < (pivot ? 0.8f : 1.8f) || std::abs(change) > MostLengthening) return 0;

        int gain = 0;
        bool tiesInFreeRope = false;
        for (size_t i = 0; i < ropes.size(); ++i) {
            if (i == end.rope) continue;
            const Path other = ropes[i].Points;
            // Sockets that hold an end of another rope drop out here too, as they are at distance
            // 0 from it.
            if (std::min({DistanceOnBoard(other, target), DistanceOnBoard(after, other.front()),
                          DistanceOnBoard(after, other.back())}) < ClearOfCups)
                return 0;
            // Only the part from the pivot on is compared, before and after. Crossings nearer the
            // fixed end are in neither count.
            const int more = Crossings(after, other) - Crossings(Path(end.path).subspan(pivot), other);
            gain += more;
            tiesInFreeRope |= more > 0 && (IsFree(table[i]) || IsFree(table[end.rope]));
        }
        // A hook may pass without a gain in this estimate; TryMove counts the crossings of the
        // real ropes and has the last word.
        if (gain <= 0 && !pivot) return 0;
        const BoardRect sockets = RopeMatrixBoard::ComputeAxisRange(level.Columns, level.Rows);
        const auto rim = [&](Vec3 place) {
            return Max(std::abs(place.x) / sockets.XMax, std::abs(place.z) / sockets.ZMax);
        };
        const float offCentre = DistanceOnBoard(after, Vec3(0)) / sockets.XMax;
        // The 10 keeps usable moves above 0, which means unusable. A hook worth 3 that gains three
        // crossings (clamped to 2, so 1 point), goes from halfway out to the rim and passes over
        // the centre gets 10 + 1 + 3 + 3 - 1 = 16, and 3.5 more if it ties in a free rope.
        return 10 + std::clamp(gain, 0, 2) * 0.5f + (pivot ? hookWorth : 0) + 3.5f * tiesInFreeRope + 3 * rim(target) -
               2 * rim(end.path.back()) - 2 * offCentre;
    }

    // The most promising first, with a good deal of chance. Hooks are to keep pace with crossings.
    std::vector<Move> Moves() {
        const auto& ropes = level.Layout.Ropes;
        const CrossingTable table = TableOf(level.Layout);
        // Compares hooks per crossing with the recipe's, multiplied out to stay in whole numbers.
        // For 14 crossings and 3 hooks, a knot with 7 and 1 wants a hook, as 14 < 21. A recipe
        // without hooks never wants one, and they then cost 2 points.
        const bool wantsHook = CountHooks(table) * recipe.crossings < CountCrossings(level.Layout) * recipe.hooks;
        std::vector<Move> moves;
        for (size_t index = 0; index < 2 * ropes.size(); ++index) {
            // Even indices are a rope's end, odd ones its start: 5 is the start of rope 2.
            const bool isStart = index % 2;
            LooseEnd end{index / 2, ropes[index / 2].Points};
            // Moving the same rope twice running would tie little, as the second move could stand
            // in for both. SIZE_MAX matches no rope, so the first move is free to take any.
            if (end.rope == lastMoved) continue;
            if (isStart) std::ranges::reverse(end.path);
            for (const auto& other : ropes)
                end.under.push_back(&other == &ropes[end.rope] ? 0 : LastUnder(end.path, other.Points));
            for (const BoardSocket& target : level.Board->Sockets()) {
                if (PlaceOf(target) == end.path.back() ||
                    tried.contains({history.size(), end.rope, isStart, target.Id}))
                    continue;
                if (const float promise = Promise(table, end, PlaceOf(target), wantsHook ? 3 : -2); promise > 0)
                    moves.push_back({end.rope, isStart, &target, promise + random.Range(0, 1.5f)});
            }
        }
        // Stable, so that equal promises keep the order in which they were found and the result
        // doesn't depend on how the library sorts.
        std::ranges::stable_sort(moves, std::greater(), &Move::promise);
        moves.resize(std::min<size_t>(moves.size(), TriesForEachMove));
        return moves;
    }

    Task AddMove() {
        // Copied before any try, because TryMove changes `level` when it succeeds. Each kept move
        // adds one copy, which makes history.size() the number of moves so far.
        RopeBookLevel before = level;
        for (const Move& move : Moves()) {
            // Noted before it is played, so a move that fails is not played again in this place
            // either.
            tried.emplace(history.size(), move.rope, move.isStart, move.target->Id);
            if (!co_await TryMove(move)) continue;
            history.push_back(std::move(before));
            co_return;
        }
        throw Refusal("no-move");
    }

    TaskOf<bool> TryMove(Move move) {
        const RopeLayoutStrandV2& rope = level.Layout.Ropes[move.rope];
        const RopeSolutionStep there{rope.RopeId, move.isStart, move.target->Id};
        // Names the socket in which the end sits now, so it must be built before the layout is
        // replaced below.
        const RopeSolutionStep back{rope.RopeId, move.isStart, move.isStart ? rope.StartSocketId : rope.EndSocketId};
        // Both plays share this sandbox: the way back starts from the ropes as the way there has
        // left them.
        const Sandbox sandbox = Stage(level, level.Layout);

        const auto tied = co_await PlayAndLook(*sandbox, there);
        if (!tied || !ShowsAllHandles(*tied)) co_return false;
        const int crossings = CountCrossings(*tied);
        const int movesToCome = std::max(recipe.Moves() - static_cast<int>(level.Solution.Steps.size()) - 1, 0);
        // Leaves room for two crossings with each move to come. A recipe of 10 crossings has 4
        // moves and a limit of 10 * 9 / 8 + 1 = 12, so the first move may reach 6 and the fourth
        // 12. Each dead end raises the limit by one.
        if (crossings <= CountCrossings(level.Layout) ||
            crossings + 2 * movesToCome > recipe.crossings * 9 / 8 + 1 + deadEnds)
            co_return false;
        const auto untied = co_await PlayAndLook(*sandbox, back);
        // The ropes need not lie where they were, but each pair must cross as often as before.
        if (!untied || TableOf(*untied) != TableOf(level.Layout)) co_return false;

        // Nothing in `level` changes before this point, so a move that fails leaves no trace. The
        // way back goes to the front of the solution, since the move made last is undone first.
        level.Layout = *tied;
        level.Solution.Steps.insert(level.Solution.Steps.begin(), back);
        lastMoved = move.rope;
        co_return true;
    }

    // The ropes a moment after the move; none if it has failed or was rough.
    TaskOf<std::optional<RopeLayoutV2>> PlayAndLook(RopeGenerationSandbox& sandbox, RopeSolutionStep step) {
        RopeSolutionReplay finger(*sandbox.World, level.Layout, level.Solution, {.StepTimeoutSeconds = 1});
        std::string error = co_await finger.Play(step);
        if (!error.empty() || finger.Stats.Crossings > 0) co_return std::nullopt;
        co_await RunUntilAsleep(*sandbox.World, 0.6f);
        auto layout = sandbox.TryCapture(level.Layout, error);
        // Both ways are captured with the same spacing, and kept moves start the next sandbox with
        // evenly spaced joints.
        if (layout) std::ranges::for_each(layout->Ropes, Resample);
        co_return layout;
    }

    // With its joints as they are, so that they stay evenly spaced.
    Task Settle() {
        // Must come before Prove, which allows hardly any drift: the layout stored at the end is
        // the settled one, and that is what goes into the file.
        RopeSettings settings = CreateRulesSettings(false);
        settings.AdaptiveSampling = false;
        const Sandbox sandbox = Stage(level, level.Layout, settings);
        const RopeLayoutGeneratorConfig config{.SettleMaxTicks = 300};
        const RopeSettleResult settled = co_await RopeLayoutGenerator::Settle(*sandbox->World, config);
        Demand(settled.Ok, "{0}", settled.Failure);
        Demand(settled.Penetration <= RopeLayoutGenerator::PenetrationLimit(config.Radius), "initial-penetration");
        std::string error;
        const auto layout = sandbox->TryCapture(level.Layout, error);
        Demand(layout.has_value(), "capture:{0}", error);
        level.Layout = *layout;
    }

    // Must stay declared before `level`, whose initialiser reads its columns and rows; members are
    // initialised in the order of declaration.
    Recipe recipe;
    RopeBookLevel level;
    RopeDeterministicRandom random;
    size_t lastMoved = SIZE_MAX;
    std::vector<RopeBookLevel> history;                             // before each move
    std::set<std::tuple<size_t, size_t, bool, std::string>> tried;  // as which move, and the move
    // Never reset within an attempt. Besides ending the search it loosens TryMove's upper limit on
    // crossings.
    int deadEnds = 0;
};

}  // namespace

Recipe RecipeOf(int number) {
    struct Stretch {
        int firstLevel;
        Recipe recipe;
    };
    // Within a stretch, crossings and hooks grow to those of the next.
    constexpr Stretch Stretches[] = {{1, {4, 5, 2, 1, 0}},
                                     {3, {4, 5, 3, 2, 0}},
                                     {7, {5, 5, 4, 4, 0}},
                                     {11, {5, 5, 4, 5, 1}},
                                     {17, {5, 6, 5, 7, 1}},
                                     {29, {5, 7, 6, 10, 2}},
                                     {43, {6, 7, 7, 14, 3}},
                                     {58, {6, 7, 8, 18, 4}},
                                     {73, {6, 8, 9, 21, 4}},
                                     {88, {6, 8, 10, 25, 5}},
                                     {RopeBookLevel::Count + 1, {6, 8, 10, 30, 7}}};
    // What follows needs a number from 1 to Count. The last row is no stretch of its own; it only
    // gives the levels from 88 on something to grow towards, and the search a `next` to find.
    number = RopeBookLevel::PlaceOf(number);
    const auto next = std::ranges::upper_bound(Stretches, number, {}, &Stretch::firstLevel), own = next - 1;
    const auto grown = [&](int Recipe::* figure) {
        // Multiplied before it is divided, and rounded down. Place 25 lies 8 of 12 levels into the
        // stretch from 17 to 29: 7 + 3 * 8 / 12 = 9 crossings and 1 + 1 * 8 / 12 = 1 hook.
        // Columns, rows and ropes change only from one stretch to the next.
        return own->recipe.*figure + (next->recipe.*figure - own->recipe.*figure) * (number - own->firstLevel) /
                                         (next->firstLevel - own->firstLevel);
    };
    return {own->recipe.columns, own->recipe.rows, own->recipe.ropes, grown(&Recipe::crossings), grown(&Recipe::hooks)};
}

TaskOf<RopeBookLevel> Make(int number, int attempt) {
    // Lives in this coroutine's frame, so it outlasts all the frames over which Tie works on it.
    KnotMaker maker(number, attempt);
    co_return co_await maker.Tie();
}

// `level` is held by reference across frames, so the caller must keep it alive until the task has
// ended. The same goes for FaultAtRest.
TaskOf<RopeSolutionReplayStats> Solve(const RopeBookLevel& level, RopeSolutionReplayOptions options) {
    const RopeLayoutGeneratorConfig config;
    co_return co_await RopeLayoutGenerator::Replay(level.Board, level.Layout, level.Solution, options, config,
                                                   RopeBookLevel::AttachmentDepth);
}

TaskOf<std::string> FaultAtRest(const RopeBookLevel& level) {
    // Only refusals become text; other exceptions go on to the caller.
    try {
        co_await DemandSettled(level);
        co_return "";
    } catch (const Refusal& refusal) {
        co_return refusal.what();
    }
}

int CountCrossings(const RopeLayoutV2& layout) {
    int twice = 0;
    // Each crossing stands in the rows of both its ropes, hence the halving.
    for (const std::vector<int>& row : TableOf(layout)) twice += std::reduce(row.begin(), row.end());
    return twice / 2;
}

}  // namespace DadaZARA::RopeKnots
