/*
 * Turns typed text and filled-in forms into command lines, runs them and shows the answers in a
 * short status log. The form handlers build a line and pass it to Send, which trims and echoes it
 * and starts RunGmCommand; answers come back through AppendStatus. The forms check little more
 * than whether something was entered and leave the values to the command. OpenScene and
 * CommandShop act directly, without a command line.
 */
#include "DebugConsoles/GmCommands.h"
#include "MainGame/Login/QuarnSessionStore.h"
#include "MainGame/Profile/UserDataService.h"
#include "core/Now.h"
#include "core/formats/Time.h"
#include "core/formats/Unicode.h"
#include "device/Device.h"
#include "ui/Interface.h"
#include "ui/widgets/Dropdown.h"
#include "ui/widgets/TextField.h"

namespace DebugConsoles {

using namespace ReZazerove;

// A tester's command line, and forms that write its lines. It lies above every screen, folded into a handle.
class DebugGmConsolePanel : public BasePanel {
public:
    UILayerType Layer() const override { return UILayerType::Tip; }
    int RenderSortingOrder() const override { return 150; }

    // Empties the input field for the next command. The forms pass no field to empty, so their
    // values stay for another try.
    void SendCommand(const std::string& text) { Send(text, inputField.Get()); }

    void OnClickTaskExec() { SendForm("task_advance", {taskCodeInput}, GmUsage::Task); }
    void OnClickClearStageExec() {
        SendForm("stage_clear", {clearStageSceneIdInput, clearStageLevelInput}, GmUsage::StageClear);
    }
    void OnClickMgmtExec() { SendForm("management_level", {mgmtLevelInput}, GmUsage::Management); }
    void OnClickUnlockExec() { SendForm("stage_unlock", {unlockLevelInput}, GmUsage::Unlock); }
    void OnClickStoryExec() {
        SendForm("story", {storyIdInput}, "用法：story <剧情ID>，如 story 初遇vad；story list 列出已登记剧情");
    }

    // The dropdown's index picks the identifier, and the custom entry takes the typed one instead:
    // "hello" with a count of 2 gives "mail hello 2". An empty count is left out, so the command
    // falls back on its own.
    void OnClickMailExec() {
        const std::string_view chosen = MailTypeIdentifiers[mailTypeDropdown->Chosen()];
        const std::string type = chosen == CustomMailType ? Typed(mailTypeInput) : std::string(chosen);
        const std::string count = Typed(mailCountInput);
        Send("mail " + type + (count.empty() ? "" : " " + count));
    }

    // 600 seconds with only the revive toggle on gives "life 600 0 1".
    void OnClickLifeExec() {
        const std::string seconds = Typed(lifeSecondsInput);
        if (seconds.empty()) return AppendStatus("用法：life <生命剩余秒>，如 life 0（立即判死）/ life 60");
        Send("life " + seconds + Flags());
    }

    void OnClickWeakExec() {
        std::string line = "weak";
        bool any = false;
        // Empty parts become 0 because the command tells hours, minutes and seconds by position:
        // 30 in the minutes alone gives "weak 0 30 0" and the flags. A typed 0 counts as an entry,
        // so the usage appears just when the three fields are blank.
        for (const auto& field : {weakHoursInput, weakMinutesInput, weakSecondsInput}) {
            const std::string part = Typed(field);
            any |= !part.empty();
            line += " " + (part.empty() ? "0" : part);
        }
        if (!any) return AppendStatus("用法：weak <时> <分> <秒>，如 时=1 表示已虚弱 1 小时");
        Send(line + Flags());
    }

    void OnClickClearLoginCache() {
        AppendStatus(Format("已清除登录缓存（命中 {0} 处）", MainGame::QuarnLoginCacheCleaner::ClearLoginCache()));
    }

    // Both have to go: AppendStatus rebuilds the text from logLines, so old lines left there would
    // return with the next message.
    void OnClickClear() {
        logLines.clear();
        statusText->SetText("");
    }

    // Without a profile nobody is logged in, and the panel stays open to show the refusal.
    // Otherwise it folds before the jump, so that it does not cover the new scene.
    void OpenScene(const std::string& sceneName) {
        if (!MainGame::UserDataService::Current().Profile()) return AppendStatus("请先登录，再切换场景");
        handle->SetOn(false);
        JumpToSceneAsync(sceneName);
    }

    // The shop is a module beside this one, so its commands are called by name.
    void CommandShop(const std::string& command) {
        bool found = false;
        // Asks each component in the scene for a method called Debug_ and the command's name, and
        // calls it without arguments wherever it exists. found gathers over the whole walk, so a
        // later component without the method does not undo an earlier hit. Such a method has to be
        // described to reflection, or it is not found.
        Application::Current().world.Scene().EachInSubtree<Component>([&](Component& component) {
            const Method* method = component.Type().FindMethod("Debug_" + command);
            if (method) method->call(component.Type().fromObject(&component), {});
            found |= method != nullptr;
        });
        AppendStatus(found ? "→ " + command : "请先进入甜品店");
    }

    // Does nothing while the field is inactive in the tree, or on Android.
    void FocusOnDesktop() {
        if (inputField->node.ActiveInTree() && Device::Current().Info().platform != "Android") inputField->Focus();
    }

    // Makes the fields and handlers known to reflection by name. A new form needs its inputs and
    // its handler in this list.
    DESCRIBE(DebugGmConsolePanel, BasePanel, inputField, statusText, taskCodeInput, clearStageSceneIdInput,
             clearStageLevelInput, mgmtLevelInput, unlockLevelInput, mailTypeDropdown, mailTypeInput, mailCountInput,
             lifeSecondsInput, weakHoursInput, weakMinutesInput, weakSecondsInput, lifeResetMarkToggle,
             lifeReviveToggle, storyIdInput, handle, OpenScene, CommandShop, SendCommand, OnClickTaskExec,
             OnClickClearStageExec, OnClickMgmtExec, OnClickUnlockExec, OnClickStoryExec, OnClickMailExec,
             OnClickLifeExec, OnClickWeakExec, OnClickClearLoginCache, OnClickClear, FocusOnDesktop)

protected:
    void OnStart() override {
        // The options keep the order of the labels, on which OnClickMailExec relies when it uses
        // the chosen index.
        mailTypeDropdown->SetOptions({std::begin(MailTypeLabels), std::end(MailTypeLabels)});
        inputField->submitted.Add({this, &DebugGmConsolePanel::SendCommand});
    }
    void OnEnter() override { FocusOnDesktop(); }

private:
    static constexpr size_t MaxLogLines = 30;
    static constexpr std::string_view CustomMailType = "__custom__";
    // Runs parallel to MailTypeIdentifiers: same length, same order. A label added without its
    // identifier would shift the types or read past the end.
    static constexpr const char* MailTypeLabels[] = {"普通邮件(null)",         "fashion_gift 时装赠送",
                                                     "rank_d_compensate 补D",  "equipment_grant 装备发放",
                                                     "first_meeting 剧情引导", "自定义（用右侧输入框）"};
    static constexpr std::string_view MailTypeIdentifiers[] = {
        "", "fashion_gift", "rank_d_compensate", "equipment_grant", "first_meeting", CustomMailType};

    // Trimmed, so a field with nothing but spaces counts as empty.
    static std::string Typed(const Ref<TextField>& field) { return std::string(Trim(field->Text())); }
    // Prints the toggles as 1 or 0 with a space before each, ready to be appended. The order is
    // fixed: first the reset of the mark, then the revival.
    std::string Flags() const { return fmt::format(" {:d} {:d}", lifeResetMarkToggle->On(), lifeReviveToggle->On()); }

    // Appends the fields in the order given: 1 and 7 make "stage_clear 1 7". The first empty one
    // ends it with the usage, and nothing is sent.
    void SendForm(std::string line, std::initializer_list<Ref<TextField>> fields, const std::string& usage) {
        for (const auto& field : fields) {
            if (Typed(field).empty()) return AppendStatus(usage);
            line += " " + Typed(field);
        }
        Send(line);
    }

    // Takes the text by value, so emptying the field below cannot change it, even if the caller's
    // reference led to the field's own text. Blank input returns before that and leaves the field
    // as it is.
    void Send(std::string text, TextField* toEmpty = nullptr) {
        if (IsBlank(text))
            return AppendStatus(
                "请输入命令（task_advance/stage_clear/management_level/stage_unlock/mail/life/weak/rank/guide/push/"
                "story）");
        if (toEmpty) toEmpty->SetTextSilently("");
        text = std::string(Trim(text));
        AppendStatus("→ " + text);
        // The command runs as a task and may answer in several lines, some of them later. Nothing
        // here waits for an earlier command, so the answers of two can mix.
        Start(RunGmCommand(text, [this](const std::string& line) { AppendStatus(line); }));
    }

    void AppendStatus(const std::string& line) {
        const DateTime now = DateTime::At(UtcNow(), TimeZone::Local);
        // Stamped with local time. Once there are more than MaxLogLines, the oldest line goes,
        // which keeps the rebuilt text short.
        logLines.push_back(Format("{0:HH:mm:ss} {1}", now, line));
        if (logLines.size() > MaxLogLines) logLines.pop_front();
        std::string all;
        for (const std::string& held : logLines) all += held + "\n";
        statusText->SetText(all);
        ScrollView& view = *statusText->node.InAncestors<ScrollView>();
        // The longer text changes the content's height. Without a layout at this point the scroll
        // position would be set against the old height. The label has to sit inside a ScrollView,
        // as the result is used unchecked.
        Application::Current().Service<Interface>().LayoutNow(*view.Content());
        view.SetVertical(0);
    }

    Ref<Label> statusText;
    Ref<TextField> inputField, taskCodeInput, clearStageSceneIdInput, clearStageLevelInput, mgmtLevelInput,
        unlockLevelInput, mailTypeInput, mailCountInput, lifeSecondsInput, weakHoursInput, weakMinutesInput,
        weakSecondsInput, storyIdInput;
    Ref<Dropdown> mailTypeDropdown;
    Ref<Toggle> handle, lifeResetMarkToggle, lifeReviveToggle;
    std::deque<std::string> logLines;
};

REGISTER(DebugGmConsolePanel)

}  // namespace DebugConsoles
