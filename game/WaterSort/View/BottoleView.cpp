/*
 * Turns a bottle's state into colours, level, cap and motion, and turns taps into events. Bind,
 * then SetBasePosition, then Refresh must have run before a bottle can be shown and tapped. A pour
 * is one tween sequence on the source bottle, which also drives the target's liquid and stream;
 * its data lives in `pour`, and FinishPour is the single way out of it. Motion, sway and waves are
 * separate tweens, so whoever takes over one of those values first kills the tween that writes it.
 * Refresh passes through the colours, the level, the cap and the veil, in that order.
 */
#include "WaterSort/View/BottoleView.h"

#include "ReZazeroveUI/Audio/Sounds.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/maths/Random.h"
#include "motion/NodeTweens.h"
#include "ui/Motion.h"

namespace WaterSort {

// Levels count the units already out, so they grow while the bottle empties. Going from 1 to 3
// takes 0.83 - 0.28 = 0.55 s. A level between two entries is interpolated: 3.5 stands at 1.14 s.
// Levels that do not grow give 0.
float BottoleView::GetPourDuration(float startLevel, float endLevel) {
    const auto timeAt = [](float level) {
        level = std::clamp<float>(level, 0, BottleCapacity);
        // A level of 4 must use the last interval with a share of 1; otherwise `whole + 1` would
        // read past the end of the table.
        const int32_t whole = std::min(static_cast<int32_t>(level), BottleCapacity - 1);
        return std::lerp(PourLevelTimes[whole], PourLevelTimes[whole + 1], level - static_cast<float>(whole));
    };
    return std::max(timeAt(endLevel) - timeAt(startLevel), 0.0f);
}

float BottoleView::CalculateFill(const WaterBottleState& state) {
    return static_cast<float>(state.Count()) / static_cast<float>(state.Capacity());
}

void BottoleView::OnBuilt() {
    // The place set in the layout is kept here, before any drop moves the lid, because UpdateLid
    // starts from it each time.
    lidSeat = lid->node.Layout().position;
    lid->node.SetActive(false);
    liquid->SetWaveParameters(selectedWaveAmplitudePixels, selectedWaveSecondaryAmplitudePixels, selectedWaveSpeed);
}

void BottoleView::OnDisabled() {
    // While quitting, nothing is put in order and a running pour's onCompleted is not called.
    if (Application::Current().Quitting()) return;
    FinishPour();
    revealDelay.Kill();
    StopCompletionEffect();
    StandStill();
}

// ---- Its place

void BottoleView::Bind(WaterSortManager& owner, int32_t index) {
    // The old pour ends while manager and index are still the old ones, so its callback sees the
    // bottle as it was.
    FinishPour();
    StopCompletionEffect();
    revealDelay.Kill();
    manager = &owner;
    bottleIndex = index;
    latestBottleState.reset();
    lastDrinkSequence.reset();
    // The next Refresh counts as the first, so a bottle that is already solved gets its lid
    // without the drop and the sparks.
    hasRefreshedBottleState = false;
    node.SetName(fmt::format("Bottle_{}", index));
    Log::Verbose("[BottoleView] Bind: index={}, waiting for layout base capture", index);
}

void BottoleView::SetBasePosition(glm::vec2 position) {
    // A pour has to end first, since SetSelected does nothing while there is one.
    FinishPour();
    basePosition = position;
    Log::Verbose("[BottoleView] CaptureLayoutBasePosition: index={}, base=({:.2f}, {:.2f})", bottleIndex, position.x,
                 position.y);
    const bool wasSelected = isSelected;
    // StandStill clears the selection, so SetSelected sees a change and starts sway and waves
    // afresh. The rise that it also starts is killed, and the node is put straight at its raised
    // place.
    StandStill();
    SetSelected(wasSelected);
    motion.Kill();  // it has risen before
    node.SetAnchoredPosition(RestingPlace());
}

void BottoleView::StandStill() {
    isSelected = false;
    // The tweens go first, or they would overwrite the values set below on their next step.
    for (Tween* tween : {&motion, &sway, &calming}) tween->Kill();
    node.SetAnchoredPosition(basePosition);
    SetAngle(0);
    SetWaves(0);
}

// The pour's steps get a linear share and ease it themselves, because place and angle follow
// different curves within one step.
Tween BottoleView::Progress(void (Self::*step)(float), float seconds, Ease ease) {
    return Tween::To(*this, [](Self&) { return 0.0f; }, std::mem_fn(step), 1.0f, std::max(seconds, 0.0f)).SetEase(ease);
}

void BottoleView::SetAngle(float degrees) {
    // Only the root turns; the node stays upright, and with it the area that takes taps. The angle
    // is kept so that a later tween can start from wherever the bottle leans.
    root->SetAngle(angle = degrees);
}

// ---- Being chosen

void BottoleView::SetSelected(bool selected) {
    // The pour is tested first, so that a refused call leaves isSelected as it was.
    if (pour || !Changes(isSelected, selected)) return;
    if (selected) node.SetPlace(-1);
    ApplySelectionLook();
}

void BottoleView::ApplySelectionLook() {
    const auto turnTo = [this](float degrees, float seconds) {
        return Tween::To(
                   *this, [](Self& it) { return it.angle; }, std::mem_fn(&Self::SetAngle), degrees, seconds)
            .SetEase(selectedSwayEase);
    };
    motion.Kill();
    sway.Kill();
    motion = SlideTo(node, RestingPlace(), selectionTweenDuration).SetEase(selectionTweenEase);
    if (!isSelected) {
        sway = turnTo(0, selectionTweenDuration);
        return CalmDown();
    }
    const float swing = std::max(selectedSwayHalfCycleDuration, 0.05f);
    // The first swing goes from the present angle to one side, and only then does the endless
    // swing between both sides begin. With the defaults that is 0.9 s to 10 degrees, then 0.9 s
    // for each crossing to the other side.
    sway = turnTo(selectedSwayAngleZ, swing).OnCompleted(this, [this, turnTo, swing] {
        sway = turnTo(-selectedSwayAngleZ, swing).SetLoops(-1, Tween::Loop::BackAndForth);
    });
    Log::Verbose("[BottoleView] 选中摇晃开启: index={}, from=0, angleZ=+/-{:.2f}, halfCycle={:.2f}", bottleIndex,
                 selectedSwayAngleZ, swing);
    // A calming left from before would pull the waves down again.
    calming.Kill();
    SetWaves(1);
}

void BottoleView::SetWaves(float strength) {
    liquid->SetWaveStrength(strength);
    // The wave runs only while it has strength, so the last step of CalmDown, at 0, also pauses
    // it.
    strength > 0 ? liquid->PlayWave() : liquid->PauseWave();
}

void BottoleView::CalmDown() {
    constexpr float Seconds = 0.8f;
    calming.Kill();
    // Starts from the present strength, so waves that have half settled do not jump up first.
    calming = Tween::To(
        *this, [](Self& it) { return it.liquid->WaveStrength(); }, std::mem_fn(&Self::SetWaves), 0.0f, Seconds);
}

// ---- Pouring
//
// One sequence does it all, so every pour ends. The bottle leans just so far that the drink that is left stands at its
// lip, and the lip stays above the other's mouth:
//
//     source   | approach | drain       |  | return |
//     target                | fill        |
//     stream              |grows        |dries

void BottoleView::PourTo(BottoleView& target, const WaterBottleState& sourceFinalState,
                         const WaterBottleState& targetFinalState, const Box& room, PourCallbacks callbacks) {
    FinishPour();
    // The tweens stop but the pose stays: the approach starts from the raised, leaning bottle as
    // `fromPosition` and `fromAngle` record it.
    motion.Kill();
    sway.Kill();
    isSelected = false;
    for (BottoleView* bottle : {this, &target}) {
        // A count and not a flag: a bottle that takes part in more than one pour stays busy until
        // the last of them has ended.
        ++bottle->raycastBlockDepth;
        bottle->node.SetPlace(-1);
    }
    pour = Pour{.target = &target,
                .sourceFill = {liquid->FillAmount(), CalculateFill(sourceFinalState)},
                .targetFill = {target.liquid->FillAmount(), CalculateFill(targetFinalState)},
                .side = ChooseSide(target, room),
                .fromPosition = node.Layout().position,
                .fromAngle = angle,
                .color = manager->GetDrinkColor(targetFinalState.PeekTopDrinkId()),
                .callbacks = std::move(callbacks)};
    // The target gets its final colours now, while its level stays at the old fill until
    // FillTarget raises it. The source keeps its old colours, as the drink on its way out must
    // still be seen.
    target.ApplySegmentsImmediate(targetFinalState);
    CalmDown();

    // Fills become units out, scaled to four. A full bottle that keeps half has fills 1 and 0.5,
    // so levels 0 and 2, and drains in 0.57 s.
    const glm::vec2 levels = (1.0f - pour->sourceFill) * static_cast<float>(BottleCapacity);
    const float transfer = GetPourDuration(levels.x, levels.y), fall = target.stream->GrowDuration();
    Log::Verbose("[BottoleView] PourTo start: index={}->{}, srcFill={:.2f}, tgtFill={:.2f}, startLevel={}, endLevel={}",
                 bottleIndex, target.bottleIndex, pour->sourceFill.y, pour->targetFill.y, levels.x, levels.y);
    // With the default times and that 0.57 s, the stream starts at 0.5 s and lands at 0.62, the
    // drain ends at 1.07, the fill ends at 1.19 and the return at 2.19. The fill is inserted later
    // by the fall time, so the source waits until the last drink has landed.
    motion = Sequence()
                 .Append(Progress(&Self::Approach, pourMoveDuration, Ease::Linear))
                 .Call(this, &Self::StartPourStream)
                 .Append(Progress(&Self::Drain, transfer, Ease::Linear))
                 .Call(this, [this] { pour->target->stream->BeginDryUpAndRelease(); })
                 .Insert(pourMoveDuration + fall, Progress(&Self::FillTarget, transfer, Ease::Linear))
                 .Call(this, [this] { pour->target->CalmDown(), pour->callbacks.onFilled(); })
                 .Append(Progress(&Self::Return, pourReturnDuration, Ease::Linear))
                 .SetClock(Clock::Scaled)
                 .OnCompleted(this, &Self::FinishPour);
}

// The side that it comes from, unless it would hang out of the room there and not on the other.
float BottoleView::ChooseSide(const BottoleView& target, const Box& room) const {
    // With both bottles at the same x, the left side counts as near.
    const float x = target.basePosition.x, near = x < basePosition.x ? 1.0f : -1.0f;
    const auto space = [&](float side) { return side > 0 ? room.max.x - x : x - room.min.x; };
    // A leaning bottle needs about nine tenths of its height beside the target. At a height of 400
    // that is 360: with 300 free on the near side and 500 on the other, it changes sides; with 300
    // and 250 it stays.
    return space(near) < node.Size().y * 0.9f && space(-near) > space(near) ? -near : near;
}

// Works backwards from the lip: the lip is to be `pourHeight` above the target, so the turned way
// from mouth to lip is taken off. With the target at (0, 0), a lip offset of (40, 0), side 1 and
// no turn, the node goes to (40, 84). The side is negated because a bottle hanging on the right
// pours over its left lip.
glm::vec2 BottoleView::PouringPosition(float degrees) const {
    return pour->target->basePosition + glm::vec2(0, pourHeight) -
           Turned(lipOffset * glm::vec2(-pour->side, 1), degrees);
}

// The root's matrix already holds the angle, so the offset is not turned here. Without a pour the
// middle of the mouth is taken.
glm::vec3 BottoleView::GetPourOutWorldPoint() const {
    return root->ToWorld() * glm::vec4(lipOffset * glm::vec2(pour ? -pour->side : 0, 1), 0, 1);
}

void BottoleView::Approach(float share) {
    // The angle at which the present fill reaches the lip. The approach ends in just the pose with
    // which Drain begins, so there is no jump between them.
    const float spill = pour->side * liquid->SpillAngle(pour->sourceFill.x);
    node.SetAnchoredPosition(glm::mix(pour->fromPosition, PouringPosition(spill), Evaluate(pourMoveEase, share)));
    SetAngle(std::lerp(pour->fromAngle, spill, Evaluate(Ease::InOutSine, share)));
}

void BottoleView::StartPourStream() {
    pour->target->stream->Initialize(*this, *pour->target, pour->color, pourStreamWidth);
    Log::Verbose("[BottoleView] StartPourStream: index={}->{}, color={}", bottleIndex, pour->target->bottleIndex,
                 TextForm<Color>::Print(pour->color));
    pour->callbacks.onStreamStarted();
}

void BottoleView::Drain(float share) {
    // The order counts: the angle follows from the new fill, and the place from the new angle.
    // That keeps the lip on one spot while the bottle turns further.
    liquid->SetFillAmount(std::lerp(pour->sourceFill.x, pour->sourceFill.y, share));
    SetAngle(pour->side * liquid->SpillAngle(liquid->FillAmount()));
    node.SetAnchoredPosition(PouringPosition(angle));
}

void BottoleView::FillTarget(float share) {
    BottoleView& target = *pour->target;
    target.liquid->SetFillAmount(std::lerp(pour->targetFill.x, pour->targetFill.y, share));
    // The target may still be calming from an earlier move, which would weaken the waves while the
    // drink falls in.
    target.calming.Kill();
    target.SetWaves(1);
}

void BottoleView::Return(float share) {
    const float spill = pour->side * liquid->SpillAngle(pour->sourceFill.y);
    node.SetAnchoredPosition(glm::mix(PouringPosition(spill), basePosition, Evaluate(pourMoveEase, share)));
    // The turn runs ahead of the move and reaches upright at a share of about 1 / 1.15 = 0.87.
    SetAngle(spill * (1 - Evaluate(Ease::InOutSine, share * 1.15f)));
}

void BottoleView::FinishPour() {
    // The pour is taken out before anything else, so a second call, even one from within the
    // callback, finds none and returns. The levels stay where the pour had brought them; Refresh
    // sets those of the state.
    const std::optional<Pour> finished = std::exchange(pour, std::nullopt);
    if (!finished) return;
    StandStill();
    // StandStill has stopped the waves dead, so they are raised once more to fade out.
    SetWaves(1);
    CalmDown();
    --raycastBlockDepth;
    // The target may be gone by now; the source is still put in order.
    if (BottoleView* target = finished->target.Get()) {
        --target->raycastBlockDepth;
        target->stream->StopAndRelease();
        target->CalmDown();
    }
    // Last, when both bottles have been released and the callback may start something new with
    // them.
    finished->callbacks.onCompleted();
}

// ---- What it holds

void BottoleView::Refresh(const WaterBottleState& state) {
    ApplySegmentsImmediate(state);
    liquid->SetFillAmount(CalculateFill(state));
    // Needs the state that ApplySegmentsImmediate has stored, and must come before the flag below,
    // by which it tells a first showing from a later one.
    UpdateLid();
    hasRefreshedBottleState = true;
    if (pendingRevealMask == 0) return;
    // Another Refresh within the wait starts it anew, so the reveal plays once, for the newest
    // state.
    revealDelay.Kill();
    revealDelay = Tween::Wait(*this, 0.02f).OnCompleted(this, &Self::PlayPendingReveal);
}

// The colours, but not yet the level.
void BottoleView::ApplySegmentsImmediate(const WaterBottleState& state) {
    std::vector<Color> colors;
    std::vector<std::string> marks;
    for (const int32_t drinkId : state.Units()) {
        colors.push_back(manager->GetDrinkColor(drinkId));
        // Drink ids count from 1, and the marks repeat when there are more drinks: with 5 marks,
        // drink 6 gets the first again.
        if (!drinkMarks.empty()) marks.push_back(drinkMarks[static_cast<size_t>(drinkId - 1) % drinkMarks.size()]);
    }
    liquid->SetSegmentCount(state.Capacity());
    liquid->SetSegmentColors(std::move(colors));
    liquid->SetMarks(std::move(marks));
    latestBottleState = state;
    UpdateReveal();
}

// A bottle that is finished when it is first shown has its cap already.
void BottoleView::UpdateLid() {
    const bool isSolved = latestBottleState->IsSolved();
    // The lid is on or already dropping; a repeated Refresh must not start it again.
    if (isSolved && lid->node.Active() && hasRefreshedBottleState) return;
    lidTween.Kill();
    lid->node.SetActive(isSolved);
    lid->node.SetAnchoredPosition(lidSeat);
    lid->SetAlpha(1);
    if (!isSolved || !hasRefreshedBottleState || !Running()) return StopCompletionEffect();

    completionEffect->Play(manager->GetDrinkColor(latestBottleState->PeekTopDrinkId()));
    lid->node.SetAnchoredPosition(lidSeat + glm::vec2(0, std::abs(lidDropOffsetY)));
    lid->SetAlpha(0);
    // The lid waits so that it lands just as the sparks reach the top: with the defaults 0.6 -
    // 0.25 = 0.35 s. It is fully opaque halfway down.
    lidTween = Sequence()
                   .Interval(std::max(completionEffect->RiseDuration() - lidDropDuration, 0.0f))
                   .Append(SlideTo(lid->node, lidSeat, lidDropDuration).SetEase(lidDropEase))
                   .Join(FadeTo(*lid, 1, lidDropDuration / 2))
                   .SetClock(Clock::Scaled);
}

// ---- Hidden layers

void BottoleView::SetHideLiquid(bool value) {
    if (liquid->HideLiquid() == value) return;
    liquid->SetHideLiquid(value);
    // What was seen under the other setting no longer counts, so UpdateReveal starts over with
    // just the top run.
    lastDrinkSequence.reset();
    if (latestBottleState) UpdateReveal();
}

// The top run always shows. One that has come to light by a pour waits for its animation; when the units have been
// rearranged, all below it are veiled again.
void BottoleView::UpdateReveal() {
    pendingRevealMask = 0;
    if (!liquid->HideLiquid()) return;
    const WaterBottleState& state = *latestBottleState;
    // The filled layers without those below the top run. With 3 units of which the upper 2 are
    // alike, this leaves the second and third layer.
    const int32_t top = liquid->SegmentMaskForCount(state.Count()) &
                        ~liquid->SegmentMaskForCount(state.Count() - state.GetTopSegmentLength());
    const auto before = std::exchange(lastDrinkSequence, state.Units());
    if (!before) return liquid->ResetReveal(top);
    // A pour only adds or removes units at the end, so one sequence is then the beginning of the
    // other. From 1 2 3 to 1 2 is a pour; from 1 2 3 to 1 3 2 differs within both and is a
    // rearrangement.
    if (const auto [old, now] = std::ranges::mismatch(*before, state.Units());
        old != before->end() && now != state.Units().end()) {
        Log::Verbose("[BottoleView] 段顺序变化，重置隐匿液面状态：index={}", bottleIndex);
        return liquid->ResetReveal(top);
    }
    liquid->CompleteRevealImmediate();
    // If part of the run is already in view, as when a drink is poured onto its like, the new
    // units join it without an animation. Otherwise the run is new to the player and waits for
    // PlayPendingReveal.
    if (top & liquid->RevealedMask()) return liquid->ResetReveal(top | liquid->RevealedMask());
    pendingRevealMask = top;
}

void BottoleView::PlayPendingReveal() {
    // The mask is cleared as it is handed over, so a tap and the delay cannot both play the same
    // reveal.
    if (pendingRevealMask != 0) liquid->PlayReveal(std::exchange(pendingRevealMask, 0), {this, &Self::Sparkle});
}

void BottoleView::RevealAllLayers() {
    pendingRevealMask = 0;
    if (liquid->HideLiquid()) liquid->RevealAll({this, &Self::Sparkle});
}

void BottoleView::Sparkle() {
    PlaySound("watersort.reveal");
    if (!revealBurst) return ThrowSparkles();
    revealBurst->node.SetWorldPosition(liquid->WorldSurfaceCenterPoint());
    revealBurst->Play();
}

void BottoleView::ThrowSparkles() {
    Random random(Tweens::Current().NextSeed());
    const float seconds = std::max(sparkleDuration, 0.05f);
    for (int32_t thrown = 0; thrown < sparkleCount; ++thrown) {
        Node& sparkle = node.AddChild("RevealSparkle", Node::Shape::Rectangle);
        sparkle.SetSize(glm::vec2(sparkleSize));
        sparkle.SetWorldPosition(liquid->WorldSurfaceCenterPoint());
        Image& image = sparkle.Add<Image>();
        image.SetSprite("liquid/spark");
        image.SetColor(sparkleColor);
        image.hit = false;
        // The distance grows with the sparkle: 28 to 78 at a size of 46, twice that at 92.
        const float heading = glm::radians(random.Real(0, 360)), way = random.Real(28, 78) * sparkleSize / 46;
        const glm::vec2 end = sparkle.Layout().position + way * glm::vec2(std::cos(heading), std::sin(heading));
        Sequence()
            .Append(SlideTo(sparkle, end, seconds).SetEase(Ease::OutQuad))
            .Join(FadeTo(image, 0, seconds).SetEase(Ease::InQuad))
            .Join(ScaleTo(sparkle, 0.25f, seconds).SetEase(Ease::InQuad))
            .OnEnded(&image, [&sparkle] { Destroy(sparkle); });
    }
}

// ---- Taps

bool BottoleView::IsInteractable() const {
    return inputEnabled && !IsBusy() && latestBottleState && !latestBottleState->IsSolved();
}

// A chosen bottle is still met where it stood.
bool BottoleView::Touched(glm::vec2 point) const {
    Box area = node.Area().Grown(12);
    // The node has risen by that much, so its area is stretched down to cover the old place as
    // well as the new one.
    if (isSelected) area.min.y -= selectedOffsetY;
    return IsInteractable() && area.Contains(point);
}

void BottoleView::OnClick(PointerEvent& event) {
    if (!IsInteractable()) return;
    // A reveal still waiting is started first, so that the next call can complete it along with
    // one already running.
    PlayPendingReveal();
    liquid->CompleteRevealImmediate();
    if (!manager->IsBringSegmentToTopMode()) return clicked(bottleIndex);
    const std::optional<int32_t> layer = ResolveLayer(event.pressPosition);
    // A miss raises no event at all, not even the plain click.
    if (!layer) return Log::Warning("[BottoleView] OnPointerClick: 置顶模式命中失败，index={}", bottleIndex);
    Log::Verbose("[BottoleView] OnPointerClick: 置顶模式命中成功，index={}, layer={}", bottleIndex, *layer);
    layerClicked(bottleIndex, *layer);
}

// Seams sag in the middle and the surface is an oval, which counts as the top layer.
std::optional<int32_t> BottoleView::ResolveLayer(glm::vec2 point) const {
    const std::optional<glm::vec2> uv = liquid->TryGetWorldUvAtScreenPoint(point);
    // An empty bottle has no layer, and the clamp below would get an upper bound of -1, under its
    // lower one.
    if (!uv || latestBottleState->IsEmpty()) return {};
    // A half circle over the width: 1 in the middle, 0.6 at nine tenths of the width, 0 at the
    // walls. The inner maximum keeps the root from a negative number outside them.
    const float across = 2 * uv->x - 1, profile = std::sqrt(std::max(1 - across * across, 0.0f));
    if (uv->y > liquid->FillAmount() + profile * liquid->Look().topEllipseHeight + 0.005f) return {};
    // Adding the sag straightens the seams. With 4 layers and a sag of 0.04, a tap in the middle
    // at 0.48 counts as 0.52 and hits layer 2, counted from 0 at the bottom. The clamp gives taps
    // on the oval above the drink to the top layer.
    const float height = uv->y + profile * liquid->Look().layerEllipseDepth;
    return std::clamp(static_cast<int32_t>(height * static_cast<float>(latestBottleState->Capacity())), 0,
                      latestBottleState->Count() - 1);
}

REGISTER(BottoleView)

}  // namespace WaterSort
