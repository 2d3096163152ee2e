/*
 * Gives timeline cut-scenes their behaviour: pausing or replacing the music, firing cues and
 * skipping to the end. The music components take over on their first frame and restore when
 * destroyed, so the old music returns even if the scene goes early. The skip button only stops the
 * timeline; whoever listens to `stopped` does the rest.
 */
#include "MainGame/Comic/CutsceneComponents.h"

#include "ReZazeroveUI/Audio/Sounds.h"
#include "core/Log.h"
#include "motion/Animator.h"
#include "motion/Timeline.h"
#include "ui/widgets/Control.h"

namespace MainGame {

REGISTER(CapsuleMangaTimelineController, ReliveAni, BlinkTrigger, SoundCues, StorySkipButton)

void CapsuleMangaTimelineController::OnFirstFrame() {
    auto* director = node.Get<Timeline>();
    if (!director) {
        Log::Error("[CapsuleMangaTimeline] 根节点缺少 Timeline，按已结束处理");
        return Finish();
    }
    PauseBgm();
    // Subscribed before Play, so that even a very short timeline's end is heard.
    director->stopped.Add({this, &CapsuleMangaTimelineController::OnDirectorStopped});
    if (!director->Playing()) director->Play();
    Log::Info("[CapsuleMangaTimeline] 药物漫画开始播放，duration={:.2f}s", director->Duration());
}

void CapsuleMangaTimelineController::OnDirectorStopped() {
    Log::Info("[CapsuleMangaTimeline] 药物漫画播放结束");
    Finish();
}

// Once only: a destroyed component hears nothing more.
void CapsuleMangaTimelineController::Finish() {
    // By the time the handlers of OnFinished run, the music is back and the node still stands.
    RestoreBgm();
    std::exchange(OnFinished, {})();
    Destroy(node);
}

void CapsuleMangaTimelineController::PauseBgm() {
    if (music.TakeOver(nullptr)) Log::Info("[CapsuleMangaTimeline] 背景音乐已暂停");
}

void CapsuleMangaTimelineController::RestoreBgm() {
    if (music.Restore()) Log::Info("[CapsuleMangaTimeline] 背景音乐已恢复");
}

void ReliveAni::OnFirstFrame() {
    if (!bgmTrack) return Log::Warning("[ReliveAni] 未配置 bgmTrack（BgmTrackSO），重生剧情期间保持当前场景 BGM。");
    music.TakeOver(bgmTrack);
}

void BlinkTrigger::PlayBlink() {
    if (targetAnimator) targetAnimator->SetTrigger("start");
}

void SoundCues::Sound(const std::string& name) {
    PlaySound(name);
}

void StorySkipButton::OnCreated() {
    if (!director) director = node.InAncestors<Timeline>();
    if (skipButton) skipButton->clicked.Add({this, &StorySkipButton::SkipNow});
}

void StorySkipButton::SkipNow() {
    if (skipped) return;
    if (!director) return Log::Warning("[StorySkipButton] director 未配置，无法跳过");
    // Set only once a director is there, so a click without one can be repeated.
    skipped = true;
    if (director->Duration() > 0) {
        director->SetTime(director->Duration());
        // Puts the last moment on the screen before Stop ends the playing.
        director->Evaluate();
    }
    director->Stop();
}

}  // namespace MainGame
