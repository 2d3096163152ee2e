#pragma once
#include <string>

namespace engine {
class Application;
class Renderer;
class ShaderLibrary;
}  // namespace engine

namespace Boot {

constexpr const char* GameName = "午后小镇";
constexpr const char* FirstScene = "BootScene";

struct Surroundings {
    std::string content;   // the folder of the built content
    std::string data;      // where saves and downloads go
    std::string server;    // address of the game server; empty: the packaged profile's
    std::string language;  // as if the player had chosen it; empty: as he did before
    bool debug = false;    // a developer's run: the debug flag is on, and the gate to the tools is open
};

// Makes the game of a fresh application that has its device: content, screens, scenes, saves and the server's address.
// The program, the tour and the tests all begin with this, and go on by loading FirstScene.
void Assemble(engine::Application& application, engine::ShaderLibrary& shaders, const Surroundings& surroundings);

// Whether a frame drawn now would look otherwise than the last.
bool NeedsDrawing(engine::Renderer& renderer);
// Begins a frame of the renderer and draws all that is to be seen. Ending it is the caller's.
void DrawGame(engine::Renderer& renderer);

}  // namespace Boot
