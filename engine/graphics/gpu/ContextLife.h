#pragma once
#include <cstdint>
#include <memory>
#include <mutex>
#include <utility>
#include <vector>

namespace engine {

// One life of the GL context: from its creation until the system takes it away. Every GPU object is known by a
// GpuName, which remembers the life in which it was made and counts for nothing in the next one, so its owner makes
// it again from its description at the next use. That is all that a lost context takes.
class ContextLife {
public:
    enum class Kind : uint8_t { Texture, Buffer, VertexArray, Framebuffer, Renderbuffer, Program };
    using Names = std::vector<std::pair<Kind, unsigned>>;

    // Owners may go at any moment and on any thread; the renderer deletes what they had at its next frame.
    void Discard(Kind kind, unsigned name) {
        std::lock_guard lock(mutex);
        discarded.emplace_back(kind, name);
    }
    void TakeDiscarded(Names& into) {
        into.clear();
        std::lock_guard lock(mutex);
        into.swap(discarded);
    }

private:
    std::mutex mutex;
    Names discarded;
};

class GpuName {
public:
    GpuName() = default;
    GpuName(const std::shared_ptr<ContextLife>& life, ContextLife::Kind kind, unsigned name)
        : life(life), kind(kind), name(name) {}
    GpuName(GpuName&& other) noexcept { *this = std::move(other); }
    GpuName& operator=(GpuName&& other) noexcept {
        std::swap(life, other.life);
        std::swap(kind, other.kind);
        std::swap(name, other.name);
        return *this;
    }
    ~GpuName() {
        if (life) life->Discard(kind, name);
    }

    // 0: must be made (again).
    unsigned In(const std::shared_ptr<ContextLife>& now) const { return life == now ? name : 0; }

private:
    std::shared_ptr<ContextLife> life;
    ContextLife::Kind kind = {};
    unsigned name = 0;
};

}  // namespace engine
