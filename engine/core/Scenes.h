#pragma once
#include <functional>
#include <memory>
#include <string>

#include "core/Event.h"

namespace engine {

class Application;
class Node;

// A scene on its way. It is built when it is ready and may be shown, within one frame.
struct SceneLoad {
    std::string name;
    bool mayActivate = true;
    float progress = 0;  // 0.9: ready and waiting to be shown
    bool done = false;   // after the first-frame hooks of the new scene, or after a failure
    std::string error;   // empty when all went well; else the scene in play is still the old one
};

// One scene at a time, replaced whole: the old one ends, with all its hooks, before the new one begins.
class Scenes {
public:
    explicit Scenes(Application& application) : application(application) {}

    // Puts the nodes of a scene below `root`. Empty for an unknown name; throws when the scene is broken.
    using Builder = std::function<void(Node& root)>;
    std::function<Builder(const std::string& name)> source;

    // Throws std::invalid_argument for an unknown scene. The change itself comes with a later frame. A newer
    // request replaces one that has not been shown.
    std::shared_ptr<SceneLoad> Load(const std::string& name, bool mayActivate = true);

    const std::string& Active() const { return active; }
    Event<const std::string&> unloaded, loaded;

    void Step();  // the scene phase of a frame
    void AfterFirstFrames();

private:
    Application& application;
    std::shared_ptr<SceneLoad> coming, shown;
    Builder builder;
    std::string active;
};

}  // namespace engine
