#pragma once
#include "MainGame/MainGame.h"
#include "core/Node.h"

namespace MainGame {

// An unseen sheet over the pages and windows, for as long as this lives.
struct BlockedTaps {
    explicit BlockedTaps(Node& parent);
    BlockedTaps(const BlockedTaps&) = delete;
    ~BlockedTaps() { Destroy(sheet.Get()); }
    Ref<Node> sheet;
};

}  // namespace MainGame
