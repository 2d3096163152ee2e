#include "Town/CheckContent.h"
#include "core/CommandLine.h"

// town [--server URL] [--content FOLDER] [--data FOLDER] [--size WxH] [--language CODE] [--debug]    plays
// town --check-content    reads all content as the game will, and tells what is wrong in which file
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

bool Obey(const Command& command) {
    if (command.checksContent) return Town::CheckContent(command.options);
    Town::Program program(command.options);
    program.Start();
    program.Run();
    return true;
}

}  // namespace

int main(int count, char** arguments) {
    return engine::RunProgram("town", [&] { return Obey(Read({count, arguments})); });
}
