#pragma once
#include "MainGame/Archive/ArchivesDataCache.h"
#include "MainGame/Training/FilmPlayback.h"
#include "MainGame/Training/LessonCards.h"
#include "core/reflection/Template.h"

namespace engine {
class ScrollView;
}

// The three pages of the archive. They read the cache and tell ArchivesPanel what was tapped.
namespace MainGame {

// Beside a TopicCard.
class ArchivesClassItem : public Component {
public:
    void SetData(const ArchivesTopicEntry& entry, size_t place);
    DESCRIBE(ArchivesClassItem, Component)
};

class ArchivesClassListView : public Component {
public:
    static constexpr bool HasRectangle = true;

    void Refresh();  // cards that are there already are used again
    void ResetItems();

    Event<int32_t> topicClicked;
    DESCRIBE(ArchivesClassListView, Component, itemParent, scrollView, itemTemplate)

private:
    ArchivesClassItem& ItemAt(size_t place);

    Ref<Node> itemParent;
    Ref<ScrollView> scrollView;
    TemplateRef itemTemplate;
};

class ArchivesVideoListView : public Component {
public:
    static constexpr bool HasRectangle = true;

    void Refresh(int32_t topicId);
    void Clear();

    Event<const TrainingVideoItemModel&> videoClicked;
    DESCRIBE(ArchivesVideoListView, Component, content, itemTemplate)

private:
    Task RefreshWhenConfigReady(int32_t topicId);
    void AddRow(const TrainingVideoItemModel& video);

    Ref<Node> content;
    TemplateRef itemTemplate;
    LessonCovers covers{"ArchivesVideoListView"};
};

// A lesson waits on its first picture in a small window; each of that window's controls plays it on the whole screen.
class ArchivesVideoPlayView : public Component {
public:
    static constexpr bool HasRectangle = true;

    void Play(const TrainingVideoItemModel& video);
    void Stop();
    bool Fullscreen() const { return fullWindow->Active(); }
    void ExitFullscreen() { SetFullscreen(false); }  // the film goes on
    Event<>& Finished() { return playback->finished; }

    DESCRIBE(ArchivesVideoPlayView, Component, playback, smallWindow, fullWindow, centerPlay, PlayFullscreen)

protected:
    void OnCreated() override;

private:
    void PlayFullscreen();
    void SetFullscreen(bool isOn);

    Ref<FilmPlayback> playback;
    Ref<Node> smallWindow, fullWindow, centerPlay;
};

}  // namespace MainGame
