/*
 * Puts a frame around the player's portrait and fills it with the avatar and the rank title.
 * EnsureFrame is the centre: it derives the rank from the profile's level, then keeps the present
 * frame, requests another, or settles for the default one. Rank frames load asynchronously and end
 * in TakeRankFrame or FallBack, while the default frame is made at once from a resident template.
 * Enabling, changes of user data and the arrival of the rank table lead back to EnsureFrame, so it
 * must bear being called repeatedly.
 */
#include "MainGame/Profile/AvatarFrames.h"

#include <algorithm>

#include "MainGame/Common/People/CharacterResourceRegistry.h"
#include "MainGame/Core/Signals.h"
#include "MainGame/Profile/RankLevelConfig.h"
#include "MainGame/Profile/UserDataService.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazerove/SignalBus.h"
#include "ReZazeroveUI/Localization/LocalizationSignals.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "ui/widgets/Image.h"
#include "ui/widgets/Label.h"

namespace MainGame {

// A missing picture or an empty text leaves the old one in place, so data that is not there yet
// does not blank the frame.
void AvatarFrameView::Apply(const AssetPtr<Sprite>& avatarSprite, std::string_view rankText) {
    if (avatar && avatarSprite) avatar->SetSprite(avatarSprite);
    ApplyRankText(rankText);
}

void AvatarFrameView::ApplyRankText(std::string_view rankText) {
    if (txt_rank && !rankText.empty()) txt_rank->SetText(rankText);
}

// ---- Which frame

static void FitIntoParent(Node& frame) {
    // The smaller ratio makes the frame fit without distortion: a 100 by 100 frame in a 200 by 100
    // parent gets scale 1, not 2. A parent without size yields 0, and the frame keeps its own
    // scale.
    const glm::vec2 ratio = frame.Parent()->Size() / frame.Size();
    if (const float scale = std::min(ratio.x, ratio.y); scale > 0) frame.SetScale(scale);
}

void AvatarFrameBinder::OnEnabled() {
    SignalBus::Subscribe(this, &AvatarFrameBinder::OnUserDataChanged);
    SignalBus::Subscribe(this, &AvatarFrameBinder::OnLanguageChanged);
    // The profile may have changed while the binder was not subscribed.
    EnsureFrame();
}

void AvatarFrameBinder::OnDisabled() {
    SignalBus::Unsubscribe(this, &AvatarFrameBinder::OnUserDataChanged);
    SignalBus::Unsubscribe(this, &AvatarFrameBinder::OnLanguageChanged);
    // Otherwise the frames stay, and if the rank is the same at the next OnEnabled, nothing has to
    // load again.
    if (!releaseOnDisable && !Retired()) return;
    ReleaseRankFrame();
    DestroyDefaultFrame();
}

void AvatarFrameBinder::OnUserDataChanged(const UserDataChangedSignal& signal) {
    using enum UserDataChangeKind;
    if (signal.Kind == Full || signal.Kind == Identity || signal.Kind == WorldLevel) EnsureFrame();
}

void AvatarFrameBinder::EnsureFrame() {
    const auto config = ConfigRegistry::Get<AvatarFrameConfigSO>(AvatarFrameConfigSO::ResourcesPath);
    if (!config) {
        if (First(configMissingWarned))
            Log::Warning("[AvatarFrameBinder] 未找到头像框配置：Resources/Config/AvatarFrameConfig（保持宿主原观感）");
        return;
    }
    // An unknown level counts as 0, which has no rank code here and so leads to the default frame.
    const int32_t level = KnownLevel(UserDataService::Current().Profile()).value_or(0);
    const std::string rankCode =
        level >= 1 ? AvatarFrameConfigSO::Normalize(RankLevelConfig::Current().GetRankCode(level)) : "";
    const AvatarFrameConfigSO::Entry* entry = rankCode.empty() ? nullptr : config->TryGetEntry(rankCode);
    // A rank frame is requested only for a new rank or after its ticket was released; a repeated
    // call for the same rank just refreshes what stands in it.
    if (!entry) {
        ReleaseRankFrame();
        EnsureDefaultFrame();
    } else if (rankCode != activeRankCode || currentTicket.Released()) {
        RequestRankFrame(*entry, rankCode);
    }
    RefreshViewData();
}

// A released ticket is not heard of again, so a frame that comes late never shows.
void AvatarFrameBinder::RequestRankFrame(const AvatarFrameConfigSO::Entry& entry, const std::string& rankCode) {
    // This also clears `activeRankCode`, so the new code must be stored after it.
    ReleaseRankFrame();
    activeRankCode = rankCode;
    if (preInstantiateFallback) EnsureDefaultFrame();
    currentTicket = loader.InstantiateAsync(entry.framePrefabRef, Slot(), {this, &AvatarFrameBinder::TakeRankFrame},
                                            {this, &AvatarFrameBinder::FallBack});
}

void AvatarFrameBinder::TakeRankFrame(AvatarFrameTicket ticket) {
    Node& frame = *ticket.Result();
    if (!frame.Get<AvatarFrameView>())
        Log::Warning("[AvatarFrameBinder] {} 的根节点缺少 AvatarFrameView", frame.Name());
    FitIntoParent(frame);
    // The default frame goes only now that the other has arrived, so the portrait is not bare in
    // between. It must go before the refresh, because CurrentView prefers it and the data would
    // end up in the wrong frame.
    DestroyDefaultFrame();
    RefreshViewData();
}

void AvatarFrameBinder::FallBack() {
    // The code is logged before the release clears it. Once it is cleared, the next EnsureFrame
    // tries this rank again.
    Log::Warning("[AvatarFrameBinder] rank 框加载失败，降级兜底框：rank={}", activeRankCode);
    ReleaseRankFrame();
    EnsureDefaultFrame();
    RefreshViewData();
}

void AvatarFrameBinder::ReleaseRankFrame() {
    std::exchange(currentTicket, {}).Dispose();
    activeRankCode.clear();
}

void AvatarFrameBinder::EnsureDefaultFrame() {
    const auto* registry = ServiceContainer::Find<CharacterResourceRegistry>();
    const AssetPtr<Template> frame = registry ? registry->TryGetResidentFallbackFrame() : nullptr;
    // There is at most one default frame. If there is no registry or its template is not resident,
    // the portrait stays without one.
    if (fallbackInstance || !frame) return;
    fallbackInstance = &frame->Instantiate(Slot());
    FitIntoParent(*fallbackInstance);
}

void AvatarFrameBinder::DestroyDefaultFrame() {
    Destroy(std::exchange(fallbackInstance, {}).Get());
}

// ---- What stands in it

static AssetPtr<Sprite> AvatarOf(const UserData* profile) {
    const auto* registry = ServiceContainer::Find<CharacterResourceRegistry>();
    return registry ? registry->GetResidentAvatar(PlayerSkinResolver::LookOf(profile)) : nullptr;
}

AvatarFrameView* AvatarFrameBinder::CurrentView() const {
    // While a rank frame loads, the default frame is the one in view, so it is asked first.
    const Node* frame = fallbackInstance ? fallbackInstance.Get() : currentTicket.Result();
    return frame ? frame->Get<AvatarFrameView>() : nullptr;
}

void AvatarFrameBinder::RefreshViewData() {
    const UserData* profile = UserDataService::Current().Profile();
    if (AvatarFrameView* view = CurrentView()) view->Apply(AvatarOf(profile), RankText(profile));
}

std::string AvatarFrameBinder::RankText(const UserData* profile) {
    const std::optional<int32_t> level = KnownLevel(profile);
    // The empty text makes the view keep its present title.
    if (!level) return {};
    std::string name =
        RankLevelConfig::Current().GetLevelName(*level, UserDataService::Current().ResolveCurrentGender());
    // The set lets each level be reported once per binder, though this runs at every refresh.
    if (name.empty() && warnedLevels.insert(*level).second)
        Log::Warning("[AvatarFrameBinder] RankLevels.xml 缺少等级 {} 的名称（Name_Male/Name_Female），称号暂不显示",
                     *level);
    return name;
}

std::optional<int32_t> AvatarFrameBinder::KnownLevel(const UserData* profile) {
    if (!profile) return {};
    RankLevelConfig& ranks = RankLevelConfig::Current();
    // The flag lets one request wait at a time, however often this is called before the table
    // arrives. The second check covers a table that is there by the time EnsureLoaded returns.
    if (!ranks.IsLoaded() && First(awaitingRankLevelTable))
        ranks.EnsureLoaded({this, &AvatarFrameBinder::OnRankLevelTable});
    if (!ranks.IsLoaded()) return {};
    // Levels outside the table are drawn to its ends: with a highest level of 60, a 75 counts as
    // 60 and a -3 as 0.
    return std::clamp(profile->WorldLevel(), 0, ranks.MaxLevel());
}

void AvatarFrameBinder::OnRankLevelTable(bool loaded) {
    // Cleared on failure too, so that a later call can ask for the table again. A binder that no
    // longer runs gets no frame from here.
    awaitingRankLevelTable = false;
    if (loaded && Running()) EnsureFrame();
}

REGISTER(AvatarFrameView, AvatarFrameBinder)

}  // namespace MainGame
