#pragma once
#include <string>
#include <vector>

#include "ReZazerove/Engine.h"
#include "core/Component.h"
#include "core/Node.h"

namespace Boot {
using namespace ReZazerove;

// Puts one background behind all screens. It stays as it is through all scenes that have this component.
class GlobalBackgroundBootstrap : public Component {
public:
    DESCRIBE(GlobalBackgroundBootstrap, Component, resourcePath, dontDestroyOnLoad)

protected:
    void OnCreated() override;

private:
    std::string resourcePath = "Background";  // a screen file
    bool dontDestroyOnLoad = true;
};

// Shows one of several things, another one each time.
class RandomOne : public Component {
public:
    DESCRIBE(RandomOne, Component, objects)

protected:
    void OnFirstFrame() override;

private:
    std::vector<Ref<Node>> objects;
};

}  // namespace Boot
