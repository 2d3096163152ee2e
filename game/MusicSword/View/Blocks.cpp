/*
 * Turns a track's beats into falling blocks and plays their breaking. The spawner pools views by
 * type, works out from the sword's contact distance when a beat's block must leave the top, and
 * then, driven by music time, takes views from the pools and places them by their age. A hit block
 * moves from the active list to the shattering one, which runs on frame seconds instead, and its
 * view returns to the pool when the break is over. Area, types and schedule must be set up in that
 * order, since each step reads the results of the one before.
 */
#include "MusicSword/View/Blocks.h"

#include <fmt/ranges.h>

#include <algorithm>
#include <cmath>
#include <glm/trigonometric.hpp>
#include <set>

#include "ReZazeroveUI/Audio/Sounds.h"
#include "core/maths/Random.h"

namespace MusicSword {

// ---- One block

void MusicBlockView::Reset() {
    // Undoes what any of the breaks may have left: shown pieces, faded alpha, shrunken body. Type,
    // parameters and sound stay until ApplyType replaces them.
    shatterTimer = 0;
    ShowPieces({});
    body->SetAlpha(1);
    body->node.SetScale(1);
}

void MusicBlockView::ApplyType(const MusicBlockTypeSO& type, const MusicSwordConfigSO& config) {
    shatterType = type.shatterType;
    shatterParams = type.EffectiveShatterParams(config);
    hitSound = type.hitSound;
}

void MusicBlockView::SetSplitParams(float horizontalSpeed, float verticalSpeed, float recycleDelay) {
    shatterParams.splitHorizontalSpeed = horizontalSpeed;
    shatterParams.splitVerticalSpeed = verticalSpeed;
    shatterParams.splitRecycleDelay = recycleDelay;
}

void MusicBlockView::ShowPieces(std::optional<BlockShatterType> of) {
    // An empty `of` equals none of the types, so the whole block shows. It also stays for Dissolve
    // and Shrink, which fade or scale the body instead of using pieces.
    const bool halves = of == BlockShatterType::Split || of == BlockShatterType::Custom;
    const bool fragments = of == BlockShatterType::Explode;
    rootNode->SetActive(!halves && !fragments);
    for (Node* half : {leftHalf.Get(), rightHalf.Get()}) {
        half->SetActive(halves);
        // Halves from an earlier break go back to the middle. Fragments are put back by the
        // Shatter(0) of PlayShatterAnimation.
        half->SetAnchoredPosition({0, 0});
    }
    explodeFragments->SetActive(fragments);
}

void MusicBlockView::PlayShatterAnimation() {
    if (!hitSound.empty()) {
        PlaySound(hitSound);
        Log::Verbose("[MusicBlockView] 🔊 PlayHitSound clip={}", hitSound);
    }
    ShowPieces(shatterType);
    // Views are reused, and Shatter uses an index into this list to pick a child; leftovers would
    // run past the children.
    explodeVelocities.clear();
    Random random(Tweens::Current().NextSeed());
    for (size_t i = 0; i < explodeFragments->Children().size(); ++i) {
        const float angle = glm::radians(random.Real(0, 360));
        // Directions differ but the speed is the same: 90 degrees with a force of 200 gives (0,
        // 200).
        explodeVelocities.push_back(glm::vec2(std::cos(angle), std::sin(angle)) * shatterParams.explodeForce);
    }
    // Places the pieces at their start without letting time pass. It relies on Reset having set
    // the timer to zero.
    Shatter(0);
}

bool MusicBlockView::Shatter(float seconds) {
    shatterTimer += seconds;
    // The share still left, from 1 down to 0: 0.1 s into a duration of 0.4 s gives 0.75.
    const auto left = [this](float duration) { return 1 - std::clamp(shatterTimer / duration, 0.0f, 1.0f); };
    const glm::vec2 apart(shatterParams.splitHorizontalSpeed, shatterParams.splitVerticalSpeed);
    switch (shatterType) {
        case BlockShatterType::Split:
            // Positions follow from the total time and not from the last position, so the frame
            // rate doesn't change the path. Speeds of 100 and 50 put the halves at (-20, 10) and
            // (20, 10) after 0.2 s.
            leftHalf->SetAnchoredPosition(glm::vec2(-apart.x, apart.y) * shatterTimer);
            rightHalf->SetAnchoredPosition(apart * shatterTimer);
            break;
        case BlockShatterType::Explode:
            for (size_t i = 0; i < explodeVelocities.size(); ++i)
                explodeFragments->Children()[i]->SetAnchoredPosition(explodeVelocities[i] * shatterTimer);
            break;
        case BlockShatterType::Dissolve:
            body->SetAlpha(left(shatterParams.dissolveDuration));
            break;
        case BlockShatterType::Shrink:
            body->node.SetScale({glm::vec2(left(shatterParams.shrinkDuration)), 1});
            break;
        case BlockShatterType::Custom:
            break;
    }
    return shatterTimer < GetMaxRecycleDelay();
}

// Seconds from the hit until the view may be reused. For Split and Explode the delay is the whole
// time; for Dissolve and Shrink it is a pause added after the effect has finished.
float MusicBlockView::GetMaxRecycleDelay() const {
    switch (shatterType) {
        case BlockShatterType::Split:
            return shatterParams.splitRecycleDelay;
        case BlockShatterType::Explode:
            return shatterParams.explodeRecycleDelay;
        case BlockShatterType::Dissolve:
            return shatterParams.dissolveDuration + shatterParams.dissolveRecycleDelay;
        case BlockShatterType::Shrink:
            return shatterParams.shrinkDuration + shatterParams.shrinkRecycleDelay;
        default:
            return 1;
    }
}

// ---- Before a round

void MusicBlockSpawner::SetGameAreaRoot(Node& area) {
    constexpr float FallExtraDepth = 0.5f;
    gameAreaRoot = &area;
    const Corners corners = WorldCorners(area);
    // Opposite corners, lower left and upper right. An area without width or height gets fixed
    // bounds for that axis, so the fall still has a length.
    const glm::vec2 low = corners[0], high = corners[2];
    std::tie(worldLeftX, worldRightX) = high.x > low.x ? std::pair(low.x, high.x) : std::pair(-3.0f, 3.0f);
    std::tie(worldBottomY, worldTopY) = high.y > low.y ? std::pair(low.y, high.y) : std::pair(-5.0f, 5.0f);
    // The fall ends a little below the area. This also enters BlockFallSpeed: from 5 down to -5.5
    // in 3 s is 3.5 per second.
    fallBottomY = worldBottomY - FallExtraDepth;
}

void MusicBlockSpawner::InitializeBlockTypes(const std::vector<MusicBlockTypeSO>& allTypes, const MusicTrackSO& track) {
    // Must come first, because blocks still in use go back to pools that are about to be dropped.
    Clear();
    std::set<int32_t> needed;
    for (const BeatEvent& beat : track.EffectiveBeats()) needed.insert(beat.beatType);
    for (const MusicBlockTypeSO& type : allTypes) {
        if (!needed.contains(type.typeId)) continue;
        // A skipped type has no pool, so a beat that asks for it later makes PrepareBeatSchedule
        // fail.
        if (!type.blockTemplate) {
            Log::Warning("[MusicBlockSpawner] 方块类型 {}({}) 未配置模板，已跳过", type.typeName, type.typeId);
            continue;
        }
        AddKind(type.typeId, type);
        Log::Info("[MusicBlockSpawner] 建池: type={}({}) shatter={} capacity={}", type.typeName, type.typeId,
                  EnumName(type.shatterType), type.poolCapacity);
    }
    // Type 0 is also what SpawnBlock(int32_t) falls back to, so the first type stands in for it
    // when the track or the list has none.
    if (!kinds.contains(0) && !allTypes.empty() && allTypes[0].blockTemplate) {
        AddKind(0, allTypes[0]);
        Log::Info("[MusicBlockSpawner] 兜底建池: type=0 使用 {}", allTypes[0].typeName);
    }
    Log::Info("[MusicBlockSpawner] InitializeBlockTypes 完成 — 种类数={} neededTypes=[{}]", kinds.size(),
              fmt::format("{}", fmt::join(needed, ",")));
}

void MusicBlockSpawner::AddKind(int32_t typeId, const MusicBlockTypeSO& type) {
    // Captures the template and the area by value: the pool keeps this function after `type` has
    // gone out of reach.
    const auto make = [from = type.blockTemplate, area = gameAreaRoot]() -> MusicBlockView& {
        return *from->Instantiate(*area).Get<MusicBlockView>();
    };
    MyObjectPool<MusicBlockView> pool(make, static_cast<size_t>(std::max(type.poolMaxSize, 1)));
    // One block is taken out to be measured. Its box is stored relative to its position, so
    // ScheduleBeat can move it to any spot by adding that spot: a centre at (1, 2.5) on a node at
    // (1, 2) becomes (0, 0.5).
    MusicBlockView& sample = pool.Get();
    Obb2D box = Obb2D::FromCorners(WorldCorners(sample.node));
    box.Center -= glm::vec2(sample.node.WorldPosition());
    pool.Release(sample);
    // Counts from 1 since the sample is already in the pool: a capacity of 5 makes four more.
    for (int32_t made = 1; made < type.poolCapacity; ++made) pool.Release(make());

    // Two types with the same id: the later one wins, and the blocks of the earlier pool are
    // cleared before it is replaced.
    if (const auto earlier = kinds.find(typeId); earlier != kinds.end()) earlier->second.pool.Clear();
    kinds.insert_or_assign(typeId, BlockKind{type, std::move(pool), box});
}

bool MusicBlockSpawner::PrepareBeatSchedule(const MusicTrackSO& track, const SwordController& sword) {
    beatSchedule.clear();
    // A move duration of zero makes the speed infinite, which isfinite catches. Later steps divide
    // by this speed.
    if (track.bpm <= 0 || !std::isfinite(BlockFallSpeed()) || BlockFallSpeed() <= 0) {
        Log::Error("[MusicBlockSpawner] 无法准备谱面：播放器、轨迹、游戏区或速度配置无效");
        return false;
    }
    std::vector<BeatEvent> beats = track.EffectiveBeats();
    if (beats.empty()) {
        Log::Error("[MusicBlockSpawner] {} 没有有效拍点，请检查谱面和过滤阈值", track.title);
        return false;
    }
    // Cuts in the track's order, before sorting, so the cap keeps the first beats of the track and
    // not the earliest departures.
    if (config.totalBlockCount > 0) beats.resize(std::min(beats.size(), static_cast<size_t>(config.totalBlockCount)));
    for (size_t index = 0; index < beats.size(); ++index) {
        const auto due = ScheduleBeat(track, beats[index], index, sword);
        // One bad beat refuses the whole track.
        if (!due) return false;
        beatSchedule.push_back(*due);
    }
    // Advance stops at the first beat that isn't due, so the list must follow departure and not
    // hit time. At speed 5, a beat at 2.0 s with 7 to fall leaves at 0.6, while one at 2.1 s with
    // 9 to fall leaves at 0.3. Equal times keep the track's order.
    std::ranges::stable_sort(beatSchedule, {}, &ScheduledBeat::spawnTime);
    Log::Info("[MusicBlockSpawner] 已准备 {}：{} 点，首个生成时刻={:.3f}s，速度={:.2f}", track.title, beats.size(),
              beatSchedule[0].spawnTime, BlockFallSpeed());
    return true;
}

std::optional<MusicBlockSpawner::ScheduledBeat> MusicBlockSpawner::ScheduleBeat(const MusicTrackSO& track,
                                                                                const BeatEvent& beat, size_t index,
                                                                                const SwordController& sword) const {
    const float hitTime = track.GetBeatTime(beat.beatIndex);
    // Written as a negated range so that NaN, which fails both comparisons, is refused too.
    if (!std::isfinite(hitTime) || hitTime < 0 || !(beat.xPosition >= 0 && beat.xPosition <= 1)) {
        Log::Error("[MusicBlockSpawner] {} 拍点[{}] 时间或 X 无效", track.title, index);
        return {};
    }
    const auto kind = kinds.find(beat.beatType);
    if (kind == kinds.end()) {
        Log::Error("[MusicBlockSpawner] 拍点[{}] 未配置方块类型 {}", index, beat.beatType);
        return {};
    }
    const float x = glm::mix(worldLeftX, worldRightX, beat.xPosition);
    Obb2D box = kind->second.box;
    // Puts the type's box where the block will start, with its position on the top edge, and asks
    // the sword how far it falls from there until they touch.
    box.Center += glm::vec2(x, worldTopY);
    const auto contact = sword.TryGetBeatContact(box);
    if (!contact || contact->distance <= 0 || contact->distance >= worldTopY - worldBottomY) {
        Log::Error("[MusicBlockSpawner] {} 拍点[{}] X={:.3f} 无有效接触位置，请检查剑轨迹/尺寸与游戏区", track.title,
                   index, beat.xPosition);
        return {};
    }
    // Departure is the hit less the falling time: a hit at 4.0 with 7 to fall at 3.5 per second
    // leaves at 2.0. For early beats this can be negative, before the song's zero.
    return ScheduledBeat{beat, index, hitTime - contact->distance / BlockFallSpeed(), hitTime, x, contact->targetX};
}

void MusicBlockSpawner::ResetForRevive() {
    // Motion time and block ids run on, so blocks left from before keep their age and a unique id.
    // The cap counts afresh.
    for (ActiveBlock& block : activeBlocks) block.carriedFromPreviousRound = true;
    nextBeatSpawnIndex = 0;
    blocksSpawnedSinceReset = 0;
    Log::Info("[MusicBlockSpawner] ResetForRevive - 生成计数/节拍索引重置，活跃方块={}", activeBlocks.size());
}

void MusicBlockSpawner::BeginBeatRound(double musicTime) {
    // Set before Advance, which then sees a step of zero. The origin is the motion time at which
    // the music stands at zero: motion 30 and music -2 give 32.
    lastSongTime = musicTime;
    songOriginTime = motionTime - musicTime;
    Advance(musicTime);
}

// ---- During it

void MusicBlockSpawner::Advance(double musicTime) {
    // When the music jumps back, the negative difference becomes 0 and nothing moves upwards.
    const double step = std::max(musicTime - std::exchange(lastSongTime, musicTime), 0.0);
    motionTime += step;
    for (ActiveBlock& block : activeBlocks) {
        // Shifting the start by the same step keeps the block's age, so it hangs still during the
        // lead-in. The flag falls once the music reaches zero, after this frame's shift.
        if (block.carriedFromPreviousRound) block.spawnTime += step;
        if (musicTime >= 0) block.carriedFromPreviousRound = false;
    }
    // A loop, since a long frame can make several beats due at once.
    while (nextBeatSpawnIndex < beatSchedule.size() && !IsSpawnCapReached() &&
           beatSchedule[nextBeatSpawnIndex].spawnTime <= musicTime)
        SpawnBlock(beatSchedule[nextBeatSpawnIndex++]);
    UpdateBlockPositions();
}

void MusicBlockSpawner::UpdateBlockPositions() {
    // Place dereferences the view, so entries without one must be gone before it runs.
    std::erase_if(activeBlocks, [](const ActiveBlock& block) {
        if (!block.view) Log::Warning("[MusicBlockSpawner] ⚠ REMOVED (view null) block#{}", block.id);
        return !block.view;
    });
    for (ActiveBlock& block : activeBlocks) Place(block);
}

// Its time is the one at which it was due, so a late frame puts it where it would be by now.
void MusicBlockSpawner::SpawnBlock(const ScheduledBeat& due) {
    BlockKind& kind = kinds.at(due.beat.beatType);
    MusicBlockView& view = kind.pool.Get();
    view.ApplyType(kind.type, config);
    Log::Verbose("[MusicBlockView] ApplyType id={} type={} shatter={}", nextBlockId, kind.type.typeName,
                 EnumName(kind.type.shatterType));
    ++blocksSpawnedSinceReset;
    // Turns music time into motion time: with an origin of 32, a beat due at 1.5 starts at 33.5,
    // and Place counts its age from there.
    Place(activeBlocks.emplace_back(ActiveBlock{nextBlockId++, due, songOriginTime + due.spawnTime, &view}));
    if (config.showDebugInfo)
        Log::Info("[MusicBlockSpawner] 拍点[{}] block={} hit={:.3f} spawn={:.3f} actual={:.3f} swordX={:.4f}",
                  due.sourceIndex, activeBlocks.back().id, due.hitTime, due.spawnTime, lastSongTime, due.targetSwordX);
}

void MusicBlockSpawner::SpawnBlock(int32_t beatType) {
    // An unknown type becomes type 0; without that one either, nothing is spawned.
    if (!kinds.contains(beatType)) beatType = 0;
    if (!kinds.contains(beatType)) return;
    const float share = Random(Tweens::Current().NextSeed()).Real(0, 1), now = static_cast<float>(lastSongTime);
    // Hit time and sword position are plain estimates here, half the move duration and the
    // mirrored share, as no contact is computed. The index lies one past the last scheduled beat.
    SpawnBlock({.beat = {.xPosition = share, .beatType = beatType},
                .sourceIndex = beatSchedule.size(),
                .spawnTime = now,
                .hitTime = now + config.blockMoveDuration / 2,
                .positionX = glm::mix(worldLeftX, worldRightX, share),
                .targetSwordX = 1 - share});
}

void MusicBlockSpawner::Place(ActiveBlock& block) const {
    // Age is held between 0 and the move duration, so a block waits at the top before its time and
    // stops at fallBottomY afterwards. From a top of 5, two seconds at 3.5 lead to -2.
    const float falling = std::clamp(static_cast<float>(motionTime - block.spawnTime), 0.0f, config.blockMoveDuration);
    Node& node = block.view->node;
    // Must be read before the node moves, or the distance covered in this frame is lost.
    block.previousY = node.WorldPosition().y;
    node.SetWorldPosition(
        {block.due.positionX, worldTopY - falling * BlockFallSpeed(), gameAreaRoot->WorldPosition().z});
}

void MusicBlockSpawner::AdvanceShatters(float seconds) {
    std::erase_if(shattering, [&](const ActiveBlock& block) {
        // A finished view is released before its entry is erased, because the entry knows the pool
        // it belongs to.
        if (block.view && block.view->Shatter(seconds)) return false;
        ReleaseBlock(block);
        return true;
    });
}

// Negative once the block's position is below the area's edge, and 0 when the view is gone.
float MusicBlockSpawner::GetBlockDistanceToBottom(const ActiveBlock& block) const {
    return block.view ? block.view->node.WorldPosition().y - worldBottomY : 0;
}

void MusicBlockSpawner::ShatterBlock(size_t index) {
    // Copied before the erase destroys the original. Erasing keeps the order of the rest but moves
    // later blocks down by one index, which a loop over ActiveBlocks must allow for. The view
    // stays out of its pool until AdvanceShatters ends the break.
    shattering.push_back(activeBlocks[index]);
    activeBlocks.erase(activeBlocks.begin() + static_cast<std::ptrdiff_t>(index));
    if (shattering.back().view) shattering.back().view->PlayShatterAnimation();
}

void MusicBlockSpawner::RemoveBlock(size_t index) {
    ReleaseBlock(activeBlocks[index]);
    activeBlocks.erase(activeBlocks.begin() + static_cast<std::ptrdiff_t>(index));
}

void MusicBlockSpawner::ReleaseBlock(const ActiveBlock& block) {
    // Finds the pool by the beat's type, so a kind must outlive the blocks taken from it.
    if (block.view) kinds.at(block.due.beat.beatType).pool.Release(*block.view);
}

bool MusicBlockSpawner::IsSpawnCapReached() const {
    // A count of zero or less means no cap.
    return config.totalBlockCount > 0 && blocksSpawnedSinceReset >= config.totalBlockCount;
}

void MusicBlockSpawner::Clear() {
    // The lists are emptied as their blocks are released, and this has to happen while the kinds
    // still exist. Only then can the pools be cleared and dropped. The song times are left alone,
    // as BeginBeatRound sets both.
    for (auto* blocks : {&activeBlocks, &shattering})
        for (const ActiveBlock& block : std::exchange(*blocks, {})) ReleaseBlock(block);
    for (auto& [typeId, kind] : kinds) kind.pool.Clear();
    kinds.clear();
    beatSchedule.clear();
    nextBeatSpawnIndex = 0;
    nextBlockId = blocksSpawnedSinceReset = 0;
    motionTime = 0;
}

REGISTER(MusicBlockView)

}  // namespace MusicSword
