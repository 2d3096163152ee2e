/*
 * Draws the hall from the stage cache and turns taps on its tables into paid steps. Counts from
 * the cache become a layout, the layout becomes tables at fixed places, and the buttons of these
 * lead back to one request. While a step is under way, or a finished level waits for the player,
 * changes of the cache are not drawn, so the hall does not run ahead of him. Room and table looks
 * load separately, and the hall stays hidden until both have come or the wait runs out.
 */
#include "MainGame/Map/StagePanel.h"

#include <cmath>

#include "MainGame/Common/NodeSearch.h"
#include "MainGame/Common/UntilScreenIsClear.h"
#include "MainGame/Common/WaitsFor.h"
#include "MainGame/Map/StageConfigService.h"
#include "MainGame/Map/StageDataService.h"
#include "MainGame/Profile/RankLevelConfig.h"
#include "MainGame/Profile/UserDataService.h"
#include "ReZazerove/Tools/NumberFormat.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/Pictures.h"
#include "ReZazeroveUI/Widgets/DoubleTap.h"
#include "core/Changes.h"
#include "core/Children.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "ui/Canvas.h"

namespace MainGame {

namespace {
const std::optional<StageProgressModel>& Progress() {
    return StageDataCache::Current().Progress();
}
}  // namespace

// ---- A table

void StageLevelElement::OnBuilt() {
    promoteButton->clicked.Add({this, [this] { UpgradeRequested(this, UpgradeKind::Promote); }});
    attractButton->clicked.Add({this, [this] { UpgradeRequested(this, UpgradeKind::Attract); }});
    for (Button* button : {promoteButton.Get(), attractButton.Get()})
        WaitsFor(*button, StageDataService::Current().advances);
    autoToggle->changed.Add({this, [this](bool) {
                                 // Set back silently, so that the handler is not called again by
                                 // its own change.
                                 autoToggle->SetOnSilently(false);
                                 Toast("该功能暂未开放");
                             }});
}

void StageLevelElement::SetState(State state, int subLevel) {
    // An empty place comes with -1 guests; nobody is seated then, and the body is hidden anyway.
    body->SetActive(state != State::Attract);
    attractButton->node.SetActive(state == State::Attract);
    promoteButton->node.Parent()->SetActive(state == State::Promote);  // with the switch beside it
    autoMark->SetActive(state == State::AutoPromote);
    // Only names whose node exists are counted, so a look without one of the seats fills the next
    // instead. With `subLevel` 2 the first two found are shown.
    for (int seat = 0; const char* name : PersonNodeNames)
        if (Node* guest = body->FindDeep(name)) guest->SetActive(seat++ < subLevel || state == State::Completed);
}

void StageLevelElement::SetCost(double cost) {
    // All labels of this name take the price, so a look may repeat it on both buttons.
    node.EachInSubtree<Label>([&](Label& label) {
        if (label.node.Name() == CostTextName) label.SetText(ToDisplayString(cost));
    });
}

StageLayout StageLayout::Of(int current, int most) {
    // Raised first, because it is the upper bound of the clamp and the divisor of the share.
    most = std::max(most, 1);
    current = std::clamp(current, 0, most);
    const int table = current / LevelsPerElement;
    const float share = static_cast<float>(current) / static_cast<float>(most);
    // For 14 of 30, two tables are full and 12 * 0.47 rounds to 6 segments; the 2 steps left over
    // are the third table and its first guest.
    StageLayout layout{static_cast<int>(std::nearbyint(share * ProgressImageCount)), std::min(table, MaxElements), {}};
    // At 30 of 30 `table` is 5 and no further place is offered. The second test does the same for
    // a smaller hall: 18 of 18 gives 3, which is not below 18 / 6.
    if (table < MaxElements && table < most / LevelsPerElement) layout.steps = current % LevelsPerElement;
    return layout;
}

// ---- The hall

void StagePanel::OnStart() {
    visuals.EnsureCatalogs();
    StageDataCache::Current().CacheUpdated.Add({this, &StagePanel::OnStageCacheUpdated});
    WaitsFor(*onwardButton, StageDataService::Current().advances);
    SignalBus::Subscribe<StageNextLevelRequestedSignal>({this, [this](const auto&) { OnNextLevelRequested(); }});
}

void StagePanel::OnEnter() {
    shownRank.Open(*this, &StagePanel::ApplyRankTitle, {UserDataService::Current(), RankLevelConfig::Current()});
    // A cached snapshot is drawn without a new fetch. With none, the call below shows the face
    // while the fetch is under way.
    if (!Progress()) Start(LoadProgress());
    ApplyProgress();
}

// A late answer still reaches the cache.
void StagePanel::OnExit() {
    StopTasks();
    step = Step::Resting;
    // With -1 the next entry counts as a change of level and asks for the looks again; the emptied
    // `drawn` makes it build the tables anew.
    currentLevel = -1;
    levelNextShown = false;
    drawn.reset();
    DestroyElements();
}

void StagePanel::OnResume() {
    levelNextShown = false;
    if (step == Step::LevelDone) EnterNewLevel();
}

void StagePanel::OnStageCacheUpdated() {
    // A change passed over here is not lost, since the end of a step and the next entry read the
    // cache afresh.
    if (node.ActiveInTree() && step == Step::Resting) ApplyProgress();
}

void StagePanel::ApplyProgress() {
    face->Show(StageDataService::Current(), !Progress());
    progress->SetActive(Progress().has_value());
    // Render raises `most` to 1, and 0 is not below 1 / 6 = 0, so no place is offered while the
    // progress is unknown.
    if (!Progress()) return Render(0, 0);
    currentUpgradeCost = Progress()->tableUnlockCost;
    // Must come before Render, as ResolveTables looks up the config by `currentLevel`.
    if (Changes(currentLevel, Progress()->currentLevel)) ApplyLevelVisual();
    // Each table and each guest is one step: 3 tables with 13 guests make 16, which is two full
    // tables and a third with 3 guests.
    Render(Progress()->unlockedTables + Progress()->recruitedPeople,
           StageLayout::LevelsPerElement * ResolveTables(*Progress()));
}

int StagePanel::ResolveTables(const StageProgressModel& progress) const {
    // The local count goes first, because the result of a step brings no `availableTables` and the
    // cached one may still belong to the level before.
    if (const StageLevelConfig* config = StageConfigService::Current().Find(currentLevel); config && config->tables > 0)
        return config->tables;
    if (currentLevel > 0 && StageConfigService::Current().IsLoaded())
        Log::Warning("[StagePanel] 本地配置无 Level={0}（或 Tables 非法），退回服务端 availableTables={1}",
                     currentLevel, progress.availableTables);
    return std::max(progress.availableTables, 1);
}

void StagePanel::Render(int current, int most) {
    using enum StageLevelElement::State;
    lastCurrent = std::max(current, 0);
    lastMost = std::max(most, 1);
    const StageLayout shown = StageLayout::Of(current, most);
    levelText->SetText(std::to_string(lastCurrent));
    for (int segment = 0; Node * image : layout->Children())
        image->Get<Image>()->SetSprite(segment++ < shown.segments ? doneSprite : undoneSprite);
    onwardButton->node.SetActive(Progress() && Progress()->canAdvanceLevel);

    // A finger may be on a table while the same comes once more.
    if (!Changes(drawn, std::tuple(shown, currentUpgradeCost, levelTemplate.get()))) return;
    DestroyElements();
    for (int table = 0; table < shown.fullTables; ++table) AddElement(table, Completed, 0);
    // The first step is the table itself, so it is taken off: 1 step shows a table without guests,
    // 5 show four. The sixth makes it a full table.
    if (shown.steps) AddElement(shown.fullTables, *shown.steps == 0 ? Attract : Promote, *shown.steps - 1);
    ScrollToLastElement();
    // Flips when a bought table begins to take guests, or the last guest makes way for an empty
    // place. Another button is then under the finger, so taps are held off for a while.
    if (Changes(offersTable, shown.steps == 0)) ShowHall();
}

void StagePanel::AddElement(int position, StageLevelElement::State state, int guests) {
    Node* place = node.FindDeep(Format("Pos{0}", position + 1));
    if (!place) return Log::Warning("[StagePanel] Pos{0} 未配置，跳过实例化。", position + 1);
    const Template* look = levelTemplate ? &*levelTemplate : elementPrefab.get();
    if (!look) return Log::Warning("[StagePanel] 未配置桌子的模板。");
    Node& made = look->Instantiate(*place);
    auto* element = made.InSubtree<StageLevelElement>();
    if (!element) {
        Log::Warning("[StagePanel] 模板 {} 没有 StageLevelElement，改用默认模板。", look->File());
        Destroy(made);
        // The exchange clears the level's template, so the second try takes the default one. If
        // that fails too, there is nothing left to clear and the recursion ends.
        if (std::exchange(levelTemplate, {})) AddElement(position, state, guests);
        return;
    }
    element->SetState(state, guests);
    element->SetCost(currentUpgradeCost);
    element->UpgradeRequested.Add(
        {this, [this](StageLevelElement*, StageLevelElement::UpgradeKind) { RequestAdvance(); }});
    elements.emplace_back(element);
}

void StagePanel::DestroyElements() {
    // The list is emptied before the first Destroy, so nothing can meet it half destroyed.
    for (const auto& element : std::exchange(elements, {}))
        if (element) Destroy(element->node);
}

void StagePanel::ScrollToLastElement() {
    const Node& hall = *scrollView->Content();
    const float view = scrollView->node.Size().y, spare = hall.Size().y - view;
    if (elements.empty() || spare <= 0) return;
    const float height = BoxIn(hall, elements.back()->node).Centre().y - hall.Area().min.y;
    // With a view of 800 in a hall of 2000, 1200 are spare; a table centred at 1000 gives (1000 -
    // 400) / 1200 = 0.5. The clamp serves tables near either end.
    scrollView->SetVertical(glm::clamp((height - view / 2) / spare, 0.0f, 1.0f));
}

void StagePanel::ApplyLevelVisual() {
    // Below level 1 there are no looks to wait for. Otherwise both stay false until the callbacks
    // set them, which Reveal waits for.
    hasRoom = hasTables = currentLevel < 1;
    LoadLooks();
    ShowHall();
}

void StagePanel::LoadLooks() {
    if (currentLevel < 1) return;
    // Comes back here once the config is there. If it fails, neither flag is set and Reveal goes
    // on when its time is up.
    if (StageConfigService& table = StageConfigService::Current(); !table.IsLoaded())
        return table.EnsureLoaded({this, [this](bool isLoaded) {
                                       if (isLoaded) LoadLooks();
                                   }});
    const StageLevelConfig* config = StageConfigService::Current().Find(currentLevel);
    if (!config) {
        // Without a config the room stays as it is, and the empty pointer brings back the default
        // tables.
        hasRoom = true;
        return OnElementTemplateLoaded({});
    }
    // Needs no check of the level, since the loader drops the answer to an older room. It does not
    // do so for tables, hence the comparison below.
    visuals.LoadBg(config->bgName, {this, [this](AssetPtr<Sprite> hall) {
                                        hasRoom = true;
                                        if (hall) background->SetSprite(hall);
                                    }});
    visuals.LoadElementPrefab(config->elementPrefabName,
                              {this, [this, level = currentLevel](AssetPtr<Template> loaded) {
                                   if (level == currentLevel) OnElementTemplateLoaded(std::move(loaded));
                               }});
}

void StagePanel::ShowHall() {
    // An older Reveal would otherwise free the taps while the new one still waits.
    showing.Stop();
    showing = Start(Reveal());
}

// It is not seen in the room of another, nor with its tables, unless its own do not come.
Task StagePanel::Reveal() {
    CanvasGroup& hall = *scrollView->node.Get<CanvasGroup>();
    hall.SetAlpha(0);
    hall.takesHits = false;
    co_await Until([this] { return hasRoom && hasTables; }, LongestWaitForPictures);
    hall.SetAlpha(1);
    co_await Seconds(DoubleTapSeconds);  // the second tap on the way here, or on the last guest, would pay for more
    hall.takesHits = true;
}

void StagePanel::OnElementTemplateLoaded(AssetPtr<Template> loaded) {
    hasTables = true;
    // The new template is stored in either case. It is drawn at once only if tables stand already;
    // Render sees the changed pointer and rebuilds them.
    if (Changes(levelTemplate, loaded) && !elements.empty()) Render(lastCurrent, lastMost);
}

void StagePanel::ApplyRankTitle() {
    const UserDataService& user = UserDataService::Current();
    const RankLevelConfig& ranks = RankLevelConfig::Current();
    if (!user.Profile() || !ranks.IsLoaded()) return;
    // The inner max keeps the upper bound from falling below 0, which std::clamp does not allow.
    const int32_t level = std::clamp(user.Profile()->WorldLevel(), 0, std::max(ranks.MaxLevel(), 0));
    rankText->SetText(ranks.GetLevelName(level, user.ResolveCurrentGender()));
}

// ---- Steps

void StagePanel::RequestAdvance() {
    if (step != Step::Resting) return Log::Info("[StagePanel] 推进请求进行中，忽略重复点击。");
    const std::optional<double> coin = UserDataService::Current().TryGetCoin();
    if (!coin) {
        Log::Warning("[StagePanel] 用户数据未就绪，无法预检商券。");
        return Toast("用户数据未就绪");
    }
    // An exact match is enough: 500 coins pay for a step of 500.
    if (*coin < currentUpgradeCost) {
        Log::Info("[StagePanel] 商券不足: coin={0}, cost={1}", *coin, currentUpgradeCost);
        return Toast("金币不足");
    }
    Start(AdvanceAndRefresh());
}

// After a failure, which the service has told the player, the hall is idle again and shows what the cache knows.
TaskOf<std::optional<StagePanel::Result>> StagePanel::Advance(std::string_view silenceLine) {
    // Set before the request leaves, because the service changes the cache before its answer is
    // ready, and OnStageCacheUpdated must let that pass.
    step = Step::Advancing;
    const auto answer = StageDataService::Current().Advance();
    // Counts real time, so the limit also holds while game time stands still.
    co_await Until([&] { return answer.IsReady(); }, AnswerSeconds, Clock::Real);
    if (!answer.IsReady()) Log::Warning("{}", silenceLine);
    if (answer.IsReady() && answer.Value() && answer.Value().data) co_return answer.Value().data;
    // An answer that comes after the limit is not taken up here, but the panel rests by then and
    // draws the change of the cache as usual.
    step = Step::Resting;
    ApplyProgress();
    co_return std::nullopt;
}

Task StagePanel::AdvanceAndRefresh() {
    const std::optional<Result> result = co_await Advance("[StagePanel] 推进请求无响应。");
    if (!result) co_return;
    if (result->action == StageAdvanceAction::AdvanceLevel) {
        step = Step::LevelDone;
        // The cache is at the next level already. The old hall is drawn full, and `currentLevel`
        // stays, until the player goes on.
        Render(lastMost, lastMost);
        co_return co_await OpenLevelNext();
    }
    step = Step::Resting;
    ApplyProgress();

    PlayUISound("reward");
    // Here the last guest has filled the hall and the way on is still to be paid for. At the
    // highest level nothing is offered.
    if (lastCurrent >= lastMost && result->nextUnlockType != StageAdvanceAction::MaxLevel) co_await OpenLevelNext();
}

// The player may go on by himself before the pop-up is there, and would be asked to pay for a table of the next hall.
Task StagePanel::OpenLevelNext() {
    const int hall = currentLevel;
    co_await UntilScreenIsClear();
    if (hall != currentLevel || step == Step::Advancing) co_return;
    // The flag falls on exit, on resume and with a new level, so the pop-up comes once in between.
    if (First(levelNextShown)) Panels::Load(PanelType::LevelNextPanel);
}

void StagePanel::OnNextLevelRequested() {
    if (!node.ActiveInTree()) return;
    // With LevelDone the step is paid for and only the display moves on; otherwise the same signal
    // starts a paid step.
    if (step == Step::LevelDone)
        EnterNewLevel();
    else
        Start(GoToNextLevel());
}

Task StagePanel::GoToNextLevel() {
    if (step != Step::Resting) co_return Log::Info("[StagePanel] GoToNextLevel: 推进中，忽略。");
    // Success leaves `step` at Advancing, and EnterNewLevel is what sets it back.
    if (co_await Advance("[StagePanel] GoToNextLevel 推进请求无响应。")) EnterNewLevel();
}

// The cache is there already, but for what the result did not tell.
void StagePanel::EnterNewLevel() {
    step = Step::Resting;
    levelNextShown = false;
    ApplyProgress();
    Start(LoadProgress());
}

Task StagePanel::LoadProgress() {
    const Answer<bool> answer = StageDataService::Current().RefreshProgress();
    co_await Until([&] { return answer.IsReady(); }, AnswerSeconds, Clock::Real);
    if (!answer.IsReady()) Log::Warning("[StagePanel] 关卡进度请求无响应。");
    // The player is told only if there is nothing to show. A failed refresh over an older snapshot
    // is just logged.
    if (!Progress()) {
        Log::Warning("[StagePanel] 获取关卡进度失败（缓存为空）。");
        Toast("获取关卡进度失败");
    } else if (!answer.IsReady() || !answer.Value()) {
        Log::Warning("[StagePanel] 关卡进度刷新失败，沿用缓存渲染。");
    }
    // Takes the same way as a change of the cache, so a step begun during the wait is not drawn
    // over.
    OnStageCacheUpdated();
}

REGISTER(StageLevelElement, StagePanel)

}  // namespace MainGame
