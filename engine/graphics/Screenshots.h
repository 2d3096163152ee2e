#pragma once
#include <functional>
#include <vector>

#include "core/Application.h"
#include "graphics/Bitmap.h"

namespace engine {

// Pictures of the screen, for tools. Whoever draws the game's frames answers. A service.
class Screenshots {
public:
    static Screenshots& Current() { return Application::Current().Service<Screenshots>(); }

    // `use` gets the next frame that is drawn.
    void Take(std::function<void(const Bitmap&)> use) { waiting.push_back(std::move(use)); }

    bool Wanted() const { return !waiting.empty(); }
    void Deliver(const Bitmap& frame) {
        for (const auto& use : std::exchange(waiting, {})) use(frame);
    }

private:
    std::vector<std::function<void(const Bitmap&)>> waiting;
};

}  // namespace engine
