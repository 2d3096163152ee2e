#include <cstdlib>

#include "core/CommandLine.h"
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

Command Read(engine::CommandLine line) {
    Command command;
    while (line.Next()) {
        if (line.Is("--list"))
            command.lists = true;
        else if (line.Is("--look"))
            command.looks = true;
        else if (line.Is("--as"))
            command.wishes.phone = line.Value();
        else if (line.Is("--jobs"))
            command.wishes.jobs = std::atoi(line.Value().c_str());
        else if (line.Is("--language"))
            command.wishes.language = line.Value();
        else if (line.Is("--size"))
            command.wishes.screen = line.Size();
        else if (!line.Word().starts_with("--"))
            command.names.push_back(line.Word());
        else
            line.Refuse();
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
    return engine::RunProgram("tour", [&] { return Obey(Read({count, arguments})); });
}
