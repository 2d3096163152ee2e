/*
 * Hands out ordered troubles first come, first served: the earliest of the wanted kind whose path
 * is "*" or matches the call.
 */
#include "localserver/Troubles.h"

#include "localserver/wire/Protocol.h"

namespace localserver {

std::optional<Trouble> Troubles::Take(Trouble::Kind kind, const std::string& path) {
    for (auto trouble = waiting.begin(); trouble != waiting.end(); ++trouble) {
        Fields open;
        if (trouble->kind != kind || (trouble->path != "*" && !Matches(trouble->path, path, open))) continue;
        // Copied before the countdown, because the erase destroys the element.
        Trouble taken = *trouble;
        if (--trouble->times <= 0) waiting.erase(trouble);
        return taken;
    }
    return std::nullopt;
}

}  // namespace localserver
