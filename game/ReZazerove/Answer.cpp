/*
 * Puts the line directly before the error's text, so the line must bring its own separator.
 */
#include "ReZazerove/Answer.h"

#include "core/Log.h"

namespace ReZazerove {

void WarnOfCaught(std::string_view line) {
    Log::Warning("{}{}", line, CaughtError());
}

}  // namespace ReZazerove
