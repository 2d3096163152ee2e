// A line begins as a head on a random cell and grows backwards, depth first, towards a drawn length. No step may close
// a cycle of lines that block each other, so the board can be cleared at every moment; no finished line may shut in a
// region that lines cannot fill. What is left is filled from the tightest region on, and where that fails the newest
// lines around the trouble are taken back.
#include "MatchArrow/Rules/Generator.h"

#include <fmt/format.h>

#include <chrono>
#include <limits>
#include <set>
#include <stdexcept>
#include <tuple>

#include "MatchArrow/Rules/Regions.h"
#include "core/maths/Maths.h"

namespace MatchArrow {
using namespace ArrowBoardRules;

// ---- Chance

// Seeds above the seed constant make these differences wrap around, which signed numbers must not.
int32_t SubtractiveRandom::Subtract(int32_t from, int32_t amount) {
    const auto difference = static_cast<int32_t>(static_cast<uint32_t>(from) - static_cast<uint32_t>(amount));
    // Brings a negative difference back into range: 3 less 5 gives Modulus - 2.
    return difference < 0 ? difference + Modulus : difference;
}

SubtractiveRandom::SubtractiveRandom(int32_t seed) {
    // The smallest int32 has no positive counterpart, so std::abs must not see it.
    int32_t previous = state[55] = 161803398 - (seed == INT32_MIN ? Modulus : std::abs(seed)), next = 1;
    for (int i = 1; i < 55; ++i) {
        // 21 and 55 share no factor, so i from 1 to 54 reaches each place from 1 to 54 once: 21,
        // 42, 8 and so on. Place 55 is set above, and place 0 takes no part.
        int32_t& place = state[21 * i % 55];
        place = next;
        next = Subtract(previous, next);
        previous = place;
    }
    // Each entry loses the one 31 places further round the ring 1 to 55. This works in place, so
    // from i = 25 on, where the partner is entry 1, entries already changed in this pass are used;
    // the order of the loop is part of the sequence.
    for (int pass = 0; pass < 4; ++pass)
        for (int i = 1; i <= 55; ++i) state[i] = Subtract(state[i], state[1 + (i + 30) % 55]);
}

int32_t SubtractiveRandom::Raw() {
    // Both indices step round 1 to 55, with 55 going back to 1, so their distance on the ring
    // stays the same. The result replaces the entry at first and feeds later draws.
    first = first % 55 + 1;
    second = second % 55 + 1;
    return state[first] = std::min(Subtract(state[first], state[second]), Modulus - 1);
}

// The Box-Muller transform: one draw gives the radius, the next the angle. The radius has a
// statement of its own, which fixes the order of the two draws. The tiny lower bound keeps the
// logarithm finite when a draw is 0.
double SubtractiveRandom::NextNormal() {
    const double radius = std::sqrt(-2 * Maths::Log(std::max(std::numeric_limits<double>::denorm_min(), NextDouble())));
    return radius * Maths::Cos(2 * Maths::Pi * NextDouble());
}

namespace {

// At most a cell's four neighbours.
struct Neighbours {
    std::array<Cell, 4> cells{};
    size_t count = 0;

    size_t size() const { return count; }
    Cell& operator[](size_t index) { return cells[index]; }
    const Cell* begin() const { return cells.data(); }
    const Cell* end() const { return cells.data() + count; }
    void Add(Cell cell) { cells[count++] = cell; }
    // Closes the gap and keeps the order of the rest: taking index 1 from a, b, c returns b and
    // leaves a, c. The index must be below count.
    Cell Take(size_t index) {
        const Cell taken = cells[index];
        for (--count; index < count; ++index) cells[index] = cells[index + 1];
        return taken;
    }
};

// One try at a board, with a generator of its own.
class Attempt {
public:
    // Config and report are held by reference and must outlive the attempt. The counters in the
    // report therefore add up over all restarts.
    Attempt(const ArrowBoardConfig& config, int32_t seed, ArrowGenerationReport& report)
        : board(config.width, config.height), config(config), random(seed), report(report) {}

    BoarderData board;
    int rollbacks = 0;

    // Ends when the regions are dealt with or no rollback is left, so the board may still have
    // gaps. A rollback limit of 6 allows seven passes; 0 allows one.
    void Fill() {
        bool isFinished = false;
        do {
            PlaceLines();
            isFinished = TryFinalizeConstrainedEmptyRegions();
        } while (!isFinished && TryRollbackRecentLines());
    }

private:
    // One level of the depth-first search: the cells that may follow the tail at that length, and
    // the next one to try. Index 0 also marks the first visit.
    struct LineGrowthFrame {
        Neighbours Candidates;
        size_t NextCandidateIndex = 0;
    };

    // Needs at least one line. The reference points into the board's vector, so don't hold it
    // while lines are added or removed.
    const ArrowLineData& Growing() const { return board.Lines().back(); }

    // ---- Trials. The line on trial is always the newest.

    bool IsInProgressBoardStateValid() {
        ++report.InProgressValidationCount;
        return !board.DependencyGraph.HasCycleThrough(Growing().Id);
    }

    bool IsAcceptedFinalBoardState() {
        ++report.FinalStateValidationCount;
        // Looks only around the new line, since empty regions elsewhere have not changed.
        return !regions.HasUnfillableEmptyRegionNearCells(Growing().cells, config.minLineLength);
    }

    bool TryPlaceGeneratedLine(Cells cells) {
        if (!board.TryAddLineForGeneration({nextLineId, std::move(cells)})) return false;
        // Counted up before the checks because TakeBack counts down again. When the board refuses
        // the line, neither happens.
        ++nextLineId;
        return (!HasMutualFacingConflict(board, Growing()) && IsInProgressBoardStateValid()) || TakeBack();
    }

    bool TryPlaceFinishedLine(Cells cells) {
        // A failed first half has already taken the line back, so the second TakeBack runs only
        // for a line that is still there.
        return TryPlaceGeneratedLine(std::move(cells)) && (IsAcceptedFinalBoardState() || TakeBack());
    }

    // Always false, as the end of a trial that failed.
    bool TakeBack() {
        // Expects the line on trial to have the id just below nextLineId. Nested trials must undo
        // their own lines first.
        board.TryRemoveLineForGeneration(--nextLineId);
        return false;
    }

    bool TryAppendTailForGeneration(Cell cell) {
        if (!board.TryAppendCellToTailForGeneration(Growing().Id, cell)) return false;
        const bool isValid = IsInProgressBoardStateValid();
        if (!isValid) RemoveTail();
        return isValid;
    }

    void RemoveTail() { board.TryRemoveTailCellForGeneration(Growing().Id); }

    // ---- Lines from random cells

    void PlaceLines() {
        Cells legalStartPoints;
        for (int y = 0; y < board.Height(); ++y)
            for (int x = 0; x < board.Width(); ++x)
                if (board.IsCellEmpty({x, y})) legalStartPoints.emplace_back(x, y);
        const auto removeLegalStart = [&](Cell cell) {
            const auto found = std::ranges::find(legalStartPoints, cell);
            // Some cells of a line may have been dropped earlier as starts that failed; other
            // lines can still grow over them.
            if (found == legalStartPoints.end()) return;
            *found = legalStartPoints.back();
            legalStartPoints.pop_back();
        };
        while (!legalStartPoints.empty()) {
            const Cell start = legalStartPoints[random.Next(legalStartPoints.size())];
            if (TryGenerateLineFromStart(start))
                std::ranges::for_each(Growing().cells, removeLegalStart);
            else
                removeLegalStart(start);
        }
    }

    struct SecondPoints {
        Neighbours islands, normal;  // an island would be shut in by the head
    };

    SecondPoints BuildSecondPointCandidates(Cell start) {
        SecondPoints found;
        for (const Cell way : FourVectors) {
            // The head looks away from its second cell, so this tries a line that leaves along
            // way: start (3,3) with way (0,1) gives second (3,2).
            const Cell second = start - way;
            if (!board.IsCellEmpty(second) || !TryPlaceGeneratedLine({start, second})) continue;
            // Off the board again before the island test and the next trial, which both need the
            // board without this pair.
            TakeBack();
            (IsIslandCell(board, second, start) ? found.islands : found.normal).Add(second);
        }
        return found;
    }

    bool TryGenerateLineFromStart(Cell start) {
        const SecondPoints seconds = BuildSecondPointCandidates(start);
        if (seconds.islands.size() <= 1) return TryGenerateLineFromSecondPointCandidates(start, seconds);
        // One line cannot take in two islands from its head, but it may from one of them.
        for (const Cell island : Shuffled(seconds.islands)) {
            const SecondPoints further = BuildSecondPointCandidates(island);
            if (further.islands.size() <= 1 && TryGenerateLineFromSecondPointCandidates(island, further)) return true;
        }
        // The last resort is a bare pair with its head on the start, kept only if the regions
        // around it stay fillable.
        for (const Cell island : Shuffled(seconds.islands))
            if (TryPlaceFinishedLine({start, island})) return true;
        return false;
    }

    Neighbours Shuffled(Neighbours cells) {
        random.Shuffle(cells);
        return cells;
    }

    bool TryGenerateLineFromSecondPointCandidates(Cell start, const SecondPoints& seconds) {
        // A lone island has to go into this line, as the head would cut it off from any other.
        // Only the other case shuffles and so uses up random numbers.
        const Neighbours candidates = seconds.islands.size() == 1 ? seconds.islands : Shuffled(seconds.normal);
        if (candidates.size() == 0) return false;
        // Measured before the line is placed, so the start itself is counted.
        const int regionSize = static_cast<int>(regions.RegionAt(start).size());
        const std::vector<int> targets = BuildTargetLengthOrder(std::max(config.minLineLength, regionSize));
        for (const Cell second : candidates) {
            if (!TryPlaceGeneratedLine({start, second})) continue;
            // The length is read anew for each target: a search that ran out of steps may have
            // left the line long enough for the next one, which then needs only the final check.
            for (const int target : targets)
                if (target > Growing().Length() ? TryGrowLine(target) : IsAcceptedFinalBoardState()) return true;
            // The line may have kept cells from the last search without a check, so it gets one
            // more chance before it is taken back whole.
            if (IsAcceptedFinalBoardState()) return true;
            TakeBack();
        }
        return false;
    }

    // Eight drawn ones, the average, the longest and the shortest; only the last may leave a single cell.
    std::vector<int> BuildTargetLengthOrder(int remainingCellCount) {
        const int least = config.minLineLength, most = std::min(config.MaxLineLength(), remainingCellCount);
        std::vector<int> lengths;
        const auto append = [&](double wanted) {
            const int length = static_cast<int>(std::clamp<double>(wanted, least, most));
            // With 7 cells left, a length of 6 would strand one cell and is dropped, while a wish
            // for 8 is clamped to 7 and kept.
            if (remainingCellCount - length != 1 && !std::ranges::count(lengths, length)) lengths.push_back(length);
        };
        for (int draw = 0; draw < 8; ++draw)
            append(Maths::RoundHalfEven(config.lengthStandardDeviation * static_cast<float>(random.NextNormal()) +
                                        static_cast<float>(config.averageLineLength)));
        append(config.averageLineLength);
        append(most);
        if (!std::ranges::count(lengths, least)) lengths.push_back(least);
        return lengths;
    }

    // A search that runs out of steps leaves its cells, and the next target goes on from there.
    bool TryGrowLine(int targetLength) {
        // Frame 0 stands for the line as it came in, and each further frame for one cell added
        // since. Frames of an earlier search are dropped, though its cells may remain.
        frames.assign(1, {BuildGrowthCandidates()});
        // A default board of 8x10 gets max(180, 320) = 320 steps.
        int steps = std::max(config.lineAttemptLimit, 4 * config.TotalCellCount());
        for (; steps > 0 && !frames.empty(); --steps) {
            ++report.GrowthFrameCount;
            LineGrowthFrame& frame = frames.back();
            // Back in a frame the line is as it was at the first visit, and was judged then.
            const bool mayEnd = Growing().Length() >= targetLength || frame.Candidates.size() == 0;
            if (mayEnd && frame.NextCandidateIndex == 0 && IsAcceptedFinalBoardState()) return true;
            if (frame.NextCandidateIndex < frame.Candidates.size()) {
                // The index moves on before the push, which may reallocate frames and leave the
                // reference dangling.
                if (TryAppendTailForGeneration(frame.Candidates[frame.NextCandidateIndex++]))
                    frames.push_back({BuildGrowthCandidates()});
                continue;
            }
            frames.pop_back();
            // Takes off the cell that opened the popped frame. Frame 0 opened none, so an
            // exhausted search leaves the line as it came in.
            if (!frames.empty()) RemoveTail();
        }
        return false;
    }

    // Never the way that the head looks, so that no line lies on its own way out. Islands first: no other line can
    // reach them.
    Neighbours BuildGrowthCandidates() {
        ++report.GrowthCandidateBuildCount;
        Neighbours islands, normal, ordered;
        for (const Cell way : FourVectors) {
            const Cell cell = Growing().Tail() + way;
            if (way == Growing().Step() || !TryAppendTailForGeneration(cell)) continue;
            // Without this the next neighbour would be measured from the trial cell, as Tail()
            // would have moved.
            RemoveTail();
            (IsIslandCell(board, cell) ? islands : normal).Add(cell);
        }
        AppendWeightedOrder(islands, ordered);
        AppendWeightedOrder(normal, ordered);
        return ordered;
    }

    void AppendWeightedOrder(Neighbours pool, Neighbours& ordered) {
        // The tail mirrored over the cell before it: tail (3,3) after (3,4) gives (3,2).
        const Cell straightOn = Growing().Tail() * 2 - Growing().cells.end()[-2];
        const float bend = config.bendiness * 3.8f;
        // Straight on weighs 4 at bendiness 0 and 0.2 at 1, a turn the reverse. The default 0.45
        // gives 2.29 against 1.91, so one straight cell beside two turns comes first in about 37%
        // of draws.
        const auto weightOf = [&](Cell cell) { return cell == straightOn ? 4 - bend : bend + 0.2f; };
        while (pool.size() > 0) {
            float sum = 0;
            for (const Cell cell : pool) sum += weightOf(cell);
            // Each pick uses one random number, even from a pool of one. The walk below stops at
            // the last cell at the latest, so rounding cannot carry it past the end.
            float rest = sum * static_cast<float>(random.NextDouble());
            size_t picked = 0;
            while (picked + 1 < pool.size() && (rest -= weightOf(pool[picked])) > 0) ++picked;
            ordered.Add(pool.Take(picked));
        }
    }

    // ---- What is left

    bool TryFinalizeConstrainedEmptyRegions() {
        failedRegion.clear();
        std::set<size_t> skippedAnchors;
        for (int round = 0; round < board.TotalCellCount(); ++round) {
            Cells region = FindMostConstrainedRegion(skippedAnchors);
            if (region.empty()) break;
            if (TryFillConstrainedRegionWithPathCover(region) || TryGenerateLineFromConstrainedRegion(region)) {
                // A filled region changes the board, so regions skipped before deserve another
                // try.
                failedRegion.clear();
                skippedAnchors.clear();
            } else {
                skippedAnchors.insert(GetRegionAnchor(region));
                failedRegion = std::move(region);
            }
        }
        // True does not mean full: regions below the minimum length are never offered and stay
        // empty.
        return skippedAnchors.empty();
    }

    // Regions are collected anew each round, so one is recognised by its lowest cell index, which
    // holds while its cells stay the same. The region must not be empty.
    size_t GetRegionAnchor(const Cells& region) const {
        return board.IndexOf(std::ranges::min(region, {}, [&](Cell cell) { return board.IndexOf(cell); }));
    }

    // The smallest; among equals the first one at the border.
    Cells FindMostConstrainedRegion(const std::set<size_t>& skippedAnchors) {
        const auto room = [&](const Cells& region) {
            // False sorts before true, so a region that touches the border wins among equal sizes.
            return std::pair(region.size(),
                             std::ranges::none_of(region, [&](Cell cell) { return board.IsBorderCell(cell); }));
        };
        Cells best;
        for (Cells& region : regions.CollectEmptyRegions()) {
            if (std::ssize(region) < config.minLineLength || skippedAnchors.contains(GetRegionAnchor(region))) continue;
            if (best.empty() || room(region) < room(best)) best = std::move(region);
        }
        return best;
    }

    bool TryFillConstrainedRegionWithPathCover(const Cells& region) {
        const auto cover = TryBuildSmallEmptyRegionPathCover(region, config.minLineLength);
        if (!cover) return false;
        std::vector<const Cells*> pending;
        // These point into cover, which stays alive until the search returns.
        for (const Cells& path : *cover) pending.push_back(&path);
        return TryApplyConstrainedRegionPathCover(pending);
    }

    // Each path in turn, either way round, until all lie without a cycle.
    bool TryApplyConstrainedRegionPathCover(const std::vector<const Cells*>& pending) {
        if (pending.empty()) return true;
        std::vector<const Cells*> order = pending;
        // The shuffle decides only among equal lengths where the sort after it is stable.
        random.Shuffle(order);
        SortLongestFirst(order);
        for (const Cells* path : order) {
            std::vector<const Cells*> rest = pending;
            std::erase(rest, path);
            for (const Cells& cells : {*path, Cells(path->rbegin(), path->rend())}) {
                // Regions are judged only with the last path, since earlier ones leave cells open
                // for the rest. Three paths have up to 3! x 2^3 = 48 arrangements.
                if (!(rest.empty() ? TryPlaceFinishedLine(cells) : TryPlaceGeneratedLine(cells))) continue;
                if (TryApplyConstrainedRegionPathCover(rest)) return true;
                TakeBack();
            }
        }
        return false;
    }

    // Three are sorted by three exchanges, which may swap equals; seeds depend on that too.
    static void SortLongestFirst(std::vector<const Cells*>& paths) {
        const auto isLonger = [](const Cells* a, const Cells* b) { return a->size() > b->size(); };
        if (paths.size() != 3) return std::stable_sort(paths.begin(), paths.end(), isLonger);
        // Lengths 2a, 2b, 3 become 3, 2b, 2a by the exchange of first and third; a stable sort
        // would give 3, 2a, 2b.
        for (const auto& [earlier, later] : {std::pair(0, 1), {0, 2}, {1, 2}})
            if (isLonger(paths[later], paths[earlier])) std::swap(paths[earlier], paths[later]);
    }

    bool TryGenerateLineFromConstrainedRegion(Cells starts) {
        std::ranges::sort(starts, {}, [&](Cell cell) {
            // Cells with the fewest empty neighbours come first, then those at the border. The
            // index settles ties, so the order never depends on the sort.
            return std::tuple(CountEmptyNeighbors(board, cell), !board.IsBorderCell(cell), board.IndexOf(cell));
        });
        return std::ranges::any_of(starts, [&](Cell start) { return TryGenerateLineFromStart(start); });
    }

    // The newest of those that touch or cross the failed region, then the newest of all.
    bool TryRollbackRecentLines() {
        if (board.Lines().empty() || rollbacks >= config.localRollbackAttemptLimit) return false;
        std::set<int32_t> related;
        for (const Cell cell : failedRegion) {
            for (const int32_t watcher : board.WatchersOf(cell)) related.insert(watcher);
            // This also collects EmptyLineId from empty or outside cells, which matches no line,
            // as ids start at 1.
            for (const Cell way : FourVectors) related.insert(board.GetLineId(cell + way));
        }
        std::vector<int32_t> chosen = board.GetActiveLineIds();
        std::ranges::reverse(chosen);
        std::ranges::stable_partition(chosen, [&](int32_t id) { return related.contains(id); });
        chosen.resize(std::min(chosen.size(), static_cast<size_t>(config.localRollbackLineCount)));
        for (const int32_t id : chosen) board.TryRemoveLineForGeneration(id);
        // These lines went by id and not through TakeBack, so the counter must be set anew.
        nextLineId = board.GetMaxLineId() + 1;
        ++rollbacks;
        return true;
    }

    const ArrowBoardConfig& config;
    SubtractiveRandom random;
    ArrowGenerationReport& report;
    // Built on board, which therefore has to be declared before it.
    EmptyRegions regions{board};
    int32_t nextLineId = 1;
    std::vector<LineGrowthFrame> frames;
    Cells failedRegion;
};

}  // namespace

int32_t ArrowBoardGenerator::CombineSeed(int32_t seed, int32_t restart) {
    // Unsigned, because the product may overflow. Restart 0 adds nothing, so the first attempt
    // runs on the seed mixed with the constant alone.
    return static_cast<int32_t>(static_cast<uint32_t>(seed) ^ (static_cast<uint32_t>(restart) * 73856093u) ^
                                0x5F3759DFu);
}

GeneratedBoard ArrowBoardGenerator::Generate(const ArrowBoardConfig& rawConfig) {
    using namespace std::chrono;
    const auto began = steady_clock::now();
    const ArrowBoardConfig config = rawConfig.CloneNormalized();
    ArrowGenerationReport report;
    // Resolved once, so that all restarts and the report share one seed even when it comes from
    // the clock.
    report.Seed = config.ResolveSeed();
    const auto failure = [&](std::string_view why) {
        return std::runtime_error(fmt::format("箭头消除棋盘生成失败。seed={}, size={}x{}, {}", report.Seed,
                                              config.width, config.height, why));
    };
    for (int restart = 0; restart < EmptyBoardRestartAttemptLimit; ++restart) {
        ++report.RestartAttemptCount;
        Attempt attempt(config, CombineSeed(report.Seed, restart), report);
        attempt.Fill();
        BoarderData& board = attempt.board;
        // Only an empty board leads to a restart; one without a solve order throws at once.
        if (board.IsCleared()) continue;
        auto order = board.DependencyGraph.TryBuildSolveOrder(board.GetActiveLineIds(), config.solverIterationLimit);
        if (!order) throw failure("generationPolicy=single-pass");
        report.SolveOrder = std::move(*order);
        report.RestartCount = restart;
        // From this attempt alone, while the time below covers all restarts.
        report.LocalRollbackCount = attempt.rollbacks;
        report.ElapsedMilliseconds = duration_cast<milliseconds>(steady_clock::now() - began).count();
        return {std::move(board), std::move(report)};
    }
    throw failure("reason=empty-board");
}

}  // namespace MatchArrow
