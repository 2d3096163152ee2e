#pragma once
#include "MiniGames/MiniGames.road.h"
#include "PianoTiles/PianoTilesManager.h"

namespace PianoTiles::Road {
using namespace MiniGames::Road;

inline constexpr const char* Bandstand = "PianoTiles";

inline PianoTilesManager& TheGame() {
    return *Application::Current().world.First<PianoTilesManager>();
}

inline void GoToBandstand(Player& player) {
    MiniGameSeed::DebugFixedSeed() = 7;
    MapRoad::TapHouse(player, Bandstand);
    player.AwaitScene(Bandstand);
}

// The dark tiles that wait for him, from the bottom up.
inline std::vector<Tile*> Waiting() {
    std::vector<Tile*> tiles;
    for (const Ref<TileRow>& row : TheGame().ActiveRows())
        for (int column = 0; column < Columns; ++column)
            if (row->GetTile(column).IsUnhitBlack()) tiles.push_back(&row->GetTile(column));
    return tiles;
}

inline TileRow& RowOf(const Tile& tile) {
    return *tile.node.InAncestors<TileRow>();
}

// The middle of its first row.
inline glm::vec2 Head(const Tile& tile) {
    return glm::vec2(tile.node.ToWorld() * glm::vec4(0, TheGame().Config().rowHeight / 2, 0, 1));
}

inline void AwaitInReach(Player& player, const Tile& tile) {
    const float reach = TheGame().GetDisappearLineLocalY() + 2.5f * TheGame().Config().rowHeight;
    player.Await("the tile comes down", [&] { return RowOf(tile).Y() < reach; });
}

// One finger taps while another holds. Gives the points that these tiles bring when each is held to its end.
class Pianist {
public:
    explicit Pianist(Player& player) : player(player) {}

    int PlayNext() {
        player.Await("a tile comes", [] { return !Waiting().empty(); });
        Tile& tile = *Waiting().front();
        AwaitInReach(player, tile);
        if (tile.Data().kind == TileKind::Black) return player.Tap(Head(tile)), 1;
        finger = 3 - finger;  // the last long tile may still be held
        Lift(finger);
        player.Press(Head(tile), finger);
        down[finger] = true;
        return tile.Data().totalLength;
    }
    void LiftAll() { Lift(1), Lift(2); }

private:
    void Lift(int which) {
        if (std::exchange(down[which], false)) player.Lift(which);
    }
    Player& player;
    int finger = 1;
    bool down[3] = {};
};

inline Tile& WhiteBeside(const Tile& tile) {
    for (int column = 0;; ++column)
        if (RowOf(tile).GetTile(column).Data().kind == TileKind::White) return RowOf(tile).GetTile(column);
}

}  // namespace PianoTiles::Road
