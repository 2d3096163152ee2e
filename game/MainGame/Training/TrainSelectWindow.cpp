/*
 * Offers topics and then their lessons, and starts a training with the lesson picked. Render
 * builds the topic cards from the library, filtered by star level, and refreshes badges and item
 * counts as library, progress or bag change. Choosing a topic swaps the two views and starts
 * FillVideoList, which waits for the video configuration before adding rows. A picked lesson goes
 * to the server through Send, for the player or a downline, or straight to the video window if a
 * downline's training merely lacks its lesson. OnExit clears rows, tasks and covers, and OnEnter
 * runs it first.
 */
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Bag/ItemCatalog.h"
#include "MainGame/Common/ListFace.h"
#include "MainGame/Common/PanelRelationParam.h"
#include "MainGame/Core/ShownData.h"
#include "MainGame/Profile/RankLevelConfig.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Story/FriendStoryPlayer.h"
#include "MainGame/Training/FilmPlayback.h"
#include "MainGame/Training/LessonCards.h"
#include "MainGame/Training/TrainVideoCatalogService.h"
#include "MainGame/Training/TrainVideoConfigService.h"
#include "MainGame/Training/TrainingDataService.h"
#include "MainGame/Training/TrainingParams.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ReZazeroveUI/Widgets/DoubleTap.h"
#include "core/Children.h"
#include "core/Log.h"
#include "core/Now.h"
#include "core/formats/Format.h"
#include "ui/widgets/Control.h"

namespace MainGame {

// First a topic, then one of its lessons, which starts the training: the player's own, or with a PanelRelationParam
// that of a downline. For a downline's training that has no lesson yet, the chosen one is played at once.
class TrainSelectWindow : public BasePanel {
public:
    DESCRIBE(TrainSelectWindow, BasePanel, classWindow, videoWindow, classContent, videoContent, classTemplate,
             videoItemTemplate, face, consumeCount, ShowClassWindow)

protected:
    void OnEnter() override;
    void OnExit() override;

private:
    // Relation ids start at 1, so a parameter without one stands for the player.
    bool IsOwnTraining() const { return relation.RelationId < 1; }
    std::optional<int32_t> StarLevel() const;
    void ShowClassWindow();
    void BuildClassRows();
    void AddClassRow(int32_t topicId);
    void UpdateRowBadges();

    void OnTopicSelected(int32_t topicId);
    Task FillVideoList(int32_t topicId);
    void AddVideoRow(const TrainCatalogVideo& video);
    void UpdateCounts();
    void Render();

    void OnVideoPicked(const TrainCatalogVideo& video);
    void Send(const TrainCatalogVideo& video, int32_t relationId);

    Ref<Node> classWindow, videoWindow, classContent, videoContent;
    TemplateRef classTemplate, videoItemTemplate;
    Ref<ListFace> face;
    int32_t consumeCount = 1;  // only shown: the server decides whether there is enough

    TrainingDataCache& cache = TrainingDataCache::Current();
    PanelRelationParam relation;
    LessonCovers covers{"TrainSelectWindow"};
    ShownData shown;
    TaskHandle filling;
    // Raised by OnExit, and so by OnEnter as well. Send compares it to tell whether the showing
    // that asked is still the current one.
    int enterSerial = 0;
    double lessonsShownAt = 0;  // in real time
};

void TrainSelectWindow::OnEnter() {
    OnExit();  // of a showing that this one replaces
    relation = GetParameter<PanelRelationParam>();
    // The previous showing may have ended on the lessons.
    ShowClassWindow();
    TrainingDataService::Current().RefreshVideoLibraryIfStale();
    if (IsOwnTraining()) TrainingDataService::Current().RefreshTrainingProgressIfStale();
    shown.Open(*this, &TrainSelectWindow::Render,
               {TrainingDataService::Current().VideoLibrary(), cache.SelfProgressChanged, BagDataService::Current()});
}

void TrainSelectWindow::OnExit() {
    ++enterSerial;
    // Tasks stop before the rows go, or a waiting FillVideoList could add rows to the emptied
    // list. The covers are released last, when the rows that show them have been told to go.
    StopTasks();
    DestroyChildren(*classContent);
    DestroyChildren(*videoContent);
    covers.Release();
}

void TrainSelectWindow::Render() {
    BuildClassRows();
    UpdateCounts();
    face->Show(TrainingDataService::Current().VideoLibrary(), classContent->Children().empty());
}

// ---- Topics

std::optional<int32_t> TrainSelectWindow::StarLevel() const {
    // The star from the training progress goes before the one in the profile. With neither known
    // the result is empty, and BuildClassRows then offers the topics unfiltered.
    if (cache.SelfProgressLoaded() && cache.SelfProgress()) return cache.SelfProgress()->currentStar;
    const UserData* profile = UserDataService::Current().Profile();
    return profile ? std::optional(profile->StarLevel) : std::nullopt;
}

void TrainSelectWindow::ShowClassWindow() {
    classWindow->SetActive(true);
    videoWindow->SetActive(false);
}

void TrainSelectWindow::BuildClassRows() {
    const std::vector<LibraryTopic>& topics = cache.LibraryTopics();
    // Once there are cards, later calls refresh just their badges. If the filter left none, the
    // next Render tries again, perhaps with another star level.
    if (!classContent->Children().empty() || topics.empty()) return UpdateRowBadges();
    const std::optional<int32_t> star = StarLevel();
    // At star 3, a topic is offered if its applicableStars contain 3.
    for (const LibraryTopic& topic : topics)
        if (!star || RankLevelConfig::ContainsLevel(topic.applicableStars, *star)) AddClassRow(topic.topicId);

    const size_t offered = classContent->Children().size();
    const std::string level = star ? std::to_string(*star) : "未知";
    if (offered == 0)
        Log::Warning(
            "[TrainSelectWindow] 星级过滤后无可选主题：当前星级={}，库内 {} 个主题的 applicableStars "
            "均不含该星级（该星级暂无可用培训主题）",
            level, topics.size());
    else if (offered < topics.size())
        Log::Info("[TrainSelectWindow] 星级过滤：当前星级={}，库内 {} 个主题，隐藏 {} 个不适用", level, topics.size(),
                  topics.size() - offered);
    UpdateRowBadges();
}

void TrainSelectWindow::AddClassRow(int32_t topicId) {
    // Counted before the new card is added, so it is the card's index: 0 for the first.
    const size_t place = classContent->Children().size();
    TopicCard& card = *classTemplate->Instantiate(*classContent).Get<TopicCard>();
    card.node.SetName(Format("ClassItem_Topic{0}", topicId));
    card.topicId = topicId;
    card.Show(TrainVideoCatalogService::Current().GetTopicTitle(topicId), place);
    card.button->clicked.Add({this, [=, this] { OnTopicSelected(topicId); }});
}

void TrainSelectWindow::UpdateRowBadges() {
    // The checks run in this order so that SelfProgress is read below only when it is there. For a
    // downline no topic is recommended and no progress is shown, since both belong to the player.
    const bool isKnown = IsOwnTraining() && cache.SelfProgressLoaded() && cache.SelfProgress();
    classContent->EachInSubtree<TopicCard>([&](TopicCard& card) {
        card.SetRecommended(isKnown && cache.SelfProgress()->nextTopicId == card.topicId);
        card.ShowProgress(IsOwnTraining() ? cache.TryGetTopicVideoStats(card.topicId) : std::nullopt);
    });
}

// ---- Lessons

void TrainSelectWindow::OnTopicSelected(int32_t topicId) {
    const TrainVideoCatalogService& catalog = TrainVideoCatalogService::Current();
    // Both checks come before the views are swapped, so a failure leaves the player on the topics
    // with a toast.
    if (!catalog.IsLoaded()) {
        Log::Error("[TrainSelectWindow] 培训目录未就绪（TrainVideos.xml），无法列出主题内视频");
        return Toast("视频列表加载失败");
    }
    if (catalog.GetVideos(topicId).empty()) return Toast("该主题下暂无视频");
    classWindow->SetActive(false);
    videoWindow->SetActive(true);
    // OnVideoPicked measures from here whether a tap is the second half of the one that chose the
    // topic.
    lessonsShownAt = Now(Clock::Real);
    // An earlier fill may still be waiting for the configuration and would add its topic's rows to
    // this one's.
    filling.Stop();
    filling = Start(FillVideoList(topicId));
}

Task TrainSelectWindow::FillVideoList(int32_t topicId) {
    DestroyChildren(*videoContent);
    // Running out of time does not end the fill: it is logged, and the rows are built all the
    // same.
    if (!co_await TrainVideoConfigService::Current().WaitLoaded(ConfigWaitSeconds))
        Log::Warning("[TrainSelectWindow] 培训视频配置表未就绪（等待超时），本次不过滤表外 videoId，仅按后端列表展示");
    for (const TrainCatalogVideo& video : TrainVideoCatalogService::Current().GetVideos(topicId)) AddVideoRow(video);
    // Needed here because the rows did not exist when Render last set the counts.
    UpdateCounts();
}

void TrainSelectWindow::AddVideoRow(const TrainCatalogVideo& video) {
    const std::string title = TrainVideoCatalogService::Current().GetVideoTitle(video.videoId);
    // A lesson that is not listable gets no row, and the others go on.
    if (!IsListable(video.videoId))
        return Log::Error(
            "[TrainSelectWindow] 后端视频 videoId={}（{}）不在 TrainVideos.xml 内，本地无片源，该行不显示",
            video.videoId, title.empty() ? "<无标题>" : title);
    LessonRow& row = *videoItemTemplate->Instantiate(*videoContent).Get<LessonRow>();
    row.node.SetName(Format("TrainVideoSelectItem_{0}", video.videoId));
    // Without a duration above 0 the title stands alone. A lesson whose watched state is unknown
    // counts as not watched.
    row.Show(
        video.durationSeconds > 0 ? Format("{0} ({1})", title, FilmPlayback::FormatTime(video.durationSeconds)) : title,
        cache.TryGetVideoWatched(video.videoId).value_or(false));
    // A missing icon is only logged; the lesson can still be picked.
    if (!video.trainItemCode.empty() && ItemCatalog::GetIcon(video.trainItemCode).empty())
        Log::Warning("[TrainSelectWindow] 视频 {} 的 trainItemCode '{}' 在道具目录无定义/图标，图标保持隐藏",
                     video.videoId, video.trainItemCode);
    // UpdateCounts looks up the quantity by this code, so it has to be set before the fill ends.
    row.trainItemCode = video.trainItemCode;
    // The lesson is captured by value, as the reference passed in need not outlive the fill.
    row.chosen.Add({this, [this, video] { OnVideoPicked(video); }});
    // The key names whose training is beginning: "42" for relation 42, and "0" for the player,
    // whatever value below 1 the relation has.
    row.WaitFor(TrainingDataService::Current().beginnings, std::to_string(std::max(0, relation.RelationId)));
    covers.Show(*row.cover, video.videoId);
}

void TrainSelectWindow::UpdateCounts() {
    videoContent->EachInSubtree<LessonRow>([this](LessonRow& row) {
        // A quantity not yet known is shown as 0 until a change in the bag runs Render again.
        row.ShowCost(BagDataService::Current().TryGetQty(row.trainItemCode).value_or(0), consumeCount);
    });
}

// ---- Starting

void TrainSelectWindow::OnVideoPicked(const TrainCatalogVideo& video) {
    if (IsSecondTap(lessonsShownAt)) return;  // a double tap on the topic chooses no lesson
    // This training already exists, so nothing is sent from here. The video window receives the
    // training, the relation and the topic along with the lesson, and this page closes without
    // waiting for an answer.
    if (relation.FriendTrainingBindId > 0) {
        Log::Info("[TrainSelectWindow] 好友培训补绑选题：trainingId={}, relationId={}, topicId={}, videoId={}",
                  relation.FriendTrainingBindId, relation.RelationId, video.topicId, video.videoId);
        Panels::Load(PanelType::VideoPopupWindow, TrainingVideoParam{.BrowseVideoId = video.videoId,
                                                                     .FriendTrainingId = relation.FriendTrainingBindId,
                                                                     .RelationId = relation.RelationId,
                                                                     .BindTopicId = video.topicId});
        return ClosePage();
    }
    if (!IsOwnTraining()) return Send(video, relation.RelationId);
    // If the intro plays, Send waits for its callback; if it does not, the request goes out at
    // once.
    if (!FriendStoryPlayer::Current().TryPlayPersonalTrainingIntro({this, [this, video] { Send(video, 0); }}))
        Send(video, 0);
}

void TrainSelectWindow::Send(const TrainCatalogVideo& video, int32_t relationId) {
    // Guards against a late answer. A request sent at serial 1 finds 3 after the window was left
    // and entered again, and so does not close the new showing. A failed answer leaves the window
    // open for another try.
    const auto onAnswer = [this, serial = enterSerial](const auto& answer) {
        if (answer && serial == enterSerial) ClosePage();
    };
    TrainingDataService& service = TrainingDataService::Current();
    // The two calls take the same three values in a different order: the item code comes first for
    // a downline and last for the player.
    if (relationId > 0)
        service.TrainFriend(relationId, video.trainItemCode, video.topicId, video.videoId).truth.Then(this, onAnswer);
    else
        service.SelectVideo(video.topicId, video.videoId, video.trainItemCode).truth.Then(this, onAnswer);
}

REGISTER(TrainSelectWindow)

}  // namespace MainGame
