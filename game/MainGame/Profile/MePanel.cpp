/*
 * Shows a profile, either the player's own or that of someone visited from the ranking, as the
 * panel's context says. ApplyMode settles whose it is, switches the parts that belong to one mode
 * only and asks for the data. Render then draws from whatever is there, and is run again whenever
 * a source reports a change or DrawSoon is called. A visited player is first shown with the few
 * values that the ranking row had, until the details arrive in visitorData. ForgetVisitor has to
 * run whenever the player changes, or values of one would appear on the profile of another.
 */
#include "MainGame/Profile/MePanel.h"

#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Equipment/EquipConfigService.h"
#include "MainGame/Equipment/EquipDataService.h"
#include "MainGame/Fashion/FashionConfigService.h"
#include "MainGame/Fashion/FashionDataService.h"
#include "MainGame/Leaderboard/RankDataService.h"
#include "MainGame/Leaderboard/RankMockData.h"
#include "MainGame/Profile/RankLevelConfig.h"
#include "MainGame/Profile/UserDataBinder.h"
#include "MainGame/Profile/UserDataService.h"
#include "ReZazerove/Contracts/PanelType.h"
#include "ReZazerove/Tools/NumberFormat.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/Panels.h"
#include "core/Changes.h"
#include "core/World.h"
#include "core/formats/Format.h"
#include "core/maths/Maths.h"

namespace MainGame {

REGISTER(MePanel)

// ---- The records

MePanelContext MePanelContext::FromRankRow(const RankRowModel& row, std::string listRankCode) {
    // Carries over what the row already knows, so that name, identity and level can be drawn
    // before the details have been fetched.
    return {.PlayerId = row.playerId,
            .ListRankCode = std::move(listRankCode),
            .PrefillNickname = ShownName(row),
            .PrefillIdentityCode = row.identityCode,
            .PrefillLevelCode = row.realLevel};
}

int32_t MePanelViewData::GetEquipLevel(int32_t slot) const {
    // Slots count from 1, the array from 0. A slot outside the range has level 0.
    return slot >= 1 && slot <= EquipSlotCount ? EquipLevels[static_cast<size_t>(slot - 1)] : 0;
}

MePanelViewData MePanelViewData::FromRankDetail(const RankDetailModel& detail,
                                                std::optional<int32_t> configuredGender) {
    MePanelViewData data{.PlayerId = detail.playerId,
                         .DisplayName = ShownName(detail),
                         .LevelCode = detail.realLevel,
                         .IdentityCode = detail.identityCode,
                         .Gender = ResolveGender(detail.identityCode, configuredGender),
                         .FashionId = detail.fashion ? detail.fashion->fashionId : 0,
                         .Influence = detail.influence,
                         .Iq = detail.iq,
                         .Eq = detail.eq,
                         .Aq = detail.aq};
    // Without equipment the loop doesn't run at all. A negative level is taken as 0.
    for (int32_t slot = 1; detail.equipment && slot <= EquipSlotCount; ++slot)
        data.EquipLevels[static_cast<size_t>(slot - 1)] = std::max(0, detail.equipment->GetSlotLevel(slot));
    return data;
}

int32_t MePanelViewData::ResolveGender(std::string_view identityCode, std::optional<int32_t> configuredGender) {
    // The result is 1 or 0, while the table has other numbers too: a configured 1 stays 1, and a 2
    // becomes 0.
    if (configuredGender) return *configuredGender == 1 ? 1 : 0;
    // Without a configured gender the last character of the code decides: "2000" gives 0, "2001"
    // gives 1. A code shorter than two characters gives 1.
    return identityCode.size() >= 2 && identityCode.back() == '0' ? 0 : 1;
}

std::optional<int32_t> MePanelViewData::ResolveConfigGender(std::string_view identityCode) {
    const IdentityConfigEntry* identity = UserDataService::Current().TryGetIdentityConfig(identityCode);
    return identity ? std::optional<int32_t>(identity->gender) : std::nullopt;
}

// ---- Coming and going

void MePanel::SetContextObject(PanelData data) {
    BasePanel::SetContextObject(std::move(data));
    // Before the panel is entered it is enough to store the context, as OnEnter applies it. A
    // panel that is already open has to switch at once.
    if (State() == PanelState::Running || State() == PanelState::Paused) ApplyMode();
}

void MePanel::OnStart() {
    SignalBus::Subscribe(this, &MePanel::OnFashionPreview);
    int32_t slot = 0;
    // Each handler captures its own copy of the number, counted from 1, so the first view opens
    // slot 1.
    for (const Ref<EquipPieceView>& view : equipSlots)
        view->node.Get<Button>()->clicked.Add(
            {this, [slot = ++slot] { Panels::Load(PanelType::EquipDetailPanel, slot); }});
}

void MePanel::OnEnter() {
    // Comes before the first drawing, which has to know whose profile it is.
    ApplyMode();
    // Whatever Render reads and can arrive or change later belongs in this list, or the panel
    // would keep showing the old state. The table of ranks isn't in it and asks for its redraw in
    // OnRankLevelTable.
    shown.Open(*this, &MePanel::Render,
               {UserDataService::Current(), EquipDataCache::Current(), FashionDataCache::Current(),
                FashionDataService::Current().arrivalChanged, BagDataCache::Current(), EquipConfigService::Current(),
                FashionConfigService::Current(), assets.Of<EquipIconsSO>(), assets.Of<EquipFramesSO>(),
                assets.Of<FashionVideosSO>(), assets.Of<MELevelBoxesSO>()});
    RankLevelConfig::Current().EnsureLoaded({this, &MePanel::OnRankLevelTable});
}

void MePanel::OnRankLevelTable(bool loaded) {
    if (!loaded) Log::Warning("[MePanel] RankLevels.xml 未就绪，等级名称暂不显示");
    // Also after a failure, as the rest of the panel doesn't depend on the table.
    shown.DrawSoon();
}

void MePanel::OnExit() {
    // Cancels a request that is still running and drops the preview, so the next opening starts
    // from the outfit that is really worn.
    ForgetVisitor();
    previewedFashionId.reset();
    fashion->Clear();
}

// ---- Whose it is

void MePanel::ApplyMode() {
    panelContext = GetParameter<MePanelContext>();
    // The same player again keeps the details and a running request; going from player 12 to 15
    // throws both away. This has to come first, since RequestVisitorData does nothing while old
    // details are there.
    if (panelContext.PlayerId != requestedDetailPlayerId) ForgetVisitor();
    ApplyVisitorGating();
    IsVisitor() ? RequestVisitorData() : RequestOwnData();
    shown.DrawSoon();
}

void MePanel::ApplyVisitorGating() {
    equips->SetInteractable(!IsVisitor());
    // Off for a visited player, whose texts are filled by ApplyVisitorView instead.
    node.Get<UserDataBinder>()->SetEnabled(!IsVisitor());
    for (const Ref<Node>& part : ownOnly) part->SetActive(!IsVisitor());
    // Hidden at first for a visited player; ApplyVisitorView shows them once the details are
    // there.
    for (const Ref<Node>& part : detailOnly) part->SetActive(!IsVisitor());
    Log::Info("[MePanel] 模式切换: {}", IsVisitor() ? Format("访客(playerId={0})", panelContext.PlayerId) : "自己");
}

void MePanel::Render() {
    if (IsVisitor()) ApplyVisitorView();
    ApplyLevelName();
    ApplyEquipsFromCache();
    ApplyFashionDisplay();
    IsVisitor() ? honorRoot->ApplyVisitorHonorRing(visitorRingCount) : honorRoot->ApplyHonorState();
}

void MePanel::RequestOwnData() {
    EquipDataService::Current().EnsureLoaded();
    FashionDataService::Current().EnsureLoaded();
    BagDataService::Current().EnsureLoaded();
}

void MePanel::ApplyVisitorView() {
    nicknameText->SetText(visitorData ? visitorData->DisplayName : panelContext.PrefillNickname);
    for (const Ref<Node>& part : detailOnly) part->SetActive(visitorData.has_value());
    if (visitorData) {
        const auto whole = [](std::optional<float> value) {
            // Halves go to the even neighbour, so 2.5 is shown as 2 and 3.5 as 4. A missing value
            // is shown as 0.
            return FormatNumber(Maths::RoundHalfEven(value.value_or(0)), "0");
        };
        iqText->SetText(whole(visitorData->Iq));
        eqText->SetText(whole(visitorData->Eq));
        aqText->SetText(whole(visitorData->Aq));
        influenceText->SetText(ToDisplayString(static_cast<double>(visitorData->Influence.value_or(0))));
    }
}

int32_t MePanel::ResolveGender() const {
    if (!IsVisitor()) return UserDataService::Current().ResolveCurrentGender();
    const std::string code = IdentityCode();
    // Until the details arrive the gender is worked out from the row's identity code, in the same
    // way as TakeDetail does it later.
    return visitorData ? visitorData->Gender
                       : MePanelViewData::ResolveGender(code, MePanelViewData::ResolveConfigGender(code));
}

std::string MePanel::IdentityCode() const {
    if (IsVisitor()) return visitorData ? visitorData->IdentityCode : panelContext.PrefillIdentityCode;
    return UserDataService::Current().IdentityCode();
}

// ---- A visited player

void MePanel::RequestVisitorData() {
    // ApplyMode can come here repeatedly for the same player, and one request is enough. After a
    // failure neither condition holds, so the next call tries again.
    if (visitorData || detailLoad.IsRunning()) return;
    // Noted before the request starts, as ApplyMode compares with it to tell whether the player
    // has changed.
    requestedDetailPlayerId = panelContext.PlayerId;
    if (panelContext.UseMockData) return TakeSampleData();
    detailLoad.Start(*this, FetchVisitorData());
}

Task MePanel::FetchVisitorData() {
    // ForgetVisitor cancels this load when another player is shown, so a late answer isn't taken
    // for the wrong one.
    const auto detail = co_await RankDataService::Current().GetDetail(panelContext.PlayerId, panelContext.ListRankCode);
    if (detail) co_return TakeDetail(*detail.data);
    Log::Warning("[MePanel] 他人资料获取失败: playerId={0}", panelContext.PlayerId);
    Toast("获取玩家资料失败");
}

void MePanel::TakeSampleData() {
    const int32_t playerId = panelContext.PlayerId;
    const std::optional<RankDetailModel> detail = RankMockData::TryGetDetail(playerId);
    // Without details nothing is stored and the values of the row stay on screen. A missing ring
    // count is milder: it is logged and taken as 0.
    if (!detail) {
        Log::Warning("[MePanel] Mock 详情缺失：playerId={0} 不在 RankMockData.Rows 中", playerId);
        return Toast("获取玩家资料失败");
    }
    const std::optional<int32_t> rings = RankMockData::TryGetRingCount(playerId);
    if (!rings) Log::Warning("[MePanel] Mock 环数缺失：playerId={0} 未在 RankMockData 登记环数", playerId);
    visitorRingCount = rings.value_or(0);
    visitorPhone = RankMockData::GetPhone(playerId);
    TakeDetail(*detail);
}

void MePanel::TakeDetail(const RankDetailModel& detail) {
    // The gender is settled here once, from the identity table if it has the code and from the
    // code itself if not.
    visitorData = MePanelViewData::FromRankDetail(detail, MePanelViewData::ResolveConfigGender(detail.identityCode));
    shown.DrawSoon();
}

void MePanel::ForgetVisitor() {
    detailLoad.Cancel();
    // -1 marks that no details have been asked for.
    requestedDetailPlayerId = -1;
    visitorData.reset();
    visitorRingCount = 0;
    visitorPhone.clear();
}

// ---- Rank, equipment and rings

int32_t MePanel::ShownWorldLevel() const {
    // -1 means that the level is not known: the code isn't in the table of ranks, the table isn't
    // there yet, or the player has no profile.
    if (IsVisitor())
        return RankLevelConfig::Current()
            .TryGetLevel(visitorData ? visitorData->LevelCode : panelContext.PrefillLevelCode)
            .value_or(-1);
    const UserData* profile = UserDataService::Current().Profile();
    return profile ? profile->WorldLevel() : -1;
}

void MePanel::ApplyLevelName() {
    const int32_t level = ShownWorldLevel();
    levelText->SetText(level < 0 ? "" : RankLevelConfig::Current().GetLevelName(level, ResolveGender()));
    // Level 0 has a name but no box, an unknown level has neither, and level 3 has both. While the
    // table of boxes is missing -1 is passed, so its arrival counts as a change and loads the box.
    ApplyLevelBox(level > 0 && assets.LevelBoxes() ? level : -1);
}

void MePanel::ApplyLevelBox(int32_t worldLevel) {
    // Render comes here at each redraw; without this check the box would be destroyed and loaded
    // anew each time.
    if (!Changes(currentLevelBoxIndex, worldLevel)) return;
    // The instance goes first, then the ticket through which its prefab was loaded.
    Destroy(std::exchange(levelBox, {}).Get());
    levelBoxTicket.Dispose();
    if (worldLevel < 0) return;

    const auto show = [this, worldLevel](LevelBoxSkeletalTicket ticket) {
        levelBox = &ticket.Prefab()->Instantiate(*levelBoxSkeletalRoot);
        Log::Info("[MePanel] 等级名称框刷新: rank={0}, worldLevel={1}",
                  RankLevelConfig::Current().GetRankCode(worldLevel), worldLevel);
    };
    // When loading fails the index goes back to -1, so the next redraw sees a change and tries
    // again.
    levelBoxTicket = assets.LoadLevelBoxSkeletal(assets.LevelBoxes()->TryGetAssetReference(worldLevel), {this, show},
                                                 {this, [this] { currentLevelBoxIndex = -1; }});
}

void MePanel::ApplyEquipsFromCache() {
    // The equipment of a visited player is known only from the details; until then the slots are
    // left alone.
    if (IsVisitor() && !visitorData) return;
    int32_t slot = 0;
    for (const Ref<EquipPieceView>& view : equipSlots) {
        ++slot;
        const std::optional<int32_t> level =
            IsVisitor() ? visitorData->GetEquipLevel(slot) : EquipDataCache::Current().GetSlotLevel(slot);
        view->Show({slot, level, ResolveGender()}, assets.EquipIcons().get(), assets.EquipFrames().get());
    }
}

// ---- The outfit

void MePanel::ApplyFashionDisplay() {
    const FashionDataService& outfits = FashionDataService::Current();
    outfitWaits->SetActive(!IsVisitor() && outfits.Where() == Arrival::OnItsWay);
    // The order decides what is shown: a visited player's outfit, then a preview, then what the
    // player wears. A visited player without details gets outfit 0.
    if (IsVisitor()) return ApplyFashionDisplayFor(visitorData ? visitorData->FashionId : 0);
    if (previewedFashionId) return ApplyFashionDisplayFor(*previewedFashionId);
    if (const std::optional<int32_t> worn = FashionDataCache::Current().CurrentFashionId())
        ApplyFashionDisplayFor(*worn);
    else
        fashion->Clear();  // the server has not said it yet
}

void MePanel::ApplyFashionDisplayFor(int32_t fashionId) {
    const UserData* profile = UserDataService::Current().Profile();
    // Handed over each time, since the videos may arrive after the panel has opened.
    fashion->SetCatalog(assets.FashionVideos());
    fashion->ApplyFashionDisplayFor(fashionId, {.professionCode = IdentityCode(),
                                                .phone = IsVisitor() || !profile ? visitorPhone : profile->Phone,
                                                .gender = ResolveGender()});
}

void MePanel::OnFashionPreview(const FashionPreviewSignal& signal) {
    // A signal without an id ends the preview and passes these checks in any case. One with an id
    // is dropped for a visited player, while an outfit is loading, or when that outfit is already
    // shown; the earlier preview then stays.
    if (const std::optional<int32_t> id = signal.FashionId) {
        if (IsVisitor()) return;
        if (IsFashionLoading()) return Log::Info("[MePanel] 时装资源加载中，忽略预览请求: fashionId={0}", *id);
        if (fashion->Shows(*id)) return Log::Info("[MePanel] 时装预览去重（当前已显示 fashionId={0}），跳过", *id);
    }
    previewedFashionId = signal.FashionId;
    // When the panel isn't running the choice is only stored, and a later drawing takes it up.
    if (Running()) ApplyFashionDisplay();
}

void MePanel::OpenFashionList() {
    Log::Info("[MePanel] 点击 btn_fashion_list，打开时装列表面板");
    Panels::Load(PanelType::FashionListPanel);
}

void MePanel::SetFashionListOverlay(bool on) {
    // Only hiding is refused for a visited player. Showing again is let through in both modes, so
    // the front can't stay hidden after a switch.
    if (on && IsVisitor()) return;
    front->SetActive(!on);
    Log::Info("[MePanel] 时装列表叠层: {}（保留 img_bg/skeletalSlot/videoSlot）", on ? "隐藏非背景节点" : "恢复节点");
}

void MePanel::ReleaseNonCurrentFashionCache() {
    if (!IsVisitor()) fashion->ReleaseAllButShown();
}

}  // namespace MainGame
