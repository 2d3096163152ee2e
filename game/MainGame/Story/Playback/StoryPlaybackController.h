#pragma once
#include <memory>

#include "MainGame/Story/Playback/IStoryPlaybackController.h"
#include "ReZazerove/Contracts/IStoryModule.h"
#include "core/Component.h"

namespace ReZazerove {
class AbstractBasePanel;
class StoryDialogPanelBase;
}  // namespace ReZazerove

namespace MainGame {

class CharacterAssetLoader;

// idle → the panel is made ready → the backgrounds load → the story plays → idle. Whatever belongs to a playback lives
// in one record, and every way out drops that record.
class StoryPlaybackController : public Component, public IStoryPlaybackController {
public:
    StoryPlaybackController();
    ~StoryPlaybackController() override;
    static StoryPlaybackController* Instance();
    // Makes the one controller, which outlives scenes, and registers it; nothing when the container has one.
    static void EnsureRegistered();

    bool IsPlaying() const override { return playback != nullptr; }
    const std::string& CurrentStoryId() const override;
    bool Play(const std::string& storyId, const std::string& savedStateJson = {}, Done onDone = {}) override;
    bool PlayPreview(const std::string& storyId);  // see StoryPreviewSession
    void OnPanelClosed() override;

    DESCRIBE(StoryPlaybackController, Component)

protected:
    void OnCreated() override;
    void OnDestroyed() override;

private:
    struct Playback;
    bool Begin(std::unique_ptr<Playback> wanted);
    bool LoadStory();
    void OnUiLoad(const std::string& panelKey);
    void PreparePanel();
    void OnPanelReady(AbstractBasePanel* answer, uint32_t expectedSerial, const std::string& expectedStoryId);
    void ShowPanel(StoryDialogPanelBase& panel);
    Task WaitForPreloads();
    void StartStory();
    void OnStoryEnded(const StoryEndedSignal& signal);
    bool HasEnded() const;
    void CleanupPlayback() { Finish(StoryOutcome::Failed, "播放清理（CleanupPlayback）"); }
    void Finish(StoryOutcome outcome, std::string_view reason);

    Ref<IStoryModule> storyModule;
    std::unique_ptr<CharacterAssetLoader> characterAssetLoader;
    std::unique_ptr<Playback> playback;
    uint32_t serial = 0;  // of the playback: the panel may answer for one that is over
};

}  // namespace MainGame
