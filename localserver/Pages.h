#pragma once

#include <deque>
#include <functional>

#include "localserver/World.h"

// The pages for people, in Chinese: the overview, the login approval, new accounts and feedback.
namespace localserver {

// Something that happened, as the overview and the log tell it.
struct Event {
    Time time = 0;
    std::string who, what, outcome;
    bool good = true;
    int times = 1;  // in a row

    bool SameAs(const Event& other) const { return who == other.who && what == other.what && outcome == other.outcome; }
};

std::string OverviewPage(const World& world, const std::deque<Event>& events,
                         const std::function<int(int)>& openChannels, const std::string& maintenance);
std::string ApprovalPage(const World& world);
std::string AccountPage(const World& world);
std::string NoticePage(const World& world, std::string_view path);  // "/game/notice/{id}/page/{language}"
std::string MessagePage(std::string_view title, std::string_view text);

// "138****0001": what others may see of a phone number.
std::string Masked(std::string_view phone);

}  // namespace localserver
