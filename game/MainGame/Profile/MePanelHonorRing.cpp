/*
 * Decides whether a profile shows its rings of honour and draws a circle for each ring, up to
 * groupCount. For the own profile ApplyHonorState reads profile and bag, has Evaluate test the
 * conditions, and hands the counts, or empty ones, to Show, which replaces the circles. A
 * visitor's count goes straight to Show and passes none of these conditions.
 */
#include "MainGame/Profile/MePanelHonorRing.h"

#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Core/ECGlobal.h"
#include "MainGame/Profile/UserDataService.h"
#include "core/Children.h"
#include "core/World.h"
#include "core/formats/Format.h"
#include "ui/widgets/Image.h"

namespace MainGame {

namespace MePanelHonorRing {

// Counts below 0 are raised to 0, and the 64-bit sum keeps large counts from overflowing.
int64_t Sum(const Counts& counts) {
    int64_t sum = 0;
    for (const int32_t count : counts) sum += std::max(count, 0);
    return sum;
}

// The first condition that fails writes the reason, and an empty reason means unlocked, so a
// branch that refuses must leave some text.
bool IsUnlocked(const Standing& standing, std::string& reason) {
    if (!standing.profileReady)
        reason = "profile 未就绪（等级未知）";
    else if (standing.serverWorldLevel < MinWorldLevel)
        reason = Format("世界等级 {0} 低于 {1}", standing.serverWorldLevel, MinWorldLevel);
    else if (!standing.bagLoaded)
        reason = "背包域未加载（无法判定是否已领取时装）";
    else
        reason = standing.hasTicket ? "" : "未领取时装（背包无 02501）";
    return reason.empty();
}

Evaluation Evaluate(const Counts& counts, int32_t groupCount, const Standing& standing) {
    Evaluation result{.Total = Sum(counts)};
    // With a total of 0 the conditions are not asked, so Reason stays empty and ApplyHonorState
    // logs no refusal.
    result.Show = result.Total > 0 && IsUnlocked(standing, result.Reason);
    if (!result.Show || groupCount < 1) return result;
    result.GroupNumber = static_cast<int32_t>(std::min<int64_t>(groupCount, result.Total));
    result.TruncatedToGroupCount = result.Total > groupCount;
    return result;
}

// Takes the colours in index order until `most` is reached: {7, 5} with 9 gives seven 0s and two
// 1s, and three yellow ones are dropped.
std::vector<int32_t> BuildColorSegments(const Counts& counts, int32_t most) {
    std::vector<int32_t> segments;
    for (int32_t color = 0; color < RingColorCount; ++color)
        for (int32_t i = 0; i < counts[static_cast<size_t>(color)] && std::ssize(segments) < most; ++i)
            segments.push_back(color);
    return segments;
}

}  // namespace MePanelHonorRing

REGISTER(HonorRingView)

void HonorRingView::ApplyHonorState() {
    using namespace MePanelHonorRing;
    const UserData* profile = UserDataService::Current().Profile();
    if (!profile) return Show({});
    const Counts counts{profile->RingWhite, profile->RingYellow, profile->RingPurple, profile->RingBlack,
                        profile->RingRed};
    // No value means that the bag is not loaded, which gets its own reason; `tickets > 0` is false
    // for an empty optional.
    const std::optional<int32_t> tickets = BagDataService::Current().TryGetQty(ECGlobal::FashionBoxItemCode);
    const Evaluation rings = Evaluate(counts, groupCount,
                                      {.profileReady = true,
                                       .serverWorldLevel = profile->ServerWorldLevel(),
                                       .bagLoaded = tickets.has_value(),
                                       .hasTicket = tickets > 0});
    const bool isIntroduced = profile->ContainsGuide("equipAndFashion");
    if (!rings.Reason.empty()) Log::Info("[MePanel] 荣誉之环不显示：{0}（五圈之和 {1}）", rings.Reason, rings.Total);
    if (rings.Show && !isIntroduced)
        Log::Info("[MePanel] 荣誉之环不显示：装备时装引导未完成（guideIds 无 equipAndFashion）");
    Show(rings.Show && isIntroduced ? counts : Counts{});
}

void HonorRingView::Show(const MePanelHonorRing::Counts& counts) {
    const std::vector<int32_t> colors = MePanelHonorRing::BuildColorSegments(counts, groupCount);
    node.SetActive(!colors.empty());
    // The old circles go first, or a second call would add its own to them.
    DestroyChildren(*honorCirclesRoot);
    for (const int32_t color : colors)
        circlePrefab->Instantiate(*honorCirclesRoot)
            .Get<Image>()
            ->SetSprite(ringSprites.at(static_cast<size_t>(color)));
}

}  // namespace MainGame
