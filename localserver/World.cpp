/*
 * Tells the time, finds players in the state and queues messages in pushes without sending them.
 * The free functions turn times into text and bytes into hexadecimal; Secret and Hash both end in
 * Hex, so 16 random bytes become 32 digits and a SHA-256 digest becomes 64.
 */
#include "localserver/World.h"

#include <openssl/evp.h>
#include <openssl/rand.h>

#include <algorithm>
#include <chrono>
#include <ctime>
#include <stdexcept>

namespace localserver {

namespace {

// Works in UTC whatever the machine's time zone. A result that does not fit into the 32 bytes
// comes back empty, as strftime then returns 0.
std::string Format(const char* format, Time time) {
    const std::time_t seconds = time;
    std::tm parts{};
    gmtime_r(&seconds, &parts);
    char text[32];
    return std::string(text, std::strftime(text, sizeof text, format, &parts));
}

}  // namespace

Time World::Now() const {
    using namespace std::chrono;
    // The offset moves a clock set by hand too: byHand 1000 with an offset of 60 gives 1060.
    return byHand.value_or(duration_cast<seconds>(system_clock::now().time_since_epoch()).count()) + state.clockOffset;
}

Player* World::FindPlayer(std::string_view phone) {
    const auto found = std::find_if(state.players.begin(), state.players.end(),
                                    [&](const Player& player) { return player.phone == phone; });
    return found == state.players.end() ? nullptr : &*found;
}

Player* World::FindPlayer(int id) {
    const auto found =
        std::find_if(state.players.begin(), state.players.end(), [&](const Player& player) { return player.id == id; });
    return found == state.players.end() ? nullptr : &*found;
}

void World::Tell(const Player& player, std::string action, json::object data) {
    pushes.push_back({player.id, std::move(action), std::move(data)});
}

void World::TellWhoIsHere(std::string_view action, const json::object& data, const Player* except) {
    // The exception is recognised by its address, so it has to point into state.players; a copy of
    // the player would get the message as well.
    for (const Player& player : state.players)
        if (&player != except) pushes.push_back({player.id, std::string(action), data, true});
}

std::string Moment(Time time) {
    return Format("%Y-%m-%dT%H:%M:%SZ", time);
}
std::string Day(Time time) {
    // Shifting first makes the UTC date the town's: 17:00 UTC on the 26th is 01:00 on the 27th
    // there.
    return Format("%Y-%m-%d", time + AheadOfUtc);
}

std::string Hex(const unsigned char* bytes, std::size_t size) {
    static constexpr char digits[] = "0123456789abcdef";
    std::string text;
    for (std::size_t i = 0; i < size; ++i) {
        text += digits[bytes[i] >> 4];
        text += digits[bytes[i] & 15];
    }
    return text;
}

std::string Secret(int bytes) {
    std::vector<unsigned char> random(bytes);
    if (RAND_bytes(random.data(), bytes) != 1) throw std::runtime_error("no random numbers to be had");
    return Hex(random.data(), random.size());
}

std::string Hash(std::string_view text) {
    unsigned char digest[32];
    EVP_Digest(text.data(), text.size(), digest, nullptr, EVP_sha256(), nullptr);
    return Hex(digest, sizeof digest);
}

}  // namespace localserver
