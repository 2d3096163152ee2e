#pragma once
#include <filesystem>
#include <string>
#include <vector>

// What the roads leave behind, a folder each: pictures, the game's log and the player's complaints.
namespace Tour::Album {

constexpr const char* LogFile = "log.txt";

void Complain(const std::filesystem::path& road, std::string complaint);
std::vector<std::string> Complaints(const std::filesystem::path& road);
std::vector<std::filesystem::path> Pictures(const std::filesystem::path& road);  // in order

// One page that shows all roads below the folder. Returns its file.
std::filesystem::path WriteIndex(const std::filesystem::path& folder);

}  // namespace Tour::Album
