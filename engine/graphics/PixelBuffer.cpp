#include "graphics/PixelBuffer.h"

#include <cstdlib>
#include <new>

#include "core/Application.h"
#include "core/WorkerPool.h"

namespace engine {

PixelBuffer::PixelBuffer(size_t count)
    : bytes(count ? static_cast<uint8_t*>(std::calloc(count, 1)) : nullptr, {count}) {
    if (count && !bytes) throw std::bad_alloc();
}

// Giving many pages back to the system takes milliseconds, and a scene that ends lets go of all its pictures at once.
void PixelBuffer::Free::operator()(uint8_t* memory) const {
    constexpr size_t Large = 1 << 20;
    if (count < Large || !Application::OnMainThread() || !Application::Exists() || Application::Current().Quitting())
        return std::free(memory);
    Application::Current().Service<WorkerPool>().Run([last = std::shared_ptr<void>(memory, std::free)] {});
}

}  // namespace engine
