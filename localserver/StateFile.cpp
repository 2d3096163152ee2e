/*
 * Loads the state from a JSON file and saves it there again. Read takes text only if it parses and
 * holds an array of players, then converts it and has Mend correct values out of range. Write
 * fills a draft beside the file, flushes it and renames it over the old one, so that a crash
 * leaves either the old text or the new. The text last written is remembered, and an equal one is
 * not written again.
 */
#include "localserver/StateFile.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <fstream>
#include <sstream>

namespace localserver {

namespace {

bool WriteAll(int file, std::string_view content) {
    while (!content.empty()) {
        // One write may take less than it is offered: of 10 bytes perhaps 6, and the next turn
        // offers the other 4.
        const ssize_t count = write(file, content.data(), content.size());
        if (count < 0) return false;
        content.remove_prefix(static_cast<std::size_t>(count));
    }
    return true;
}

// Files are mended by hand, too. What the rules rely on without looking must hold.
void Mend(State& state) {
    for (Player& player : state.players)
        for (Relation& relation : player.relations) {
            relation.zone = std::clamp(relation.zone, 0, 2);
            relation.status = std::clamp(relation.status, 0, 2);
        }
    std::erase_if(state.sessions, [&](const Session& session) {
        return std::ranges::count(state.players, session.playerId, &Player::id) == 0;
    });
}

}  // namespace

void StateFile::Read(State& state) {
    if (path.empty() || !std::filesystem::exists(path)) return;
    std::ifstream file(path);
    std::ostringstream text;
    text << file.rdbuf();
    boost::system::error_code failure;
    json::parse_options limits;
    limits.max_depth *= 2;  // the deepest that a request may hold lies some levels down in here
    const json::value content = json::parse(text.str(), failure, {}, limits);
    if (failure) throw std::runtime_error(path.string() + ": " + failure.message());
    const auto* players = content.is_object() ? content.get_object().if_contains("players") : nullptr;
    if (!players || !players->is_array()) throw std::runtime_error(path.string() + " holds no players");
    FromJson(content, state);
    Mend(state);
}

void StateFile::Write(const State& state) {
    if (path.empty()) return;
    std::string content = json::serialize(ToJson(state));
    if (content == written) return;
    const std::string draft = path.string() + ".new";
    const int file = open(draft.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0600);
    bool isWritten = file >= 0 && WriteAll(file, content) && fsync(file) == 0;
    // close may set errno anew, and the message below is about the first failure.
    const int fault = errno;
    if (file >= 0) close(file);
    errno = fault;
    isWritten = isWritten && rename(draft.c_str(), path.c_str()) == 0;
    if (!isWritten) throw std::runtime_error("cannot write " + path.string() + ": " + std::strerror(errno));
    // Kept only after the rename, so that a failed save is tried again.
    written = std::move(content);
}

}  // namespace localserver
