#include "MainGame/Core/Signals.h"
#include "MainGame/MainGame.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace MainGame {

// With this the guide introduces equipment and outfits; EquipAndFashionSkeletalPanel follows.
class EquipAndFashionIntroPanel : public BasePanel {
public:
    DESCRIBE(EquipAndFashionIntroPanel, BasePanel)

protected:
    void OnExit() override {
        Log::Info("[EquipAndFashionIntroPanel] 说明面板已关闭，广播 EquipAndFashionIntroClosedSignal");
        SignalBus::Publish(EquipAndFashionIntroClosedSignal{});
    }
};

REGISTER(EquipAndFashionIntroPanel)

}  // namespace MainGame
