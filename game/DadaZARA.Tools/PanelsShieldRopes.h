#pragma once
#include "DadaZARA/Gestures/RopeInputGate.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ui/Interface.h"

namespace DadaZARA {

// Ropes and the board editor hear every finger. While this lives, not those on a panel, such as the consoles.
class PanelsShieldRopes : public engine::Object {
public:
    PanelsShieldRopes() { RopeInputGate::Register(RopeInputGate::Blocker::Of<&PanelsShieldRopes::Covers>(this)); }

private:
    bool Covers(Vec2 point) {
        engine::Node* top = engine::Application::Current().Service<engine::Interface>().pointers.TopAt(point);
        return top && top->InAncestors<ReZazerove::BasePanel>();
    }
};

}  // namespace DadaZARA
