#pragma once
#include "MainGame/Core/AuthorityFetch.h"
#include "core/Application.h"
#include "core/Component.h"

namespace MainGame {

// For a screen whose numbers are the day's, once for each: whoever has left it open over night finds the new day there.
inline void RefreshOnReturn(Component& screen, AuthorityFetch& data) {
    Application::Current().focusChanged.Add({&screen, [&](bool hasFocus) {
                                                 if (hasFocus && screen.Running()) data.RefreshFromServer();
                                             }});
}

}  // namespace MainGame
