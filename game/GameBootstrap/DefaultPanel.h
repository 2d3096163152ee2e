/*
 * Turns the stages of a panel's life into lists of calls held in described fields. Every hook
 * passes its own list to Run, which makes the calls in order; an empty list does nothing.
 */
#pragma once
#include <vector>

#include "ReZazeroveUI/Panels/BasePanel.h"
#include "core/reflection/Template.h"

namespace ReZazerove {

// A panel without a class of its own: its screen file says what is called when.
class DefaultPanel : public BasePanel {
public:
    DESCRIBE(DefaultPanel, BasePanel, OnInitEvent, OnEnterEvent, OnExitEvent, OnPauseEvent, OnResumeEvent,
             OnUpdateEvent, OnDestroyEvent)

protected:
    using Calls = std::vector<Call>;
    void OnStart() override { Run(OnInitEvent); }
    void OnEnter() override { Run(OnEnterEvent); }
    void OnExit() override { Run(OnExitEvent); }
    void OnPause() override { Run(OnPauseEvent); }
    void OnResume() override { Run(OnResumeEvent); }
    void OnUpdate() override { Run(OnUpdateEvent); }
    void OnDestroyed() override {
        // The calls run before the base class does its own work at destruction.
        Run(OnDestroyEvent);
        BasePanel::OnDestroyed();
    }

private:
    static void Run(const Calls& calls) {
        for (const Call& call : calls) call();
    }
    Calls OnInitEvent, OnEnterEvent, OnExitEvent, OnPauseEvent, OnResumeEvent, OnUpdateEvent, OnDestroyEvent;
};

}  // namespace ReZazerove
