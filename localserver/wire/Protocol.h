#pragma once

#include <array>
#include <span>

#include "localserver/World.h"

// How the game's requests are read and answered. A domain is a table of endpoints; everything that they share
// (who asks, whether the fields are right, event ids that count once, the envelope) happens before and after.
namespace localserver {

// What a rule says no with. Thrown, so that nothing goes on after it; the player is put back as he was.
struct Refusal {
    std::string messageCode;  // its text stands in ServerMessages.xml
    std::vector<std::string> arguments = {};
    json::value data = nullptr;
    int code = 400;  // the envelope's
};

// The fields of a request, from its path, query and body alike.
class Fields {
public:
    bool Has(std::string_view name) const;
    long long Integer(std::string_view name, long long fallback = 0) const;
    std::string Text(std::string_view name) const;
    bool Flag(std::string_view name) const;

    void ReadQuery(std::string_view query);  // "a=1&b=2"
    bool ReadBody(const std::string& text);  // false when it is no JSON object; an empty one adds nothing

    json::object values;
};

// False for what JSON cannot hold: texts that are no UTF-8, numbers without an end. Nothing of the kind may get into
// the state, or its file could not be read again.
bool ReadsBack(const json::value& value);

// A request of a player who is logged in.
struct Call : Fields {
    World& world;
    Player& player;
    std::string accessToken;
};

// `path` may leave parts open: "/game/scene/{id}/enter". `fields` lists what may come and of which kind:
// i integer of 32 bits, s text, b true or false, l list, j anything; "?" after it when it may be missing: "taskId i,
// clientEventId s?". A request with a clientEventId is answered once, and the same again for the next hours; `again`
// names a flag that is then set. `EachCounts` is for those that may as well happen twice.
constexpr std::string_view EachCounts = "-";
struct Endpoint {
    std::string_view method, path, fields;
    json::value (*answer)(Call&);
    std::string_view again = "";
};

// The domains, one table each.
std::span<const Endpoint> ProfileEndpoints();
std::span<const Endpoint> NoticesEndpoints();
std::span<const Endpoint> TasksEndpoints();
std::span<const Endpoint> StoryEndpoints();
std::span<const Endpoint> FriendEndpoints();
std::span<const Endpoint> FriendGiftEndpoints();
std::span<const Endpoint> FriendCatalogEndpoints();
std::span<const Endpoint> PromotionEndpoints();
std::span<const Endpoint> ChatEndpoints();
std::span<const Endpoint> TrainingEndpoints();
std::span<const Endpoint> TeamEndpoints();
std::span<const Endpoint> BagEndpoints();
std::span<const Endpoint> EnergyEndpoints();
std::span<const Endpoint> ShopEndpoints();
std::span<const Endpoint> EquipmentEndpoints();
std::span<const Endpoint> FashionEndpoints();
std::span<const Endpoint> AchievementsEndpoints();
std::span<const Endpoint> MapEndpoints();
std::span<const Endpoint> SigninEndpoints();
std::span<const Endpoint> MailEndpoints();
std::span<const Endpoint> LeaderboardEndpoints();
std::span<const Endpoint> DrawEndpoints();
std::span<const Endpoint> DessertShopEndpoints();
std::span<const Endpoint> GmEndpoints();

inline auto Domains() {
    return std::array{ProfileEndpoints(),      NoticesEndpoints(),    TasksEndpoints(),         StoryEndpoints(),
                      FriendEndpoints(),       FriendGiftEndpoints(), FriendCatalogEndpoints(), PromotionEndpoints(),
                      ChatEndpoints(),         TrainingEndpoints(),   TeamEndpoints(),          BagEndpoints(),
                      EnergyEndpoints(),       ShopEndpoints(),       EquipmentEndpoints(),     FashionEndpoints(),
                      AchievementsEndpoints(), MapEndpoints(),        SigninEndpoints(),        MailEndpoints(),
                      LeaderboardEndpoints(),  DrawEndpoints(),       DessertShopEndpoints(),   GmEndpoints()};
}

// One page of a list, counted from 1, as every paged answer has it.
json::object Page(const json::array& all, long long number, long long size);

// What a player is told over HTTP.
struct Answer {
    int status = 200;
    json::object body;
};
Answer Succeed(const World& world, json::value data);
Answer Refuse(const World& world, const Refusal& refusal);

// A player's request, from the endpoint that it fits to its answer. A refusal leaves the player as he was.
Answer Play(World& world, Player& player, const std::string& accessToken, std::string_view method,
            const std::string& path, Fields& fields);

// `fields` checked against an endpoint's list: nothing, or the rejection.
std::optional<Answer> Check(std::string_view expected, const Fields& fields);

// Fills `fields` with the open parts when the path fits the pattern.
bool Matches(std::string_view pattern, std::string_view path, Fields& fields);

// Percent escapes undone; a "+" stands for a blank in queries only.
std::string Unescape(std::string_view text, bool inQuery = false);

}  // namespace localserver
