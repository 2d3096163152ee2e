#pragma once
#include <map>
#include <string>
#include <vector>

namespace Tour {

// What an eye finds wrong with the hands that point on the screen as it is now, a sentence each: two of them, a finger
// off the screen or on nothing that takes a tap, words over the thing that they speak about.
std::vector<std::string> FaultsOfHands();

// Tells of what lasts long enough to be noticed, once.
class HandWatch {
public:
    // After each frame. The sentences that have just become worth a complaint.
    std::vector<std::string> Look(double now);

private:
    static constexpr double Noticed = 0.12;  // seconds
    std::map<std::string, double> since;     // of what is wrong now
    std::map<std::string, int> told;
};

}  // namespace Tour
