/*
 * Fills a dialog from a context that travels with the panel's load, queued by Open or direct by
 * OpenAtOnce. SetContextObject notes whether the data has the right type; OnEnter then checks it
 * and makes a button for each option. A click leads to Choose, which runs the option's action and
 * closes the window if the context says so. The buttons last until OnExit or the next OnEnter.
 */
#include "MainGame/Common/SelectionsWindow.h"

#include "core/Application.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"
#include "ui/Interface.h"
#include "ui/widgets/Control.h"

namespace MainGame {

// What is missing; empty when all is there.
static std::string FaultOf(const SelectionsWindowContext& context) {
    // The first fault found is the one reported. A blank label on the second option, for example,
    // is named as Options[1].Label.
    if (IsBlank(context.Title)) return "Title 为空";
    if (IsBlank(context.Description)) return "Description 为空";
    if (context.Options.empty()) return "Options 为空";
    for (size_t i = 0; i < context.Options.size(); ++i) {
        if (IsBlank(context.Options[i].Label)) return "Options[" + std::to_string(i) + "].Label 为空";
        if (!context.Options[i].OnSelected) return "Options[" + std::to_string(i) + "].OnSelected 未提供";
    }
    return {};
}

void SelectionsWindow::Open(SelectionsWindowContext context, const PanelShowOptions& options) {
    LoadQueued(PanelType::SelectionsWindow, std::move(context), options);
}

void SelectionsWindow::OpenAtOnce(SelectionsWindowContext context) {
    Panels::Load(PanelType::SelectionsWindow, std::move(context));
}

void SelectionsWindow::SetContextObject(PanelData data) {
    // Must be read before the data is moved away in the next line.
    hasContext = data.As<SelectionsWindowContext>() != nullptr;
    BasePanel::SetContextObject(std::move(data));
}

void SelectionsWindow::OnEnter() {
    // Counted before anything else, so that a Choose still running can tell that the window was
    // opened anew.
    ++showing;
    ClearOptions();
    context = GetParameter<SelectionsWindowContext>();
    if (const std::string fault = hasContext ? FaultOf(context) : "context 未注入"; !fault.empty()) {
        Log::Error("SelectionsWindow: 参数非法，已自动关闭。原因={}", fault);
        return ClosePage();
    }
    titleText->SetText(context.Title);
    descText->SetText(context.Description);
    for (size_t i = 0; i < context.Options.size(); ++i) {
        Node& option = optionTemplate->Instantiate(*selectionsRoot);
        option.SetName("btn_option_" + std::to_string(i));
        option.Get<Button>()->SetText(context.Options[i].Label);
        option.Get<Button>()->clicked.Add({this, [this, i] { Choose(i); }});
        spawnedOptions.emplace_back(&option);
    }
    FitOptionHeight();
}

// All are as high as the one with the most lines.
void SelectionsWindow::FitOptionHeight() {
    // The widths read below are those of the finished layout.
    Application::Current().Service<Interface>().LayoutNow(node);
    float height = 0;
    for (const auto& option : spawnedOptions) {
        const Button& button = *option->Get<Button>();
        Label& label = *button.FaceLabel();
        const float width = option->Size().x - button.padding.left - button.padding.right;
        // Adds to the button's height what wrapping adds to its text: 60 high, with text of 30
        // that wraps to 90, gives 120.
        height = std::max(height, option->Size().y + label.Measure(width).y - label.Measure().y);
    }
    for (const auto& option : spawnedOptions) option->SetSize({option->Size().x, height});
}

void SelectionsWindow::Choose(size_t index) {
    // A copy, because the action may open this window again and so replace `context` while it
    // runs.
    const SelectionsWindowOption option = context.Options[index];
    const int shown = showing;
    Log::Info("SelectionsWindow: 选项 [{}] '{}' 被点击", index, option.Label);
    try {
        option.OnSelected();
    } catch (const std::exception& error) {
        Log::Error("SelectionsWindow: 选项 [{}] 回调异常: {}", index, error.what());
    }
    // The action may have opened this window anew.
    if (shown == showing && context.AutoCloseOnSelect) ClosePage();
}

void SelectionsWindow::OnExit() {
    ClearOptions();
}

void SelectionsWindow::ClearOptions() {
    // The list is emptied before the first node is destroyed.
    for (const auto& option : std::exchange(spawnedOptions, {})) Destroy(option.Get());
}

REGISTER(SelectionsWindow)

}  // namespace MainGame
