#pragma once
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace ReZazerove::ServerSamples {

// The emptiest panel that there can be.
class ExamplePanel : public BasePanel {
    DESCRIBE(ExamplePanel, BasePanel)
};

}  // namespace ReZazerove::ServerSamples
