#pragma once

#include <string>
#include <vector>

namespace content {

// The pairs of characters that stand side by side within the words of these texts: "现在交叉…", sorted.
std::string WordPairs(const std::vector<std::string>& texts);

}  // namespace content
