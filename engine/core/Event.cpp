#include "core/Event.h"

#include "core/Log.h"

namespace engine {

void ReportListenerError() noexcept {
    try {
        throw;
    } catch (const std::exception& error) {
        Log::Error("[Engine] a call failed: {}", error.what());
    } catch (...) {
        Log::Error("[Engine] a call failed with an unknown error");
    }
}

}  // namespace engine
