#pragma once
#include <glm/vec2.hpp>
#include <optional>
#include <string>
#include <vector>

namespace engine {
class Node;
}

namespace Tour {

class Player;

// What the command line may wish of the tour and of a look.
struct Wishes {
    std::optional<glm::ivec2> screen;  // for all, whatever a road says
    std::string language;
    std::string phone;  // of the account whose data a look shows
    int jobs = 0;       // roads at a time; 0: one for each processor
};

// Walks these roads ("login*" are all that begin so; none are all), each in a process of its own, and prints a line for
// each. Its pictures and its log go to build/tour/ROAD. False when one has a complaint.
bool Walk(const std::vector<std::string>& roads, const Wishes& wishes);
void ListRoads();

// A screen by itself, as its file has it, without the game around it: for a player whose game has not booted. Returns
// what it stands on.
engine::Node& ShowAlone(Player& player, const std::string& screen);

// Draws one screen into a picture: with its sample data, or in the running game of an account. False when it can't.
bool Look(const std::string& name, const std::string& file, const Wishes& wishes);
void ListLooks();

}  // namespace Tour
