#pragma once
#include <memory>
#include <string>
#include <string_view>

#include "graphics/Bitmap.h"
#include "graphics/FrameStatistics.h"
#include "testing/Stage.h"
#include "ui/Interface.h"
#include "ui/Seen.h"
#include "ui/widgets/Control.h"

namespace engine {

// An application with the real look and the real interface, driven by touch. Nodes are found by name or by path among
// what is active; one that is not there fails the test with its name.
class InterfaceStage : public Stage {
public:
    struct Options {
        glm::vec2 screen{1080, 1920};
        bool draws = false;  // with a renderer, for Screenshot
    };
    InterfaceStage() : InterfaceStage(Options()) {}
    explicit InterfaceStage(const Options& options);
    ~InterfaceStage();

    Interface& ui;

    // A screen file, or its text, on a canvas of its own if it brings none.
    Node& Show(const std::string& screen);
    Node& ShowText(const std::string& xml);

    Seen operator[](std::string_view name);
    bool Has(std::string_view name);

    InterfaceStage& Tap(std::string_view name);
    InterfaceStage& TapAt(glm::vec2 point);
    InterfaceStage& Type(std::string_view name, std::string_view text);
    // From the middle of the node, by so many canvas units, within `seconds`.
    InterfaceStage& Drag(std::string_view name, glm::vec2 by, float seconds = 0.2f);
    InterfaceStage& PressDown(std::string_view name);
    InterfaceStage& LiftUp();

    // Draws the present frame, and says what it cost.
    const FrameStatistics& Draw();
    // As the game does it: only when the picture would be another one.
    bool DrawIfChanged();
    // The present frame as a picture; the path may be empty.
    Bitmap Screenshot(const std::string& file = {});

private:
    glm::vec2 Middle(std::string_view name);
    Node& Below();
    struct Display;
    std::unique_ptr<Display> display;
    glm::vec2 finger{0};
};

}  // namespace engine
