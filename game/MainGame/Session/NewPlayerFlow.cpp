/*
 * Leads an account without a character through the cut-scene to the panel where one is made.
 * Begin() starts the cut-scene and a timeout beside it, and whichever is first, the first timeline
 * or the timeout, lets the loading mask go. When the cut-scene asks for the next view, the panel
 * is opened behind it with its entrance held back. At the end OnRebirthComplete() lets that panel
 * enter, or opens one itself when there is none.
 */
#include "MainGame/Session/NewPlayerFlow.h"

#include "MainGame/Comic/RebirthTimelinePlayer.h"
#include "MainGame/Common/SelectionsWindow.h"
#include "MainGame/Profile/SelectCharacterPanel.h"
#include "MainGame/Session/SessionResetRegistry.h"
#include "ReZazerove/ConfigRegistry.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Log.h"
#include "core/reflection/Template.h"

namespace MainGame {

void NewPlayerFlow::Begin(const AssetReference<Template>& cutscene, Delegate<void()> onSomethingToSee) {
    markSceneReady = std::move(onSomethingToSee);
    if (GameConfigs::IsDebug()) {
        Log::Info("[MainGameEntry] isDebug=true，跳过重生剧情，直接开身份选择面板");
        return OnRebirthComplete();
    }
    if (!cutscene.HasValidKey()) {
        Log::Error("[MainGameEntry] 重生剧情未配置，直接开身份选择面板");
        return OnRebirthComplete();
    }
    Log::Info("[MainGameEntry] 全新用户(identityCode 空)，播放重生剧情后开身份选择面板");
    // Not awaited: it only gives the loading a head start, and OpenSelectCharacterPanel() waits
    // for it in any case.
    Panels::PreloadAsync(PanelType::SelectCharacterPanel);
    // Started before Play(), so that a cut-scene that is ready at once finds a timeout to stop.
    readyTimeoutRoutine = Start(SceneReadyTimeoutRoutine());
    auto& rebirth = node.Add<RebirthTimelinePlayer>();
    rebirth.OnReady.Add({this, &NewPlayerFlow::OnFirstTimelineReady});
    rebirth.OnPrepareNextView.Add({this, &NewPlayerFlow::OnRebirthPrepareNextView});
    rebirth.OnComplete.Add({this, &NewPlayerFlow::OnRebirthComplete});
    rebirth.Play(cutscene);
}

Task NewPlayerFlow::SceneReadyTimeoutRoutine() {
    co_await Seconds(LongestWaitForCutscene);
    Log::Warning("[MainGameEntry] 场景就绪超时（FirstTimelineReady 未到达），强制撤遮罩");
    waitingSign =
        &Application::Current().Service<Templates>().Screen("MainGame/Profile/CutsceneIsLate")->Instantiate(node);
    markSceneReady();
}

void NewPlayerFlow::OnFirstTimelineReady() {
    Log::Info("[MainGameEntry] 收到首个 Timeline 就绪，撤加载遮罩");
    StopWaiting();
    markSceneReady();
}

// Either the timeout is still to come and is stopped, or its sign is up and is removed.
void NewPlayerFlow::StopWaiting() {
    readyTimeoutRoutine.Stop();
    Destroy(std::exchange(waitingSign, nullptr).Get());
}

void NewPlayerFlow::OnRebirthPrepareNextView(const Delegate<void()>& ready) {
    opening = Start(OpenSelectCharacterPanel(Entrance::Deferred, ready));
}

// Also when there was nothing to play.
void NewPlayerFlow::OnRebirthComplete() {
    StopWaiting();
    // A deferred opening may still be waiting for the panel; it must not go on beside the one
    // started below.
    opening.Stop();
    if (rebirthSelectionPanel)
        std::exchange(rebirthSelectionPanel, nullptr)->CompleteEntranceTransition();
    else
        opening = Start(OpenSelectCharacterPanel(Entrance::Animated, markSceneReady));
}

Task NewPlayerFlow::OpenSelectCharacterPanel(Entrance entrance, Delegate<void()> onOver) {
    const bool isDeferred = entrance == Entrance::Deferred;
    co_await Panels::PreloadAsync(PanelType::SelectCharacterPanel);
    auto* panel = Panels::Get<SelectCharacterPanel>(PanelType::SelectCharacterPanel);
    const auto* catalog = ServiceContainer::Find<CharacterManagerSO>();
    if (!catalog) Log::Warning("[MainGameEntry] CharacterManagerSO 未注册到 DI 容器，无法打开选角面板");
    if (!panel) Log::Error("[MainGameEntry] 选人面板准备失败，无法无缝交接剧情");

    if (panel && catalog) {
        // A deferred panel is shown with an empty animation config. The usual one is put back
        // right after Show(), so the change does not outlast this opening.
        const PanelAnimationConfig usual = panel->AnimationConfig();
        if (isDeferred) panel->SetAnimationConfig({}), rebirthSelectionPanel = panel;
        Panels::Show(PanelType::SelectCharacterPanel,
                     SelectCharacterPanelContext{catalog->CharacterGroups(), isDeferred});
        panel->SetAnimationConfig(usual);
    } else if (!isDeferred) {
        // A deferred opening that fails leaves rebirthSelectionPanel null, so OnRebirthComplete()
        // tries again with Animated; only when that fails too is the player asked.
        OfferToEnterAgain();
    }
    // Called after a failure as well, since somebody may be waiting for it.
    onOver();
}

void OfferToEnterAgain() {
    const auto enterAgain = [] {
        SessionResetRegistry::ResetAll();
        SceneTransitionManager::Instance()->LoadSceneAsync("LoadingScene", SceneTransitionAnimations::Fade);
    };
    SelectionsWindow::Open({.Title = GetText("加载失败"),
                            .Description = GetText("小镇没有完整加载，请再试一次。"),
                            .Options = {{GetText("重试"), {&Application::Current(), enterAgain}}}},
                           {.cannotWait = true});
}

REGISTER(NewPlayerFlow)

}  // namespace MainGame
