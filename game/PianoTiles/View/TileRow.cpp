/*
 * Draws the tiles and moves the rows that carry them. A press goes from the tile to its row, which
 * notes the start of a hold and passes the event on. Tick then lowers the row, scores the rows
 * held, reports a miss and ends a hold whose tile has run past the line. Setup has to come before
 * Tick, and clears what the last use left behind, since rows serve again.
 */
#include "PianoTiles/View/TileRow.h"

#include "core/Changes.h"
#include "ui/Motion.h"

namespace PianoTiles {

// ---- A tile

void Tile::Setup(const PianoTileData& given) {
    data = given;
    isHit = false;
    holder.reset();
    // A tween left running from the last use would go on changing the tile in its new row.
    animTween.Kill();
    node.SetActive(data.index == 0);  // the head of a long tile, in a row below, covers this place
    image->SetColor({});
    image->hit = true;
    RefreshSprite();
}

void Tile::RefreshSprite() {
    image->SetSprite(data.kind == TileKind::White   ? spriteWhite
                     : data.kind == TileKind::Black ? spriteBlackShort
                     : holder                       ? spriteBlackLongPressed
                                                    : spriteBlackLong);
    mark->node.SetActive(data.kind != TileKind::White);
    mark->SetSprite(data.kind == TileKind::Black ? markShort : markLong);
    mark->SetColor(holder ? heldMarkColor : markColor);
}

void Tile::OnPress(PointerEvent& event) {
    if (!First(isHit)) return;
    // Set before the event, because the row starts its hold only if IsHolding() is true by then.
    if (data.kind == TileKind::LongBlack) holder = event.id;
    RefreshSprite();
    OnTilePointerDown(*this);
}

void Tile::OnRelease(PointerEvent& event) {
    if (holder == event.id) ForceReleaseHold();
}

void Tile::ForceReleaseHold() {
    // Emptied before the event, so that a finger lifted after a forced release no longer matches
    // and the end is told once.
    if (!std::exchange(holder, std::nullopt)) return;
    RefreshSprite();
    OnTilePointerUp(*this);
}

Tween Tile::Play(Tween animation) {
    animTween.Kill();
    image->hit = false;
    return animTween = animation.SetClock(Clock::Scaled);
}

Tween Tile::PlayFadeOut(float duration) {
    return Play(Sequence().Append(FadeTo(*image, 0, duration)).Join(FadeTo(*mark, 0, duration)));
}

// A blank is too clear for a tint: it turns into a key of its own.
Tween Tile::PlayFlashRed(int times, float interval) {
    image->SetSprite(spriteWrong);
    return Flash(0.55f, times, interval);
}

Tween Tile::PlayFlashBlink(int times, float interval) {
    return Flash(0, times, interval);
}

Tween Tile::Flash(float leastAlpha, int times, float interval) {
    // One flash is two legs, there and back: 3 times make 6 legs, which end at the alpha they
    // began with.
    return Play(
        FadeTo(*image, leastAlpha, interval).SetEase(Ease::InOutQuad).SetLoops(2 * times, Tween::Loop::BackAndForth));
}

// ---- A row

void TileRow::OnBuilt() {
    node.EachInSubtree<Tile>([this](Tile& tile) {
        tiles.emplace_back(&tile);
        tile.OnTilePointerDown.Add({this, &TileRow::HandleTileDown});
        tile.OnTilePointerUp.Add({this, &TileRow::HandleTileUp});
    });
}

// A tile has the full size of its place, so that no finger falls between two; the gaps are in the pictures.
void TileRow::Setup(const RowData& data, float y, float height, float disappearLineY) {
    rowHeight = height, lineY = disappearLineY, longKeyExtraHeight = 0;
    passed = false;
    hold.reset();
    SetY(y);
    for (int column = 0; column < Columns; ++column) {
        // The head is stretched over the whole long tile: with rows of 160, a length of 3 makes
        // 480, of which 320 are extra height.
        const float length = rowHeight * static_cast<float>(data[column].index == 0 ? data[column].totalLength : 1);
        const glm::vec2 lane = glm::vec2(column, column + 1) / float{Columns};
        tiles[column]->node.SetLayout(
            {.anchorMin = {lane.x, 0}, .anchorMax = {lane.y, 0}, .pivot = {0.5f, 0}, .size = {0, length}});
        tiles[column]->Setup(data[column]);
        longKeyExtraHeight = std::max(longKeyExtraHeight, length - rowHeight);
    }
}

void TileRow::Tick(float deltaY, bool checkMiss) {
    SetY(Y() - deltaY);
    // Scoring comes before the release below, which clears the hold.
    if (hold) CheckLongSegmentScore();
    // The pass is noted even when misses are not checked, so a row reports a miss once at most
    // between two setups.
    if (!passed && lineY >= Y() + rowHeight) {
        passed = true;
        if (checkMiss && GetFirstUnhitBlackTile()) return OnMissed(*this);
    }
    if (hold && lineY >= Y() + rowHeight + longKeyExtraHeight) tiles[hold->column]->ForceReleaseHold();
}

bool TileRow::IsReturned() const {
    // The top of the row, long tile included, has to be one more row height below the line.
    return Y() <= lineY - 2 * rowHeight - longKeyExtraHeight;
}

void TileRow::CheckLongSegmentScore() {
    // Pressed at height 400 and now at 80, with rows of 160: 320 / 160 + 1 = 3 rows, so two events
    // follow the press. The loop catches up when one tick covers several rows, and the tile's
    // length is the limit.
    const int32_t rowsHeld = static_cast<int32_t>((hold->clickY - Y()) / rowHeight) + 1;
    while (hold->scored < std::min(rowsHeld, tiles[hold->column]->Data().totalLength)) {
        ++hold->scored;
        OnLongSegmentScore();
    }
}

Tile* TileRow::GetFirstUnhitBlackTile() const {
    for (const Ref<Tile>& tile : tiles)
        if (tile->IsUnhitBlack()) return tile.Get();
    return nullptr;
}

void TileRow::HandleTileDown(Tile& tile) {
    if (tile.IsHolding()) hold = Hold{tile.Data().indexInLine, Y()};
    OnTileDown(*this, tile);
}

void TileRow::HandleTileUp(Tile& tile) {
    hold.reset();
    OnLongReleased(*this, tile);
}

REGISTER(Tile, TileRow)

}  // namespace PianoTiles
