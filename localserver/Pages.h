#pragma once

#include <deque>
#include <functional>

#include "localserver/World.h"

// The pages for people, in Chinese and English: the overview, the login approval, new accounts and feedback.
namespace localserver {

// Something that happened, as the overview and the log tell it.
struct Event {
    Time time = 0;
    std::string who, what, outcome;
    bool good = true;
    int times = 1;  // in a row

    bool SameAs(const Event& other) const { return who == other.who && what == other.what && outcome == other.outcome; }
};

struct Words {
    std::string_view chinese, english = {};
};

std::string OverviewPage(const World& world, const std::deque<Event>& events,
                         const std::function<int(int)>& openChannels, const std::string& maintenance);
std::string ApprovalPage(const World& world);
std::string AccountPage(const World& world);
std::string NewAccountPage(std::string_view phone);                 // says that it is there
std::string NoticePage(const World& world, std::string_view path);  // "/game/notice/{id}/page/{language}"
std::string MessagePage(Words title, Words text);

// "138****0001": what others may see of a phone number.
std::string Masked(std::string_view phone);

}  // namespace localserver
