/*
 * Binds prizes to the child cells and plays the marquee's steps as sprites and sounds. OnBuilt
 * must have collected the cells before anything else has an effect. Each frame OnUpdate advances
 * the marquee, repaints the frames and plays the sound it is given, while LandOn waits for that
 * same marquee to settle before it celebrates. A draw thus runs from BeginSpin through LandOn and
 * back to the idle walk.
 */
#include "MainGame/Draw/PrizeRing.h"

#include <algorithm>

#include "MainGame/Bag/ItemCatalog.h"
#include "MainGame/Common/ItemElements.h"
#include "MainGame/Common/NodeSearch.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "core/Children.h"
#include "core/Log.h"
#include "core/Now.h"
#include "ui/Motion.h"

namespace MainGame {

void PrizeRing::OnBuilt() {
    for (Node* cell : node.Children())
        slots.push_back(
            {cell->Get<ItemElementBase>(), FindComponent<Image>(*cell, "frame"), FindComponent<Image>(*cell, "icon")});
    // Made anew here because the number of cells is known only now.
    marquee = PrizeMarquee(static_cast<int32_t>(slots.size()), pace);
}

void PrizeRing::ShowPrizes(const std::vector<ActivityPrizeModel>& prizes) {
    for (size_t i = 0; i < slots.size() && !prizes.empty(); ++i) {
        // Fewer prizes than cells repeat: 3 prizes on 8 cells give 0 1 2 0 1 2 0 1. An empty list
        // leaves the cells as they were.
        const ActivityPrizeModel& prize = prizes[i % prizes.size()];
        slots[i].item->BindItem(prize.itemCode, prize.itemName);
        if (!ItemCatalog::GetName(prize.itemCode, prize.itemName).empty()) continue;
        slots[i].item->SetName("");
        // insert reports whether the code is new, so each code is warned about once, however many
        // cells show it.
        if (warnedMissingNameCodes.insert(prize.itemCode).second)
            Log::Warning(
                "[GateOfOpportunityDrawPanel] 道具 {} 取不到名称（本地词条 / 目录原文 / 服务端 itemName "
                "均为空），格子名称留空。",
                prize.itemCode);
    }
}

std::string PrizeRing::LitItemCode() const {
    return marquee.HighlightIndex() < 0 ? "" : slots[marquee.HighlightIndex()].item->ItemCode();
}

void PrizeRing::ApplyHighlight() {
    for (int32_t i = 0; i < std::ssize(slots); ++i) {
        Image& frame = *slots[i].frame;
        const std::string& wanted = i == marquee.HighlightIndex() ? slotSelectedSprite : slotNormalSprite;
        // Skips cells that already look right, so a step touches only the cell left and the cell
        // entered.
        if (wanted.empty() || frame.sprite == wanted) continue;
        frame.SetSprite(wanted);
        frame.TakeNativeSize();
    }
}

void PrizeRing::OnUpdate() {
    const auto sound = marquee.Advance(FrameSeconds(Clock::Scaled));
    if (!sound) return;
    ApplyHighlight();
    if (sound->empty()) return;
    // Idle steps have returned above, so a settled marquee here means that this step was the
    // landing.
    stepHandle = PlaySound(std::string(*sound), marquee.Settled() ? spinLandingVolume : spinStepVolume);
    if (marquee.Settled()) humHandle.Stop();
}

void PrizeRing::StartIdle() {
    marquee.StartIdleMarquee();
    ApplyHighlight();
}

void PrizeRing::BeginSpin() {
    marquee.BeginSpin();
    // Too few cells leave the marquee settled, and then there is no hum. A handle that is still
    // valid keeps a second hum from starting over the first.
    if (!marquee.Settled() && !humHandle.IsValid())
        humHandle = PlaySound(std::string(PrizeMarquee::SpinHumSfxId), spinHumVolume);
}

// Takes the code by value because the coroutine outlives the call.
Task PrizeRing::LandOn(std::string itemCode) {
    if (slots.empty()) co_return;
    auto won = std::ranges::find_if(slots, [&](const DrawSlot& slot) { return slot.item->ItemCode() == itemCode; });
    if (won == slots.end()) {
        Log::Warning("[GateOfOpportunityDrawPanel] 中奖道具 {} 未在格子中呈现，兜底落到第 0 格。", itemCode);
        won = slots.begin();
    }
    marquee.StopMarqueeAt(static_cast<int32_t>(won - slots.begin()));
    co_await Until([this] { return marquee.Settled(); });
    // Needed when the marquee was not spinning: the highlight then jumped without a step, and
    // OnUpdate painted nothing.
    ApplyHighlight();
    winHandle.Stop();
    winHandle = PlaySound(std::string(PrizeMarquee::SpinWinSfxId), spinWinVolume);
    co_await PlayFlicker(*won);
    StartIdle();
}

Task PrizeRing::PlayFlicker(DrawSlot slot) {
    constexpr float Dim = 0.15f, FadeSeconds = 0.25f;
    Sequence rounds;
    // Three rounds of down and up, with frame and icon together: six fades of 0.25 s make 1.5 s
    // and end at full alpha.
    for (const float alpha : {Dim, 1.0f, Dim, 1.0f, Dim, 1.0f})
        rounds.Append(FadeTo(*slot.frame, alpha, FadeSeconds)).Join(FadeTo(*slot.icon, alpha, FadeSeconds));
    // Kept as a member so that Clear can kill it.
    flicker = rounds;
    co_await flicker;
}

void PrizeRing::Halt() {
    marquee.StopMarqueeImmediate(false);
    for (AudioPlaybackHandle* sound : {&stepHandle, &humHandle, &winHandle}) sound->Stop();
}

void PrizeRing::Clear() {
    Halt();
    marquee.StopMarqueeImmediate(true);
    // Killed before the alpha is restored, or a running fade could dim the cells again.
    flicker.Kill();
    for (const DrawSlot& slot : slots) {
        slot.frame->SetAlpha(1);
        slot.icon->SetAlpha(1);
    }
    ApplyHighlight();
}

REGISTER(PrizeRing)

}  // namespace MainGame
