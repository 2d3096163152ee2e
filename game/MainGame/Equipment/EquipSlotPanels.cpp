// The two windows about one slot of the player's equipment: what it holds, and what it could become.
#include "MainGame/Common/WaitsFor.h"
#include "MainGame/Core/Assets/ScreenAssetLoaders.h"
#include "MainGame/Equipment/EquipDataService.h"
#include "MainGame/Equipment/EquipPieceView.h"
#include "MainGame/Equipment/EquipUpgradeOffer.h"
#include "MainGame/Profile/UserDataService.h"
#include "ReZazerove/Contracts/PanelType.h"
#include "ReZazeroveUI/Attention/Attention.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ReZazeroveUI/Panels/Panels.h"
#include "ReZazeroveUI/Widgets/DoubleTap.h"
#include "core/formats/Format.h"

namespace MainGame {

// Opened with the slot's number. It follows the levels and the purse, which a paid upgrade reaches a little later.
class EquipSlotPanel : public BasePanel {
public:
    DESCRIBE(EquipSlotPanel, BasePanel, gwRoot, upgradeCostText)

protected:
    // The name goes to the catalogs, so that their log lines tell which of the two windows asked.
    explicit EquipSlotPanel(std::string_view nameForLog) : catalogs(nameForLog) {}

    // Draws what is special to the window. Refresh calls it after the shared cost display, and may
    // do so many times in one visit.
    virtual void Apply(const EquipUpgradeOffer& offer) = 0;

    void OnEnter() override {
        slot = GetParameter<int32_t>();
        // The icon catalog is among the sources because it may arrive after the levels. Until then
        // RenderSide draws without it.
        shown.Open(*this, &EquipSlotPanel::Refresh,
                   {EquipDataService::Current(), EquipConfigService::Current(), UserDataService::Current(),
                    catalogs.Of<EquipIconsSO>()});
    }

    EquipUpgradeOffer Offer() const {
        const EquipConfigService& tables = EquipConfigService::Current();
        EquipUpgradeOffer offer{.level = EquipDataCache::Current().GetSlotLevel(slot),
                                .maxLevel = tables.GetMaxLevel(slot, Gender()),
                                .worldLevel = UserDataService::Current().WorldLevel()};
        // Guards the addition below: INT32_MAX plus one would overflow. An unknown level has no
        // next one either.
        const bool hasNext = offer.level && *offer.level < INT32_MAX;
        const EquipUpgradeConsume* cost = hasNext ? tables.TryGetUpgradeConsume(*offer.level + 1) : nullptr;
        // Without a row the cost stays at its default, which IsValid rejects, and so CanUpgrade is
        // false.
        if (cost) offer.cost = *cost;
        offer.balance = EquipConfigService::GetConsumeBalance(offer.cost.ItemCode);
        return offer;
    }

    void RenderSide(EquipPieceView& side, std::optional<int32_t> level) const {
        side.Show({slot, level, Gender()}, catalogs.Loaded<EquipIconsSO>().get());
    }

    static int32_t Gender() { return UserDataService::Current().ResolveCurrentGender(); }

    int32_t slot = 0;

private:
    void Refresh() {
        if (slot < 1 || slot > EquipConfigService::SlotCount) return;
        const EquipUpgradeOffer offer = Offer();
        // An empty optional compares as less than any number, so an unknown level passes the first
        // test. It is the missing cost that hides the price then.
        gwRoot->SetActive(offer.level < offer.Cap() && offer.cost.IsValid());
        upgradeCostText->SetText(Fill(GetText("所需 ：{{count}}"), {{"count", offer.cost.Quantity}}));
        Apply(offer);
    }

    Ref<Node> gwRoot;
    Ref<Label> upgradeCostText;
    ScreenCatalogs catalogs;
    ShownData shown;
};

class EquipDetailPanel : public EquipSlotPanel {
public:
    EquipDetailPanel() : EquipSlotPanel("EquipDetailPanel") {}
    DESCRIBE(EquipDetailPanel, EquipSlotPanel, piece, btnUpgrade, OnUpgradeClicked)

private:
    void Apply(const EquipUpgradeOffer& offer) override {
        RenderSide(*piece, offer.level);
        btnUpgrade->SetInteractable(offer.CanUpgrade());
        // While the level is unknown the button stays visible but grey, for the empty optional
        // counts as below the cap.
        btnUpgrade->node.SetActive(offer.level < offer.Cap());
        // False for an empty optional, which is why the level can be dereferenced in the log line.
        if (offer.level >= offer.Cap())
            Log::Info(
                "[EquipDetailPanel] 升级按钮隐藏：装备等级 {0} 已达当前上限（cap={1}, maxLevel={2}, worldLevel={3}）",
                *offer.level, offer.Cap(), offer.maxLevel, offer.worldLevel);
    }

    void OnUpgradeClicked() { Panels::Load(PanelType::EquipUpgradePanel, slot); }

    Ref<EquipPieceView> piece;
    Ref<Button> btnUpgrade;
};

class EquipUpgradePanel : public EquipSlotPanel {
public:
    EquipUpgradePanel() : EquipSlotPanel("EquipUpgradePanel") {}
    DESCRIBE(EquipUpgradePanel, EquipSlotPanel, current, next, currentLight, nextLight, levelColors, btnOk,
             maxEffectMale, maxEffectFemale, OnUpgradeClicked)

protected:
    void OnExit() override {
        // The countdown must end with the visit, or it would close the window when it has been
        // opened again.
        autoCloseRoutine.Stop();
        visit.End();
        // Forgotten so that the next visit, perhaps to a slot with a higher level, does not take
        // its first drawing for a rise.
        shownLevel.reset();
    }

private:
    static constexpr double AutoCloseStaySeconds = 2;

    void Apply(const EquipUpgradeOffer& offer) override {
        // Going from 1 to 2 while the window is open sets the time that OnUpgradeClicked checks.
        // The first drawing of a visit has nothing to compare with and sets none.
        if (shownLevel && offer.level > shownLevel) risenAt = Now(Clock::Real);
        shownLevel = offer.level;
        RenderSide(*current, offer.level);
        // At the top NextLevel stays where it is, so both sides show the same piece.
        RenderSide(*next, offer.NextLevel());
        ApplyLevelColor(*currentLight, offer.level);
        ApplyLevelColor(*nextLight, offer.NextLevel());
        // With a highest level of 10 this lights up from level 9 on, where the next piece is the
        // last one.
        maxEffectMale->SetActive(offer.LeadsToTop() && Gender() == 1);
        maxEffectFemale->SetActive(offer.LeadsToTop() && Gender() != 1);

        // "Max" means the end of the tables, not the cap. At level 6 with world level 6 and tables
        // up to 10, the button keeps its usual label and is merely grey.
        btnOk->FaceLabel()->SetText(offer.IsAtTop() ? "Max" : GetText("升级"));
        btnOk->SetInteractable(offer.CanUpgrade());
        WaitsFor(*btnOk, EquipDataService::Current().upgrades);
        if (offer.level && !offer.CanUpgrade() && !offer.IsAtTop())
            Log::Warning("[EquipUpgradePanel] 升级按钮置灰：{}", Obstacle(offer));
    }

    // Needs a known level below the top for which CanUpgrade is false, as Apply ensures. The tests
    // then run from the world level over the missing cost to the balance, which is the one reason
    // left.
    static std::string Obstacle(const EquipUpgradeOffer& offer) {
        if (offer.level >= offer.worldLevel)
            return Format("装备等级 {0} 已达玩家世界等级上限（worldLevel={1}）", *offer.level, offer.worldLevel);
        if (!offer.cost.IsValid()) return Format("EquipUpgradeComsume 未配置 Level={0} 的消耗", *offer.level + 1);
        return offer.cost.ItemCode + " 余额不足" +
               Format("（升级到 Lv.{0} 需要 {1}，当前 {2}）", *offer.level + 1, offer.cost.Quantity, offer.balance);
    }

    void ApplyLevelColor(Graphic& graphic, std::optional<int32_t> level) const {
        if (levelColors.empty()) return;
        // With five colours, level 9 takes the last, at index 4. Unknown and negative levels take
        // the first.
        graphic.SetColor(
            levelColors[std::min(static_cast<size_t>(std::max(level.value_or(0), 0)), levelColors.size() - 1)]);
    }

    // The second of a double tap, or one on a button that was still grey, is not meant for the level after the new one.
    void OnUpgradeClicked() {
        EquipDataService& equipment = EquipDataService::Current();
        if (equipment.IsUpgrading() || IsSecondTap(risenAt)) return;
        equipment.Upgrade(slot, EquipDataService::ByOneLevel)
            .truth.Then(this, [this, here = visit.Begin()](const RequestResult<EquipmentUpgradeResultModel>& upgraded) {
                // SendUpgrade fills in the data on success, even when the server's answer had
                // none. Failures leave the window open.
                if (upgraded && here) OnUpgraded(upgraded.data->slotLevel);
            });
    }

    void OnUpgraded(int32_t slotLevel) {
        PlayUISound("success");
        // With world level 6 and tables up to 10 the cap is 6: reaching 5 keeps the window open
        // for another upgrade, reaching 6 starts the countdown.
        if (slotLevel < Offer().Cap()) return;
        autoCloseRoutine.Stop();
        autoCloseRoutine = Start(CloseSoon());
    }

    // Nobody is to point at what goes by itself.
    Task CloseSoon() {
        // Has to be a named local: it lasts through the wait below, until the coroutine ends.
        const Attention::Turn turn = Attention::Current().Seize("EquipUpgradePanel");
        co_await Seconds(AutoCloseStaySeconds, Clock::Unscaled);
        ClosePage();
    }

    Ref<EquipPieceView> current, next;
    Ref<Image> currentLight, nextLight;
    std::vector<Paint> levelColors;
    Ref<Button> btnOk;
    Ref<Node> maxEffectMale, maxEffectFemale;

    std::optional<int32_t> shownLevel;
    double risenAt = -1;  // real time
    Flow visit;           // an answer that comes after it must not close the window of another slot
    TaskHandle autoCloseRoutine;
};

REGISTER(EquipDetailPanel, EquipUpgradePanel)

}  // namespace MainGame
