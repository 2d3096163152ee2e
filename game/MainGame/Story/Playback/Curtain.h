#pragma once
#include "MainGame/MainGame.h"
#include "core/Node.h"

// The last picture of a film or a story stays over all until the story that follows stands whole behind it, or the town
// would flash by between the two. When none follows it fades at once.
namespace MainGame::Curtain {

void Hold(Ref<Node> picture);  // which goes in the end
void HoldCopy(const Node& picture);
bool IsDown();

}  // namespace MainGame::Curtain
