#pragma once
#include <optional>
#include <string>
#include <vector>

#include "MainGame/MainGame.h"
#include "ReZazerove/Contracts/IModalGate.h"
#include "ReZazeroveUI/Attention/Attention.h"
#include "ReZazeroveUI/Panels/Panels.h"
#include "core/OwnTask.h"

namespace MainGame {

enum class PanelShowPriority : int32_t { Low = 0, Normal = 100, High = 200, Critical = 300 };

// How a pop-up takes its turn.
struct PanelShowOptions {
    PanelShowPriority priority = PanelShowPriority::Normal;
    bool asWindow = true;     // off: as its screen says, which may be a page
    bool showNow = false;     // before all that wait
    bool preempt = false;     // closes the one on the screen too, or gives it the new data if it is the same panel
    bool cannotWait = false;  // nothing goes on without its answer, so it does not ask the gate
};

// Lets a pop-up wait its turn:  LoadQueued(PanelType::TeamGetGWTipPanel, TeamGetGWContext{…});
// Without a queue it is dropped.
void LoadQueued(const PanelName& panel, PanelData data = {}, const PanelShowOptions& options = {});

// Shows modal pop-ups one at a time, by priority and then by arrival, and only while the gate allows and nothing else
// has the player's attention. The next one comes when the one before it is closed, by whomever. What waits when a scene
// goes is dropped.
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
    bool IsQueued(const PanelName& panel) const;                  // waits, or is on the screen

private:
    struct Request {
        std::string PanelKey;
        PanelData Data;
        bool AsWindow;
        PanelShowPriority Priority;
        bool CannotWait;
    };

    void TryShowNext();
    Task ShowNext();
    TaskOf<bool> LoadHead();
    void LetUrgentOnesOvertake();
    void ShowHead();
    bool MayCome(const Request& request) const;  // not while the gate is closed, unless it cannot wait
    std::vector<Request>::iterator Next();
    bool IsHead(const std::string& panelKey) const { return head && head->PanelKey == panelKey; }
    void AdvanceAfterHead(const std::string& panelKey);
    void OnPanelVisibilityChanged(const std::string& panelKey, bool isVisible);
    void OnSceneUnloaded(const std::string&);

    Ref<IModalGate> gate;
    std::vector<Request> queue;   // the first comes next
    std::optional<Request> head;  // on the screen, or loading for it
    Attention::Turn turn;         // for as long as the head shows
    bool subscribed = false;
    OwnTask asking;  // for the next turn, or loading the head
};

}  // namespace MainGame
