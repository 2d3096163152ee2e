// What players get: the game alone, without the tour and the server that the other program brings for developers.
#include "Town/Program.h"
#include "core/CommandLine.h"

int main() {
    return engine::RunProgram("town", [] {
        Town::Program program({.size = {1080, 1920}});
        program.Start();
        program.Run();
        return true;
    });
}
