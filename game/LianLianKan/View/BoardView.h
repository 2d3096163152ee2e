#pragma once
#include <deque>
#include <map>

#include "LianLianKan/Rules/Tiles.h"
#include "MiniGames/MiniGames.h"
#include "MiniGames/Scene/BoardFrame.h"
#include "motion/Tween.h"
#include "ui/widgets/Control.h"

namespace LianLianKan {
using namespace MiniGames;

// The picture of a tile.
class LianLianKanCell : public Component {
public:
    static constexpr bool HasRectangle = true;
    void Setup(Coordinate at, const GridInfo& face, Delegate<void(Coordinate)> onClick);  // also for a new face
    void MarkRemoved();                                                                   // still seen, but no target
    Node& AtRest();  // the part that moves, with whatever it was doing ended

    DESCRIBE(LianLianKanCell, Component, body, skinImage, OnClick)

private:
    void OnClick() { clicked(coordinate); }

    Ref<Node> body;
    Ref<Image> skinImage;
    Coordinate coordinate{0};
    Delegate<void(Coordinate)> clicked;
};

// Makes the pieces of a screen once, and hands them out again.
class PrefabPool {
public:
    Node* Get(const std::string& screen, Node& parent);  // above its siblings; none for a screen that is not there
    void Release(Node* instance);
    void ReleaseAll();

private:
    std::map<std::string, std::deque<Ref<Node>>> idle;
    std::vector<std::pair<Ref<Node>, std::string>> lent;
};

// Shows the tiles inside its rectangle, with their marks and links. It decides nothing.
class BoardView : public BoardFrame {
public:
    Event<Coordinate> tapped;

    void Show(const Tiles& tiles, const LianLianKanSkinSO& newSkin);  // a new board
    void ShowShuffled(const Tiles& tiles);
    void Clear();
    LianLianKanCell* TryGetCell(Coordinate at) const;

    void MarkSelected(std::optional<Coordinate> at);
    void MarkHint(std::span<const Coordinate> pair);
    void Bounce(Coordinate at);
    // Draws the link, and takes its two tiles away.
    Task Link(Path path);

    DESCRIBE(BoardView, BoardFrame, spacing, selectSwitchScale, matchShakeDuration, lineScaleDuration, lineWidth,
             lineHoldDuration)

private:
    glm::vec2 CoordinateToLocalPosition(Coordinate at) const;
    Node* Place(const std::string& screen, Coordinate at);
    std::vector<Ref<Node>> DrawPath(const Path& path);
    void Setup(Coordinate at, const GridInfo& face);
    Ref<LianLianKanCell>& Slot(Coordinate at) { return cellMap[{at.x, at.y}]; }

    glm::vec2 spacing{120};
    float selectSwitchScale = 1.08f, matchShakeDuration = 0.08f;
    float lineScaleDuration = 0.12f, lineWidth = 12, lineHoldDuration = 0.2f;

    const LianLianKanSkinSO* skin = nullptr;
    glm::ivec2 size{0};
    PrefabPool pool;
    std::map<std::pair<int, int>, Ref<LianLianKanCell>> cellMap;
    Ref<Node> selectEffect;
    std::vector<Ref<Node>> tipEffects;
};

}  // namespace LianLianKan
