#pragma once
#include <string_view>
#include <vector>

namespace engine {

// The roots of all data files that the game may ask for: whoever has said REGISTER_DATA.
const std::vector<std::string_view>& DataClassRoots();

}  // namespace engine
