#pragma once
#include <string>

#include "MiniGames/Items/ItemButtons.h"
#include "MiniGames/Scene/Round.h"

namespace MiniGames {

// The pointing hand inside a game: at one anchor at a time. Another guide that borrows the hand gives it back.
class MiniGameGuide : public Object {
public:
    // False for an anchor that is not on the screen. One that it points at already keeps its text.
    static bool Show(const std::string& anchorId, const std::string& hintKey);
    // At the middle of `target`, which gets an anchor of this id.
    static bool ShowAt(Node& target, const std::string& anchorId, const std::string& hintKey);
    static void Hide();
    static bool IsShowing() { return !CurrentAnchorId().empty(); }
    static const std::string& CurrentAnchorId() { return Own().anchorId; }
    // Its anchor has gone. It goes on showing.
    static Event<const std::string&>& OnTargetLost() { return Own().targetLost; }

    MiniGameGuide();

private:
    static MiniGameGuide& Own();
    void TryShow();
    void OnTipLoaded(AbstractBasePanel* panel);
    void OnAnchorUnregistered(const std::string& id);

    std::string anchorId, hintKey;
    bool isLoading = false;
    Event<const std::string&> targetLost;
};

// Leads a new player through the first three moves of level 1. A game's guide tells it of moves, and says in Evaluate
// where the next tap belongs. The hand rests by itself while the round takes no taps, and while an item is being aimed.
class LevelGuide : public Component {
public:
    static constexpr int MAX_HINT_STEPS = 3;
    DESCRIBE(LevelGuide, Component, hintKey)

protected:
    // Only while hints are wanted and taps count, at most once a frame. It calls PointAt or Hide.
    virtual void Evaluate() = 0;

    double firstHintDelay = 0;  // scaled seconds from the first tap that may count

    void CountStep();   // a move has worked
    void Reevaluate();  // in the next frame
    bool WantsHints() const { return active && completedSteps < MAX_HINT_STEPS; }

    // Without a text of its own it says `hintKey`.
    void PointAt(Node& target, const std::string& anchorId, const std::string& text = {});
    // For targets that are no node: at a point of `space`, a rectangle, counted from its pivot.
    void PointAt(Node& space, glm::vec2 point, const std::string& anchorId, const std::string& text = {});
    void Hide();

    // The scene's manager; none after an error line.
    template <class Manager>
    Manager* FindManager() const {
        Manager* found = Application::Current().world.Scene().InSubtree<Manager>();
        if (!found) ReportMissing(NameOf<Manager>());
        return found;
    }

    // Those who override these call them too.
    void OnEnabled() override;
    void OnUpdate() override;
    void OnDisabled() override;

    std::string hintKey;

private:
    void OnGameStart();
    void EndRound();
    void OnRoundChanged();
    Task EvaluateAfter(double seconds);
    void OnTargetLost(const std::string&) { Reevaluate(); }
    void ReportMissing(std::string_view manager) const;

    Ref<Round> round;
    bool TakesMoves() const { return round->TakesTaps() && !round->IsItemAimed(); }
    bool active = false, tookMoves = false, isFirstHint = false;
    int completedSteps = 0;
    TaskHandle pending;
    std::string shownAnchorId;
    Ref<Node> proxy;
};

// Points the same hand at the item bar, unless a level guide has it.
class ItemIdleHintGesturePresenter : public IItemIdleHintPresenter {
public:
    static constexpr const char* ANCHOR_ID = "item_buttons.idle_hint";
    bool RequestShow(Node& itemButtonsRoot, const std::string& hintKey) override;
    void RequestHide() override;
};

}  // namespace MiniGames
