/*
 * Turns a shader's text file into vertex and fragment sources plus a list of its properties, and
 * keeps one result per name. A lookup that misses the cache runs the parser, which walks the file
 * line by line, follows includes recursively and appends to the new shader as it goes. Errors in
 * the text travel as exceptions up to that lookup, which logs them and marks the shader broken. No
 * GLSL is compiled here.
 */
#include "graphics/gpu/Shader.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <fstream>
#include <set>
#include <sstream>
#include <stdexcept>

#include "core/Log.h"
#include "graphics/gpu/Program.h"

namespace engine {

// Splits a file into its two stages. Every piece is preceded by a #line with the number of its file, so that the
// compiler's complaints lead back to the text: "0:12" is line 12 of the shader itself, "1:…" of its first include.
struct ShaderLibrary::Parser {
    enum Stage { Both, Vertex, Fragment };
    const Read& read;
    Shader& shader;
    // Shared by the whole recursion. Its size also numbers the files: the shader itself makes it 1
    // and gets number 0, its first include gets 1.
    std::set<std::string> included = {};

    void Add(const std::string& file, Stage outer) {
        // Entered before the file is read, so files that include each other come to an end. A
        // repeated include adds nothing, even under the other stage.
        if (!included.insert(file).second) return;
        const size_t number = included.size() - 1;
        std::string text;
        if (!read(file + ".glsl", text)) throw std::runtime_error(fmt::format("there is no file \"{}.glsl\"", file));

        // Local to this file: a #vertex inside an include ends with it, and the includer goes on
        // in its own stage.
        Stage stage = outer;
        std::istringstream lines(text);
        std::string line;
        // Takes `stage` by reference, so after a switch the mark lands in the new stage.
        const auto mark = [&](int next) { Emit(stage, fmt::format("#line {} {}", next, number)); };
        mark(1);
        for (int at = 1; std::getline(lines, line); ++at) {
            std::istringstream words(line);
            std::string first;
            words >> first;
            if (first == "#vertex" || first == "#fragment") {
                stage = first == "#vertex" ? Vertex : Fragment;
                // The directive itself isn't emitted, so the next text is one line further down. A
                // #property needs no mark, as one declaration replaces one line.
                mark(at + 1);
            } else if (first == "#include") {
                std::string other;
                words >> other;
                Add(other, stage);
                mark(at + 1);
            } else if (first == "#property") {
                Emit(stage, Declare(words, fmt::format("{}.glsl, line {}", file, at)));
            } else {
                Emit(stage, line);
            }
        }
    }

    void Emit(Stage stage, const std::string& line) {
        if (stage != Fragment) shader.vertexSource += line + '\n';
        if (stage != Vertex) shader.fragmentSource += line + '\n';
    }

    std::string Declare(std::istringstream& words, const std::string& place) {
        std::string type, equals;
        ShaderProperty property;
        words >> type >> property.name;
        // "_Tints[4]" becomes the name "_Tints" with a count of 4. A count that isn't a number
        // reads as 0 and is refused below.
        if (const size_t bracket = property.name.find('['); bracket != std::string::npos) {
            property.count = std::atoi(property.name.c_str() + bracket + 1);
            property.name.resize(bracket);
        }
        property.id = PropertyId(property.name);
        if (property.name.empty() || property.count < 1 || shader.Find(property.id))
            throw std::runtime_error(place + ": a property needs a name of its own");

        const char* glsl = nullptr;
        if (type == "float") property.type = ShaderProperty::Type::Float, glsl = "float";
        if (type == "vector" || type == "color") property.type = ShaderProperty::Type::Vector, glsl = "vec4";
        if (type == "texture") property.type = ShaderProperty::Type::Texture, glsl = "sampler2D";
        if (!glsl) throw std::runtime_error(fmt::format("{}: \"{}\" is no type of property", place, type));

        // Swallowed unchecked, so the sign must stand apart from the value by a space.
        words >> equals;
        if (property.type == ShaderProperty::Type::Texture) {
            if (!(words >> property.defaultTexture)) property.defaultTexture = "white";
        } else {
            const size_t floats = property.type == ShaderProperty::Type::Float ? 1 : 4;
            float value = 0;
            while (property.defaults.size() < floats && words >> value) property.defaults.push_back(value);
            // Missing numbers become 0: a vector with "= 1 0.5" gets 1, 0.5, 0, 0. In an array
            // only the first element can have defaults.
            property.defaults.resize(floats * property.count);
        }
        const std::string array = property.count > 1 ? fmt::format("[{}]", property.count) : "";
        std::string line = fmt::format("uniform highp {} {}{};", glsl, property.name, array);
        // One more than the highest slot in use: "_MainTex2" alone gives 3. Other names yield -1
        // and so leave it alone.
        shader.pictures = std::max(shader.pictures, Shader::PictureOf(property.id) + 1);
        shader.properties.push_back(std::move(property));
        return line;
    }
};

Shader::Shader() = default;
Shader::~Shader() = default;

int Shader::PictureOf(PropertyId id) {
    // The position in this list is the slot number.
    constexpr std::array<PropertyId, MostPictures> Names = {"_MainTex",  "_MainTex1", "_MainTex2",
                                                            "_MainTex3", "_MainTex4", "_MainTex5"};
    const auto found = std::ranges::find(Names, id);
    return found == Names.end() ? -1 : static_cast<int>(found - Names.begin());
}

const ShaderProperty* Shader::Find(PropertyId id) const {
    const auto found = std::ranges::find(properties, id, &ShaderProperty::id);
    return found == properties.end() ? nullptr : &*found;
}

ShaderLibrary::ShaderLibrary(const std::string& folder)
    : read([folder](const std::string& path, std::string& text) { return ReadFile(folder + "/" + path, text); }) {}

bool ShaderLibrary::ReadFile(const std::string& path, std::string& text) {
    std::ifstream file(path, std::ios::binary);
    // A missing file leaves the text empty, so only the result tells it from an empty one.
    text.assign(std::istreambuf_iterator<char>(file), {});
    return file.is_open();
}

std::shared_ptr<Shader> ShaderLibrary::Find(std::string_view name) {
    if (const auto found = shaders.find(name); found != shaders.end()) return found->second;
    const std::shared_ptr<Shader> shader(new Shader);
    shader->name = name;
    try {
        Parser{read, *shader}.Add(shader->name, Parser::Both);
    } catch (const std::runtime_error& error) {
        Log::Error("[Shader] \"{}\" can't be used: {}", name, error.what());
        shader->broken = true;
    }
    // Broken shaders are kept too, so their error is logged once and callers never get null.
    return shaders.emplace(shader->name, shader).first->second;
}

}  // namespace engine
