#pragma once
#include <optional>
#include <string>

#include "MainGame/MainGame.h"

namespace engine {
class Node;
class ScrollView;
}  // namespace engine
namespace ReZazerove {
class GuideAnchor;
}

// Lets guides point at the cells of a list, which show one thing after another.
namespace MainGame::GuideItemAnchorUtility {

GuideAnchor* FindAnchor(Node* target);
// Known under this id whenever the node is active. An empty id clears it, and gives none.
GuideAnchor* EnsureAnchor(Node* target, const std::string& anchorId);
void ClearAnchor(Node* target);
// None as well when another node has taken the id.
std::optional<std::string> TryGetRegisteredAnchorId(Node* target);

// Brings `target` as near to the middle of a vertical list as that goes. False when it is not in the list.
bool ScrollToCenter(ScrollView* scrollView, Node* target, float seconds = 0.3f);

}  // namespace MainGame::GuideItemAnchorUtility
