#include "MainGame/Comic/Cutscene.h"

#include "ReZazeroveUI/Audio/AudioManager.h"
#include "motion/Animator.h"
#include "motion/Timeline.h"

namespace MainGame {

Timeline* FindDirector(const Node& cutscene) {
    Timeline* director = nullptr;
    cutscene.EachInSubtree<Timeline>([&](Timeline& timeline) {
        const Node* above = timeline.node.Parent();
        if (!director && !(above && above->Get<Animator>())) director = &timeline;
    });
    return director;
}

bool CutsceneMusic::TakeOver(const std::shared_ptr<const BgmTrackSO>& track) {
    Restore();
    AudioManager* audio = AudioManager::Instance();
    if (audio && track) bgmOverrideToken = audio->PushBgmOverride(track, true);
    if (audio && !track) bgmPauseToken = audio->AcquireBGMPause();
    return audio != nullptr;
}

bool CutsceneMusic::Restore() {
    const int overrideToken = std::exchange(bgmOverrideToken, 0), pauseToken = std::exchange(bgmPauseToken, 0);
    if (!overrideToken && !pauseToken) return false;
    AudioManager* audio = AudioManager::Instance();
    if (audio && overrideToken) audio->PopBgmOverride(overrideToken);
    if (audio && pauseToken) audio->ReleaseBGMPause(pauseToken);
    return true;
}

}  // namespace MainGame
