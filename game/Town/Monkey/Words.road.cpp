/*
 * Checks the game's claims against the server's record. Hear gets every log line the sink passes
 * on and judges those that carry both a fate and request ids; LookAtRewards has to be called while
 * a window is open, and adds up what it shows. Both append to the same text of lies, which stays
 * empty as long as game and server agree.
 */
#include <algorithm>

#include "MainGame/Rewards/GetRareItemWindow.h"
#include "MainGame/Rewards/ItemObtainedWindow.h"
#include "MainGame/Rewards/RareItemObtainPresenter.h"
#include "Town/Monkey/Monkey.road.h"
#include "core/Changes.h"
#include "localserver/rules/Rules.h"

// The game logs each verdict on a command under the ids of its requests, whether it comes from an answer or from the
// player's state, and the server knows under the same ids what it has done.
namespace Town::Monkeys {

using namespace MainGame;

namespace {

// The word behind the mark, up to the next space or the end of the line: " fate=" in "x fate=Done
// requestId=a,b" gives "Done". Without the mark it is empty.
std::string_view After(std::string_view mark, std::string_view line) {
    const size_t at = line.find(mark);
    if (at == line.npos) return {};
    line.remove_prefix(at + mark.size());
    return line.substr(0, line.find(' '));
}

}  // namespace

// The sink keeps this object's address, so a listener must stay where it was built. The ear is the
// last member: it hears nothing before the others exist, and goes before they do.
Listener::Listener(Tour::Player& player)
    : player(player), ear([this](Severity, std::string_view line) { Hear(line); }) {}

void Listener::Hear(std::string_view line) {
    const std::string_view fate = After(" fate=", line);
    std::string_view ids = After(" requestId=", line);
    if (fate.empty() || ids.empty() || isDeaf) return;
    bool isDone = false, isLastJudged = false;
    std::string deeds;
    while (!ids.empty()) {
        const std::string_view id = ids.substr(0, ids.find(','));
        // From "a,b" this takes two characters and leaves "b"; the minimum keeps the last id,
        // which has no comma, from running past the end.
        ids.remove_prefix(std::min(ids.size(), id.size() + 1));
        const auto deed = player.server.DeedOf(std::string(id));
        isDone |= deed && deed->isDone;
        // Overwritten each time, so it speaks of the last id alone, while one deed carried out
        // under any id is enough for isDone.
        isLastJudged = deed.has_value();
        if (deed) deeds += fmt::format(" {} was {}", deed->what, deed->isDone ? "carried out" : "refused");
    }
    ++verdicts;
    // A spoiled line may refuse to repeat what has been done: no game can know.
    const bool isDenied = fate == "NotSent" || (fate == "Refused" && isLastJudged), isClaimedDone = fate == "Done";
    // With ids "a,b", a carried out and b unknown to the server, "Refused" is no lie; had the
    // server judged b as well, it would be. Where nothing was carried out, only "Done" is.
    if (isDone ? isDenied : isClaimedDone)
        lies += fmt::format(" the game says \"{}\", but on the server{};", line,
                            deeds.empty() ? " nothing was done" : deeds);
}

template <class Window, class Context>
void Listener::LookAt(Shown& shown, std::vector<ItemObtainedEntry> (*rewardsOf)(const Context&)) {
    const auto* window = player.App().world.First<Window>();
    const auto rewards =
        window ? rewardsOf(window->template GetParameter<Context>()) : std::vector<ItemObtainedEntry>();
    std::string now;
    for (const ItemObtainedEntry& reward : rewards) now += fmt::format(" {} ×{}", reward.ItemCode, reward.Quantity);
    // A window is looked at many times while it stays open, and its rewards must be added once.
    if (!Changes(shown.last, now) || LoggedIn().empty()) return;
    player.server.Edit(LoggedIn(), [&](localserver::World&, localserver::Player& account) {
        for (const ItemObtainedEntry& reward : rewards) {
            int64_t& all = shown.all[account.phone + reward.ItemCode];
            all += reward.Quantity;
            // Only showing too much is a lie. After windows with 10 and 5 the sum is 15: 12
            // received is a lie, 20 is not.
            if (const int64_t received = Received(account, reward.ItemCode); all > received && !isDeaf)
                lies += fmt::format(" windows have shown {} of item {}, but the server gave {}, the last with{};", all,
                                    reward.ItemCode, received, now);
        }
    });
}

void Listener::LookAtRewards() {
    using Entries = std::vector<ItemObtainedEntry>;
    // Each kind of window has sums of its own, so an item shown in a list and again in a reveal is
    // not held twice against one gift.
    LookAt<ItemObtainedWindow, ItemObtainedContext>(lists, [](const ItemObtainedContext& list) { return list.Items; });
    LookAt<GetRareItemWindow, GetRareItemContext>(
        reveals, [](const GetRareItemContext& one) { return Entries{{.ItemCode = one.Code, .Quantity = one.Num}}; });
}

}  // namespace Town::Monkeys
