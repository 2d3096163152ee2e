/*
 * Drives the login screen from a typed number, a stored token or a waiting login to the moment the
 * game may start. Each way in is a coroutine that sets step to Submitting, hands loginService the
 * callbacks from StepsTo, and ends in OnLoginSuccess or gives the form back. After that the
 * preload's signals feed progressTracker, and LoadingFinishedSignal goes out once the displayed
 * bar is full and the completion has arrived. The shared guard is step: login clicks act in Entry,
 * preload signals count from Loading on. OnLoginFailed and OnPreloadFailed end in a dialog whose
 * button calls ResetLoginFlow.
 */
#include "MainGame/Login/LoginPanel.h"
#include "MainGame/Session/SessionResetRegistry.h"

#include "MainGame/Common/SelectionsWindow.h"
#include "MainGame/Login/AuthLoginWindow.h"
#include "MainGame/Login/InAppWebView.h"
#include "MainGame/Login/LoginFailedWindow.h"
#include "MainGame/Login/UserAgreementPanel.h"
#include "ReZazerove/ConfigRegistry.h"
#include "ReZazerove/SignalBus.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "core/formats/Unicode.h"
#include "device/Device.h"

namespace MainGame {
namespace {

constexpr const char* LoadingFinishedToast = "加载完成，即将进入游戏…";
constexpr double LoadingFinishedDelaySeconds = 1;

}  // namespace

LoginPanel::~LoginPanel() = default;

// While the state is None the context is just kept, because loginService is made in OnStart;
// OnEnter applies it later. On a live panel the new number replaces what stands in the field.
void LoginPanel::SetContext(const LoginPanelContext& given) {
    context = given;
    if (State() != PanelState::None) ApplySuggestedPhone(true);
}

void LoginPanel::OnStart() {
    loginService = std::make_unique<LoginPanelService>();
    SmoothProgressDriver::Attach(node, progressTracker);
    progressTracker.MinSegmentSeconds = 0.5f;
    // The bar follows the displayed value, which climbs towards what SetReal was given, so
    // OnCompleted can come well after the last SetReal.
    progressTracker.OnDisplayedChanged.Add({this, [this](float value) { progress->SetValue(value); }});
    progressTracker.OnCompleted.Add({this, &LoginPanel::OnProgressCompleted});
    phoneInputField->changed.Add({this, [this](const std::string&) { UpdateButtonState(); }});
    // Before any login: what a login starts may fail at once.
    SignalBus::Subscribe(this, &LoginPanel::OnPreloadProgress);
    SignalBus::Subscribe(this, &LoginPanel::OnPreloadCompleted);
    SignalBus::Subscribe(this, &LoginPanel::OnPreloadFailed);
    ShowLoading(false);
    UpdateStatus("");
}

void LoginPanel::OnEnter() {
    debugLoginButton->node.SetActive(GameConfigs::IsDebug());
    ApplySuggestedPhone(false);
    UpdateButtonState();
    // Set silently, so that showing the stored consent does not run the handler that writes or
    // clears it.
    userNeedToggle->SetOnSilently(LoginPanelService::HasAcceptedUserAgreement());
    loginService->LogLocalLoginState();
    // A stored token goes before a waiting login; AutoRefreshRoutine asks about the latter if the
    // refresh fails.
    if (loginService->HasLocalRefreshToken())
        Start(AutoRefreshRoutine());
    else
        PromptPendingLoginIfAny();
}

void LoginPanel::OnExit() {
    InAppWebView::CloseCurrent();
}

void LoginPanel::OnDestroyed() {
    BasePanel::OnDestroyed();
    InAppWebView::CloseCurrent();
}

// ---- The phone field and consent

std::string LoginPanel::MaskPhoneForDisplay(std::string_view phone) {
    if (IsBlank(phone)) return "<unknown>";
    const size_t length = CharacterCount(phone);
    // The last four characters are shown in any case, so a shorter number has nothing to hide.
    if (length < 5) return std::string(phone);
    // The first three characters show from a length of 8 on. 13800000001 has 11: 3 shown, 11 - 4 -
    // 3 = 4 stars, 4 shown. 1380001 has 7: 3 stars, then 0001.
    const size_t shown = length < 8 ? 0 : 3;
    // Lengths are in characters while substr counts bytes, so the tail starts at the byte size of
    // the characters before it; full-width digits are not cut apart.
    return std::string(FirstCharacters(phone, shown)) + std::string(length - 4 - shown, '*') +
           std::string(phone.substr(FirstCharacters(phone, length - 4).size()));
}

// ApplySuggestedPhone may look before PromptPendingLoginIfAny does, so the notice is kept in a
// field for the latter. An empty notice must not overwrite one still untold.
std::optional<std::string> LoginPanel::FindPendingPhone() {
    std::string notice;
    const auto phone = loginService->TryGetPendingResumePhone(notice);
    if (!notice.empty()) expiredNotice = notice;  // said only once, by whoever looks first
    return phone;
}

// The first nonblank source wins: the context, a waiting login, the number typed last. Without
// force, a field that was prefilled once and still has text is left alone, so a later OnEnter
// keeps what the player typed over it.
void LoginPanel::ApplySuggestedPhone(bool force) {
    if (!force && hasPrefilledPhone && !IsBlank(phoneInputField->Text())) return;
    std::string phone = context.initialPhone;
    if (IsBlank(phone)) phone = FindPendingPhone().value_or("");
    if (IsBlank(phone)) phone = loginService->TryGetLastInputPhone().value_or("");
    if (IsBlank(phone)) return;
    phoneInputField->SetTextSilently(phone);
    hasPrefilledPhone = true;
}

// Asks just for some text; whether it holds a number is decided in LoginRoutine, which can say so.
void LoginPanel::UpdateButtonState() {
    const bool usable = step == Step::Entry && !IsBlank(phoneInputField->Text());
    loginButton->SetInteractable(usable);
    debugLoginButton->SetInteractable(usable);
}

void LoginPanel::SetSubmitting(bool value) {
    step = value ? Step::Submitting : Step::Entry;
    UpdateButtonState();
}

// The empty text goes first, to set the colour and drop a literal message from before. In the
// other order it would come after the key.
void LoginPanel::UpdateStatus(std::string_view key, bool isError) {
    UpdateStatusText("", isError);
    statusText->SetKey(key);  // follows the language
}

void LoginPanel::UpdateStatusText(const std::string& message, bool isError) {
    statusText->SetText(message);
    statusText->SetColor(isError ? statusErrorColor : statusColor);
}

// The state arrives as text, and whatever is not exactly "true" withdraws the consent.
void LoginPanel::OnUserNeedToggleChanged(const std::string& isOn) {
    if (isOn == "true") return MarkUserAgreementAccepted();
    LoginPanelService::ClearUserAgreementAccepted();
    Log::Info("[LoginPanel] 用户取消勾选《用户协议》，已清除本机同意记录。");
}

// The agreement panel calls this too, so the toggle has to be set here; silently, or it would come
// back through OnUserNeedToggleChanged.
void LoginPanel::MarkUserAgreementAccepted() {
    LoginPanelService::MarkUserAgreementAccepted();
    userNeedToggle->SetOnSilently(true);
}

void LoginPanel::OpenUserAgreementPanel(const std::string& document) {
    if (step != Step::Entry) return;
    Log::Info("[LoginPanel] 打开用户协议面板: {}", document);
    Panels::Load(PanelType::UserAgreementPanel,
                 UserAgreementPanelContext{.focusPrivacy = document == "privacy",
                                           .onAllAgreed = {this, &LoginPanel::MarkUserAgreementAccepted},
                                           .alreadyAccepted = LoginPanelService::HasAcceptedUserAgreement()});
}

void LoginPanel::OpenAPP() {
    if (IsBlank(appUrl)) return Log::Warning("[LoginPanel] OpenAPP 未配置网页地址。");
    Log::Info("[LoginPanel] 打开外部网页: {}", appUrl);
    Device::Current().OpenLink(appUrl);
}

// ---- The ways in

LoginPanelService::Steps LoginPanel::StepsTo(std::string successStatus) {
    // Success is handled in this callback, which is why the login routines leave step alone on a
    // good outcome: SetSubmitting(false) there would throw the panel out of Loading.
    return {.onProgress = [this](const QuarnLoginProgress& it) { UpdateProgress(it); },
            .onSuccess =
                [this, status = std::move(successStatus)] {
                    UpdateStatus(status);
                    OnLoginSuccess();
                }};
}

Task LoginPanel::AutoRefreshRoutine() {
    SetSubmitting(true);
    UpdateStatus("检测到本地登录态，正在自动续登...");
    auto steps = StepsTo("登录成功，已自动恢复登录态");
    const LoginOutcome outcome = co_await loginService->TryAutoRefreshLogin(std::move(steps));
    if (outcome) co_return Log::Info("[LoginPanel] 自动续登成功，进入登录成功分支。");
    // Must come before the prompt below, which returns at once unless step is Entry.
    SetSubmitting(false);
    Log::Warning("[LoginPanel] 自动续登失败，回退到 pending 检测：{}", outcome.error);
    UpdateStatus("自动续登失败，请重新登录", true);
    PromptPendingLoginIfAny();
}

void LoginPanel::PromptPendingLoginIfAny() {
    if (step != Step::Entry) return;
    // A resume started from an earlier prompt must not go on behind a new question.
    pendingResumeRoutine.Cancel();
    const auto phone = FindPendingPhone();
    if (!phone) {
        if (!expiredNotice.empty()) UpdateStatus(std::exchange(expiredNotice, {}), true);
        return;
    }
    if (IsBlank(phoneInputField->Text())) phoneInputField->SetTextSilently(*phone);
    // The number was set silently, so changed did not bring the buttons up to date.
    UpdateButtonState();
    UpdateStatus("检测到上次未完成的登录申请，请在弹窗中选择如何继续");
    SelectionsWindow::OpenAtOnce(
        {.Title = GetText("检测到未完成的登录申请"),
         .Description = Fill(GetText("上次为手机号 {{phone}} "
                                     "提交的登录申请尚未完成。\n选择\"继续上次登录\"将查询服务器是否已放行；选择\"重新"
                                     "输入手机号\"会清除该申请。"),
                             {{"phone", MaskPhoneForDisplay(*phone)}}),
         .Options = {{GetText("继续上次登录"),
                      {this,
                       [this, phone = *phone] {
                           Log::Info("[LoginPanel] 用户选择继续上次登录，启动 ResumePendingRoutine。");
                           // The handler holds its own copy of the number, as the local one is
                           // gone by the time of the click. Starting through pendingResumeRoutine
                           // is what lets a later prompt cancel it.
                           pendingResumeRoutine.Start(*this, ResumePendingRoutine(phone));
                       }}},
                     {GetText("重新输入手机号"), {this, [this] {
                                                      Log::Info(
                                                          "[LoginPanel] 用户选择放弃上次登录，清理本地 pending 数据。");
                                                      loginService->ClearPendingLoginState();
                                                      UpdateStatus("已清除上次登录申请，请重新输入手机号");
                                                  }}}}});
}

void LoginPanel::OnClickLogin() {
    if (step == Step::Entry) Start(LoginRoutine());
}

// Number and consent are checked before SetSubmitting, so a refusal returns with the form still
// usable. Stored consent or a set toggle is enough by itself.
Task LoginPanel::LoginRoutine() {
    const auto phone = LoginPanelService::TryBuildLoginPhone(phoneInputField->Text());
    if (!phone) co_return UpdateStatus("手机号格式不正确", true);
    if (!LoginPanelService::HasAcceptedUserAgreement() && !userNeedToggle->On()) {
        Log::Warning("[LoginPanel] 未勾选《用户协议》/《隐私政策》，拦截登录并提示。");
        co_return Toast("请先阅读并同意《用户协议》和《隐私政策》");
    }
    SetSubmitting(true);
    auto steps = StepsTo("登录成功，已获取登录态");
    steps.prePollGate = [this] { return ShowAuthWindowAndStartPolling(); };
    // While the in-app page is open polling rests, so the time a player spends there does not use
    // up the attempts.
    steps.pollSuspendPredicate = InAppWebView::IsShowing;
    const LoginOutcome outcome = co_await loginService->StartLogin(*phone, std::move(steps));
    if (outcome) co_return;
    SetSubmitting(false);
    // A missing account gets a window of its own, because there the player can do something about
    // it: create one.
    if (outcome.IsAccountNotFound())
        OnAccountNotFound();
    else
        OnLoginFailed(outcome.error);
}

// Awaits nothing, so the gate opens at once: the window accompanies the polling and does not hold
// it up.
Task LoginPanel::ShowAuthWindowAndStartPolling() {
    Panels::Load(PanelType::AuthLoginWindow, AuthLoginWindowContext());
    UpdateStatus("登录申请已提交，正在等待服务器放行...");
    co_return;
}

void LoginPanel::OnClickDebugLogin() {
    if (step == Step::Entry) Start(DebugLoginRoutine());
}

// Unlike LoginRoutine it asks for no consent and passes the text on as typed, not reduced to
// digits.
Task LoginPanel::DebugLoginRoutine() {
    SetSubmitting(true);
    auto steps = StepsTo("Debug 登录成功，已获取登录态");
    const LoginOutcome outcome = co_await loginService->StartDebugLogin(phoneInputField->Text(), std::move(steps));
    if (outcome) co_return;
    SetSubmitting(false);
    OnLoginFailed(outcome.error);
}

// The number is taken by value because the coroutine goes on after the click handler has returned.
// Whatever the failure, the player reads the same sentence; outcome.error is not shown.
Task LoginPanel::ResumePendingRoutine(std::string phone) {
    SetSubmitting(true);
    auto steps = StepsTo("登录成功，已恢复登录态");
    const LoginOutcome outcome = co_await loginService->ResumePendingLoginOnce(phone, std::move(steps));
    if (outcome) co_return;
    SetSubmitting(false);
    OnLoginFailed("登录尚未放行，请重新输入手机号");
}

std::optional<float> LoginPanel::MapQuarnStageToReal(const QuarnLoginProgress& it) {
    switch (it.Stage) {
        case QuarnLoginStage::RequestingLogin:
            return 0.05f;
        case QuarnLoginStage::PendingApproval:
            // Waiting fills 0.1 to 0.4: attempt 15 of 30 gives 0.1 + 0.3 * 0.5 = 0.25. Without a
            // maximum it stays at 0.1, which also avoids a division by zero, and the clamp holds
            // attempts past the maximum at 0.4.
            if (it.MaxAttempts < 1) return 0.1f;
            return 0.1f +
                   0.3f * std::clamp(static_cast<float>(it.Attempt) / static_cast<float>(it.MaxAttempts), 0.0f, 1.0f);
        case QuarnLoginStage::Approved:
            return 0.5f;
        default:
            return std::nullopt;
    }
}

void LoginPanel::UpdateProgress(const QuarnLoginProgress& it) {
    // Idle and Failed map to nothing, so the bar stays where it was.
    if (const auto real = MapQuarnStageToReal(it)) progressTracker.SetReal(*real);
    switch (it.Stage) {
        case QuarnLoginStage::Idle:
            return;
        case QuarnLoginStage::RequestingLogin:
            return UpdateStatus("正在提交登录申请...");
        case QuarnLoginStage::PendingApproval:
            if (it.Attempt < 1 || it.MaxAttempts < 1) return UpdateStatus("登录申请已提交，正在等待服务器放行...");
            // The counts make this a finished text and not a key, so it goes through
            // UpdateStatusText.
            return UpdateStatusText(Fill(GetText("等待服务器放行...（{{attempt}}/{{max}}）"),
                                         {{"attempt", it.Attempt}, {"max", it.MaxAttempts}}));
        case QuarnLoginStage::Approved:
            return UpdateStatus("服务器已放行，正在完成登录...");
        case QuarnLoginStage::Failed:
            return UpdateStatus("登录失败", true);
    }
}

// ---- After the login: the preload

void LoginPanel::ShowLoading(bool value) {
    // Used in both directions. Completion and tracker are cleared each time, so what an earlier
    // preload left cannot finish the next one.
    step = value ? Step::Loading : Step::Entry;
    pendingCompletion.reset();
    progressTracker.Reset();
    LoginPart->SetActive(!value);
    loadingPart->SetActive(value);
}

void LoginPanel::OnLoginSuccess() {
    InAppWebView::CloseCurrent();
    userNeedToggle->SetOnSilently(true);  // whoever is in has agreed before
    ShowLoading(true);
    Toast("登录成功，即将进入游戏…");
}

void LoginPanel::OnPreloadProgress(const PreloadProgressSignal& signal) {
    // Steps compare in their declared order, so this lets Loading and Finishing pass and drops
    // signals that come before a login is through.
    if (step < Step::Loading) return;
    progressTracker.SetReal(signal.Ratio);
    UpdateStatusText(signal.StageLabel);
    Log::Info("[LoginPanel] PreloadProgress: {:.0f}% {} (step {}/{})", signal.Ratio * 100, signal.StageLabel,
              signal.StepIndex, signal.TotalSteps);
}

void LoginPanel::OnPreloadCompleted(const PreloadCompletedSignal& signal) {
    if (step < Step::Loading) return;
    // Stored before the bar is moved, because OnProgressCompleted turns back without it. If the
    // bar was already full, its OnCompleted may have been turned away earlier, hence the direct
    // call below.
    pendingCompletion = signal;
    Log::Info("[LoginPanel] OnPreloadCompleted: isNewUser={}, 等待进度条爬到 100%...", signal.IsNewUser);
    progressTracker.SetReal(1);
    if (progressTracker.IsDisplayCompleted()) OnProgressCompleted();
}

// The bar must be seen full and the preload be complete, in whichever order.
void LoginPanel::OnProgressCompleted() {
    if (step != Step::Loading) return;
    if (!pendingCompletion)
        return Log::Info("[LoginPanel] tracker OnCompleted 提前触发，但预加载尚未完成，先等待 PreloadCompletedSignal");
    // The tracker's event and the direct call may both arrive; leaving Loading here makes the
    // second one return, so the finish runs once.
    step = Step::Finishing;
    Start(FinishLoadingRoutine());
}

Task LoginPanel::FinishLoadingRoutine() {
    Log::Info("[LoginPanel] 进度条已到 100%，开始收尾：Toast + 1s 延迟 + 发布 LoadingFinishedSignal");
    Toast(LoadingFinishedToast);
    // Copied before the wait: ShowLoading empties pendingCompletion, and a failure dialog can lead
    // there during that second.
    const PreloadCompletedSignal completion = *pendingCompletion;
    // Real time, so a time scale of 0 left by a game does not hold the player here.
    co_await Seconds(LoadingFinishedDelaySeconds, Clock::Real);
    SignalBus::Publish(LoadingFinishedSignal{completion.Profile, completion.IsNewUser});
    Log::Info("[LoginPanel] 已发布 LoadingFinishedSignal: isNewUser={}, playerId={}", completion.IsNewUser,
              completion.Profile.playerId);
}

void LoginPanel::OnPreloadFailed(const PreloadFailedSignal& signal) {
    if (step < Step::Loading) return;
    // Stage "拉取玩家资料" with error "没有网络" reads "拉取玩家资料失败：没有网络" in Chinese.
    const std::string message =
        Fill(GetText("{{stage}}失败：{{error}}"), {{"stage", signal.StageLabel}, {"error", signal.ErrorMessage}});
    Log::Error("[LoginPanel] " + message);
    ShowLoginErrorWindow("加载失败", message);
}

// ---- What went wrong, and the way back

void LoginPanel::OnLoginFailed(const std::string& error) {
    Panels::Close(PanelType::AuthLoginWindow);
    Log::Warning("[LoginPanel] 登录失败，弹出错误窗口：{}", error);
    ShowLoginErrorWindow("登录失败", GetTextIfKey(error));
}

void LoginPanel::OnAccountNotFound() {
    UpdateStatus("该账号不存在，请重新输入或通过QUARN Gateway 创建账号", true);
    Panels::Close(PanelType::AuthLoginWindow);
    Log::Warning(
        "[LoginPanel] 服务端返回账号不存在（AuthMessages.THIRD_PARTY_PUSH_LOGIN_USER_NOT_FOUND），弹出 "
        "LoginFailedWindow。");
    // An empty context leaves the window its own address. LoginRoutine has already returned to
    // Entry, so the form behind is usable without a reset.
    Panels::Load(PanelType::LoginFailedWindow, LoginFailedWindowContext());
}

// The title is a key and is translated here, while the message must come as finished text. A blank
// one is replaced, in the window with a sentence that also says what to do.
void LoginPanel::ShowLoginErrorWindow(const std::string& title, const std::string& message) {
    UpdateStatusText(IsBlank(message) ? GetText("发生未知错误") : message, true);
    SelectionsWindow::OpenAtOnce(
        {.Title = GetText(title),
         .Description = IsBlank(message) ? GetText("发生未知错误，请返回登录重试。") : message,
         .Options = {{GetText("返回登录"), {this, [this] {
                                                Log::Info(
                                                    "[LoginPanel] 用户在错误窗口点击\"返回登录\"，重置登录流程。");
                                                ResetLoginFlow();
                                            }}}}});
}

void LoginPanel::ResetLoginFlow() {
    // Has to look at step before ShowLoading(false) puts it back to Entry.
    if (step >= Step::Loading) SessionResetRegistry::ResetAll();  // the preload may have got some way
    InAppWebView::CloseCurrent();
    ShowLoading(false);
    userNeedToggle->SetOnSilently(LoginPanelService::HasAcceptedUserAgreement());
    // ShowLoading changes step without touching the buttons.
    UpdateButtonState();
    UpdateStatus("请输入手机号");
}

REGISTER(LoginPanel)

}  // namespace MainGame
