#include <cstdio>
#include <cstdlib>
#include <exception>
#include <string_view>
#include <vector>

#include "Town/Look.h"
#include "Town/Tour.h"

// town [--server URL]                         plays
// town --look NAME [FILE.png] [--size WxH] [--language CODE]
// town --look --list
// town --tour FOLDER [ROAD…]
// town --check-content                        builds every screen once and tells what is wrong in its file
// Further: --content FOLDER, --data FOLDER.
int main(int count, char** arguments) {
    Town::ProgramOptions options;
    std::string look, file, tour;
    std::vector<std::string> roads;
    enum { Play, Picture, List, Walk, Check } mode = Play;
    for (int i = 1; i < count; ++i) {
        const std::string_view name = arguments[i];
        const auto value = [&]() -> std::string {
            if (i + 1 < count) return arguments[++i];
            std::fprintf(stderr, "town: %s wants a value\n", arguments[i]);
            std::exit(2);
        };
        if (name == "--list")
            mode = List;
        else if (name == "--look")
            mode = Picture;
        else if (name == "--tour")
            mode = Walk, tour = value();
        else if (name == "--check-content")
            mode = Check;
        else if (name == "--server")
            options.server = value();
        else if (name == "--content")
            options.content = value();
        else if (name == "--data")
            options.data = value();
        else if (name == "--language")
            options.language = value();
        else if (name == "--size" && std::sscanf(value().c_str(), "%dx%d", &options.size.x, &options.size.y) == 2)
            continue;
        else if (mode == Walk)
            roads.emplace_back(name);
        else if (mode == Picture && look.empty())
            look = name;
        else if (mode == Picture && file.empty())
            file = name;
        else
            return std::fprintf(stderr, "town: unknown option %s\n", arguments[i]), 2;
    }
    try {
        if (mode == Walk) return Town::RunTour(tour, options, roads) ? 1 : 0;
        if (mode == Check) return Town::CheckContent(options) ? 0 : 1;
        if (mode == List) return Town::ListLooks(options.content), 0;
        if (mode == Picture) return Town::Look(options, look, file.empty() ? "build/look.png" : file) ? 0 : 1;
        Town::Program program(options);
        program.Start();
        program.Run();
        return 0;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "town: %s\n", error.what());
        return 1;
    }
}
