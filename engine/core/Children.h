#pragma once
#include "core/World.h"

namespace engine {

// All but the first `kept`. Those of a node that is being destroyed itself go with it.
inline void DestroyChildren(Node& parent, size_t kept = 0) {
    while (!parent.Retired() && parent.Children().size() > kept) Destroy(*parent.Children().back());
}

}  // namespace engine
