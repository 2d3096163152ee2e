#pragma once
#include <string>

#include "MainGame/Comic/Cutscene.h"
#include "ReZazeroveUI/Audio/AudioCatalogs.h"
#include "core/Component.h"

namespace engine {
class Animator;
class Button;
}  // namespace engine

// What cut-scenes with a timeline are put together from. No code asks for these: they act by being there.
namespace MainGame {

// Plays the timeline beside it in silence, then takes its node away.
class CapsuleMangaTimelineController : public Component {
public:
    Event<> OnFinished;  // once; not when it is destroyed before its end
    DESCRIBE(CapsuleMangaTimelineController, Component)

protected:
    void OnFirstFrame() override;
    void OnDestroyed() override { RestoreBgm(); }

private:
    void OnDirectorStopped();
    void Finish();
    void PauseBgm();
    void RestoreBgm();

    CutsceneMusic music;
};

// Music of its own for as long as the cut-scene is there.
class ReliveAni : public Component {
public:
    std::shared_ptr<const BgmTrackSO> bgmTrack;
    DESCRIBE(ReliveAni, Component, bgmTrack)

protected:
    void OnFirstFrame() override;
    void OnDestroyed() override { music.Restore(); }

private:
    CutsceneMusic music;
};

// For a cue: plays the animator's timeline "start".
class BlinkTrigger : public Component {
public:
    Ref<Animator> targetAnimator;
    void PlayBlink();
    DESCRIBE(BlinkTrigger, Component, targetAnimator, PlayBlink)
};

// For cues: run="Sound(heartbeat)" plays an effect at the player's volume.
class SoundCues : public Component {
public:
    void Sound(const std::string& name);
    DESCRIBE(SoundCues, Component, Sound)
};

// Takes a cut-scene to its last picture and stops it there, which its host hears like any end.
class StorySkipButton : public Component {
public:
    Ref<Timeline> director;  // none: the nearest above
    Ref<Button> skipButton;
    void SkipNow();
    DESCRIBE(StorySkipButton, Component, director, skipButton, SkipNow)

protected:
    void OnCreated() override;

private:
    bool skipped = false;
};

}  // namespace MainGame
