#pragma once
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "DadaZARA/Board/BoardBounds.h"

namespace DadaZARA {

// Nothing is dropped on a locked socket, and an end that stands on one stays there. Files may hold other numbers.
enum class BoardSocketKind : int { Normal, Locked };

// A place where a rope's end can stand.
struct BoardSocket {
    std::string Id;
    float X = 0, Z = 0;
    BoardSocketKind Kind = BoardSocketKind::Normal;
    std::string DisplayName;  // for tools

    bool IsPlacementCandidate() const { return Kind == BoardSocketKind::Normal; }
};
using BoardSocketList = std::vector<const BoardSocket*>;

// The order of all ids: by UTF-16 code units, in no language's way. Hashes depend on it.
bool OrdinalLess(std::string_view a, std::string_view b);
BoardSocketList SortedById(std::span<const BoardSocket> sockets);

struct IdHash {
    using is_transparent = void;
    size_t operator()(std::string_view id) const { return std::hash<std::string_view>()(id); }
};
template <class Value>
using IdMap = std::unordered_map<std::string, Value, IdHash, std::equal_to<>>;

// Who holds which socket. An owner is any text that is not empty; unknown and empty ids are refused.
class BoardOccupancy {
public:
    explicit BoardOccupancy(std::span<const BoardSocket> sockets);

    const std::string* TryGetOccupant(std::string_view socketId) const;
    bool IsOccupied(std::string_view socketId) const { return TryGetOccupant(socketId); }
    bool TryOccupy(std::string_view socketId, std::string_view ownerId);  // also true for the present holder
    bool TryRelease(std::string_view socketId, std::string_view ownerId);

private:
    IdMap<std::string> owners;  // of every socket; empty while it is free
};

// The playing surface of the rope puzzle. Only its occupancy ever changes, and every world binds a copy with one of
// its own, so a board is passed around as `std::shared_ptr<const IBoard>`. Sockets live as long as their board.
class IBoard {
public:
    virtual ~IBoard() = default;

    virtual const std::string& BoardId() const = 0;
    virtual int Revision() const = 0;
    virtual const std::string& GameplayHash() const = 0;  // see RopeBoardHash
    virtual const BoardBounds& PlayBounds() const = 0;
    virtual BoardRect VisualBounds() const = 0;
    virtual float FloorY() const = 0;
    virtual float ReferenceSpacing() const = 0;  // between neighbouring sockets
    virtual float HandleRestHeight() const = 0;
    virtual std::span<const BoardSocket> Sockets() const = 0;
    virtual const BoardSocket* TryGetSocket(std::string_view socketId) const = 0;

    bool Contains(float x, float z) const { return PlayBounds().Contains(x, z); }
    bool ContainsPath(std::span<const BoardPoint> path) const { return PlayBounds().ContainsPath(path); }

    const std::string* TryGetOccupant(std::string_view socketId) const { return occupancy.TryGetOccupant(socketId); }
    bool TryOccupy(std::string_view socketId, std::string_view owner) { return occupancy.TryOccupy(socketId, owner); }
    bool TryRelease(std::string_view socketId, std::string_view owner) { return occupancy.TryRelease(socketId, owner); }

    // The free sockets that can be dropped on, by id.
    BoardSocketList GetCandidateSockets() const;
    // Those of them within `radius`, the nearest first. Throws std::out_of_range for a circle that is none.
    void QueryCandidates(float x, float z, float radius, BoardSocketList& results) const;

protected:
    explicit IBoard(std::span<const BoardSocket> sockets) : occupancy(sockets) {}

private:
    BoardOccupancy occupancy;
};

// A board whose values are fixed when it is made, and shared with its runtime copies.
class FixedBoard : public IBoard {
public:
    const std::string& BoardId() const override { return values->boardId; }
    int Revision() const override { return values->revision; }
    const std::string& GameplayHash() const override { return values->gameplayHash; }
    const BoardBounds& PlayBounds() const override { return values->playBounds; }
    BoardRect VisualBounds() const override { return values->visualBounds; }
    float FloorY() const override { return values->floorY; }
    float ReferenceSpacing() const override { return values->referenceSpacing; }
    float HandleRestHeight() const override { return values->handleRestHeight; }
    std::span<const BoardSocket> Sockets() const override { return values->sockets; }
    const BoardSocket* TryGetSocket(std::string_view socketId) const override;

protected:
    struct Values {
        std::string boardId;
        int revision;
        BoardBounds playBounds;
        BoardRect visualBounds;
        float floorY, referenceSpacing, handleRestHeight;
        std::vector<BoardSocket> sockets;
        std::string gameplayHash;
        IdMap<size_t> places;  // in `sockets`
    };
    explicit FixedBoard(std::shared_ptr<Values> values) : IBoard(values->sockets), values(std::move(values)) {}
    // A factory's last step: makes the hash and the index of sockets.
    bool TrySeal(std::string& error);

    std::shared_ptr<Values> values;
};

}  // namespace DadaZARA
