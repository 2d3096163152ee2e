#pragma once
#include "PianoTiles/View/TileRow.h"
#include "ReZazerove/ConfigRegistry.h"
#include "core/reflection/Template.h"
#include "ui/Canvas.h"

namespace PianoTiles {

// On the EventCenter.
namespace PianoEvents {
inline constexpr const char* ScoreChanged = "PianoTilesScoreChanged";  // int
inline constexpr const char* CountDownChanged = "CountDownChanged";    // float: seconds left, or rows a second
inline constexpr const char* GameOver = "PianoTilesGameOver";
}  // namespace PianoEvents

// Runs any number of games, one after another: judges the taps, moves the rows, keeps score and time.
class PianoTilesManager : public Component {
public:
    Event<> OnGameStart;
    Event<const GameResult&> OnGameOver;

    void StartGame(GameMode mode);
    GameMode Mode() const { return mode; }
    int32_t Score() const { return score; }
    bool IsPlaying() const { return isPlaying; }
    const std::vector<Ref<TileRow>>& ActiveRows() const { return activeRows; }  // from the bottom up
    const PianoTilesConfigSO& Config() const { return settings; }
    float GetDisappearLineLocalY() const;

    DESCRIBE(PianoTilesManager, Component, config, tileContainer, rowTemplate, disappearLine, classicAdvanceDuration)

protected:
    void OnFirstFrame() override;
    void OnUpdate() override;

private:
    void HandleTileDown(TileRow& row, Tile& tile);
    void HandleLongSegmentScore();
    void HandleLongReleased(TileRow&, Tile& tile);
    void HandleMissed(TileRow& row);
    TileRow* GetBottomMostUnhitRow() const;
    void AddScore();

    Task Advance();
    void Scroll(float deltaY);
    Tween Glide(float deltaY, float seconds);

    void Fail(Task show);
    Task ShowFault(Tween flash);
    Task ShowMiss(Ref<TileRow> row);
    void SetPlaying(bool value);
    void TriggerGameOver();

    TileRow& CreateRow();
    void EnsureRowBuffer();
    void ReturnRow(Ref<TileRow> row);

    ConfigLink<PianoTilesConfigSO> config;
    Ref<CanvasGroup> tileContainer;  // heights count from its lower edge
    TemplateRef rowTemplate;
    Ref<Node> disappearLine;
    float classicAdvanceDuration = 0.15f;

    PianoTilesConfigSO settings;
    GameMode mode = GameMode::Classic;
    std::optional<RowGenerator> generator;
    std::vector<Ref<TileRow>> rowPool, activeRows;
    bool isPlaying = false;
    int32_t score = 0, pendingAdvances = 0;
    float elapsedTime = 0, disappearLineY = 0;
    Tween glide;  // of all rows together
    float glided = 0;
};

}  // namespace PianoTiles
