#pragma once
#include <optional>
#include <tuple>
#include <vector>

#include "GameServerApi/Career/StageModels.h"
#include "MainGame/Common/ListFace.h"
#include "MainGame/Core/ShownData.h"
#include "MainGame/Map/StageVisualAssetLoader.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ui/widgets/ScrollView.h"
#include "ui/widgets/Toggle.h"

namespace MainGame {

// One table of the stage: an empty place for it, or the table with those who sit there already.
class StageLevelElement : public Component {
public:
    static constexpr bool HasRectangle = true;
    enum class State { Attract, Promote, AutoPromote, Completed };
    enum class UpgradeKind { Promote, Attract };

    void SetState(State state, int subLevel);  // `subLevel` guests
    void SetCost(double cost);
    Event<StageLevelElement*, UpgradeKind> UpgradeRequested;

    DESCRIBE(StageLevelElement, Component, body, promoteButton, attractButton, autoMark, autoToggle)

protected:
    void OnBuilt() override;

private:
    static constexpr const char* PersonNodeNames[] = {"人中", "人中左", "人中右", "人左", "人右"};
    static constexpr std::string_view CostTextName = "txt_costCoin";

    Ref<Node> body, autoMark;
    Ref<Button> promoteButton, attractButton;
    Ref<Toggle> autoToggle;
};

// What the hall shows after `current` of `most` steps: a table takes one step, and each of its guests another.
struct StageLayout {
    static constexpr int LevelsPerElement = 6, MaxElements = 5, ProgressImageCount = 12;
    static StageLayout Of(int current, int most);

    int segments = 0, fullTables = 0;
    std::optional<int> steps;  // taken at the next table; none when no table is in progress
    bool operator==(const StageLayout&) const = default;
};

// The player's hall, which fills with tables and guests, step by paid step, until a larger one is due.
class StagePanel : public BasePanel {
public:
    DESCRIBE(StagePanel, BasePanel, elementPrefab, doneSprite, undoneSprite, background, levelText, rankText, layout,
             scrollView, onwardButton, progress, face, OnNextLevelRequested)

protected:
    void OnStart() override;
    void OnEnter() override;
    void OnExit() override;
    void OnResume() override;

private:
    using Result = AdvanceStageResultModel;
    static constexpr double AnswerSeconds = 10;

    void ApplyProgress();
    int ResolveTables(const StageProgressModel& progress) const;
    void Render(int current, int most);
    void AddElement(int position, StageLevelElement::State state, int guests);
    void DestroyElements();
    void ScrollToLastElement();
    void ApplyLevelVisual();
    void LoadLooks();
    void ShowHall();
    Task Reveal();
    void OnElementTemplateLoaded(AssetPtr<Template> loaded);
    void ApplyRankTitle();

    void RequestAdvance();
    void OnNextLevelRequested();
    void OnStageCacheUpdated();
    Task OpenLevelNext();
    TaskOf<std::optional<Result>> Advance(std::string_view silenceLine);
    Task AdvanceAndRefresh();
    Task GoToNextLevel();
    void EnterNewLevel();
    Task LoadProgress();

    TemplateRef elementPrefab;  // until the level's own has come
    std::string doneSprite, undoneSprite;
    Ref<Image> background;
    Ref<Label> levelText, rankText;
    Ref<Node> layout, progress;
    Ref<ScrollView> scrollView;  // with the places "Pos1" to "Pos5"
    Ref<ListFace> face;          // while nobody knows how full it is
    Ref<Button> onwardButton;    // out of a full hall

    StageVisualAssetLoader visuals;
    AssetPtr<Template> levelTemplate;
    std::vector<Ref<StageLevelElement>> elements;
    std::optional<std::tuple<StageLayout, double, const Template*>> drawn;  // as these, at this price
    double currentUpgradeCost = 0;
    TaskHandle showing;
    bool offersTable = false;                 // or guests for the last one
    bool hasRoom = false, hasTables = false;  // of the hall's own
    int currentLevel = -1;                    // whose looks were asked for, since it was opened
    int lastCurrent = 0, lastMost = 0;
    // In all but the first the cache may be ahead of what the hall shows: LevelDone waits for the player.
    enum class Step { Resting, Advancing, LevelDone };
    Step step = Step::Resting;
    bool levelNextShown = false;
    ShownData shownRank;
};

}  // namespace MainGame
