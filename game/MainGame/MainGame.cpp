/*
 * Enters the login windows and panels, the selections window and their helpers in the
 * application's type registry, under the name "MainGame". AddGameComponents has to run before
 * these types are looked up there. MailPanel and its rows are entered by REGISTER in their own
 * file instead.
 */
#include "MainGame/MainGame.h"

#include "MainGame/View/Login/AuthLoginWindow.h"
#include "MainGame/View/Login/FeedbackPanel.h"
#include "MainGame/View/Login/InAppWebView.h"
#include "MainGame/View/Login/LanguageSwitchPanel.h"
#include "MainGame/View/Login/LoginFailedWindow.h"
#include "MainGame/View/Login/LoginPanel.h"
#include "MainGame/View/Login/NoticePanel.h"
#include "MainGame/View/Login/UserAgreementPanel.h"
#include "MainGame/View/SelectionsWindow.h"
#include "core/Application.h"

namespace MainGame {

void AddGameComponents(Application& application) {
    TypeRegistry& types = application.types;
    types.Add<SelectionsWindow, WebPage>("MainGame");
    types.Add<LoginPanel, AuthLoginWindow, InAppWebView, LoginFailedWindow, UserAgreementPanel>("MainGame");
    types.Add<FeedbackPanel, FeedbackButtonHandler, NoticePanel, LanguageSwitchPanel>("MainGame");
}

}  // namespace MainGame
