#pragma once
#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Session/PreloadSignals.h"
#include "core/Task.h"

namespace engine {
class Component;
}

namespace MainGame {

// Fetches what the main scene cannot be without, step by step, after a login. It tells of each step and ends with
// exactly one of PreloadCompletedSignal and PreloadFailedSignal. A step is a line in the table of the source file.
class MainGamePreloadFlow : public Object {
public:
    // Its task ends with `runner`.
    explicit MainGamePreloadFlow(Component& runner) : runner(&runner) {}
    // Starts at the first step; does nothing while it runs.
    void Run();

private:
    // What is wrong; empty when all is well.
    using Step = TaskOf<std::string>;
    struct StepInfo;
    static const StepInfo Steps[];
    Task RunSteps();
    Step FetchProfile();
    Step FetchIdentityConfig();
    Step FetchInventory();
    Step InitializeDomains();
    Step AttachLongConnection();

    Ref<Component> runner;
    TaskHandle running;
    PlayerProfileModel profile;
};

}  // namespace MainGame
