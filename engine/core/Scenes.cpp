#include "core/Scenes.h"

#include <stdexcept>

#include "core/Application.h"
#include "core/Log.h"

namespace engine {

std::shared_ptr<SceneLoad> Scenes::Load(const std::string& name, bool mayActivate) {
    Builder made = source ? source(name) : nullptr;
    if (!made) throw std::invalid_argument("no scene is called " + name);
    if (coming) {
        coming->error = "replaced by " + name;
        coming->done = true;
    }
    builder = std::move(made);
    coming = std::make_shared<SceneLoad>(SceneLoad{.name = name, .mayActivate = mayActivate, .error = {}});
    return coming;
}

// The order is a promise: music, panels and loading masks of both scenes lean on it.
void Scenes::Step() {
    if (!coming) return;
    coming->progress = 0.9f;
    if (!coming->mayActivate) return;
    shown = std::exchange(coming, nullptr);
    const Builder build = std::exchange(builder, nullptr);

    // Put together apart, where none of its hooks runs yet: a broken scene leaves the present one standing.
    auto root = std::make_unique<Node>(shown->name);
    try {
        build(*root);
    } catch (const std::exception& error) {
        shown->error = error.what();
        return Log::Error("[Scenes] {} is broken: {}", shown->name, error.what());
    }

    const std::string old = std::exchange(active, "");
    application.world.ReplaceScene("");
    if (!old.empty()) unloaded(old);
    application.world.Flush();

    active = shown->name;
    application.world.ReplaceScene(active);
    application.world.Scene().AddChild(std::move(root));
    loaded(active);
}

void Scenes::AfterFirstFrames() {
    if (!shown) return;
    shown->progress = 1;
    shown->done = true;
    shown.reset();
}

}  // namespace engine
