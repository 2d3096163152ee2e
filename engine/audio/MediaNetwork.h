#pragma once
#include <string>
#include <utility>
#include <vector>

namespace engine {

// What the media library is told of the network for films and sounds that it fetches itself: its options, by name. The
// library is one for the process, and so is this. Any thread.
using MediaNetwork = std::vector<std::pair<std::string, std::string>>;
void SetMediaNetwork(MediaNetwork options);

}  // namespace engine
