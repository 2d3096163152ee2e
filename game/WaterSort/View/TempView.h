#pragma once
#include "WaterSort/WaterSortManager.h"
#include "ui/widgets/Control.h"

namespace WaterSort {

// For developers: plays the manager's game on plain boxes with the drinks' ids, and prints how its board was made. It
// needs no screen file; add it to any scene that has a manager.
class WaterSortTempView : public Component {
public:
    void ShowStartScreen();
    void BuildGameScreen();
    std::string BuildConfigSummary() const;

    DESCRIBE(WaterSortTempView, Component, manager, uiRoot, buildOnStart, uiScale, bottleSize, controlButtonSize,
             bottleSpacing)

protected:
    void OnCreated() override;
    void OnFirstFrame() override;

private:
    using Self = WaterSortTempView;

    float Scale(float length) const { return length * std::max(uiScale, 0.1f); }
    Node& BuildScreen(const char* name, Color color, float titleSize);
    Node& CreatePanel(const std::string& name, Node& parent, Color color, glm::vec2 size) const;
    Label& CreateText(const char* name, Node& parent, const std::string& message, float size, Color color = {}) const;
    void CreateButton(const char* name, Node& parent, const std::string& label, glm::vec2 size, Delegate<void()> click);
    void CreateBottleButton(const WaterBottleState& bottle, int32_t index);
    void RefreshBoard();
    void RefreshTexts();
    void OnBoardChanged(const SharedBoard&);
    void OnGameCompleted();

    Ref<WaterSortManager> manager;
    Ref<Node> uiRoot;  // none: a canvas of its own
    bool buildOnStart = true;
    float uiScale = 1, bottleSpacing = 18;
    glm::vec2 bottleSize{120, 320}, controlButtonSize{220, 76};

    Ref<Label> titleText, configText, statusText;
    Ref<Node> bottleListRoot;  // only on the game screen
};

}  // namespace WaterSort
