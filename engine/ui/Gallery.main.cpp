// Draws a screen of content/screens into a picture: ui.gallery gallery-buttons FILE.png [1080x1920]
#include <cstdio>
#include <fstream>
#include <iterator>

#include "core/Application.h"
#include "core/Template.h"
#include "graphics/Bitmap.h"
#include "graphics/Renderer.h"
#include "graphics/Shader.h"
#include "graphics/Window.h"
#include "testing/ManualTime.h"
#include "ui/Components.h"
#include "ui/Interface.h"

using namespace engine;

int main(int count, char** arguments) {
    if (count < 3) return std::puts("ui.gallery SCREEN FILE.png [WIDTHxHEIGHT]"), 1;
    glm::ivec2 size(1080, 1920);
    // What cannot be parsed keeps its default: "800" alone changes the width and leaves 1920 as
    // the height.
    if (count > 3) std::sscanf(arguments[3], "%dx%d", &size.x, &size.y);
    Window window({.title = "", .size = size, .offscreen = true, .samples = 4});
    ShaderLibrary shaders("content/shaders");
    Renderer renderer(window, shaders);
    ManualTime time;
    // The application runs on this hand-moved clock, so the picture does not depend on how fast
    // the machine is.
    Application application(&time);
    const auto read = [](const std::string& path) -> std::optional<std::string> {
        // The built folder is tried first, so its file wins over one of the same path in the
        // source folder.
        for (const char* folder : {"build/content/", "content/"})
            if (std::ifstream file(folder + path, std::ios::binary); file)
                return std::string(std::istreambuf_iterator<char>(file), {});
        return std::nullopt;
    };
    StartInterface(application, read, &shaders);
    Templates& templates = application.Service<Templates>();
    // Set before a screen is asked for below, since templates get their files through this.
    templates.read = read;
    Interface& ui = application.Service<Interface>();
    ui.drawsAllGlyphs = true;
    ui.SetScreen(size);
    const TemplateRef screen = templates.Screen(arguments[1]);
    if (!screen) return std::printf("there is no screen %s\n", arguments[1]), 1;
    screen->Instantiate(application.world.Scene());
    // Forty steps of a sixtieth are two thirds of a second, in which layout and opening motions
    // can advance before the picture is taken.
    for (int frame = 0; frame < 40; ++frame) {
        time.seconds += 1.0 / 60;
        application.Frame();
    }
    renderer.BeginFrame(0);
    renderer.Clear(Color::Hex(0xFFF6E6));
    ui.Draw(renderer);
    // Read while the frame is still open, after everything is drawn.
    const Bitmap picture = renderer.ReadPixels();
    renderer.EndFrame();
    return SavePng(picture, arguments[2]) ? 0 : 1;
}
