#pragma once
#include <array>
#include <functional>
#include <glm/gtc/matrix_transform.hpp>

#include "graphics/DrawList.h"
#include "graphics/Material.h"
#include "graphics/Texture.h"
#include "graphics/Window.h"
#include "graphics/gpu/Renderer.h"
#include "graphics/gpu/Shader.h"

namespace engine {

// For tests: a real renderer on a small picture, one letter for the colour of each pixel that is looked at.
struct TestSurface {
    explicit TestSurface(bool packedPictures = false)
        : window({.title = "", .size = {64, 64}, .offscreen = true, .samples = 1, .packedPictures = packedPictures}) {}

    Window window;
    ShaderLibrary shaders{"content/shaders"};
    Renderer renderer{window, shaders};
    DrawPool pool;
    DrawList list{pool};
    FrameStatistics cost;

    static constexpr Color Red{255, 0, 0}, Green{0, 255, 0}, Blue{0, 0, 255}, White{};

    static glm::mat4 At(float x, float y, float degrees = 0, float scale = 1) {
        const auto moved = glm::translate(glm::mat4(1), {x, y, 0});
        return glm::scale(glm::rotate(moved, glm::radians(degrees), {0, 0, 1}), glm::vec3(scale));
    }

    // A filled square of this side around the item's own origin.
    DrawItem Square(float side, Color color = {}) const { return Square(side, color, At(32, 32)); }
    DrawItem Square(float side, Color color, const glm::mat4& placement) const {
        DrawMesh mesh;
        mesh.AddQuad(Rect::Around({0, 0}, {side, side}), {{0, 0}, {1, 1}}, color);
        DrawItem item(pool);
        item.SetMesh(mesh);
        item.SetPlacement(placement);
        return item;
    }

    Bitmap Frame(const std::function<void()>& draw) {
        renderer.BeginFrame(0);
        renderer.Clear({0, 0, 0, 255});
        draw();
        Bitmap bitmap = renderer.ReadPixels();
        cost = renderer.EndFrame();
        window.Present();
        return bitmap;
    }
    Bitmap Frame() {
        return Frame([this] { renderer.DrawOverlay(list); });
    }

    // r, g, b, w (white), . (black) or ? at points that are given from the lower left.
    static std::string Colors(const Bitmap& bitmap, std::initializer_list<glm::ivec2> points) {
        std::string letters;
        for (const glm::ivec2 point : points) {
            const Color color = bitmap.At(point.x, bitmap.size.y - 1 - point.y);
            letters += color == Red              ? 'r'
                       : color == Green          ? 'g'
                       : color == Blue           ? 'b'
                       : color == White          ? 'w'
                       : color == Color{0, 0, 0} ? '.'
                                                 : '?';
        }
        return letters;
    }
};

}  // namespace engine
