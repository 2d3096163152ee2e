/*
 * Draws the board with nodes that are borrowed from a pool by the name of their screen and
 * returned to it. Show must come first, as it sets the skin and size that the marks and links are
 * drawn with, and fills the map from coordinates to cells. A tap travels from the cell through its
 * delegate to the tapped event. Link takes its two tiles out of the map at once, but gives their
 * nodes back only when the animation is over.
 */
#include "LianLianKan/View/BoardView.h"

#include "core/Application.h"
#include "motion/NodeTweens.h"
#include "ui/Canvas.h"

namespace LianLianKan {

// ---- A tile

void LianLianKanCell::Setup(Coordinate at, const GridInfo& face, Delegate<void(Coordinate)> onClick) {
    coordinate = at;
    clicked = std::move(onClick);
    skinImage->SetSprite(face.sprite);
    // A pooled tile comes back as Link left it, taking no hits and with its body shrunk to 0. The
    // pool resets only the root node, so both are undone here.
    node.GetOrAdd<CanvasGroup>().takesHits = true;
    AtRest();
}

void LianLianKanCell::MarkRemoved() {
    clicked = {};
    node.GetOrAdd<CanvasGroup>().takesHits = false;
}

Node& LianLianKanCell::AtRest() {
    Tweens::Current().Kill(*body);
    body->SetScale(1.0f);
    return *body;
}

// ---- The pool

Node* PrefabPool::Get(const std::string& screen, Node& parent) {
    Ref<Node> instance;
    // Empty refs are dropped on the way. The pop also runs after an instance has been found, which
    // is how that one leaves the queue.
    for (auto& queue = idle[screen]; !instance && !queue.empty(); queue.pop_front()) instance = queue.front();
    if (!instance) {
        const TemplateRef made = screen.empty() ? nullptr : Application::Current().Service<Templates>().Screen(screen);
        if (!made) return nullptr;
        instance = &made->Instantiate(parent);
    }
    instance->SetPlace(-1);
    instance->SetScale(1.0f);
    instance->SetActive(true);
    lent.emplace_back(instance, screen);
    return instance.Get();
}

void PrefabPool::Release(Node* instance) {
    const auto loan = std::ranges::find_if(lent, [&](const auto& it) { return it.first == instance; });
    // A second release finds no loan and changes nothing, so a node cannot be queued twice.
    if (!instance || loan == lent.end()) return;
    Tweens::Current().Kill(*instance);
    instance->SetActive(false);
    idle[loan->second].emplace_back(instance);
    lent.erase(loan);
}

void PrefabPool::ReleaseAll() {
    // Goes over a copy, because Release erases from lent.
    for (const auto& [instance, screen] : std::vector(lent)) Release(instance.Get());
}

// ---- The board

void BoardView::Clear() {
    pool.ReleaseAll();
    cellMap.clear();
    tipEffects.clear();
    selectEffect = nullptr;
}

void BoardView::Show(const Tiles& tiles, const LianLianKanSkinSO& newSkin) {
    Clear();
    skin = &newSkin;
    size = tiles.Size();
    SetBoardSize(spacing * glm::vec2(size));
    for (const Coordinate at : tiles.Live()) {
        Slot(at) = Place(skin->gridBg, at)->Get<LianLianKanCell>();
        Setup(at, *tiles.At(at));
    }
}

void BoardView::ShowShuffled(const Tiles& tiles) {
    // Tiles::Shuffle keeps the occupied cells, so the cells from Show are reused and only get new
    // faces.
    for (const Coordinate at : tiles.Live()) {
        Setup(at, *tiles.At(at));
        PunchScale(Slot(at)->AtRest(), glm::vec3(0.12f), 0.2f, {.swings = 10, .elasticity = 0.8f});
    }
}

void BoardView::Setup(Coordinate at, const GridInfo& face) {
    Slot(at)->Setup(at, face, {this, [this](Coordinate tile) { tapped(tile); }});
}

LianLianKanCell* BoardView::TryGetCell(Coordinate at) const {
    const auto found = cellMap.find({at.x, at.y});
    return found == cellMap.end() ? nullptr : found->second.Get();
}

// The ring around the board is drawn close to it, so that it stays on the tray.
glm::vec2 BoardView::CoordinateToLocalPosition(Coordinate at) const {
    constexpr float Ring = 0.6f;
    // With 4 columns and a spacing of 120, column 0 lies at x = (0 - 1.5) × 120 = -180. Column -1
    // is held at -0.6 and lies at -252 instead of -300. The y axis is turned round, so row 0 has
    // the greatest y.
    const glm::vec2 last = size - 1, cell = glm::clamp(glm::vec2(at), glm::vec2(-Ring), last + Ring);
    return spacing * (cell - last / 2.0f) * glm::vec2(1, -1);
}

Node* BoardView::Place(const std::string& screen, Coordinate at) {
    Node* piece = pool.Get(screen, *board);
    if (piece) piece->SetAnchoredPosition(CoordinateToLocalPosition(at));
    return piece;
}

void BoardView::MarkSelected(std::optional<Coordinate> at) {
    pool.Release(std::exchange(selectEffect, nullptr).Get());
    if (at) selectEffect = Place(skin->sellectEffect, *at);
}

void BoardView::MarkHint(std::span<const Coordinate> pair) {
    for (const Ref<Node>& mark : std::exchange(tipEffects, {})) pool.Release(mark.Get());
    for (const Coordinate at : pair)
        if (Node* mark = Place(skin->tipEffect, at)) tipEffects.emplace_back(mark);
}

void BoardView::Bounce(Coordinate at) {
    // AtRest first, or a quick second bounce would start from a half-grown scale.
    ScaleTo(Slot(at)->AtRest(), selectSwitchScale, 0.08f).SetLoops(2, Tween::Loop::BackAndForth);
}

// Its straight pieces without a width and its corners without a size; both are whole at scale 1.
std::vector<Ref<Node>> BoardView::DrawPath(const Path& path) {
    std::vector<Ref<Node>> pieces;
    for (size_t i = 1; i < path.size(); ++i) {
        Node* line = pool.Get(skin->matchEffect.line, *board);
        if (!line) break;
        const glm::vec2 from = CoordinateToLocalPosition(path[i - 1]), to = CoordinateToLocalPosition(path[i]);
        line->SetAnchoredPosition((from + to) / 2.0f);
        // Half a line width sticks out at each end, so that pieces meet at a corner without a
        // notch: points 240 apart get a line of 252.
        line->SetSize({glm::distance(from, to) + lineWidth, lineWidth});
        line->SetAngle(path[i].x == path[i - 1].x ? 90 : 0);
        line->SetScale({1, 0, 1});
        pieces.emplace_back(line);
    }
    for (size_t i = 1; i + 1 < path.size(); ++i)
        if (Node* corner = Place(skin->matchEffect.lineEffect, path[i])) pieces.emplace_back(corner)->SetScale(0.0f);
    return pieces;
}

Task BoardView::Link(Path path) {
    constexpr float Vanishing = 0.12f;
    const std::vector<Ref<Node>> pieces = DrawPath(path);
    for (const Ref<Node>& piece : pieces) {
        // Lines start at (1, 0, 1) and corners at 0, so each piece has to shrink back to its own
        // start.
        const glm::vec3 unseen = piece->Scale();
        Sequence()
            .Append(ScaleTo(*piece, 1, lineScaleDuration))
            .Interval(lineHoldDuration)
            .Append(ScaleTo(*piece, unseen, Vanishing));
    }
    std::vector<Ref<LianLianKanCell>> pair;
    for (const Coordinate at : {path.front(), path.back()}) {
        // From here TryGetCell finds nothing at this place, while the ref in pair keeps hold of
        // the tile.
        LianLianKanCell& tile = *pair.emplace_back(std::exchange(Slot(at), nullptr));
        tile.MarkRemoved();
        tile.node.SetPlace(-1);
        ShakeScale(tile.AtRest(), glm::vec3(0.2f), matchShakeDuration, {.swings = 12, .randomness = 0, .fades = false});
    }
    // By default this is 0.12 + 0.2 = 0.32 seconds, the moment when the pieces begin to shrink
    // too. All have vanished after 0.44, and only then do the nodes go back to the pool.
    co_await Tween::Wait(*this, std::max(matchShakeDuration, lineScaleDuration) + lineHoldDuration);

    for (const auto& tile : pair) ScaleTo(tile->AtRest(), 0, Vanishing);
    co_await Tween::Wait(*this, Vanishing);
    for (const auto& tile : pair) pool.Release(&tile->node);
    for (const Ref<Node>& piece : pieces) pool.Release(piece.Get());
}

REGISTER(LianLianKanCell, BoardView)

}  // namespace LianLianKan
