#pragma once
#include <string_view>
#include <vector>

#include "tour/Player.h"

namespace Tour {

// A script for the player that has announced itself. The list is complete before main begins and never changes.
struct Script {
    enum class Kind { Road, Look };
    Script(Kind kind, std::string_view name, void (*play)(Player&), Options options);
    static std::vector<const Script*> All(Kind kind);  // by name

    Kind kind;
    std::string_view name;
    void (*play)(Player&);
    Options options;
    const Script* next;
};

}  // namespace Tour

#define TOUR_SCRIPT_AT(line, kind, name, ...)                                                                \
    static void Script##line(::Tour::Player& player);                                                        \
    static const ::Tour::Script script##line(::Tour::Script::Kind::kind, name, Script##line, {__VA_ARGS__}); \
    static void Script##line(::Tour::Player& player)
#define TOUR_SCRIPT(line, ...) TOUR_SCRIPT_AT(line, __VA_ARGS__)

// In a *.road.cpp: a road of the tour, walked on a new phone. Options may follow the name.
//
//     ROAD("tall-phone", .screen = {1080, 2400}) { player.LogInAs(Rich).Picture("town"); }
#define ROAD(name, ...) TOUR_SCRIPT(__LINE__, Road, name, __VA_ARGS__)

// In a *.look.cpp or beside the roads: how ./look gets from the town to this screen, where opening the panel of that
// name does not do.
//
//     LOOK("MailDetail") { player.Open("MailWindow").Tap("欢迎来到午后小镇"); }
#define LOOK(name) TOUR_SCRIPT(__LINE__, Look, name, )
