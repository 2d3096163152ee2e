#pragma once
#include "localserver/rules/Rules.h"

// What the rules about the town's people share.
namespace localserver {

// What somebody feels, by the status of the relation.
inline constexpr const char* MetricNames[] = {"affection", "trust", "intimacy"};
inline constexpr int FullMetric = 100;

const Row& Character(const World& world, const Relation& relation);
Relation& RelationOf(Call& call);  // that the request names; refuses one that the player does not have
const Relation* Known(const Player& player, const Row& row);  // with this character, or none

// The answers to a question of the daily chat, in order.
std::vector<const Row*> Choices(const World& world, int topicId);

// What somebody can do. He measures whoever wants to win him over by his strongest side, and a customer asks for half
// as much again. What he has learned counts while he is in the team.
Quotients QuotientsOf(const World& world, const Relation& relation);
double SideOf(const Quotients& quotients, std::string_view category);

// What a gain comes to with this person: members of the team also look at what the player wears.
Count GainWith(const Call& call, const Relation& relation, Count gain);
// Raises what the character feels and returns by how much.
int Raise(Call& call, Relation& relation, Count by);

}  // namespace localserver
