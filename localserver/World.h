#pragma once

#include <optional>

#include "localserver/State.h"
#include "tables/Tables.h"

namespace localserver {

// The players, the clock and the rules: everything behind the protocol. Used by one thread only, so that two
// requests can never spend the same coin.
class World {
public:
    explicit World(const std::filesystem::path& folder) : tables(folder) {}

    // Unix seconds; runs with the system's clock, moved by whoever tests tomorrow today.
    Time Now() const;

    Player* FindPlayer(std::string_view phone);
    Player* FindPlayer(int id);
    const Player* FindPlayer(std::string_view phone) const { return const_cast<World*>(this)->FindPlayer(phone); }

    void Tell(const Player& player, std::string action, json::object data);  // also when he comes only later
    void TellWhoIsHere(std::string_view action, const json::object& data, const Player* except = nullptr);

    const Tables tables;
    std::optional<Time> byHand;  // in place of the system's clock
    bool approveLogins = false;  // nobody has to open the approval page
    Time approvalTakes = 0;      // seconds, then
    Count draws = 0;             // of random numbers, while the clock is driven by hand
    State state;
    std::vector<Push> pushes;  // taken and sent by the server after each request
};

constexpr Time AheadOfUtc = 8 * 3600;  // the town's clock, by which its days begin
// "2026-12-26T06:00:00Z", and the day in the town.
std::string Moment(Time time);
std::string Day(Time time);

std::string Hex(const unsigned char* bytes, std::size_t size);

// Random hexadecimal digits from the system's secure source, and the hash that a token is kept as.
std::string Secret(int bytes = 16);
std::string Hash(std::string_view text);

}  // namespace localserver
