#pragma once
#include <string>

#include "core/Node.h"

namespace MatchArrow {
using namespace engine;

// The lives of a round: a row of pictures, of which the first is there already and shows the others their size.
class Hearts {
public:
    // Without both sprites a lost heart is hidden.
    Hearts(Node& row, std::string full, std::string lost) : row(row), full(std::move(full)), lost(std::move(lost)) {}
    bool HasSprites() const { return !full.empty() && !lost.empty(); }

    void Show(int32_t life, int32_t most);
    void Lose(int32_t life);  // the last one of `life` + 1, after Show

private:
    void FadeFull(Node& heart) const;

    Node& row;
    std::string full, lost;
};

}  // namespace MatchArrow
