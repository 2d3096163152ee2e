#include "Town/Visitor.h"

// One round of the way that the measurements go, so that a button which goes missing there is missed here.
ROAD("every-screen") {
    player.Expect("comes by itself before its pictures");  // most are opened by name
    Town::Guidebook book;
    book.Follow(player);
    player.server.Change(Rich, DessertRoad::Flourishing);
    player.LogInAs(Rich);
    Town::Visitor(player, book).Round();
}
