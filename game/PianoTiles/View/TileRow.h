#pragma once
#include <optional>
#include <string>
#include <vector>

#include "PianoTiles/Rules/RowGenerator.h"
#include "motion/Tween.h"
#include "ui/widgets/Image.h"

// The pieces of the board. All that moves here goes by scaled time, and so stands still in a pause.
namespace PianoTiles {

// A tile takes one press in each row that it serves in; a long one also tells when it is let go.
class Tile : public Element {
public:
    Event<Tile&> OnTilePointerDown, OnTilePointerUp;

    void Setup(const PianoTileData& data);
    const PianoTileData& Data() const { return data; }
    bool IsHit() const { return isHit; }
    bool IsHolding() const { return holder.has_value(); }
    bool IsUnhitBlack() const { return data.WantsTap() && !isHit; }
    void ForceReleaseHold();

    Tween PlayFadeOut(float duration);
    Tween PlayFlashRed(int times, float interval);
    Tween PlayFlashBlink(int times, float interval);

    uint8_t Handles() const override { return Press; }
    void OnPress(PointerEvent& event) override;
    void OnRelease(PointerEvent& event) override;

    DESCRIBE(Tile, Element, image, mark, spriteWhite, spriteBlackShort, spriteBlackLong, spriteBlackLongPressed,
             spriteWrong, markShort, markLong, markColor, heldMarkColor)

private:
    void RefreshSprite();
    Tween Play(Tween animation);
    Tween Flash(float leastAlpha, int times, float interval);

    Ref<Image> image, mark;
    std::string spriteWhite, spriteBlackShort, spriteBlackLong, spriteBlackLongPressed, spriteWrong;
    std::string markShort, markLong;  // where the finger goes; apart from the key, which is stretched
    Paint markColor, heldMarkColor;

    PianoTileData data;
    bool isHit = false;
    std::optional<int> holder;  // the finger
    Tween animTween;
};

// Four tiles on their way down. At the height y it covers y to y + rowHeight, and its long tile more.
class TileRow : public Component {
public:
    static constexpr bool HasRectangle = true;
    Event<TileRow&, Tile&> OnTileDown, OnLongReleased;
    Event<> OnLongSegmentScore;
    Event<TileRow&> OnMissed;

    void Setup(const RowData& data, float y, float rowHeight, float disappearLineY);
    void Tick(float deltaY, bool checkMiss);
    float Y() const { return node.Layout().position.y; }
    void SetY(float y) { node.SetAnchoredPosition({0, y}); }

    bool HasPassed() const { return passed; }
    bool IsReturned() const;  // so far below the line that it may serve again
    bool HasActiveLongHold() const { return hold.has_value(); }
    Tile& GetTile(int column) const { return *tiles[column]; }
    Tile* GetFirstUnhitBlackTile() const;

    DESCRIBE(TileRow, Component)

protected:
    void OnBuilt() override;

private:
    struct Hold {
        int column;
        float clickY;
        int32_t scored = 1;  // the press counts
    };
    void HandleTileDown(Tile& tile);
    void HandleTileUp(Tile& tile);
    void CheckLongSegmentScore();

    std::vector<Ref<Tile>> tiles;
    float rowHeight = 0, lineY = 0, longKeyExtraHeight = 0;
    bool passed = false;
    std::optional<Hold> hold;
};

}  // namespace PianoTiles
