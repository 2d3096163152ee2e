#pragma once
#include <string>

namespace DadaZARA {

class RopeWorld;

// Tells a player whose rope's end has just gone home why it did not stay where he let go of it. Empty if it stayed.
std::string ReturnAdvice(const RopeWorld& world);

}  // namespace DadaZARA
