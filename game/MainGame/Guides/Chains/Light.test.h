#pragma once
#include "GameStage/GameStage.h"
#include "MainGame/Common/NodeSearch.h"
#include "ui/Canvas.h"
#include "ui/Interface.h"
#include "ui/widgets/Image.h"

namespace MainGame {

// How much of the light on the page, or on a window, comes through the dark of all that lies above it.
inline float LightOn(GameStage& stage, const Node* window = nullptr) {
    constexpr Color Ink{0x2F, 0x2E, 0x4D, 0};
    float light = 1;
    for (const Element* element : stage.Ui().Order()) {
        if (window && element->node.IsBelow(*window)) light = 1;
        const auto* sheet = dynamic_cast<const Image*>(element);
        if (!sheet || sheet->color.WithAlpha(0) != Ink || sheet->color.alpha == 255 ||
            !ScreenBox(sheet->node).Contains({8, 8}))
            continue;
        float alpha = static_cast<float>(sheet->color.alpha) / 255;
        for (const Node* node = &sheet->node; node; node = node->Parent())
            if (const auto* group = node->Get<CanvasGroup>()) alpha *= group->Alpha();
        light *= 1 - alpha;
    }
    return light;
}

}  // namespace MainGame
