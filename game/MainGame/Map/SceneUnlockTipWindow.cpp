/*
 * Shows a venue that can be unlocked, with its name, its building and a ribbon being cut, and
 * sends the unlock when the button is clicked. The context may come before the panel is entered or
 * while it is up, so both SetContext and OnEnter lead to BuildView. The click does not close the
 * window; the unlock signal does, whichever way the unlock became known.
 */
#include "MainGame/Common/WaitsFor.h"
#include "MainGame/Core/Signals.h"
#include "MainGame/Core/Telling.h"
#include "MainGame/Map/SceneDataService.h"
#include "MainGame/Map/ZonePanel.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Log.h"
#include "motion/NodeTweens.h"

namespace MainGame {

// A venue's opening day. Whether it may be unlocked is the server's word; nothing is checked here.
class SceneUnlockTipWindow : public BasePanel, public IPanelContext<SceneUnlockTipContext> {
public:
    struct SceneIconEntry {
        std::string sceneName, sprite;
        DESCRIBE(SceneIconEntry, Record, sceneName, sprite)
    };

    void SetContext(const SceneUnlockTipContext& value) override {
        context = value;
        // Before the panel has a state the context is just kept, and OnEnter builds the view from
        // it.
        if (State() != PanelState::None) BuildView();
    }

    DESCRIBE(SceneUnlockTipWindow, BasePanel, unlockButton, sceneNameText, sceneGraphic, ribbonLeft, ribbonRight,
             scissors, sceneIcons, OnUnlockClicked)

protected:
    void OnStart() override {
        if (context) return;
        Log::Warning(
            "[SceneUnlockTipWindow] OnStart 时上下文为空，未渲染。请经 PanelType.SceneUnlockTipWindow.Load(ctx) "
            "传入场景信息。");
    }
    void OnEnter() override {
        SignalBus::Subscribe(this, &SceneUnlockTipWindow::OnUnlocked);
        BuildView();
    }
    void OnExit() override {
        SignalBus::Unsubscribe(this, &SceneUnlockTipWindow::OnUnlocked);
        // The sequence moves nodes of this panel, so it must not run on after the exit.
        opening.Kill();
    }

private:
    void BuildView() {
        if (!context) return;
        // Ties the button to this venue's slot, so an unlock of another venue does not concern it.
        WaitsFor(*unlockButton, SceneDataService::Current().unlocks, std::to_string(context->SceneId));
        sceneNameText->SetText(context->NameKey.empty() ? context->SceneName : GetText(context->NameKey));
        const auto icon = std::ranges::find(sceneIcons, context->SceneName, &SceneIconEntry::sceneName);
        // Hidden when there is no icon, or the building of an earlier context would remain in
        // view.
        sceneGraphic->node.SetActive(icon != sceneIcons.end());
        if (icon != sceneIcons.end())
            sceneGraphic->SetSprite(icon->sprite);
        else
            Log::Warning("[SceneUnlockTipWindow] sceneIcons 中没有场景 '{}' 的建筑", context->SceneName);
        CutRibbon();
    }

    // May run again for a new context, so it stops the old sequence and puts each node back to its
    // starting pose first. The joined tweens start with the left half's turn: both halves swing
    // apart while the scissors shrink away.
    void CutRibbon() {
        opening.Kill();
        sceneGraphic->node.SetScale(0.7f);
        scissors->SetScale(0.0f);
        for (Node* half : {ribbonLeft.Get(), ribbonRight.Get()}) half->SetAngle(0);
        opening = Sequence()
                      .Append(ScaleTo(sceneGraphic->node, 1, 0.5f).SetEase(Ease::OutBack))
                      .Append(ScaleTo(*scissors, 1, 0.25f).SetEase(Ease::OutBack))
                      .Append(ScaleTo(*scissors, {0.4f, 1, 1}, 0.14f).SetLoops(3, Tween::Loop::BackAndForth))
                      .Append(TurnTo(*ribbonLeft, -24, 0.6f).SetEase(Ease::OutBack))
                      .Join(TurnTo(*ribbonRight, 24, 0.6f).SetEase(Ease::OutBack))
                      .Join(ScaleTo(*scissors, 0, 0.25f));
    }

    void OnUnlockClicked() {
        if (!context) return;
        Tell(SceneDataService::Current().UnlockScene(context->SceneId),
             {.done = "场景已解锁，再次点击进入", .refused = "解锁失败"}, [](const auto&) { PlayUISound("fanfare"); });
    }

    // However late that is known.
    void OnUnlocked(const SceneUnlockStateChangedSignal& signal) {
        // Unlocks of other venues arrive here as well, hence the comparison.
        if (context && signal.SceneId == context->SceneId) ClosePage();
    }

    Ref<Button> unlockButton;
    Ref<Control> sceneNameText;
    Ref<Image> sceneGraphic;
    Ref<Node> ribbonLeft, ribbonRight, scissors;
    std::vector<SceneIconEntry> sceneIcons;

    // Empty until SetContext is called, so each use has to check it.
    std::optional<SceneUnlockTipContext> context;
    Tween opening;
};

REGISTER(SceneUnlockTipWindow)

}  // namespace MainGame
