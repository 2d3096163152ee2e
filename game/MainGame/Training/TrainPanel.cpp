#include "MainGame/MainGame.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/LaterFrame.h"

namespace MainGame {

// The hub's tab, with two doors. What lies behind them is loaded as soon as it opens.
class TrainPanel : public BasePanel {
public:
    DESCRIBE(TrainPanel, BasePanel)

protected:
    void OnStart() override { Start(PreloadRooms()); }

private:
    static Task PreloadRooms() {
        for (const PanelType panel :
             {PanelType::TrainScenePanel, PanelType::TrainSelectWindow, PanelType::TrainDownlineScenePanel}) {
            co_await LaterFrame();
            Panels::PreloadAsync(panel);
        }
    }
};

REGISTER(TrainPanel)

}  // namespace MainGame
