#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "ReZazeroveUI/Guide/Reach.h"
#include "core/Node.h"
#include "ui/Interface.h"

// What a player makes of the screen as it is now. Nothing here waits or touches.
namespace Tour {

using namespace engine;

Interface& Ui();  // of the game that runs now

// All active nodes that `what` means, in the order of the tree:
//
//     "login"              by name
//     "登录"               else the labels that read so, or else contain it; Chinese stands for its translation, too
//     "MailWindow/close"    each part anywhere below the one before
//     "周以安/gift"        after a text: the nearest around it, as in the same row of a list
std::vector<Node*> FindAll(std::string_view what);
// Of those the one in front: what a finger can reach, else what can be seen, else any. None when there is none.
Node* Find(std::string_view what);

using ReZazerove::IsInSight, ReZazerove::IsVisible, ReZazerove::MiddleOf, ReZazerove::TouchPoint;
bool CanTouch(std::string_view what);

// Whether `shown` contains the Chinese `text`, or the translation of a sentence that does.
bool Says(std::string_view shown, std::string_view text);

// The labels in sight whose text is cut or sticks out, a sentence each. What others wrote (labels without markup) may
// end in "…".
std::vector<std::string> TextsThatDoNotFit();

// Who talks in a story and also stands on the page below it, by his folder of pictures. Empty: nobody.
std::string SeenTwice();

}  // namespace Tour
