/*
 * Shows the player's character in a bubble while his own training video waits, and takes him to
 * TrainScenePanel when he taps it. Enabling asks the service to load the training state and ties
 * Refresh to SelfStateChanged, so later changes show or hide the bubble.
 */
#include "MainGame/Common/People/CharacterDisplay.h"
#include "MainGame/Core/ShownData.h"
#include "MainGame/MainGame.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Training/TrainingDataService.h"
#include "core/Log.h"

namespace MainGame {

// Its `bubble` shows, and rocks, while the player's own video is due.
class TrainingTipBubble : public Component {
public:
    static constexpr bool HasRectangle = true;
    DESCRIBE(TrainingTipBubble, Component, bubble, characterDisplay, OnBubbleClicked)

protected:
    void OnEnabled() override {
        TrainingDataService::Current().EnsureSelfLoaded();
        shown.Open(*this, &TrainingTipBubble::Refresh, {cache.SelfStateChanged});
    }

private:
    void Refresh() {
        bubble->SetActive(TrainingDataService::Current().IsOwnVideoWaiting());
        // An empty boundIdentityCode equals no string, so the first showing sets the character;
        // later ones set it again only after the identity code has changed.
        if (!bubble->Active() || boundIdentityCode == UserDataService::Current().IdentityCode()) return;
        boundIdentityCode = UserDataService::Current().IdentityCode();
        characterDisplay->SetCharacter(*boundIdentityCode);
    }
    void OnBubbleClicked() {
        // The state is asked for again, since it may have moved on since the last Refresh.
        if (!TrainingDataService::Current().IsOwnVideoWaiting()) return;
        Log::Info("[TrainingTipBubble] 点击气泡：自己培训待看视频，跳转个人培训页面 TrainScenePanel");
        Panels::Load(PanelType::TrainScenePanel);
    }

    Ref<Node> bubble;
    Ref<CharacterDisplay> characterDisplay;
    TrainingDataCache& cache = TrainingDataCache::Current();
    ShownData shown;
    std::optional<std::string> boundIdentityCode;
};

REGISTER(TrainingTipBubble)

}  // namespace MainGame
