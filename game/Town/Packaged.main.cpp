// What players get: the game alone, without the tour and the server that the other program brings for developers.
#include <cstdio>
#include <exception>

#include "Town/Program.h"

int main() {
    try {
        Town::Program program({.size = {1080, 1920}});
        program.Start();
        program.Run();
        return 0;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}
