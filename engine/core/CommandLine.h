#pragma once
#include <cstdio>
#include <exception>
#include <glm/vec2.hpp>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

// The words behind a program's name, one after another. A wrong one is thrown.
//
//     for (CommandLine line(count, arguments); line.Next();) {
//         if (line.Is("--server"))
//             server = line.Value();
//         else
//             line.Refuse();
//     }
class CommandLine {
public:
    CommandLine(int count, char** arguments) : words(arguments + 1, arguments + count) {}

    bool Next() { return ++at < words.size(); }
    const std::string& Word() const { return words[at]; }
    bool Is(std::string_view option) const { return Word() == option; }

    // What follows the option.
    const std::string& Value() {
        if (at + 1 == words.size()) throw std::invalid_argument(Word() + " wants a value");
        return words[++at];
    }
    glm::ivec2 Size() {  // "1080x1920"
        glm::ivec2 size;
        if (std::sscanf(Value().c_str(), "%dx%d", &size.x, &size.y) == 2) return size;
        throw std::invalid_argument(Word() + " is no size such as 1080x1920");
    }
    [[noreturn]] void Refuse() const { throw std::invalid_argument("unknown option " + Word()); }

private:
    std::vector<std::string> words;
    std::size_t at = -1;
};

// The result of `main`: `program` says whether all went well, or throws what its user is to read.
template <class Program>
int RunProgram(const char* name, const Program& program) {
    try {
        return program() ? 0 : 1;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s: %s\n", name, error.what());
        return 1;
    }
}

}  // namespace engine
