#pragma once

#include "localserver/rules/Bonuses.h"
#include "localserver/wire/Protocol.h"

// The rules that several domains share: what belongs to a player, what happened to him, and what time brings.
namespace localserver {

constexpr Time WeakLosesDownlineAfter = 24 * 3600;
constexpr int WeakIncomeReductionPct = 50;  // of what the business earns by itself

namespace item {
constexpr const char* Wealth = "03301";
constexpr const char* Coin = "03302";
constexpr const char* D = "03303";
constexpr const char* Shard = "01201";
constexpr const char* DrawTicket = "02401";
constexpr const char* Badge = "02301";
constexpr const char* BakeryPlan = "02302";
constexpr const char* FashionBox = "02501";
constexpr const char* UnlimitedEnergy = "09001";
}  // namespace item

// Every amount that a player has lies in his bag and changes only here: it never goes below zero. Only D does not:
// what he is given of it is shared between his two areas.
Count Owned(const Player& player, const std::string& itemCode);
Count Received(const Player& player, const std::string& itemCode);  // all that he was given since the server started
void Give(Player& player, const std::string& itemCode, Count quantity);
void Take(Player& player, const std::string& itemCode, Count quantity);  // refuses when there is less

Count FullEnergy(const World& world, const Player& player);  // what comes back by itself
Time LongestLife(const World& world, const Player& player);
Count WeakSeconds(const World& world, const Player& player);  // since his life ran out, as far as the game can count
// What one of this item adds to what somebody feels for the player; 0 when it is no gift.
Count GiftValue(const World& world, const Player& player, const Row& item);

// Gives the amounts and lists them as the game reads rewards.
json::array Reward(Player& player, const std::vector<Amount>& amounts);
json::array AsRewards(const std::vector<Amount>& amounts);

// Something happened that tasks and achievements count: "evt.friend.chatted" in a scene or with a friend.
//   evt.friend.made  evt.friend.chatted  evt.gift.sent  evt.customer.made  evt.metric.customer_trust  evt.downline.made
//   evt.minigame.won  evt.training.finished  evt.star.promoted  evt.dispatch.claimed  evt.equip.upgraded
//   evt.capsule.used  evt.draw.done  evt.signin.done  evt.shop.upgraded  evt.shop.expanded  evt.dessert.sold
struct Happening {
    std::string event;
    Count count = 1;
    std::string scene = "", friendCode = "";
};
void Happened(World& world, Player& player, const Happening& happening);
void TellOfAchievements(World& world, const Player& player, const Happening& happening);  // that are reached with it

// The main line: opens the task of that place in it, if there is one, for somebody who has claimed all before it and
// none after.
const Task* OpenMainTask(World& world, Player& player, Count sortOrder);
inline constexpr Count AfterMainLine = 1000;
Count MainTaskOrder(const World& world, const Player& player);  // of the open one, or that when all are done
void RenewDailyTasks(World& world, Player& player);
json::value TaskView(const World& world, const Task& task);

const Row& NextStar(const Call& call);
json::object TrainingProgress(Call& call);  // towards that star

// Those that the main line has reached, for whoever has not walked it: on the way the player opens each himself.
void OpenVenues(World& world, Player& player);

// People.
Relation& Befriend(World& world, Player& player, const std::string& friendCode);
void GiveD(Player& player, Count quantity);
Count Collide(Player& player);                     // pairs of the two areas' D, which turn into wealth
Count PendingD(const Player& player, int zone);    // of the left (1) or right (2) area
void TellQuestions(World& world, Player& player);  // everybody's question of the day, once a day
Count DownlineCount(const Player& player);
void FinishStory(World& world, Player& player, const std::string& story);

// An even chance for each number below the limit. A world whose clock is driven by hand has the same luck each time.
Count Random(World& world, Count limit);

// How a player looks to others.
const Player& Somebody(const Call& call, Player& stranger);  // whom the request names, or who asks
json::object FashionView(const World& world, const Player& player);
json::object EquipmentView(const Player& player);

struct Letter {
    std::string title, content, typeIdentifier = "";
    std::vector<Amount> attachment = {};
};
// A title or a text of a letter, from which the game takes the player's language.
std::string InAllLanguages(const std::string& simplified, const std::string& traditional, const std::string& english);
Count SendMail(World& world, Player& player, const Letter& letter);
// Those of the table StoryMails that the player has earned and not had yet.
void DeliverMails(World& world, Player& player);

void RecoverEnergy(const World& world, Player& player);
void RaiseRank(const World& world, Player& player);
// Only members can bring a dispatch or a training to its end, so both are called off when one leaves. What a finished
// dispatch has brought is the player's, and the material of a training comes back.
void CallOff(World& world, Player& player, Relation& member);
void FinishTrainings(World& world, Player& player);
void FinishDispatches(World& world, Player& player);

// What the dessert shop earned since it was last asked; `returning` says that its owner was away.
void EarnIncome(World& world, Player& player, bool returning);

// Energy that comes back, trainings and dispatches that end, life that runs out: called before a player is served, and
// every second while he has a push channel.
void PassTime(World& world, Player& player);

}  // namespace localserver
