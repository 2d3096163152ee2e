#include <cstdio>
#include <exception>
#include <string_view>

#include "Town/Program.h"
#include "assets/Assets.h"

// town [--server URL] [--content FOLDER] [--data FOLDER] [--size WxH] [--language CODE] [--debug]    plays
// town --check-content    builds every screen once and tells what is wrong in its file
namespace {

struct Command {
    bool checksContent = false;
    Town::ProgramOptions options;
};

Command Read(int count, char** arguments) {
    Command command;
    for (int i = 1; i < count; ++i) {
        const std::string name = arguments[i];
        const auto value = [&]() -> std::string {
            return i + 1 < count ? arguments[++i] : throw std::invalid_argument(name + " wants a value");
        };
        if (name == "--check-content")
            command.checksContent = true;
        else if (name == "--debug")
            command.options.debug = true;
        else if (name == "--server")
            command.options.server = value();
        else if (name == "--content")
            command.options.content = value();
        else if (name == "--data")
            command.options.data = value();
        else if (name == "--language")
            command.options.language = value();
        else if (glm::ivec2 size; name == "--size" && std::sscanf(value().c_str(), "%dx%d", &size.x, &size.y) == 2)
            command.options.size = size;
        else
            throw std::invalid_argument("unknown option " + name);
    }
    return command;
}

bool CheckContent(Town::ProgramOptions options) {
    options.offscreen = true;
    Town::Program program(options);
    const std::vector<std::string> mistakes = program.application.Service<engine::Assets>().Check();
    for (const std::string& mistake : mistakes) std::fprintf(stderr, "content/%s\n", mistake.c_str());
    return mistakes.empty();
}

bool Obey(const Command& command) {
    if (command.checksContent) return CheckContent(command.options);
    Town::Program program(command.options);
    program.Start();
    program.Run();
    return true;
}

}  // namespace

int main(int count, char** arguments) {
    try {
        return Obey(Read(count, arguments)) ? 0 : 1;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "town: %s\n", error.what());
        return 1;
    }
}
