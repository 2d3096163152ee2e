#pragma once
#include <string>

#include "MainGame/MainGame.h"

namespace MainGame {

// What there is to do when the main line is over, and which anchor leads there.
struct Afterword {
    std::string text, anchorId;

    static Afterword Find();
    static bool IsThereALetter();  // unread, with the town's thanks
};

}  // namespace MainGame
