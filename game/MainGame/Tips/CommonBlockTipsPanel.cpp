/*
 * Fills a message panel with a text and a title. SetContextObject keeps what the opener handed
 * over, OnStart notes the title that the screen came with, and OnEnter writes both labels, so the
 * context has to be set before the panel enters.
 */
#include "MainGame/Tips/CommonBlockTipsPanel.h"

#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Log.h"

namespace MainGame {

void CommonBlockTipsPanel::SetContextObject(PanelData data) {
    context.reset();
    if (const auto* given = data.As<CommonBlockTipsContext>())
        context = *given;
    else if (const auto* text = data.As<std::string>())
        context = {*text};
    else if (data)
        Log::Warning(
            "[CommonBlockTipsPanel] 上下文类型不匹配：期望 CommonBlockTipsContext 或 string，实际 "
            "{}，已按预制体默认文本显示",
            data.TypeName());
}

void CommonBlockTipsPanel::OnStart() {
    ownTitle = titleText->text;
}

void CommonBlockTipsPanel::OnEnter() {
    if (!context)
        return Log::Warning(
            "[CommonBlockTipsPanel] 上下文为空（未传入文本），当前显示预制体默认文本。请经 "
            "PanelType.CommonBlockTipsPanel.Load(new CommonBlockTipsContext(text)) 传入文本。");
    contentText->SetText(GetText(context->Text));
    // The noted title is written even when none was given, since the label may still hold that of
    // an earlier message.
    titleText->SetText(GetText(context->Title.empty() ? ownTitle : context->Title));
}

REGISTER(CommonBlockTipsPanel)

}  // namespace MainGame
