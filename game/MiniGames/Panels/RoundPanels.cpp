/*
 * Carries a round through its panels: start, win, fail, pause and feedback, with a view that names
 * the level. Buttons mostly turn into events or page changes, while starts that cost energy pass
 * MiniGameEnergyGuard and then RequestRound. Win news may arrive before its panel is present, so
 * it waits in a shared News service until WinPanel enters. FailPanel numbers its showings so that
 * a finished video can be matched to the loss it was asked for.
 */
#include "MiniGames/Panels/RoundPanels.h"

#include <cmath>

#include "MainGame/Bag/ItemCatalog.h"
#include "MiniGames/Panels/MiniGamePanelBase.h"
#include "MiniGames/Panels/Stamina.h"
#include "MiniGames/Session/SessionController.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Platform/PlatformBridge.h"
#include "ReZazeroveUI/Platform/VibrationManager.h"
#include "core/Children.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "core/formats/Unicode.h"
#include "motion/NodeTweens.h"
#include "ui/Motion.h"
#include "ui/Theme.h"

namespace MiniGames {

namespace {

// Closing and starting are handed to RequestRound as a callback, so the panel stays open until
// that callback runs. The page closes before GameStart goes out.
void CloseAndStart(BasePanel& panel) {
    const auto begin = [&panel] {
        panel.ClosePage();
        EventCenter::Trigger(MyEventType::GameStart);
    };
    RequestRound(panel, {&panel, begin});
}
}  // namespace

// ---- The level

void MiniGameLevelView::OnEnabled() {
    MiniGameLevelState::CurrentLevelChanged().AddOnce({this, &MiniGameLevelView::Refresh});
    Refresh();
}

void MiniGameLevelView::OnDisabled() {
    MiniGameLevelState::CurrentLevelChanged().Remove({this, &MiniGameLevelView::Refresh});
}

void MiniGameLevelView::Refresh() {
    // Above the board the level being played is named; elsewhere it is the current level, and the
    // two need not agree.
    const int32_t level = isAboveBoard ? MiniGameLevelState::PlayedLevel() : MiniGameLevelState::CurrentLevel();
    const std::string text = Fill(GetText("第{0}关"), level);
    if (Label* label = levelText ? levelText.Get() : node.Get<Label>())
        label->SetText(text);
    else if (auto* plate = node.Get<Control>())
        plate->SetText(text);
}

// ---- Start

void StartPanel::OnEnter() {
    EnergyServiceAccessor::Settle();
    if (collectionButton) collectionButton->node.SetActive(Panels::Get("CollectionPanel") != nullptr);
    if (!price) return;
    const auto* session = MiniGameSessionController::Instance();
    if (Node* stamina = node.FindDeep("stamina")) stamina->SetActive(session != nullptr);
    // Without a session, or with a round already paid for, the cost is 0 and the price is hidden.
    const int32_t cost = session && !session->IsPaid() ? session->EnergyCost() : 0;
    price->node.SetActive(cost > 0);
    price->SetText(std::to_string(cost));
}

void StartPanel::OnClickStart() {
    // A panel that neither opens another nor sends GameStart begins no round here, so it needs no
    // energy check.
    if (!openPanel && !sentEvent) return Begin();
    const auto* session = MiniGameSessionController::Instance();
    // A paid session skips the guard, so energy is not asked for a second time.
    if ((session && session->IsPaid()) || MiniGameEnergyGuard::TryPass("StartPanel/开始游戏"))
        RequestRound(*this, {this, &StartPanel::Begin});
}

void StartPanel::Begin() {
    if (jumpscene) JumpToScene(sceneName);
    if (openPanel) {
        OpenPanelByPanelName(panelname);
        ClosePage();
    }
    if (sentEvent) EventCenter::Trigger(MyEventType::GameStart);
}

void StartPanel::OnClickStamina() {
    EnergyPanelOpener::Open({}, "StartPanel/体力入口");
}

// ---- Win

void RewardItemElement::Show(const RewardItem& reward) {
    itemCode = reward.itemCode;
    quantity = reward.quantity;
    const std::string rarity = ToLower(ItemCatalog::GetRarity(itemCode).Id);
    // Only these four rarities have a frame, compared in lower case: "SSR" becomes "ssr", and
    // anything else gets "none".
    const bool hasFrame = rarity == "r" || rarity == "sr" || rarity == "ssr" || rarity == "ur";
    node.Get<ItemCell>()->SetItem(reward.icon, hasFrame ? rarity : "none",
                                  reward.quantity > 0 ? Format("x{0}", reward.quantity) : "");
}

void RewardItemElement::CountUp(float delay) {
    // Needs Show first, which sets the quantity. For 0 or 1 there is nothing to count, and the
    // text from Show stays.
    if (quantity < 2) return;
    Tween::To(
        *this, [](RewardItemElement&) { return 1.0f; },
        [](RewardItemElement& it, float count) {
            it.node.Get<ItemCell>()->SetText(Format("x{0}", std::lround(count)));
        },
        static_cast<float>(quantity), Application::Current().Service<Theme>().Seconds("count"))
        .SetEase(Ease::OutCubic)
        .SetDelay(delay);
}

void WinPanel::DeliverRewards(std::vector<RewardItem> rewards) {
    Tell({.rewards = std::move(rewards)});
}

void WinPanel::Announce(Settlement settlement) {
    Tell({.settlement = settlement});
}

void WinPanel::ClearPendingRewards() {
    Application::Current().Service<News>() = {};
}

// A present panel shows the news at once; otherwise it is stored. Stored news replaces what was
// waiting as a whole and is not merged with it.
void WinPanel::Tell(News news) {
    auto* panel = Panels::Get<WinPanel>(PanelType::WinPanel);
    if (panel && Panels::IsPresent(PanelType::WinPanel)) return panel->Show(news);
    Application::Current().Service<News>() = std::move(news);
}

void WinPanel::OnEnter() {
    PlayUISound("won");
    VibrationManager::VibrateLong();
    // Taking the news also empties the store, so a later win does not show it again.
    Show(std::exchange(Application::Current().Service<News>(), {}));
}

void WinPanel::Show(const News& news) {
    // Indexed by the value of Settlement, so the order here must match that enumeration.
    constexpr const char* Notices[] = {"干得漂亮！", "正在清点奖励…", "网络不稳，本局奖励稍后补发", "本局成绩未能记录"};
    const auto& rewards = news.rewards;
    DestroyChildren(*rewardContent);
    notice->SetKey(Notices[static_cast<int>(news.settlement)]);
    const bool hasFind = rewards.size() > 1;  // besides the coins
    notice->node.SetActive(rewards.empty());
    emblem->SetActive(!hasFind);
    previewItem->node.SetActive(!rewards.empty());
    for (Node* part : {&previewName->node, rewardContent.Get()}) part->SetActive(hasFind);
    if (rewards.empty()) return;

    // The SR fragment is preferred for the preview, wherever it stands in the list. If it is
    // absent or has no icon, the first reward takes its place; the list is known not to be empty
    // by now.
    auto best = std::ranges::find(rewards, SrFragmentItemCode, &RewardItem::itemCode);
    if (best != rewards.end() && best->icon.empty())
        Log::Warning("[WinPanel] 奖励含 SR 碎片（01201）但未解析到图标，预览位退回首个奖励。");
    if (best == rewards.end() || best->icon.empty()) best = rewards.begin();
    // A lone reward goes to the coin place, while two or more use the find place and also fill the
    // list below.
    previewItem->node.SetParent(hasFind ? *findPlace : *coinPlace);
    previewItem->Show(*best);
    previewItem->CountUp(0.15f);
    previewName->SetText(EscapeMarkup(ItemCatalog::GetName(best->itemCode, "")));
    PopAnewFrom(previewItem->node, 0, 0.5f).SetDelay(0.15f);
    float delay = 0.3f;
    for (const RewardItem& reward : rewards) {
        Node& cell = rewardItemPrefab->Instantiate(*rewardContent);
        // The delay grows before it is used: the first cell pops at 0.35 s, the second at 0.40 s,
        // and each count starts together with its cell.
        PopAnewFrom(cell, 0, 0.5f).SetDelay(delay += 0.05f);
        auto& element = *cell.Get<RewardItemElement>();
        element.Show(reward);
        element.CountUp(delay);
    }
}

void WinPanel::OnClickNext() {
    // NextLevel is also given to the guard as a callback; it is called directly only when the
    // guard passes at once.
    if (MiniGameEnergyGuard::TryPass("WinPanel/下一关", {this, &WinPanel::NextLevel})) NextLevel();
}

void WinPanel::NextLevel() {
    CloseAndStart(*this);
}

void WinPanel::OnClickBack() {
    ClosePage();
    EventCenter::Trigger(RoundEvents::ReturnStart);
}

// ---- Fail

void FailPanel::OnEnter() {
    ++showing;
    PlayUISound("lost");
    const auto own = GetParameter<std::string>();
    // A text passed as the panel's parameter takes precedence over the two standard headlines.
    headline->SetKey(!own.empty() ? own : outOfLives ? "机会用完了" : "时间到了");
    offer->SetKey(outOfLives ? "看一段视频，恢复机会接着玩" : "看一段视频，加些时间接着玩");
    picture->SetSprite(outOfLives ? "minigames/no-lives" : "minigames/no-time");
    Start(AwaitStillHands(this));
}

void FailPanel::OnClickClose() {
    // The failure is confirmed before the page closes, and the return to the start is announced
    // last.
    EventCenter::Trigger(RoundEvents::FailConfirm);
    ClosePage();
    EventCenter::Trigger(RoundEvents::ReturnStart);
}

void FailPanel::OnClickRestart() {
    if (MiniGameEnergyGuard::TryPass(PanelKey() + "/重新开始", {this, &FailPanel::Restart})) Restart();
}

void FailPanel::Restart() {
    EventCenter::Trigger(RoundEvents::FailConfirm);
    CloseAndStart(*this);
}

void FailPanel::OnClickBackToMain() {
    EventCenter::Trigger(RoundEvents::FailConfirm);
    ReturnHome();
}

void FailPanel::OnClickRevive() {
    // The number is copied at the click, because the video may end after this showing has.
    PlatformBridge::Instance().ShowVideoAd("mini_game_revive", {this, [this, askedIn = showing] { Revive(askedIn); }});
}

void FailPanel::Revive(uint32_t askedIn) {
    // A video asked for in showing 3 does nothing once showing 4 is up, nor when the panel is gone
    // or its input is blocked.
    if (askedIn != showing || !Panels::IsPresent(PanelKey()) || IsInputBlocked())
        return Log::Info("[{}] 广告看完但失败面板已关闭，不触发复活。", PanelKey());
    EventCenter::Trigger(outOfLives ? RoundEvents::ReviveLife : RoundEvents::Revive);
}

// ---- Pause

void PausePanel::OnClickClose() {
    // The pause page closes before GameResume reaches its listeners.
    node.Get<BasePanel>()->ClosePage();
    EventCenter::Trigger(MyEventType::GameResume);
}

void PausePanel::OnClickRestart() {
    CloseAndStart(*node.Get<BasePanel>());
}

// ---- Feedback

void MiniGameFeedbackPanel::OnStart() {
    // Without a button no handler is bound, and the panel has to be closed from elsewhere.
    if (!closeButton) return Log::Error("[MiniGameFeedbackPanel] closeButton 未赋值，关闭按钮不会生效。");
    closeButton->clicked.Add({this, &MiniGameFeedbackPanel::Close});
    Log::Info("[MiniGameFeedbackPanel] 关闭按钮已绑定: {}", closeButton->node.Name());
}

void MiniGameFeedbackPanel::Close() {
    if (PanelKey().empty()) return Log::Warning("[MiniGameFeedbackPanel] PanelKey 为空，关闭请求已忽略。");
    Log::Info("[MiniGameFeedbackPanel] 点击关闭按钮，关闭面板 key={}。", PanelKey());
    if (!Panels::Close(PanelKey()))
        Log::Warning(
            "[MiniGameFeedbackPanel] UIManager.Close "
            "未命中容器（key={}），关闭请求被忽略：面板未注册或不在任何层容器中。",
            PanelKey());
}

REGISTER(MiniGameLevelView, StartPanel, RewardItemElement, WinPanel, FailPanel, PausePanel, MiniGameFeedbackPanel)

}  // namespace MiniGames
