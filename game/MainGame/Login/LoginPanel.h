#pragma once
#include <memory>
#include <optional>
#include <string>

#include "MainGame/Login/LoginPanelService.h"
#include "MainGame/Session/PreloadSignals.h"
#include "ReZazerove/Flows.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ReZazeroveUI/Widgets/SmoothProgress.h"
#include "ui/widgets/Bars.h"
#include "ui/widgets/TextField.h"
#include "ui/widgets/Toggle.h"

namespace MainGame {

struct LoginPanelContext {
    std::string initialPhone;
};

// The first screen: phone number, consent, and the way in. A player who was in before gets in by himself. After the
// login its bar follows the preload; when the player has seen it full, LoadingFinishedSignal goes out.
//
//     entry ─→ submitting ─→ loading ─→ finishing ─→ LoadingFinishedSignal
//       ↑───────────┴───────────┘ whatever failed, after a word about it
class LoginPanel : public BasePanel, public IPanelContext<LoginPanelContext> {
public:
    ~LoginPanel() override;
    void SetContext(const LoginPanelContext& given) override;

    // "138****0001"
    static std::string MaskPhoneForDisplay(std::string_view phone);
    // Where the bar stands at a stage of the login; nothing for stages that say nothing about it.
    static std::optional<float> MapQuarnStageToReal(const QuarnLoginProgress& progress);

    // ---- Called by the screen
    void OnClickLogin();
    void OnClickDebugLogin();
    void OpenUserAgreementPanel(const std::string& document);  // "agreement" or "privacy"
    void OnUserNeedToggleChanged(const std::string& isOn);
    void OpenAPP();

    DESCRIBE(LoginPanel, BasePanel, phoneInputField, loginButton, debugLoginButton, LoginPart, loadingPart, progress,
             statusText, statusColor, statusErrorColor, appUrl, userNeedToggle, OnClickLogin, OnClickDebugLogin,
             OpenUserAgreementPanel, OnUserNeedToggleChanged, OpenAPP)

protected:
    void OnStart() override;
    void OnEnter() override;
    void OnExit() override;
    void OnDestroyed() override;

private:
    // ---- The ways in
    Task AutoRefreshRoutine();
    Task LoginRoutine();
    Task DebugLoginRoutine();
    Task ResumePendingRoutine(std::string phone);
    Task ShowAuthWindowAndStartPolling();
    void PromptPendingLoginIfAny();
    LoginPanelService::Steps StepsTo(std::string successStatus);
    void UpdateProgress(const QuarnLoginProgress& loginProgress);

    // ---- After them
    void OnLoginSuccess();
    void OnPreloadProgress(const PreloadProgressSignal& signal);
    void OnPreloadCompleted(const PreloadCompletedSignal& signal);
    void OnPreloadFailed(const PreloadFailedSignal& signal);
    void OnProgressCompleted();
    Task FinishLoadingRoutine();
    void OnLoginFailed(const std::string& error);
    void OnAccountNotFound();
    void ShowLoginErrorWindow(const std::string& title, const std::string& message);
    void ResetLoginFlow();

    void ApplySuggestedPhone(bool force);
    std::optional<std::string> FindPendingPhone();
    void MarkUserAgreementAccepted();
    void UpdateButtonState();
    // What the picture above shows.
    enum class Step { Entry, Submitting, Loading, Finishing };
    void SetSubmitting(bool value);
    void ShowLoading(bool isLoading);
    void UpdateStatus(std::string_view key, bool isError = false);
    void UpdateStatusText(const std::string& message, bool isError = false);

    Ref<TextField> phoneInputField;
    Ref<Button> loginButton, debugLoginButton;
    Ref<Node> LoginPart, loadingPart;
    Ref<ProgressBar> progress;
    Ref<Label> statusText;
    Paint statusColor, statusErrorColor;
    std::string appUrl;
    Ref<Toggle> userNeedToggle;

    std::unique_ptr<LoginPanelService> loginService;
    LoginPanelContext context;
    std::string expiredNotice;  // a login waited too long for its approval; not yet told
    VersionedLoad pendingResumeRoutine;
    SmoothProgressTracker progressTracker;
    std::optional<PreloadCompletedSignal> pendingCompletion;  // until the bar has caught up
    Step step = Step::Entry;
    bool hasPrefilledPhone = false;
};

}  // namespace MainGame
