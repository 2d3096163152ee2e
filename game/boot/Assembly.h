#pragma once
#include <memory>
#include <string>

#include "graphics/gpu/Shader.h"

namespace engine {
class Application;
class Files;
class Renderer;
}  // namespace engine

namespace Boot {

constexpr const char* GameName = "午后小镇";
constexpr const char* FirstScene = "BootScene";

struct Surroundings {
    std::shared_ptr<engine::Files> content;  // as it was built: a folder, or whatever their Disk reads
    std::string data;                        // where saves and downloads go
    std::string server;                      // address of the game server; empty: the packaged profile's
    std::string language;                    // as if the player had chosen it; empty: as he did before
    bool debug = false;  // a developer's run: the debug flag is on, and the gate to the tools is open
};

// For the library that Assemble takes.
engine::ShaderLibrary::Read ShadersIn(std::shared_ptr<engine::Files> content);

// Makes the game of a fresh application that has its device: content, screens, scenes, saves and the server's address.
// The program, the tour and the tests all begin with this, and go on by loading FirstScene.
void Assemble(engine::Application& application, engine::ShaderLibrary& shaders, const Surroundings& surroundings);

// Whether a frame drawn now would look otherwise than the last.
bool NeedsDrawing(engine::Renderer& renderer);
// Begins a frame of the renderer and draws all that is to be seen. Ending it is the caller's.
void DrawGame(engine::Renderer& renderer);

}  // namespace Boot
