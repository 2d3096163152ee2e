#pragma once
#include "GameStage/GameStage.h"
#include "MainGame/Common/PanelShowQueue.h"
#include "MainGame/Push/PushDeliveryGate.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Application.h"

namespace MainGame {

// The town, with a pop-up queue whose gate the test holds, and room for a piece of screen above the hub.
class ToolkitStage : public GameStage {
public:
    struct Gate : IModalGate {
        bool CanShowModal() const override { return open; }
        bool open = true;
    } gate;
    std::optional<PanelShowQueue> queue;

    explicit ToolkitStage(const std::string& account = Rich) {
        LogInAs(account);
        queue.emplace(gate).Initialize();
    }

    Node& Place(const std::string& xml) {
        return App()
            .Service<Templates>()
            .Parse(xml, "test.xml", "MainGame")
            ->Instantiate(UIManager::Instance()->WindowLayer());
    }
    template <class T>
    T& Place(const std::string& xml) {
        return *Place(xml).InSubtree<T>();
    }
};

}  // namespace MainGame
