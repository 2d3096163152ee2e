/*
 * Binds the close button once the panel starts and closes the panel by its key on a click, logging
 * whatever prevents that.
 */
#include "MiniGames/MiniGames.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "core/Log.h"

namespace MiniGames {

// A panel whose only control closes it.
class MiniGameFeedbackPanel : public BasePanel {
public:
    DESCRIBE(MiniGameFeedbackPanel, BasePanel, closeButton)

protected:
    void OnStart() override;

private:
    void Close();
    Ref<Button> closeButton;
};

void MiniGameFeedbackPanel::OnStart() {
    if (!closeButton) return Log::Error("[MiniGameFeedbackPanel] closeButton 未赋值，关闭按钮不会生效。");
    closeButton->clicked.Add({this, &MiniGameFeedbackPanel::Close});
    Log::Info("[MiniGameFeedbackPanel] 关闭按钮已绑定: {}", closeButton->node.Name());
}

void MiniGameFeedbackPanel::Close() {
    // The key is what Panels::Close looks the panel up by, so an empty one ends here.
    if (PanelKey().empty()) return Log::Warning("[MiniGameFeedbackPanel] PanelKey 为空，关闭请求已忽略。");
    Log::Info("[MiniGameFeedbackPanel] 点击关闭按钮，关闭面板 key={}。", PanelKey());
    // A false result leaves the panel as it was; the click is not retried.
    if (!Panels::Close(PanelKey()))
        Log::Warning(
            "[MiniGameFeedbackPanel] UIManager.Close "
            "未命中容器（key={}），关闭请求被忽略：面板未注册或不在任何层容器中。",
            PanelKey());
}

REGISTER(MiniGameFeedbackPanel)

}  // namespace MiniGames
