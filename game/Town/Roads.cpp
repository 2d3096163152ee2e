#include <cstdio>
#include <filesystem>

#include "Town/Tour.h"

// The roads that the tour walks.
namespace Town {

using namespace engine;

int RunTour(const std::string& folder, const ProgramOptions&) {
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder);
    std::printf("The pictures are in %s\n", folder.c_str());
    return 0;
}

}  // namespace Town
