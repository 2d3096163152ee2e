#pragma once
#include <functional>
#include <optional>
#include <string>

namespace engine {

class Application;
class ShaderLibrary;

// A file of the content package by its path: "tokens.xml", "textures/interface.webp". Nothing if there is none.
using ReadContent = std::function<std::optional<std::string>(const std::string& path)>;

// Gets an application ready to show screens: takes in the look's
// tokens, fonts and styles and the package's pictures. Without shaders nothing can be drawn, but all else works.
void StartInterface(Application& application, const ReadContent& read, ShaderLibrary* shaders);

}  // namespace engine
