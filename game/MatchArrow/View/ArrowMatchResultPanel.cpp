#include "MatchArrow/ArrowMatchManager.h"
#include "MiniGames/Session/SessionController.h"
#include "core/Log.h"

namespace MatchArrow {

// The game does not use it: a win or lose panel with nothing but a restart, for a scene that does without the shared
// ones.
class ArrowMatchResultPanel : public BasePanel {
public:
    DESCRIBE(ArrowMatchResultPanel, BasePanel, btn_restart)

protected:
    void OnStart() override {
        if (btn_restart) btn_restart->clicked.Add({this, &ArrowMatchResultPanel::OnClickRestart});
    }
    void OnEnter() override {
        if (!Application::Current().world.First<ArrowMatchManager>())
            Log::Warning("MatchArrow.{}: OnEnter 未找到 ArrowMatchManager，点击重开时将再尝试查找一次。", PanelKey());
    }

private:
    void OnClickRestart() {
        if (!Application::Current().world.First<ArrowMatchManager>())
            return Log::Error("MatchArrow.{}: 无法重启关卡，未找到 ArrowMatchManager 实例。", PanelKey());
        Log::Info("MatchArrow.{}: 点击重试按钮，准备重启关卡。", PanelKey());
        RequestRound(*this, {this, &ArrowMatchResultPanel::Restart});
    }
    void Restart() {
        ClosePage();
        EventCenter::Trigger(MyEventType::GameStart);
    }

    Ref<Button> btn_restart;
};

REGISTER(ArrowMatchResultPanel)

}  // namespace MatchArrow
