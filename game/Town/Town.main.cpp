#include <cstdio>

#include "Town/Program.h"
#include "assets/Assets.h"
#include "core/CommandLine.h"

// town [--server URL] [--content FOLDER] [--data FOLDER] [--size WxH] [--language CODE] [--debug]    plays
// town --check-content    builds every screen once and tells what is wrong in its file
namespace {

struct Command {
    bool checksContent = false;
    Town::ProgramOptions options;
};

Command Read(engine::CommandLine line) {
    Command command;
    while (line.Next()) {
        if (line.Is("--check-content"))
            command.checksContent = true;
        else if (line.Is("--debug"))
            command.options.debug = true;
        else if (line.Is("--server"))
            command.options.server = line.Value();
        else if (line.Is("--content"))
            command.options.content = std::make_shared<engine::Files>(line.Value());
        else if (line.Is("--data"))
            command.options.data = line.Value();
        else if (line.Is("--language"))
            command.options.language = line.Value();
        else if (line.Is("--size"))
            command.options.size = line.Size();
        else
            line.Refuse();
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
    return engine::RunProgram("town", [&] { return Obey(Read({count, arguments})); });
}
