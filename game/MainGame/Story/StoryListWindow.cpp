/*
 * Lists one character's stories as rows with a toggle each and opens the review panel for the
 * selected one. Entering, resuming, the closing of the review panel and a table that arrives late
 * lead to Rebuild, which waits for the trigger table and then lets BuildList throw the rows away
 * and make them again from the playability rules. The context has to be set before the window is
 * entered, because nothing is built without a character code. The valid flag keeps a late table
 * answer from filling a window that has been left.
 */
#include "MainGame/Story/StoryListWindow.h"

#include "MainGame/Friends/FriendViewData.h"
#include "MainGame/Reminders/RedDotNodeKeys.h"
#include "MainGame/Story/Playback/StorySessionCleanup.h"
#include "MainGame/Story/StoryPendingService.h"
#include "MainGame/Story/StoryPlayabilityService.h"
#include "MainGame/Story/StoryTriggerConfigService.h"
#include "MainGame/Tasks/TaskDataService.h"
#include "ReZazerove/Guidance/RedDotModule.h"
#include "ReZazeroveUI/Guide/GuideAnchor.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Log.h"

namespace MainGame {

REGISTER(StoryListItem, StoryListWindow)

// ---- A row

void StoryListItem::Setup(const StoryTriggerInfo& story, const std::string& bgSprite) {
    // Keeps the address and not a copy, since IsNew and the window's OnConfirm read the story long
    // after this call.
    info = &story;
    txt->SetText(GetText(story.storyName));
    toggle->node.Get<GuideAnchor>()->SetAnchorId(fmt::format("StoryListWindow.{}", story.storyId));
    bg->node.SetActive(!bgSprite.empty());
    if (!bgSprite.empty()) bg->SetSprite(bgSprite);
}

void StoryListItem::SetLocked(bool locked) {
    // The toggle is also where the locked state is stored: Locked() reads it back from there.
    toggle->SetInteractable(!locked);
    lockRoot->SetActive(locked);
    bgGray->SetAmount(locked ? 1 : 0);
    // The locked colours are put on here and not taken off again, which suits rows that are made
    // anew for each build.
    if (!locked) return;
    txt->SetColor(lockedTextColor);
    bg->SetColor(lockedBgTint);
}

const std::string& StoryListItem::AnchorId() const {
    return toggle->node.Get<GuideAnchor>()->id;
}

bool StoryListItem::IsNew() const {
    // Being unlocked is not enough, because a story that has been played stays open to be watched
    // again.
    return !Locked() && !StoryPlayabilityService::IsPlayed(info);
}

// ---- The window

void StoryListWindow::OnStart() {
    UIManager::Instance()->OnPanelVisibilityChanged.Add({this, &StoryListWindow::OnOtherPanel});
    SignalBus::Subscribe<TableArrivedSignal>({this, [this](const auto&) {
                                                  // A list that has rows is left alone: building it
                                                  // again would move the selection back to the first
                                                  // unlocked row.
                                                  if (items.empty()) Rebuild();
                                              }});
}

void StoryListWindow::OnEnter() {
    // Has to come before Rebuild, which does nothing while this is false.
    valid = true;
    StorySessionCleanup::TryClearStaleSession("StoryListWindow", "进入剧情列表");
    if (Context.CharacterCode.empty())
        Log::Warning("[StoryListWindow] 未传入角色上下文，无法加载剧情列表。请通过 Load(context) 传入当前角色。");
    Rebuild();
}

void StoryListWindow::OnExit() {
    // From here on OnTableLoaded drops an answer that is still on its way.
    valid = false;
    ClearRows();
    StorySessionCleanup::TryClearStaleSession("StoryListWindow", "退出剧情列表");
    // BuildList may have subscribed while there was no main task, and that subscription must not
    // outlast the visit.
    TaskDataCache::Current().CacheUpdated.Remove({this, &StoryListWindow::OnTaskData});
}

// One window above another does not pause it.
void StoryListWindow::OnOtherPanel(const std::string& key, bool isVisible) {
    // So OnResume cannot be relied on when the review panel closes, and the rows are made again
    // here, as reading may have changed what is played or unlocked.
    if (key == Key(PanelType::StoryReviewPanel) && !isVisible) Rebuild();
}

void StoryListWindow::Rebuild() {
    if (!valid || Context.CharacterCode.empty()) return;
    StoryTriggerConfigService::Current().EnsureLoaded({this, &StoryListWindow::OnTableLoaded});
    // Covers the wait for the table; BuildList sets the face again once the rows are there.
    face->Show(StoryTriggerConfigService::Current(), items.empty());
}

void StoryListWindow::OnTableLoaded(bool loaded) {
    if (!valid) return;
    if (!loaded) Log::Warning("[StoryListWindow] 剧情触发配置加载失败，列表为空。");
    // Runs after a failed load too, so that rows, button and face agree with whatever the table
    // holds.
    BuildList();
}

void StoryListWindow::BuildList() {
    ClearRows();
    StoryPendingService::Current().RefreshRedDots(Context.CharacterCode);
    const std::string name = StoryPendingService::ResolveCharacterName(Context.CharacterCode);
    if (name.empty())
        Log::Warning("[StoryListWindow] 无法解析角色名 key（Context.NpcConfig / NpcCatalog 均缺失），列表为空。");
    for (const StoryTriggerInfo* info : StoryPlayabilityService::StoriesOf(name)) AddRow(*info);
    if (items.empty()) Log::Warning("[StoryListWindow] 当前角色无可展示的三类剧情（初遇/好感度70/成为下线均无）。");

    // With rows that are locked, open and open, the second one is selected. If all are locked, or
    // there are none, nothing is selected and the button is off.
    const auto first = std::ranges::find_if(items, [](const auto& item) { return !item->Locked(); });
    if (first != items.end()) (*first)->SetSelected(true);
    btnConfirm->SetInteractable(first != items.end());
    face->Show(StoryTriggerConfigService::Current(), items.empty());
    // Without task data every unplayed story with a task condition is locked, so another build is
    // booked for the moment the data arrives. AddOnce is reached only while there is no main task.
    if (!TaskDataService::Current().TryGetCurrentMainTask() &&
        TaskDataCache::Current().CacheUpdated.AddOnce({this, &StoryListWindow::OnTaskData}))
        Log::Info("[StoryListWindow] 任务数据未就绪，挂载重建订阅（待快照到达解锁任务门控条目）");
}

void StoryListWindow::AddRow(const StoryTriggerInfo& info) {
    StoryListItem& item = *items.emplace_back(itemPrefab->Instantiate(*content).Get<StoryListItem>());
    // A scene without an entry gives an empty sprite name, for which Setup hides the background.
    const auto scene = std::ranges::find(sceneBackgrounds, info.triggerScene, &SceneBackgroundEntry::key);
    item.Setup(info, scene == sceneBackgrounds.end() ? "" : scene->sprite);
    if (auto* redDots = ServiceContainer::Find<IRedDotModule>())
        redDots->RegisterObserver(RedDotNodeKeys::StoryOf(Context.CharacterCode, info.storyId),
                                  {&item, &StoryListItem::SetRedDot});
    const auto playable = StoryPlayabilityService::IsPlayable(&info, Context.CharacterCode);
    item.SetLocked(!playable);
    if (!playable)
        Log::Warning("[StoryListWindow] 剧情不可播已锁定 storyId={} storyName={}：{}", info.storyId, info.storyName,
                     playable.reason);
}

// Their observers of red dots go with them.
void StoryListWindow::ClearRows() {
    // The exchange empties items before the first row is destroyed, so the list never holds a row
    // that is already gone.
    for (const Ref<StoryListItem>& item : std::exchange(items, {})) Destroy(item->node);
}

void StoryListWindow::OnTaskData() {
    // Has to come before BuildList, which subscribes again if there is still no main task; removed
    // afterwards, that new subscription would be lost.
    TaskDataCache::Current().CacheUpdated.Remove({this, &StoryListWindow::OnTaskData});
    Log::Info("[StoryListWindow] 任务数据到达，重建剧情列表（解锁任务门控条目）");
    BuildList();
}

std::string StoryListWindow::AnchorToNewStory() const {
    const auto isChosen = [](const auto& item) { return item->IsNew() && item->Selected(); };
    // A new story that is already selected sends the guide on to the button. If the selected row
    // has been played and the next one is new, the guide gets the anchor of that next row instead.
    if (std::ranges::any_of(items, isChosen)) return "StoryListWindow.read";
    const auto first = std::ranges::find_if(items, [](const auto& item) { return item->IsNew(); });
    return first == items.end() ? "" : (*first)->AnchorId();
}

void StoryListWindow::OnConfirm() {
    const auto selected = std::ranges::find_if(items, [](const auto& item) { return item->Selected(); });
    if (selected == items.end()) return Log::Warning("[StoryListWindow] 未选中任何剧情，确定无效。");
    const StoryTriggerInfo& info = *(*selected)->Info();
    // The rows show the state of the last build, and relation or tasks may have changed since, so
    // the story is judged again.
    if (const auto playable = StoryPlayabilityService::IsPlayable(&info, Context.CharacterCode); !playable) {
        Log::Warning("[StoryListWindow] 选中剧情当前不可播（双保险拦截 storyId={}）：{}", info.storyId,
                     playable.reason);
        // Shows the lock that the old row lacked. The selected row is destroyed by this, so
        // nothing may use it afterwards.
        return BuildList();
    }
    Log::Info("[StoryListWindow] 确定 → 打开 StoryReviewPanel（预留），storyId={}。", info.storyId);
    Panels::Load(PanelType::StoryReviewPanel, info);
}

}  // namespace MainGame
