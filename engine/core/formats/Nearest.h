#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace engine {

// Of these names the one that whoever wrote `wrong` may have meant; empty if none is like it.
std::string Nearest(std::string_view wrong, const std::vector<std::string>& names);
// For the end of a complaint: "; did you mean \"Price\"?", or nothing.
std::string Suggest(std::string_view wrong, const std::vector<std::string>& names);

}  // namespace engine
