/*
 * Fills the archive's views: the list of topics, the lessons of one topic, and the player. Entries
 * come from ArchivesDataCache and titles from ArchiveTitleResolver; taps leave the lists as
 * topicClicked and videoClicked. Topic cards are reused from one Refresh to the next, while lesson
 * rows are destroyed and built anew after a wait for the video table. The player shows its film in
 * a small or a full window, and SetFullscreen switches between them.
 */
#include "MainGame/Archive/ArchiveViews.h"

#include "MainGame/Archive/ArchiveTitleResolver.h"
#include "MainGame/Training/TrainVideoConfigService.h"
#include "core/Children.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "ui/widgets/Control.h"
#include "ui/widgets/ScrollView.h"

namespace MainGame {

// ---- Topics

void ArchivesClassItem::SetData(const ArchivesTopicEntry& entry, size_t place) {
    const auto& [topic, videos] = entry;
    const TopicVideoStats stats{
        .total = static_cast<int32_t>(videos.size()),
        .watched = static_cast<int32_t>(std::ranges::count(videos, true, &TrainingVideoItemModel::watched))};
    node.SetName(Format("ArchivesClassItem_{0}", topic.topicId));
    TopicCard& card = *node.Get<TopicCard>();
    card.topicId = topic.topicId;
    card.Show(ArchiveTitleResolver::Current().ResolveTopicTitle(topic.topicId, topic.titleI18n), place);
    card.ShowProgress(stats);
}

void ArchivesClassListView::Refresh() {
    const std::vector<ArchivesTopicEntry>& topics = ArchivesDataCache::Current().Topics();
    // Places must be visited upwards from 0: ItemAt adds one card when the place is past the last
    // child, so a skipped place would put cards out of step with topics.
    for (size_t place = 0; place < topics.size(); ++place) ItemAt(place).SetData(topics[place], place);
    // Removes the cards left over from a longer list: with five cards and three topics, the last
    // two go.
    DestroyChildren(*itemParent, topics.size());
    scrollView->SetVertical(1);
}

void ArchivesClassListView::ResetItems() {
    DestroyChildren(*itemParent);
}

ArchivesClassItem& ArchivesClassListView::ItemAt(size_t place) {
    if (place < itemParent->Children().size()) return *itemParent->Children()[place]->Get<ArchivesClassItem>();
    TopicCard& card = *itemTemplate->Instantiate(*itemParent).Get<TopicCard>();
    // Added once, when the card is made. The id is read at the tap, so a reused card reports the
    // topic that SetData gave it last.
    card.button->clicked.Add({this, [this, &card] { topicClicked(card.topicId); }});
    return card.node.Add<ArchivesClassItem>();
}

// ---- The lessons of one

void ArchivesVideoListView::Refresh(int32_t topicId) {
    // Clearing comes before the lookup, so an unknown topic leaves an empty list and not the rows
    // of the previous one.
    Clear();
    if (!ArchivesDataCache::Current().TryGetTopic(topicId))
        return Log::Warning("[ArchivesVideoListView] 缓存中无话题 topicId={}", topicId);
    Start(RefreshWhenConfigReady(topicId));
}

void ArchivesVideoListView::Clear() {
    // Tasks stop first: a refresh still waiting for the table would otherwise add the former
    // topic's rows after the list was cleared.
    StopTasks();
    DestroyChildren(*content);
}

Task ArchivesVideoListView::RefreshWhenConfigReady(int32_t topicId) {
    if (!co_await TrainVideoConfigService::Current().WaitLoaded(ConfigWaitSeconds))
        Log::Warning(
            "[ArchivesVideoListView] 培训视频配置表未就绪（等待超时），本次不过滤表外 videoId "
            "且不填封面，仅按缓存列表展示");
    // The videos are looked up after the wait, not before, since the cache may have changed
    // meanwhile. If the topic has gone, the list stays empty.
    if (const auto* videos = ArchivesDataCache::Current().TryGetVideos(topicId))
        for (const TrainingVideoItemModel& video : *videos) AddRow(video);
}

void ArchivesVideoListView::AddRow(const TrainingVideoItemModel& video) {
    if (!IsListable(video.videoId))
        return Log::Error(
            "[ArchivesVideoListView] 视频 videoId={}（topicId={}）不在 TrainVideos.xml 内，本地无片源，该行不显示",
            video.videoId, video.topicId);
    LessonRow& row = *itemTemplate->Instantiate(*content).Get<LessonRow>();
    row.node.SetName(Format("ArchivesVideoItem_{0}", video.videoId));
    row.Show(ArchiveTitleResolver::Current().ResolveVideoTitle(video.videoId, video.titleI18n), video.watched);
    // Captures a copy of the video, because the row outlives this call and the cached entry may be
    // replaced before the tap.
    row.chosen.Add({this, [this, video] { videoClicked(video); }});
    covers.Show(*row.cover, video.videoId);
}

// ---- The player

void ArchivesVideoPlayView::OnCreated() {
    playback->changed.Add({this, [this] { centerPlay->SetActive(playback->State() != FilmState::Closed); }});
}

void ArchivesVideoPlayView::Play(const TrainingVideoItemModel& video) {
    if (video.videoId < 1) return Log::Warning("[ArchivesVideoPlayView] 视频 videoId={} 无效，忽略播放", video.videoId);
    Log::Info("[ArchivesVideoPlayView] 进入播放页 videoId={} topicId={}", video.videoId, video.topicId);
    // A new film starts in the small window, even if the last one was left in fullscreen. Opening
    // and preparing do not start it; PlayFullscreen does that.
    ExitFullscreen();
    playback->Open({.videoId = video.videoId});
    playback->Prepare();
}

void ArchivesVideoPlayView::Stop() {
    playback->Close();
    ExitFullscreen();
}

void ArchivesVideoPlayView::PlayFullscreen() {
    // Without an open film there is nothing to play, and the full window stays hidden.
    if (playback->State() == FilmState::Closed) return;
    SetFullscreen(true);
    // The state is read before Play is called, as that call may change it.
    if (playback->State() == FilmState::Ready || playback->State() == FilmState::Paused)
        Log::Info("[ArchivesVideoPlayView] 全屏续播");
    playback->Play();
}

void ArchivesVideoPlayView::SetFullscreen(bool isOn) {
    // Asking for the state already in force touches neither window and logs nothing.
    if (isOn == Fullscreen()) return;
    smallWindow->SetActive(!isOn);
    fullWindow->SetActive(isOn);
    Log::Info("[ArchivesVideoPlayView] {}", isOn ? "进入全屏显示位" : "退出全屏显示位");
}

REGISTER(ArchivesClassItem, ArchivesClassListView, ArchivesVideoListView, ArchivesVideoPlayView)

}  // namespace MainGame
