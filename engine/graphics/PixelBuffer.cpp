#include "graphics/PixelBuffer.h"

#include <sys/mman.h>

#include <cstdlib>
#include <new>
#include <vector>

#include "core/Application.h"
#include "core/WorkerPool.h"

namespace engine {
namespace {

constexpr size_t Large = 128 << 10;
constexpr size_t Huge = 4 << 20;  // comes straight from the system: the allocator would clear what it had used before

void* Take(size_t count) {
    if (count < Huge) return std::calloc(count, 1);
    void* pages = mmap(nullptr, count, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    return pages == MAP_FAILED ? nullptr : pages;
}

void GiveBack(void* memory, size_t count) {
    if (count < Huge) return std::free(memory);
    munmap(memory, count);
}

// Giving many pages back to the system takes milliseconds, and a scene that ends lets go of all its pictures at once.
// A worker does it, after that frame: meanwhile he would hold the allocator's locks against the rest of the scene.
class Discarded {
public:
    void Add(void* memory, size_t count) {
        if (waiting.empty()) Application::Current().Post([this] { HandOver(); });
        waiting.emplace_back(memory, [count](void* last) { GiveBack(last, count); });
    }

private:
    void HandOver() {
        Application::Current().Service<WorkerPool>().Run([last = std::exchange(waiting, {})] {});
    }

    std::vector<std::shared_ptr<void>> waiting;
};

}  // namespace

PixelBuffer::PixelBuffer(size_t count) : bytes(count ? static_cast<uint8_t*>(Take(count)) : nullptr, {count}) {
    if (count && !bytes) throw std::bad_alloc();
}

void PixelBuffer::Free::operator()(uint8_t* memory) const {
    if (count < Large || !Application::OnMainThread() || !Application::Exists() || Application::Current().Quitting())
        return GiveBack(memory, count);
    Application::Current().Service<Discarded>().Add(memory, count);
}

}  // namespace engine
