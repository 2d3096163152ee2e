#pragma once
#include <array>
#include <glm/vec2.hpp>
#include <memory>
#include <string>

#include "boot/WholeFrames.h"
#include "core/Application.h"
#include "device/Memory.h"
#include "device/SystemEvents.h"
#include "graphics/Window.h"
#include "graphics/gpu/Renderer.h"
#include "graphics/gpu/Shader.h"
#include "storage/Files.h"
#include "ui/Interface.h"

namespace Town {

struct ProgramOptions {
    glm::ivec2 size{540, 960};
    bool offscreen = false;  // no window, no sound device: pictures are read back
    std::shared_ptr<engine::Files> content = std::make_shared<engine::Files>("build/content");
    std::string data;      // where saves go; empty: the system's usual place
    std::string server;    // address of the game server; empty: the packaged profile's
    std::string language;  // empty: as chosen before
    bool debug = false;    // with the consoles and the developers' tools
};

// The game on this machine: one application with its window, sound, device and content.
class Program {
public:
    explicit Program(const ProgramOptions& options);
    ~Program();

    void Start();  // loads the first scene
    void Frame();
    void Run();  // until the player closes it
    // A frame is not drawn while the game is hidden, nor when it would look like the one before. One that lacks a
    // picture is not shown, and does not count.
    uint64_t FramesDrawn() const { return framesDrawn; }
    // Whether the player sees everything as it is now: no frame is kept back for a picture that is still on its way.
    bool IsUpToDate() const { return framesDrawn > 0 && !wholeFrames.IsKeepingBack(); }

private:
    void Draw();
    double SecondsToNextFrame();

    engine::HeapReserve reserve;
    ProgramOptions options;
    engine::Window window;
    engine::ShaderLibrary shaders;
    engine::Renderer renderer;
    engine::Files data;

public:
    // Ends before the window that it draws in.
    engine::Application application;
    engine::Interface& ui;

private:
    engine::SystemEvents events;
    Boot::WholeFrames wholeFrames;
    uint64_t framesDrawn = 0;

    // Real times, for the pace.
    double lastMotion = 0, lastBeat = 0, lastDrawn = 0;
    std::array<double, 4> drawnOffBeat{};  // the last few, in turn
    size_t oldestOffBeat = 0;
    uint64_t framesSeen = 0;
};

}  // namespace Town
