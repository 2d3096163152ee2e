#pragma once
#include <atomic>
#include <thread>

#include "core/WorkerPool.h"
#include "graphics/Bitmap.h"
#include "graphics/Sprite.h"
#include "graphics/Texture.h"

namespace engine {

// A picture that a worker has until it may arrive.
class LatePicture {
public:
    LatePicture() {
        workers.Run([this] { mayBegin.wait(false); });
        texture = Texture::DecodedBy(workers, "late", [] { return EncodePng(Bitmap({1, 1}, Color())); }, {1, 1});
    }
    ~LatePicture() { Arrive(); }
    void Arrive() {
        mayBegin = true;
        mayBegin.notify_one();
        while (texture->IsOnItsWay()) std::this_thread::yield();
    }
    // Nor has anybody this sprite until then.
    void Delay(const SpriteRef& sprite) {
        delayed = std::const_pointer_cast<Sprite>(sprite);
        delayed->texture = texture;
    }
    std::shared_ptr<Texture> texture;

private:
    std::shared_ptr<Sprite> delayed;
    std::atomic<bool> mayBegin = false;
    WorkerPool workers{1};
};

}  // namespace engine
