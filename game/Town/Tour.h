#pragma once
#include <memory>
#include <string>
#include <vector>

#include "Town/Program.h"
#include "ui/Seen.h"

namespace Town {

// A scripted player: looks for things by their name, taps, types, and takes a picture of what he meets. What is not as
// it should be is noted, and the tour goes on where it can.
class Player {
public:
    Player(Program& program, std::string folder, int pictures)
        : program(program), folder(std::move(folder)), pictures(pictures) {}

    // Waits until it can be seen, and used if it is a control. Throws when the time is up: that road ends there.
    engine::TaskOf<engine::Node*> See(std::string name, float seconds = 10);
    engine::Task Gone(std::string name, float seconds = 10);
    engine::Task Tap(std::string name);
    engine::Task Type(std::string name, std::string text);
    engine::Task Wait(float seconds);
    void Check(bool good, const std::string& what);
    // Into the tour's folder, numbered in order.
    engine::Task Picture(std::string name);

    Program& program;
    const std::vector<std::string>& Complaints() const { return complaints; }
    int Pictures() const { return pictures; }

private:
    std::string folder;
    std::vector<std::string> complaints;
    int pictures;
};

// Walks these roads of the game, or all, each against a local server of its own. Returns how many complaints there
// were.
int RunTour(const std::string& folder, const ProgramOptions& options, const std::vector<std::string>& roads = {});

}  // namespace Town
