#include <cstdio>
#include <cstdlib>
#include <exception>
#include <stdexcept>

#include "tour/Tour.h"

// The scripted player. He has a program of his own, so that nobody waits for his roads who only wants to play.
//
// tour [ROAD…] [--jobs N]                  walks the roads
// tour --look NAME [FILE.png] [--as PHONE]  draws one screen
// tour --list, tour --look --list          Further: --size WxH, --language CODE.
namespace {

struct Command {
    bool looks = false, lists = false;
    std::vector<std::string> names;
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
            command.looks = true;
        else if (name == "--as")
            command.wishes.phone = value();
        else if (name == "--jobs")
            command.wishes.jobs = std::atoi(value().c_str());
        else if (name == "--language")
            command.wishes.language = value();
        else if (glm::ivec2 size; name == "--size" && std::sscanf(value().c_str(), "%dx%d", &size.x, &size.y) == 2)
            command.wishes.screen = size;
        else if (!name.starts_with("--"))
            command.names.push_back(name);
        else
            throw std::invalid_argument("unknown option " + name);
    }
    return command;
}

bool Obey(const Command& command) {
    const std::vector<std::string>& names = command.names;
    if (!command.looks) return command.lists ? (Tour::ListRoads(), true) : Tour::Walk(names, command.wishes);
    if (command.lists || names.empty()) return Tour::ListLooks(), true;
    return Tour::Look(names[0], names.size() > 1 ? names[1] : "build/look.png", command.wishes);
}

}  // namespace

int main(int count, char** arguments) {
    try {
        return Obey(Read(count, arguments)) ? 0 : 1;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "tour: %s\n", error.what());
        return 1;
    }
}
