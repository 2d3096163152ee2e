#include <cstdio>
#include <cstdlib>
#include <exception>
#include <string_view>
#include <vector>

#include "Town/Program.h"
#include "assets/Assets.h"
#include "tour/Tour.h"

// town [--server URL] [--content FOLDER] [--data FOLDER]    plays; with --debug as a developer
// town --look NAME [FILE.png] [--as PHONE]                  draws one screen
// town --tour [ROAD…] [--jobs N]                            walks the roads
// town --look --list, town --tour --list
// town --check-content                                      builds every screen once and tells what is wrong in its
// file Further: --size WxH, --language CODE.
namespace {

struct Command {
    enum { Play, Look, Walk, Check } mode = Play;
    bool lists = false;
    std::vector<std::string> names;
    Town::ProgramOptions options;
    Tour::Wishes wishes;
};

Command Read(int count, char** arguments) {
    Command command;
    for (int i = 1; i < count; ++i) {
        const std::string name = arguments[i];
        const auto value = [&]() -> std::string {
            return i + 1 < count ? arguments[++i] : throw std::invalid_argument(name + " wants a value");
        };
        if (name == "--list")
            command.lists = true;
        else if (name == "--look")
            command.mode = Command::Look;
        else if (name == "--tour")
            command.mode = Command::Walk;
        else if (name == "--check-content")
            command.mode = Command::Check;
        else if (name == "--debug")
            command.options.debug = true;
        else if (name == "--server")
            command.options.server = value();
        else if (name == "--content")
            command.options.content = value();
        else if (name == "--data")
            command.options.data = value();
        else if (name == "--language")
            command.wishes.language = command.options.language = value();
        else if (name == "--as")
            command.wishes.phone = value();
        else if (name == "--jobs")
            command.wishes.jobs = std::atoi(value().c_str());
        else if (glm::ivec2 size; name == "--size" && std::sscanf(value().c_str(), "%dx%d", &size.x, &size.y) == 2)
            command.wishes.screen = command.options.size = size;
        else if (!name.starts_with("--") && (command.mode == Command::Look || command.mode == Command::Walk))
            command.names.push_back(name);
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
    const std::vector<std::string>& names = command.names;
    switch (command.mode) {
        case Command::Walk:
            return command.lists ? (Tour::ListRoads(), true) : Tour::Walk(names, command.wishes);
        case Command::Look:
            if (command.lists || names.empty()) return Tour::ListLooks(), true;
            return Tour::Look(names[0], names.size() > 1 ? names[1] : "build/look.png", command.wishes);
        case Command::Check:
            return CheckContent(command.options);
        case Command::Play:
            break;
    }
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
