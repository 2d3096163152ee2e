#include "MiniGames/Panels/WinPanel.h"
#include "MiniGames/Session/SessionController.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "ui/widgets/Label.h"

namespace MusicSword {
using namespace MiniGames;

// A result that is only a score, for a stage that pays no rewards; the gym has the shared panels. The next round is
// asked for like any other.
class ScorePanel : public BasePanel {
public:
    void SetContextObject(PanelData data) override {
        const int32_t* score = data.As<int32_t>();
        if (!score) return;
        if (finalScoreText) finalScoreText->SetText(Format("Final Score: {0}", *score));
        if (messageText) messageText->SetText("Perfect! You're a Music Master!");
    }
    void OnBackClicked() {
        Log::Info("[{}] 返回主菜单", Type().name);
        ClosePage();
        EventCenter::Trigger(RoundEvents::ReturnStart);
    }
    DESCRIBE(ScorePanel, BasePanel, finalScoreText, messageText, OnBackClicked)

protected:
    void Restart(std::string_view why) {
        Log::Info("[{}] {}", Type().name, why);
        RequestRound(*this, {this, &ScorePanel::Begin});
    }

private:
    void Begin() {
        ClosePage();
        EventCenter::Trigger(MyEventType::GameStart);
    }
    Ref<Label> finalScoreText, messageText;
};

class GameOverPanel : public ScorePanel {
public:
    void OnRestartClicked() { Restart("重新开始游戏"); }
    DESCRIBE(GameOverPanel, ScorePanel, OnRestartClicked)
};

class WinPanel : public ScorePanel {
public:
    void OnNextLevelClicked() { Restart("进入下一关"); }
    DESCRIBE(WinPanel, ScorePanel, OnNextLevelClicked)
};

REGISTER(GameOverPanel, WinPanel)

}  // namespace MusicSword
