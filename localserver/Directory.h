#pragma once

#include <filesystem>
#include <optional>
#include <set>

#include "localserver/wire/Protocol.h"
#include "localserver/wire/Sockets.h"

namespace localserver {

// What the game downloads before and beside its play: the list of published files with their addresses, the files
// themselves, and the manifest that can stop the game for maintenance or an update.
class Directory {
public:
    explicit Directory(std::filesystem::path folder) : folder(std::move(folder)) {}

    // The answer of "/game/resource/folder"; `host` is where the asker reached this server.
    json::object List(const Fields& fields, const std::string& server, Time now) const;

    // A file below "/files/", by the path behind it; whole, or the part that a Range header asks for.
    Reply Fetch(std::string_view path, const Fields& query, std::string_view range, Time now) const;
    // Where a film of the remote catalog can be streamed from, without the host.
    static std::string FilmAddress(const std::string& name);

    std::string maintenance;  // message, or empty when the game is open
    std::string updateMessage, updateUrl;
    std::set<std::string> hidden;  // file names that the list leaves out
    Time lifetime = 0;             // seconds that addresses work for; 0: for good

private:
    std::string Manifest() const;

    std::filesystem::path folder;
};

}  // namespace localserver
