/*
 * Turns the session's expired event into a window that leads back to the login. Watch ties the
 * application's one guard to a session, Ask decides whether the window is needed, and its only
 * option runs ReturnToLogin, which forgets the player and loads the loading scene.
 */
#include "MainGame/Login/SessionExpiryGuard.h"

#include "GameServerApi/ServerApiHooks.h"
#include "MainGame/Common/SelectionsWindow.h"
#include "ReZazerove/Contracts/PanelType.h"
#include "ReZazerove/Guidance/GuideModule.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"
#include "ServerConnection/Session/ServerSessionService.h"
#include "core/Application.h"
#include "core/Changes.h"
#include "core/Log.h"

namespace MainGame {

void ForgetPlayer(ServerSessionService& session) {
    // The hook is optional; the session is cleared with or without it.
    if (const auto& reset = ServerApiHooks::Current().resetSession) reset();
    session.ClearSession();
}

void SessionExpiryGuard::Watch(ServerSessionService& session) {
    auto& guard = Application::Current().Service<SessionExpiryGuard>();
    // A later call replaces the session, so ReturnToLogin clears the one watched last.
    guard.session = &session;
    session.expired.AddOnce({&guard, &SessionExpiryGuard::Ask});
}

void SessionExpiryGuard::Ask() {
    UIManager* panels = UIManager::Instance();
    if (!panels || panels->IsPanelPresent(EnumName(PanelType::LoginPanel))) return;  // the login speaks for itself
    // Each of its steps would fail.
    if (auto* guide = ServiceContainer::Find<IGuideModule>(); guide && guide->IsRunning()) guide->StopFlow();
    // Each request that fails says it again.
    const PanelShowQueue* queue = PanelShowQueue::Instance();
    // The flag alone doesn't silence a repeat: the window must also still be queued. If it
    // vanished without its option being chosen, the next failure asks again.
    if (!First(isAsking) && queue && queue->IsQueued(PanelType::SelectionsWindow)) return;
    Log::Warning("[SessionExpiryGuard] 登录态已失效，返回登录");
    SelectionsWindow::Open({.Title = GetText("登录已失效"),
                            .Description = GetText("请重新登录"),
                            .Options = {{GetText("返回登录"), {this, &SessionExpiryGuard::ReturnToLogin}}}},
                           {.preempt = true, .cannotWait = true});
}

void SessionExpiryGuard::ReturnToLogin() {
    // Reset before leaving, so that an expiry after the next login counts as a first one again.
    isAsking = false;
    if (session) ForgetPlayer(*session);
    if (auto* scenes = SceneTransitionManager::Instance())
        scenes->LoadSceneAsync("LoadingScene", SceneTransitionAnimations::Fade);
}

}  // namespace MainGame
