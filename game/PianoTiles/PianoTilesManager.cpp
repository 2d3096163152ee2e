/*
 * Runs a game of tapping tiles from the choice of mode to the result. Endless scrolls with time in
 * OnUpdate, while classic moves down one row for each good tap through Advance. Rows report
 * touches, held segments and misses through events; good ones add points, and a fault goes through
 * Fail, which stops play, shows the fault and then leads to TriggerGameOver. Rows pass between
 * rowPool and activeRows, which runs from the bottom up, and isPlaying turns away events that come
 * after play has stopped.
 */
#include "PianoTiles/PianoTilesManager.h"

#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Panels/Panels.h"
#include "core/Now.h"

namespace PianoTiles {

// ---- A game's life

void PianoTilesManager::OnFirstFrame() {
    // Comes before the pool is filled, as the pool's size is one of the settings.
    if (const auto authored = config.Get()) settings = *authored;
    while (std::ssize(rowPool) < settings.poolMaxSize) rowPool.emplace_back(&CreateRow());
    Panels::Show(PanelType::PianoTilesModeSelectPanel);
}

void PianoTilesManager::StartGame(GameMode wanted) {
    // A task or glide left from the last game could still end the new one or shift its rows.
    StopTasks();
    glide.Kill();
    mode = wanted;
    score = pendingAdvances = 0;
    elapsedTime = 0;
    generator.emplace(settings, mode, MiniGameSeed::Next());
    while (!activeRows.empty()) ReturnRow(activeRows.back());
    // The line and the generator must both be set before the buffer is filled, since the new rows
    // take their height and tiles from them.
    disappearLineY = GetDisappearLineLocalY();
    EnsureRowBuffer();
    SetPlaying(true);
    OnGameStart();
    EventCenter::Trigger(MyEventType::GameStart);
}

float PianoTilesManager::GetDisappearLineLocalY() const {
    const Node& board = tileContainer->node;
    // Brings the line into the board's space and counts from the board's lower edge, as the rows'
    // heights do.
    return (glm::inverse(board.ToWorld()) * glm::vec4(disappearLine->WorldPosition(), 1)).y - board.Area().min.y;
}

void PianoTilesManager::SetPlaying(bool value) {
    isPlaying = value;
    tileContainer->locked = !value;
}

void PianoTilesManager::OnUpdate() {
    const float seconds = FrameSeconds(Clock::Scaled);
    // No time passes during a pause, so nothing moves and no event goes out.
    if (!isPlaying || seconds == 0) return;
    elapsedTime += seconds;
    if (mode == GameMode::Classic) {
        const float remaining = std::max(settings.classicDuration - elapsedTime, 0.0f);
        EventCenter::Trigger(PianoEvents::CountDownChanged, remaining);
        // The clamp above gives exactly 0, so the comparison is exact.
        if (remaining == 0) TriggerGameOver();
    } else {
        const float speed = settings.SpeedAt(score);
        // Endless has no countdown and sends its speed in rows a second through the same event.
        EventCenter::Trigger(PianoEvents::CountDownChanged, speed / settings.rowHeight);
        Scroll(speed * seconds);
    }
}

void PianoTilesManager::Fail(Task show) {
    SetPlaying(false);
    PlaySound("piano_wrong");
    Start(std::move(show));
}

Task PianoTilesManager::ShowFault(Tween flash) {
    co_await flash;
    TriggerGameOver();
}

Task PianoTilesManager::ShowMiss(Ref<TileRow> row) {
    // Brings a row that has sunk below the line back up to it, and the whole board with it: with
    // the line at 100 and the row at 40, all rows rise by 60. A row above the line stays.
    co_await Glide(std::max(disappearLineY - row->Y(), 0.0f), 0.3f).SetEase(Ease::OutCubic);
    co_await ShowFault(row->GetFirstUnhitBlackTile()->PlayFlashBlink(4, 0.12f));
}

void PianoTilesManager::TriggerGameOver() {
    SetPlaying(false);
    StopTasks();
    glide.Kill();
    const GameResult result{mode, score, elapsedTime};
    OnGameOver(result);
    EventCenter::Trigger(PianoEvents::GameOver);
    Panels::Show(PanelType::PianoTilesGameOverPanel, result);
}

// ---- Taps

void PianoTilesManager::HandleTileDown(TileRow& row, Tile& tile) {
    if (!isPlaying) return;
    if (tile.Data().kind == TileKind::White) return Fail(ShowFault(tile.PlayFlashRed(3, 0.12f)));
    // Strictly lower, so two dark tiles in one row may be tapped in either order.
    if (const TileRow* waiting = GetBottomMostUnhitRow(); waiting && waiting->Y() < row.Y())
        return Fail(ShowFault(tile.PlayFlashBlink(4, 0.1f)));

    AddScore();
    if (tile.Data().kind == TileKind::LongBlack) {
        PlaySound("piano_long_start");
    } else {
        PlaySound("piano_hit");
        tile.PlayFadeOut(0.2f);
    }
    // Only the tap that finds the count at 0 starts the task. Advance lowers the count after its
    // glide, so taps during it just raise the number of rows still to go, and two tasks never move
    // the board at once.
    if (mode == GameMode::Classic && pendingAdvances++ == 0) Start(Advance());
}

// One whose long tile is held does not stand in the way.
TileRow* PianoTilesManager::GetBottomMostUnhitRow() const {
    for (const Ref<TileRow>& row : activeRows)
        if (!row->HasPassed() && !row->HasActiveLongHold() && row->GetFirstUnhitBlackTile()) return row.Get();
    return nullptr;
}

void PianoTilesManager::HandleLongSegmentScore() {
    if (!isPlaying) return;
    AddScore();
    PlaySound("piano_long_tick");
}

// After a fault it stays as it is: it may be the one that blinks.
void PianoTilesManager::HandleLongReleased(TileRow&, Tile& tile) {
    if (isPlaying) tile.PlayFadeOut(0.2f);
}

void PianoTilesManager::HandleMissed(TileRow& row) {
    if (isPlaying) Fail(ShowMiss(&row));
}

void PianoTilesManager::AddScore() {
    EventCenter::Trigger(PianoEvents::ScoreChanged, ++score);
}

// ---- Rows

Task PianoTilesManager::Advance() {
    for (; pendingAdvances > 0; --pendingAdvances) {
        co_await Glide(-settings.rowHeight, classicAdvanceDuration);
        // Moves nothing, but lets the rows react to their new height, takes back those that are
        // done and fills the top.
        Scroll(0);
    }
}

Tween PianoTilesManager::Glide(float deltaY, float seconds) {
    const auto move = [](PianoTilesManager& self, float way) {
        // The tween gives the whole way so far, and the rows need the step since the last call:
        // ways of -50 and -120 give steps of -50 and -70.
        const float step = way - std::exchange(self.glided, way);
        for (const Ref<TileRow>& row : self.activeRows) row->SetY(row->Y() + step);
    };
    // Without this the first step would also undo the way of the glide before.
    glided = 0;
    return glide = Tween::FromTo(*this, move, 0.0f, deltaY, seconds).SetClock(Clock::Scaled);
}

// From the bottom up, so that of two rows that pass in one frame the lower is missed. That one has to stay.
void PianoTilesManager::Scroll(float deltaY) {
    for (const Ref<TileRow>& row : activeRows) row->Tick(deltaY, mode == GameMode::Endless);
    // A miss during the ticks stops play, and the rows must then stay on the board for ShowMiss.
    if (!isPlaying) return;
    // Backwards, because ReturnRow erases from this list and would shift the rows still to be
    // checked.
    for (size_t i = activeRows.size(); i-- > 0;)
        if (activeRows[i]->IsReturned()) ReturnRow(activeRows[i]);
    EnsureRowBuffer();
}

void PianoTilesManager::EnsureRowBuffer() {
    const float height = settings.rowHeight;
    const float top = disappearLineY + height * static_cast<float>(settings.visibleRowCount + 1);
    // Goes on one height above the top row, or above the line on an empty board. With the line at
    // 100, a height of 200 and 4 visible rows, top is 1100 and rows stand at 300, 500, 700 and
    // 900.
    for (float y = (activeRows.empty() ? disappearLineY : activeRows.back()->Y()) + height; y < top; y += height) {
        if (rowPool.empty()) rowPool.emplace_back(&CreateRow());
        TileRow& row = *activeRows.emplace_back(rowPool.back());
        rowPool.pop_back();
        row.Setup(generator->GenerateRowData(), y, height, disappearLineY);
        row.node.SetActive(true);
    }
}

TileRow& PianoTilesManager::CreateRow() {
    TileRow& row = *rowTemplate->Instantiate(tileContainer->node).Get<TileRow>();
    row.node.SetActive(false);
    // Connected once, when the row is made; a row from the pool keeps its handlers and must not
    // get them twice.
    row.OnTileDown.Add({this, &PianoTilesManager::HandleTileDown});
    row.OnLongSegmentScore.Add({this, &PianoTilesManager::HandleLongSegmentScore});
    row.OnLongReleased.Add({this, &PianoTilesManager::HandleLongReleased});
    row.OnMissed.Add({this, &PianoTilesManager::HandleMissed});
    return row;
}

// Taken by value: the caller passes an element of activeRows, and a reference to it would no
// longer name this row after the erase.
void PianoTilesManager::ReturnRow(Ref<TileRow> row) {
    row->node.SetActive(false);
    std::erase(activeRows, row);
    rowPool.push_back(row);
}

REGISTER(PianoTilesManager)

}  // namespace PianoTiles
