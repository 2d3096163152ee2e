#pragma once
#include "ReZazerove/Development.h"

namespace DadaZARA {

// Whether the rope scenes may have developer tools and be edited. A scene can shut the gate; nothing opens it unless
// this run is a developer's.
class RopeDemoDebugGate {
public:
    static RopeDemoDebugGate& Current() { return engine::Application::Current().Service<RopeDemoDebugGate>(); }

    bool Enabled() const { return injected && ReZazerove::Development::Current().on; }
    void SetEnabled(bool value) { injected = value; }
    void ResetInjection() { injected = true; }

private:
    bool injected = true;
};

}  // namespace DadaZARA
