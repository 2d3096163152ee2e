/*
 * Sorts a board's sockets, records who holds each and finds the free ones near a point. Occupancy
 * gets an entry for every socket with an id at construction, and an empty owner means free;
 * candidate queries filter the sorted sockets by it. Lookup by id in FixedBoard uses an index
 * instead, which stays empty until TrySeal has succeeded.
 */
#include "DadaZARA/Board/Board.h"

#include <algorithm>
#include <stdexcept>

#include "DadaZARA/Board/RopeBoardHash.h"

namespace DadaZARA {

bool OrdinalLess(std::string_view a, std::string_view b) {
    // UTF-8 sorts alike, but for U+E000 to U+FFFF (first bytes EE and EF), which UTF-16 puts behind the surrogates.
    const auto rank = [](unsigned char byte) { return byte == 0xEE || byte == 0xEF ? byte + 0x100 : byte; };
    // U+FF01 begins with EF and ranks as 0x1EF, behind the F0 that begins U+1F600, just as the
    // unit FF01 comes after D83D.
    return std::ranges::lexicographical_compare(a, b, {}, rank, rank);
}

// The pointers lead into the caller's span and hold only as long as its sockets stay where they
// are.
BoardSocketList SortedById(std::span<const BoardSocket> sockets) {
    BoardSocketList sorted;
    sorted.reserve(sockets.size());
    for (const BoardSocket& socket : sockets) sorted.push_back(&socket);
    std::ranges::sort(sorted, OrdinalLess, &BoardSocket::Id);
    return sorted;
}

BoardOccupancy::BoardOccupancy(std::span<const BoardSocket> sockets) {
    for (const BoardSocket& socket : sockets)
        if (!socket.Id.empty()) owners.try_emplace(socket.Id);
}

// Null means free or unknown alike.
const std::string* BoardOccupancy::TryGetOccupant(std::string_view socketId) const {
    const auto entry = owners.find(socketId);
    return entry == owners.end() || entry->second.empty() ? nullptr : &entry->second;
}

bool BoardOccupancy::TryOccupy(std::string_view socketId, std::string_view ownerId) {
    const auto entry = owners.find(socketId);
    if (entry == owners.end() || ownerId.empty()) return false;
    // A free socket is taken first and then passes the comparison. One held by "b" stays with "b",
    // and "a" gets false.
    if (entry->second.empty()) entry->second = ownerId;
    return entry->second == ownerId;
}

bool BoardOccupancy::TryRelease(std::string_view socketId, std::string_view ownerId) {
    const auto entry = owners.find(socketId);
    if (entry == owners.end() || ownerId.empty() || entry->second != ownerId) return false;
    // The entry itself stays, or the socket would be unknown from now on.
    entry->second.clear();
    return true;
}

BoardSocketList IBoard::GetCandidateSockets() const {
    BoardSocketList candidates = SortedById(Sockets());
    std::erase_if(candidates, [&](const BoardSocket* socket) {
        return !socket->IsPlacementCandidate() || occupancy.IsOccupied(socket->Id);
    });
    return candidates;
}

void IBoard::QueryCandidates(float x, float z, float radius, BoardSocketList& results) const {
    // Cleared before the check, so the list is empty even when this throws.
    results.clear();
    if (!std::isfinite(x) || !std::isfinite(z) || !std::isfinite(radius) || radius < 0)
        throw std::out_of_range("radius: 候选圆心/半径必须是有限值，且半径不得为负");
    const auto squaredDistance = [&](const BoardSocket* socket) {
        const double across = double{socket->X} - x, along = double{socket->Z} - z;
        return across * across + along * along;
    };
    // The rim counts: a socket 3 across and 4 along is within a radius of 5.
    for (const BoardSocket* socket : GetCandidateSockets())
        if (squaredDistance(socket) <= double{radius} * radius) results.push_back(socket);
    // Being stable, the sort leaves sockets at equal distance in the order of their ids.
    std::ranges::stable_sort(results, {}, squaredDistance);
}

const BoardSocket* FixedBoard::TryGetSocket(std::string_view socketId) const {
    const auto place = values->places.find(socketId);
    return place == values->places.end() ? nullptr : &values->sockets[place->second];
}

bool FixedBoard::TrySeal(std::string& error) {
    // The index is still empty here, so TryGetSocket finds nothing while the hash is computed. On
    // failure neither hash nor index is stored.
    auto hash = RopeBoardHash::TryCompute(*this, error);
    if (!hash) {
        error = "gameplayHash 计算失败：" + error;
        return false;
    }
    values->gameplayHash = std::move(*hash);
    // The index holds positions, so the sockets must not be moved or reordered afterwards.
    for (size_t i = 0; i < values->sockets.size(); ++i) values->places.emplace(values->sockets[i].Id, i);
    return true;
}

}  // namespace DadaZARA
