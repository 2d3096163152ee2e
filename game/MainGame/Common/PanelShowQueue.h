#pragma once
#include <string>
#include <vector>

#include "MainGame/MainGame.h"
#include "ReZazeroveUI/Panels/Panels.h"

namespace MainGame {

class IModalGate;

enum class PanelShowPriority : int32_t { Low = 0, Normal = 100, High = 200, Critical = 300 };

// How a pop-up takes its turn.
struct PanelShowOptions {
    PanelShowPriority priority = PanelShowPriority::Normal;
    bool asWindow = true;  // off: as its screen says, which may be a page
    bool showNow = false;  // before all that wait
    bool preempt = false;  // closes the one on the screen too, or gives it the new data if it is the same panel
};

// Lets a pop-up wait its turn:  LoadQueued(PanelType::TeamGetGWTipPanel, TeamGetGWContext{…});
// While there is no queue it shows at once.
void LoadQueued(const PanelName& panel, PanelData data = {}, const PanelShowOptions& options = {});

// Shows modal pop-ups one at a time, by priority and then by arrival, and only while the gate allows. The next one
// comes when the one before it is closed, by whomever. What waits when a scene goes is dropped.
class PanelShowQueue : public Object {
public:
    static constexpr size_t WarnThreshold = 16;

    explicit PanelShowQueue(IModalGate& gate);
    static PanelShowQueue* Instance();  // the latest, until it is disposed of or gone

    void Initialize();  // needs the panel manager
    void Dispose();

    void Enqueue(const PanelName& panel, PanelData data = {}, const PanelShowOptions& options = {});
    // Neither closes the one on the screen.
    bool Cancel(const PanelName& panel);
    void Clear();

    int Count() const { return static_cast<int>(queue.size()); }  // that wait
    bool IsShowing() const { return !currentHeadKey.empty(); }    // or loading one for the screen
    bool IsQueued(const PanelName& panel) const;                  // waits, or is on the screen

private:
    struct Request {
        std::string PanelKey;
        PanelData Data;
        bool AsWindow;
        PanelShowPriority Priority;
        int64_t Sequence;
    };

    void TryShowNext();
    void ShowRequest(const Request& request);
    void OnPreloaded(const Request& request, bool succeeded);
    void AdvanceAfterHead(const std::string& panelKey);
    void OnPanelVisibilityChanged(const std::string& panelKey, bool isVisible);
    void OnSceneUnloaded(const std::string&);
    void OnSceneLoaded(const std::string&) { TryShowNext(); }

    Ref<IModalGate> gate;
    std::vector<Request> queue;  // the first comes next
    std::string currentHeadKey;  // on the screen, or loading for it; empty when there is none
    int64_t currentHeadSequence = 0, sequenceCounter = 0;
    bool subscribed = false;
};

}  // namespace MainGame
