#pragma once
#include "MainGame/Comic/Cutscene.h"
#include "ReZazeroveUI/Attention/Attention.h"
#include "core/Component.h"

namespace engine {
class Image;
}

namespace MainGame {

// Plays the cut-scene that opens the game for a new player, and hands over to the next view without a visible cut: a
// comic fades out over it, anything else goes through black.
//
//     idle ──► playing ──► going through black ──► idle
//                 └──────► fading over the next view ──► idle
class RebirthTimelinePlayer : public Component {
public:
    using Cutscene = AssetReference<Template>;
    float fadeToBlackDuration = 0.25f, fadeFromBlackDuration = 0.25f;

    void Preload(const Cutscene& asset);
    void Play(const Cutscene& asset);
    bool IsPlaying() const { return stage != Stage::Idle; }

    // Each forgets its listeners when it is raised. What cannot be played raises OnComplete alone.
    Event<> OnReady;                                               // the cut-scene is on screen
    Event<const Delegate<void()>& /* ready */> OnPrepareNextView;  // build it now, and say when it stands
    Event<> OnComplete;

    DESCRIBE(RebirthTimelinePlayer, Component, fadeToBlackDuration, fadeFromBlackDuration)

protected:
    void OnBuilt() override { cutscene.Ended.Add({this, &RebirthTimelinePlayer::OnEnded}); }
    void OnDestroyed() override { ReleaseAll(); }

private:
    enum class Stage { Idle, Playing, ThroughBlack, OverNextView };

    Task Present();
    bool Begin();
    void PrepareNextView(const Delegate<void()>& ready);
    void OnPresenterClosing(const Delegate<void()>& ready);
    void OnEnded(std::string_view reason);
    Task FadeOutAndFinish();
    Image& MakeFadeOverlay();
    void FinishPlayback();
    void ReleaseAll();

    CutsceneShow cutscene{"RebirthTimelinePlayer"};
    Ref<Node> fadeOverlay;
    Attention::Turn turn;  // while the cut-scene is on the screen
    Stage stage = Stage::Idle;
};

}  // namespace MainGame
