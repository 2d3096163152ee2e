#pragma once

#include "localserver/wire/Protocol.h"

// The way in: a login waits until the account's owner approves it on a page of his own, then the game gets a pair of
// tokens, and for the refresh token the next pair. The answer may get lost or come twice, so both work until one of the
// pairs that they gave is used; then they have ended, and so have the other pairs.
namespace localserver {

// An endpoint for players who are not in yet. Its answer's fields lie flat beside the envelope's.
struct EntryEndpoint {
    std::string_view method, path, fields;
    json::object (*answer)(World&, const Fields&);
};
std::span<const EntryEndpoint> EntryEndpoints();

// The player whom an access token belongs to, or none.
Player* Authorise(World& world, std::string_view accessToken);

// "waiting" logins become "approved" or "refused". False when there is none of that id.
bool Decide(World& world, std::string_view sessionId, bool approved);

// Takes the token's session away, or everybody's access tokens before their time.
void LogOut(World& world, std::string_view accessToken);
void ExpireTokens(World& world);

}  // namespace localserver
