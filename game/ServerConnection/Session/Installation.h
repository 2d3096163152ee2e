#pragma once
#include <memory>

#include "ServerConnection/Session/SealedFile.h"
#include "core/Application.h"
#include "storage/Files.h"

namespace ReZazerove {

// The game as it is installed on this device: where its files lie, and what its secrets are tied to. The program that
// starts the application fills this in; without it nothing outlives the run.
struct Installation {
    std::shared_ptr<Files> files;
    DeviceIdentity identity;

    static Installation& Current() { return Application::Current().Service<Installation>(); }
};

}  // namespace ReZazerove
