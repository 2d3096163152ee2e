#include "core/Event.h"

#include "core/Log.h"

namespace engine {

std::string CaughtError() {
    try {
        throw;
    } catch (const std::exception& error) {
        return error.what();
    } catch (...) {
        return "unknown error";
    }
}

void ReportListenerError() noexcept {
    Log::Error("[Engine] a call failed: {}", CaughtError());
}

}  // namespace engine
