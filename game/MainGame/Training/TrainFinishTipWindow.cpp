/*
 * Shows the result of a finished training: the trainee's picture beside an animated scene in which
 * three gains count up. The animated part is a prefab placed in the scene outside the window, and
 * its camera's picture is shown through a RawImage. It is made on the first showing, hidden on
 * exit, reused on the next, and destroyed with the window. Leaving also publishes
 * TrainFinishTipClosedSignal, for whoever waits for the tip to be over.
 */
#include <cmath>

#include "MainGame/Common/People/CharacterDisplay.h"
#include "MainGame/Story/FriendStoryPlayer.h"
#include "MainGame/Training/TrainingParams.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "ui/CanvasCamera.h"
#include "ui/widgets/FigureView.h"
#include "ui/widgets/Image.h"
#include "ui/widgets/Label.h"

namespace MainGame {

// Figures that move and three gains that count up, on a canvas with a camera of its own.
class TrainFinishTipWindowCameraRender : public Component {
public:
    static constexpr bool HasRectangle = true;

    void Play(int32_t iqGain, int32_t eqGain, int32_t aqGain) {
        node.EachInSubtree<FigureView>(PlayFirstAnimation);
        // An earlier count may still be running, and two of them would write to the same labels in
        // turn.
        StopTasks();
        Start(CountUp(iqGain, eqGain, aqGain));
    }
    DESCRIBE(TrainFinishTipWindowCameraRender, Component, numIq, numEq, numAq, countDuration)

private:
    // Loops the first animation in the figure's list. A view without a figure or animations is
    // logged and skipped, and the others still play.
    static void PlayFirstAnimation(FigureView& view) {
        const Figure* figure = view.Player();
        if (!figure || figure->Data().animations.empty())
            return Log::Warning("[TrainFinishTipWindowCameraRender] 骨骼 '{}' 无可用动画，已跳过。", view.node.Name());
        view.PlayLoop(figure->Data().animations.front().name);
    }

    // With a gain of 7 and a duration of 1, the label reads +3 at half time (7 * 0.5 = 3.5,
    // rounded down) and +7 at the end.
    Task CountUp(int32_t iqGain, int32_t eqGain, int32_t aqGain) {
        // The captured references hold across co_await because the gains are passed by value and
        // so live in the coroutine's frame.
        const auto show = [&](double share) {
            for (const auto& [label, gain] : {std::pair(numIq, iqGain), {numEq, eqGain}, {numAq, aqGain}})
                label->SetText(Format("+{0}", static_cast<int32_t>(std::floor(gain * share))));
        };
        // The step is added after the wait, so the first frame shows +0. A duration of 0 skips the
        // loop, and with it the division.
        for (double passed = 0; passed < countDuration; passed += Application::Current().clocks.Delta(Clock::Scaled)) {
            show(passed / countDuration);
            co_await NextFrame();
        }
        // The loop ends without reaching a share of 1, so the exact gains are written here.
        show(1);
    }

    Ref<Label> numIq, numEq, numAq;
    float countDuration = 1;
};

// Who has trained, and what it has brought.
class TrainFinishTipWindow : public BasePanel {
public:
    DESCRIBE(TrainFinishTipWindow, BasePanel, characterDisplay, presentation, cameraRenderPrefab)

protected:
    void OnEnter() override {
        const auto param = GetParameter<TrainFinishTipParam>();
        ShowCharacter(param);
        ShowCameraRender(param);
        PlayUISound("reward");
    }
    void OnExit() override {
        // Hidden and not destroyed, since ShowCameraRender takes it up again. It is null if it was
        // not made yet.
        if (cameraRender) cameraRender->node.SetActive(false);
        characterDisplay->Clear();
        SignalBus::Publish(TrainFinishTipClosedSignal{});
    }
    void OnDestroyed() override {
        BasePanel::OnDestroyed();
        if (cameraRender) Destroy(cameraRender->node);
    }

private:
    void ShowCharacter(const TrainFinishTipParam& param) {
        // The status matters for an NPC's picture alone; the player's is found by the identity
        // code.
        if (param.IsPlayer)
            characterDisplay->SetCharacter(param.IdentityCode, CharacterAssetType::FullBodyPhoto);
        else
            characterDisplay->SetNpc(param.IdentityCode, CharacterAssetType::FullBodyPhoto, param.Status);
    }

    void ShowCameraRender(const TrainFinishTipParam& param) {
        // The texture is set just once, as the same camera serves later showings. The prefab's
        // root must carry both the render component and a CanvasCamera.
        if (!cameraRender) {
            Node& made = cameraRenderPrefab->Instantiate(Application::Current().world.Scene());
            cameraRender = made.Get<TrainFinishTipWindowCameraRender>();
            presentation->SetTexture(made.Get<CanvasCamera>()->Picture());
        }
        cameraRender->node.SetActive(true);
        cameraRender->Play(param.IqGain, param.EqGain, param.AqGain);
    }

    Ref<CharacterDisplay> characterDisplay;
    Ref<RawImage> presentation;
    TemplateRef cameraRenderPrefab;
    Ref<TrainFinishTipWindowCameraRender> cameraRender;  // outside of the window, which owns it all the same
};

REGISTER(TrainFinishTipWindowCameraRender, TrainFinishTipWindow)

}  // namespace MainGame
