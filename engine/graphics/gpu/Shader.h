#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

// A shader property's name as a number, so that setting one costs no text comparison. Constants are hashed by the
// compiler: `constexpr PropertyId WaveTime = "_WaveTime";`
class PropertyId {
public:
    constexpr PropertyId() = default;
    constexpr PropertyId(const char* name) : PropertyId(std::string_view(name)) {}
    constexpr PropertyId(std::string_view name) {
        for (const char letter : name) hash = (hash ^ static_cast<unsigned char>(letter)) * 0x100000001B3;
    }
    auto operator<=>(const PropertyId&) const = default;

private:
    uint64_t hash = 0xCBF29CE484222325;
};

struct ShaderProperty {
    enum class Type : uint8_t { Float, Vector, Texture };  // colours are vectors
    PropertyId id;
    std::string name;
    Type type = Type::Float;
    int count = 1;  // of array elements
    std::vector<float> defaults;
    std::string defaultTexture;  // "white", "black", "clear"
};

// A shader file, content/shaders/NAME.glsl: GLSL ES 3.00 with four kinds of lines of its own.
//
//     #include Interface                      another file's text, once
//     #property float _WaveHeight = 10        declares the uniform and its default; also color, vector, texture,
//     #property vector _Points[48]            and arrays of float and vector, which start as zeros
//     #vertex                                 what follows is for this stage only, up to the next of these lines
//     #fragment                               or the end of the file; text before them is for both
//
// A draw call of the interface holds as many pictures as its shader declares: `_MainTex`, `_MainTex1` … `_MainTex5`.
//
// Interface.glsl (for DrawList) and Mesh.glsl (for meshes and lines) bring the main functions, so that a shader says
// only what colour a pixel has. Compiling is the renderer's business.
class Shader {
public:
    const std::string& Name() const { return name; }
    const std::vector<ShaderProperty>& Properties() const { return properties; }
    const ShaderProperty* Find(PropertyId id) const;
    static constexpr int MostPictures = 6;
    int Pictures() const { return pictures; }
    // Which one of them the property is; below 0 if it is none.
    static int PictureOf(PropertyId id);
    // The library had no sound file of this name, or the GPU's compiler refused it: everything is drawn in pink.
    bool IsFallback() const { return broken; }

    ~Shader();

private:
    friend class ShaderLibrary;
    friend class Gpu;
    Shader();

    std::string name;
    std::vector<ShaderProperty> properties;
    int pictures = 1;
    std::string vertexSource, fragmentSource;
    bool broken = false;
    struct Programs;
    std::unique_ptr<Programs> programs;
};

// Finds shaders by name, each once.
class ShaderLibrary {
public:
    // Reads the file of a path below the shader folder, such as "UI/Default.glsl"; false if there is none.
    using Read = std::function<bool(const std::string& path, std::string& text)>;
    explicit ShaderLibrary(Read read) : read(std::move(read)) {}
    explicit ShaderLibrary(const std::string& folder);
    static bool ReadFile(const std::string& path, std::string& text);

    // Never none: a missing or broken file gives one error in the log and a shader that IsFallback().
    std::shared_ptr<Shader> Find(std::string_view name);

private:
    struct Parser;
    Read read;
    std::map<std::string, std::shared_ptr<Shader>, std::less<>> shaders;
};

}  // namespace engine
