#pragma once
#include "MainGame/MainGame.h"
#include "core/Event.h"

namespace MainGame {

enum class Arrival { OnItsWay, Late, There };

// What a screen waits for: the server's word on something, or a table. What nobody knows yet is not empty.
class Arriving {
public:
    virtual ~Arriving() = default;
    virtual Arrival Where() const = 0;
    virtual void AskFor() = 0;  // also again
    Event<> arrivalChanged;     // perhaps
};

}  // namespace MainGame
