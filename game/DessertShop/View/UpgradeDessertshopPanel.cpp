/*
 * Shows the rewards for desserts and for levels of the expansion, and claims them. The cells keep
 * only a code or a level; RefreshView looks up the matching row of the cached status for each, so
 * a refreshed status is enough to bring them up to date. A tap runs from the cell through a
 * handler to Claim, which waits for the answer and then plays a sound or gives way to the tip
 * panel. Dessert cells are built once the pictures are known, those of the expansion when their
 * tab is shown.
 */
#include "DessertShop/View/BaseUnlockTipPanel.h"
#include "DessertShop/View/ShopScreen.h"
#include "MainGame/Common/UntilScreenIsClear.h"
#include "MainGame/Common/WaitsFor.h"
#include "MainGame/Core/Tables/DessertShopConfigService.h"
#include "MiniGames/MiniGames.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/Panels.h"
#include "core/Children.h"
#include "core/formats/Unicode.h"
#include "ui/Motion.h"
#include "ui/widgets/Label.h"
#include "ui/widgets/Pieces.h"
#include "ui/widgets/Toggle.h"

namespace DessertShop {

namespace {

const DessertShopConfigService& Table() {
    return DessertShopConfigService::Current();
}

std::string NameOfProduct(const std::string& code) {
    const std::string name = Table().GetProductName(code);
    // A product without a name goes by its code, so that no cell is nameless.
    return name.empty() ? code : TableService::LocalizeDisplay(name);
}

void SetPicture(Image& image, const std::string& sprite) {
    if (!sprite.empty()) image.SetSprite(sprite);
    // Without a picture the node is hidden, so an earlier one cannot stay in view.
    image.node.SetActive(!sprite.empty());
}

// Numbers by their value, before everything else by its letters.
auto RankOfCode(const std::string& code) {
    // The codes "10", "2" and "a1" come out as 2, 10, a1, where plain text would put 10 before 2.
    // The code itself comes last and parts those with an equal number.
    const std::optional<int32_t> number = ParseInt(code);
    return std::tuple(!number, number.value_or(0), code);
}

}  // namespace

// A row of a track: locked, to be claimed, or claimed.
class RewardCell : public Component {
public:
    static constexpr bool HasRectangle = true;

    Ref<Button> button;

    DESCRIBE(RewardCell, Component, button, lockedNode, unlockedNode, txtUnlockNode, lockedIcon, unlockedIcon,
             conditionText)

    void SetIcon(const std::string& locked, const std::string& unlocked) {
        SetPicture(*lockedIcon, locked);
        SetPicture(*unlockedIcon, unlocked);
    }

protected:
    void SetState(const char* category, const TrackReward* row) {  // none is locked
        // A missing row becomes a default one, so the lines below need no check for null.
        const TrackReward reward = row ? *row : TrackReward();
        lockedNode->SetActive(!reward.unlocked);
        unlockedNode->SetActive(reward.unlocked);
        txtUnlockNode->SetActive(reward.IsClaimable());
        button->SetInteractable(reward.IsClaimable());
        // The key depends on the level of the row, which can differ between refreshes, so the
        // button is tied to it each time.
        WaitsFor(*button, DessertShopDataService::Current().growth,
                 DessertShopDataService::RewardKey(category, reward.level), Alike::WaitToo);
    }

    Ref<Node> lockedNode, unlockedNode, txtUnlockNode;
    Ref<Image> lockedIcon, unlockedIcon;
    Ref<Label> conditionText;
};

// A dessert, and the level of the shop that brings it.
class DessertBaseViewGrid : public RewardCell {
public:
    // Takes what does not change with the status. Gaps in the tables are logged here, and so once
    // for each cell built, not at every refresh.
    void Configure(const std::string& code, const std::string& icon) {
        productCode = code;
        productLevel = Table().GetProductUnlockLevel(code);
        productNameText->SetText(NameOfProduct(code));
        SetIcon(icon, icon);
        if (Table().GetProductName(code).empty())
            Log::Warning("[UpgradeDessertshopPanel] 配置表缺少 ProductCode={} 的 ProductName，暂以编码显示", code);
        // A level below 1 stands for none: Show then leaves both the condition and the progress
        // empty.
        if (productLevel < 1)
            Log::Warning("[UpgradeDessertshopPanel] 配置表缺少 ProductCode={} 的 UnlockLevel，锁定态不显示解锁条件",
                         code);
        if (icon.empty())
            Log::Warning("[UpgradeDessertshopPanel] 图标表缺少 ProductCode={} 的图标，该格不显示图", code);
    }

    void Show(const ManagementStatusModel& status, int32_t shopLevel) {
        const ManagementBasicReward* reward = status.RewardOfProduct(productCode);
        SetState(ClaimRewardRequest::Basic, reward);
        conditionText->SetText(
            productLevel < 1 ? "" : Fill(GetText("甜品店店铺等级到达{{level}}级"), {{"level", productLevel}}));
        // Not capped: for a dessert of level 5 it reads "3/5" in a shop of level 3, and "7/5" in
        // one of level 7.
        progressText->SetText(productLevel < 1 ? "" : Format("{0}/{1}", shopLevel, productLevel));
    }

    DESCRIBE(DessertBaseViewGrid, RewardCell, productNameText, progressText)

private:
    Ref<Label> productNameText, progressText;
    std::string productCode;
    int32_t productLevel = 1;
};

// A level of the expansion. It blinks while it can be claimed.
class DessertExtensionViewGrid : public RewardCell {
public:
    // Has to be set before SetData, which makes all the texts from it; RefreshView also finds the
    // row by it.
    int32_t level = 0;

    // The texts need no row, so a level without one is still fully labelled, only locked.
    void SetData(const ManagementExpansionReward* reward) {
        SetState(ClaimRewardRequest::Expansion, reward);
        // Filled first and then put into the upgrade text as a whole: level 3 gives "3级", and from
        // that "3级升级".
        const std::string step = Fill(GetText("{{level}}级"), {{"level", level}});
        conditionText->SetText(Fill(GetText("拓展到达{{level}}级"), {{"level", level}}));
        additionText->SetText(
            Fill(GetText("收入+{{addition}}%"), {{"addition", FormatCost(Table().GetExpansionBonusPercent(level))}}));
        upgradeText->SetText(Fill(GetText("{{item}}升级"), {{"item", step}}));
        // This runs at every refresh, and a second endless blink would otherwise start on top of
        // the first.
        StopBlinking();
        // Each way takes half the period: with the defaults 0.5 seconds down to 0.35 and 0.5 back,
        // without end.
        if (reward && reward->IsClaimable())
            blinking = FadeTo(*unlockedCanvasGroup, blinkMinAlpha, blinkPeriod / 2)
                           .SetEase(Ease::Linear)
                           .SetLoops(-1, Tween::Loop::BackAndForth)
                           .SetCalm();
    }

    DESCRIBE(DessertExtensionViewGrid, RewardCell, additionText, upgradeText, unlockedCanvasGroup, blinkMinAlpha,
             blinkPeriod)

private:
    // The blink has no end of its own. It starts again with the next SetData, which choosing the
    // tab brings about.
    void OnDisabled() override { StopBlinking(); }
    // A killed fade stays where it was, so the cell is made fully opaque again.
    void StopBlinking() { blinking.Kill(), unlockedCanvasGroup->SetAlpha(1); }

    Ref<Label> additionText, upgradeText;
    Ref<CanvasGroup> unlockedCanvasGroup;
    float blinkMinAlpha = 0.35f, blinkPeriod = 1;
    Tween blinking;
};

// Both tracks, a tab for each. It opens with the desserts; a badge tells of what waits on the other tab.
class UpgradeDessertshopPanel : public ShopScreen {
public:
    DESCRIBE(UpgradeDessertshopPanel, ShopScreen, toggle_base, toggle_extension, extensionBadge, txt_baseDesc,
             txt_extensionDesc, baseView, extensionView, baseGridContainer, extensionGridContainer, gridTemplate,
             extensionGridTemplate, extensionLockedIcons, extensionUnlockedIcons)

private:
    void OnStart() override;
    void OnEnterShop() override;
    // Cells fresh from BuildGrids have no state yet, so a refresh has to follow.
    void OnVisualDataReady() { BuildGrids(), RefreshView(); }
    bool IsReady() const { return manager && manager->BackendReady(); }
    void BuildGrids();
    void BuildExtensionGrids();
    void RefreshView();
    void OnGridClaimClicked(const std::string& productCode);
    void OnExtensionGridClaimClicked(int32_t level);
    // Takes its arguments by value, because they must outlive the handler that starts it.
    Task Claim(std::string category, int32_t level, std::optional<UnlockTipData> tip);

    Ref<Toggle> toggle_base, toggle_extension;
    Ref<Badge> extensionBadge;
    Ref<Label> txt_baseDesc, txt_extensionDesc;
    Ref<Node> baseView, extensionView, baseGridContainer, extensionGridContainer;
    TemplateRef gridTemplate, extensionGridTemplate;
    std::vector<std::string> extensionLockedIcons, extensionUnlockedIcons;  // from level 1 on

    std::vector<Ref<DessertBaseViewGrid>> grids;
    std::vector<Ref<DessertExtensionViewGrid>> extensionGrids;
};

void UpgradeDessertshopPanel::OnStart() {
    for (const Ref<Toggle>& tab : {toggle_base, toggle_extension})
        tab->changed.Add({this, [this](bool isOn) {
                              // Changing tabs switches one off and the other on; only the latter
                              // redraws. The handlers stay for good, so they may be called without
                              // a manager.
                              if (isOn && manager) RefreshView();
                          }});
}

void UpgradeDessertshopPanel::OnEnterShop() {
    Log::Info("[GuideTrace] UpgradeDessertshopPanel OnEnter");
    Hear(manager->OnStatusRefreshed, &UpgradeDessertshopPanel::RefreshView);
    Hear(manager->icons.OnVisualDataReady, &UpgradeDessertshopPanel::OnVisualDataReady);
    // The cells outlast a visit. If the pictures are not ready yet, OnVisualDataReady builds them
    // later.
    if (grids.empty() && manager->icons.IsVisualDataReady()) BuildGrids();
    toggle_base->SetOn(true);
    // Called outright, since a toggle that was on already may report no change.
    RefreshView();
}

void UpgradeDessertshopPanel::BuildGrids() {
    std::vector<std::string> codes;
    for (const DessertShopProductConfig& product : Table().Products())
        if (!IsBlank(product.productCode)) codes.push_back(product.productCode);
    std::ranges::sort(codes, {}, RankOfCode);
    DestroyChildren(*baseGridContainer);
    // The references go together with the nodes destroyed above, or RefreshView would walk over
    // dead cells.
    grids.clear();
    for (const std::string& code : codes) {
        auto& cell = *gridTemplate->Instantiate(*baseGridContainer).Get<DessertBaseViewGrid>();
        cell.node.SetName("Grid_" + code);
        cell.Configure(code, manager->icons.GetProductIcon(code));
        cell.button->clicked.Add({this, [this, code] { OnGridClaimClicked(code); }});
        grids.push_back(&cell);
    }
}

void UpgradeDessertshopPanel::BuildExtensionGrids() {
    std::vector<int32_t> levels;
    // The levels come from the status, so there is a cell for each row the shop has.
    for (const TrackReward& reward : manager->CachedStatus().expansionRewards) levels.push_back(reward.level);
    std::ranges::sort(levels);
    DestroyChildren(*extensionGridContainer);
    extensionGrids.clear();
    for (const int32_t level : levels) {
        // Level 1 takes the first picture. A level outside the list gets an empty name, and
        // SetPicture hides the image.
        const auto icon = [level](const std::vector<std::string>& icons) {
            return level >= 1 && level <= std::ssize(icons) ? icons[static_cast<size_t>(level - 1)] : "";
        };
        auto& cell = *extensionGridTemplate->Instantiate(*extensionGridContainer).Get<DessertExtensionViewGrid>();
        cell.node.SetName(Format("ExtensionGrid_{0}", level));
        cell.level = level;
        cell.SetIcon(icon(extensionLockedIcons), icon(extensionUnlockedIcons));
        cell.button->clicked.Add({this, [this, level] { OnExtensionGridClaimClicked(level); }});
        extensionGrids.push_back(&cell);
    }
}

void UpgradeDessertshopPanel::RefreshView() {
    const ManagementStatusModel& status = manager->CachedStatus();
    baseView->SetActive(toggle_base->On());
    extensionView->SetActive(toggle_extension->On());
    // Set before the early return below, since the badge matters most while the other tab is open.
    extensionBadge->SetCount(status.ClaimableExpansions());
    txt_baseDesc->SetText(Fill(GetText("店铺名称:甜品店 基础业务加成:{{addition}}%"),
                               {{"addition", FormatCost(status.totalCoinBonusPercent)}}));
    txt_extensionDesc->SetText(Fill(GetText("店铺名称:甜品店 拓展业务加成:{{addition}}%"),
                                    {{"addition", FormatCost(status.expansionBonusPercent)}}));
    for (const auto& cell : grids) cell->Show(status, manager->CurrentLevel());
    // The cells of the expansion are brought up to date only in view; choosing their tab comes
    // through here again.
    if (!toggle_extension->On()) return;
    // This also covers the first time, when there are no cells: 0 against 5 rows, say.
    if (extensionGrids.size() != status.expansionRewards.size()) BuildExtensionGrids();
    for (const auto& cell : extensionGrids) cell->SetData(status.RewardOfExpansion(cell->level));
}

void UpgradeDessertshopPanel::OnGridClaimClicked(const std::string& code) {
    Log::Info("点击了可领取格子 productCode={}", code);
    if (!IsReady()) return Log::Warning("[UpgradeDessertshopPanel] 忽略点击，manager 就绪态=False");
    // Looked up at the tap and not when the cell was built, so level and bonus are those of the
    // present status.
    const ManagementBasicReward* reward = manager->CachedStatus().RewardOfProduct(code);
    if (!reward) return Log::Warning("[UpgradeDessertshopPanel] 未找到 productCode={} 的奖励，忽略点击", code);
    // Gathered before the claim and handed over whole, so the tip needs nothing from this panel
    // once it is closed.
    const UnlockTipData tip{NameOfProduct(code), manager->icons.GetProductIcon(code), Table().GetProductBaseValue(code),
                            reward->bonusPercent};
    Start(Claim(ClaimRewardRequest::Basic, reward->level, tip));
}

void UpgradeDessertshopPanel::OnExtensionGridClaimClicked(int32_t level) {
    Log::Info("点击了拓展可领取格子 level={}", level);
    if (!IsReady()) return Log::Warning("[UpgradeDessertshopPanel] 忽略拓展点击，manager 就绪态=False");
    // Without a tip Claim only plays a sound, and the panel stays open.
    Start(Claim(ClaimRewardRequest::Expansion, level, std::nullopt));
}

Task UpgradeDessertshopPanel::Claim(std::string category, int32_t level, std::optional<UnlockTipData> tip) {
    // A claim that fails ends here, with neither sound nor tip.
    if (!co_await manager->ClaimReward(category, level)) co_return;
    Log::Info("[UpgradeDessertshopPanel] 领取 {} level={} 成功，totalBonus={}", category, level,
              manager->CachedStatus().totalCoinBonusPercent);
    if (!tip) {
        PlaySound("gold");
        co_return;
    }
    co_await UntilScreenIsClear();
    // The tip is loaded from the callback of the close, not beside it. It is captured by value,
    // since this task may be over by then.
    Panels::Close(PanelKey(), {this, [tip] { Panels::Load(DessertShopPanels::BaseUnlockTipPanel, *tip); }});
}

REGISTER(DessertBaseViewGrid, DessertExtensionViewGrid, UpgradeDessertshopPanel)

}  // namespace DessertShop
