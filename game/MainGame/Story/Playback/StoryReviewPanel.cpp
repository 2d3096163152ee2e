/*
 * Replays a story as a transcript that grows row by row. OnEnter lets TryStart load the story,
 * take the module and start Pump; the module's signals queue lines, and Pump types them, then
 * offers choices, then advances. Ownership of the module ties this together: once it is lost, Pump
 * ends and the signal handlers do nothing. The finished transcript stays until the panel is
 * closed.
 */
#include "MainGame/Story/Playback/StoryReviewPanel.h"

#include "MainGame/Story/FriendStoryPlayer.h"
#include "MainGame/Story/Playback/StorySessionCleanup.h"
#include "MainGame/Story/StoryProgressCoordinator.h"
#include "MainGame/Story/StoryTriggerConfigService.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Children.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"
#include "ui/Interface.h"
#include "ui/widgets/Pieces.h"
#include "ui/widgets/ScrollView.h"

namespace MainGame {

REGISTER(StoryReviewPanel)

namespace {

std::string NameOf(const StorySpeaker& speaker) {
    return speaker.IsSelf() && speaker.Nickname().empty() ? GetText("我") : speaker.Name();
}

}  // namespace

// ---- Opening and closing

void StoryReviewPanel::SetContextObject(PanelData context) {
    const auto* id = context.As<std::string>();
    const auto* info = context.As<StoryTriggerInfo>();
    // Any other kind of context leaves the id empty, and TryStart then refuses it.
    SetContext(id ? *id : info ? info->storyName : "");
    if (info && Context.empty()) Log::Warning("[StoryReviewPanel] 传入 StoryTriggerInfo 的 storyName 为空，无法播放。");
    if (context && !id && !info)
        Log::Warning("[StoryReviewPanel] 未支持的上下文类型 {}，忽略（须传 string 剧情 id 或 StoryTriggerInfo）。",
                     context.TypeName());
    // Must come last, because id and info point into the context that is moved away here.
    StoryDialogPanelBase::SetContextObject(std::move(context));
}

void StoryReviewPanel::OnEnter() {
    OnExit();  // it may be shown again, with another story
    const std::string trouble = TryStart();
    if (trouble.empty()) return;
    Toast(PlayFailedText);
    Log::Warning("[StoryReviewPanel] 播放未启动，面板保持打开等待玩家关闭。 storyId={} 失败分支=【{}】",
                 Context.empty() ? "(空)" : Context, trouble);
}

// Gives an empty string on success and otherwise the reason, for OnEnter to log. Nothing is loaded
// or owned until the earlier checks have passed.
std::string StoryReviewPanel::TryStart() {
    IStoryModule* story = StoryModule();
    if (Context.empty())
        return Log::Warning("[StoryReviewPanel] 未传入（或解析后为空）剧情 id，无法播放。"), "剧情 id 为空/未传入";
    if (!story)
        return Log::Warning("[StoryReviewPanel] IStoryModule 未注册，无法播放。"), "IStoryModule 未注册（DI 未注册）";
    if (StorySessionCleanup::IsHeldByLivePlayer(story)) {
        Log::Warning("[StoryReviewPanel] 已有剧情在播（current={}），拒绝回顾播放 storyId={}", story->CurrentStoryId(),
                     Context);
        return "已有剧情在播（current=" + story->CurrentStoryId() + "）→ 重入保护拒收";
    }
    // Reached only when no live player holds the module, so a story still running here is a
    // leftover and may be stopped.
    if (story->IsStoryRunning()) {
        Log::Info("[StoryReviewPanel] 残留剧情会话清理: storyId={} 无活跃持有者 → 静默收口后继续播放",
                  story->CurrentStoryId());
        StorySessionCleanup::TryClearStaleSession("StoryReviewPanel", "进入回顾时发现无人持有的残留剧情");
    }
    // Asked before the start, because the end marks the story as played locally and would change
    // the answer.
    needReport = !FriendStoryPlayer::HasPlayedOrCompleted(Context);
    Log::Info("[StoryReviewPanel] 剧情 {} 后端判定{}", Context,
              needReport ? "未播放（播完后上报）" : "已播放（不上报）");
    if (!story->LoadStory(Context)) {
        Log::Warning("[StoryReviewPanel] LoadStory 失败 storyId={}", Context);
        return "LoadStory 失败（故事资产加载不到，storyId=" + Context +
               "；查 [StoryAssetProvider] 是否打印『未找到故事资源』）";
    }
    // Owner before start: the first lines may be presented within StartStory, and OnLinePresented
    // drops them unless this panel owns the module.
    story->SetOwner(this);
    InstallBackground();
    if (!story->StartStory(Context)) {
        story->SetOwner(nullptr);
        return Log::Warning("[StoryReviewPanel] StartStory 失败 storyId={}", Context),
               "StartStory 失败 storyId=" + Context;
    }
    Log::Info("[StoryReviewPanel] 回顾播放已启动 storyId={}", Context);
    Start(Pump());
    return {};
}

// Until its end, or until a live story takes the module over.
bool StoryReviewPanel::OwnsStory() const {
    return StoryModule() && StoryModule()->Owner() == this;
}

void StoryReviewPanel::OnExit() {
    // Only a story still owned is stopped. After a normal end the owner is already cleared, and
    // another player's story is left running.
    if (OwnsStory()) StoryModule()->StopStory(true);
    StopTasks();
    // Queue and last row refer to rows that are destroyed below, so they are let go first.
    pendingLines.clear();
    lastRow = nullptr;
    bgSlot->Hide();
    bgImage->node.SetActive(false);
    DestroyChildren(*content);
    ClearOptions();
}

void StoryReviewPanel::InstallBackground() {
    // A picture set for this story wins over its tags; otherwise the first background id of the
    // global tags is shown, if there is one.
    if (const auto fixed = std::ranges::find(backgrounds, Context, &BackgroundEntry::storyId);
        fixed != backgrounds.end()) {
        bgImage->SetSprite(fixed->sprite);
        bgImage->node.SetActive(true);
        return Log::Info("[StoryReviewPanel] 背景图已赋值 storyId={}", Context);
    }
    const std::vector<std::string> ids = StoryAssetPreloader::ParseBgIds(StoryModule()->GetGlobalTags());
    if (!ids.empty()) bgSlot->Show(ids[0], StoryModule()->GetLocalizationPackKey(Context));
}

void StoryReviewPanel::OnStoryEnded(const StoryEndedSignal&) {
    if (!OwnsStory()) return;
    StoryModule()->SetOwner(nullptr);
    FriendStoryPlayer::MarkPlayedLocally(Context);
    Log::Info("[StoryReviewPanel] 剧情 {} {}", Context, needReport ? "播完，上报已播放" : "播完（已播过，不上报）");
    // The exchange clears the flag, so one start leads to one report at most.
    if (std::exchange(needReport, false)) StoryProgressCoordinator::Current().ReportStoryCompleted(Context);
    Log::Info("[StoryReviewPanel] 剧情 {} 回顾播放结束，等待玩家手动关闭面板", Context);
}

// ---- The transcript

Task StoryReviewPanel::Pump() {
    // The order of the branches sets the pace: choices wait until the queue is typed, and the
    // story moves on only with neither left. Thus the end comes after the last line has been read
    // out.
    while (OwnsStory()) {
        IStoryModule& story = *StoryModule();
        if (!pendingLines.empty()) {
            const PendingLine line = pendingLines.front();
            pendingLines.erase(pendingLines.begin());
            co_await Type(line);
        } else if (CurrentChoices = story.GetCurrentChoices(); !CurrentChoices.empty()) {
            ShowOptions();
            // Also wakes when the module is taken over, so the buttons do not outlive the story
            // they belong to.
            co_await Until([this] { return CurrentChoices.empty() || !OwnsStory(); });
            ClearOptions();
        } else if (story.CanContinue() || story.IsEndPending()) {
            AdvanceStory();
        } else {
            co_return;
        }
    }
}

Task StoryReviewPanel::Type(PendingLine line) {
    // PresentLine hides the row, but here the label's parent is switched on, so the label has to
    // sit directly under the row.
    line.Dialogue->node.Parent()->SetActive(true);
    typewriter.Play(line.Dialogue.Get(), CharactersPerSecond, line.From);
    FollowBottom();
    co_await typewriter.Running();
    co_await Seconds(LineStaySeconds, Clock::Scaled);
}

void StoryReviewPanel::OnLinePresented(const StoryLinePresentedSignal& signal) {
    if (!OwnsStory()) return;
    const std::vector<std::string>& tags = signal.Line.Tags;
    // Done before the stage test, so a line that is not shown as dialogue can still change the
    // background.
    if (const auto bgId = StoryLineRules::ParseBgTag(tags))
        bgSlot->Show(*bgId, StoryModule()->GetLocalizationPackKey(Context));
    if (StoryLineRules::IsStageLine(tags))
        return Log::Info("[StoryReviewPanel] 跳过 hideConversation 舞台行（不作为对白显示）: storyId={} textLen={}",
                         Context, CharacterCount(signal.Line.Text));
    PresentLine(StorySpeaker::Of(tags), signal.Line.Text, StoryLineRules::ParseContinueTag(tags));
}

// A new row stays out of sight until its turn to be typed.
void StoryReviewPanel::PresentLine(const StorySpeaker& speaker, const std::string& text, bool isContinue) {
    if (IsBlank(text)) return;
    const bool appends = isContinue && lastRow;
    if (!appends) lastRow = &itemTemplate->Instantiate(*content);
    Label& dialogue = *lastRow->Find("DialogueContent")->Get<Label>();
    // Read before the text changes. With 5 characters in the row, a continuation is typed from 5
    // and the old part stays visible.
    const int from = dialogue.CharacterCount();
    dialogue.SetText((appends ? dialogue.text + "\n" : "") + ResolveStoryText(text));
    speaker.Label(*lastRow->Find("Speaker")->Get<Plate>(), NameOf(speaker));
    if (!appends) lastRow->SetActive(false);
    // The row still waits in the queue, so its entry covers the longer text too and keeps its
    // earlier starting point. A second entry would type the new part twice.
    if (!pendingLines.empty() && pendingLines.back().Dialogue == &dialogue) return;
    dialogue.SetVisible(from);
    pendingLines.push_back({&dialogue, from});
    if (appends) Log::Info("[StoryReviewPanel] 续接上一段: 旧长={} 新长={}", from, dialogue.CharacterCount());
}

// After a change that has not been laid out yet. A player who has scrolled back is left there.
void StoryReviewPanel::FollowBottom() {
    Node& sheet = *viewport->Content();
    const float hidden = std::max(sheet.Size().y - viewport->node.Size().y, 0.0f);
    // Position is a share of the hidden length, 0 at the bottom: a sheet of 1000 in a view of 600
    // hides 400, and 0.05 means 20 from the end. Measured before the layout, since the new text
    // would already count as distance.
    const bool wasAtBottom = viewport->Position().y * hidden <= NearBottomSlack;
    Application::Current().Service<Interface>().LayoutNow(node);
    if (wasAtBottom) viewport->SetVertical(0);
}

// ---- Choices

void StoryReviewPanel::OnChoicesPresented(const StoryChoicesPresentedSignal& signal) {
    if (OwnsStory())
        Log::Info("[StoryReviewPanel] 收到选项信号 count={}，推迟到上一句显示完毕后再渲染", signal.Choices.size());
}

void StoryReviewPanel::ShowOptions() {
    Log::Info("[StoryReviewPanel] 上一句显示完毕，渲染选项 count={}", CurrentChoices.size());
    mask->SetActive(true);
    for (const StoryChoice& choice : CurrentChoices) {
        Node& option = optionButtonTemplate->Instantiate(*selectionsRoot);
        option.InSubtree<Label>()->SetText(ResolveStoryText(choice.Text));
        // The choice is captured by value because the list it comes from is emptied once one is
        // taken.
        option.Get<Button>()->clicked.Add({this, [this, choice] { OnOptionChosen(choice); }});
    }
    FollowBottom();
}

void StoryReviewPanel::OnOptionChosen(const StoryChoice& choice) {
    // A second click finds the list empty and is ignored.
    if (!OwnsStory() || CurrentChoices.empty()) return;
    // Queued before the choice is made, so the player's words stand above the lines that answer
    // them.
    PresentLine(StorySpeaker::Self(), choice.Text, false);
    ChooseChoice(choice.Index);
}

void StoryReviewPanel::ClearOptions() {
    CurrentChoices.clear();
    DestroyChildren(*selectionsRoot);
    mask->SetActive(false);
}

}  // namespace MainGame
