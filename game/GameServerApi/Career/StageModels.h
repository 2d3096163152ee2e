/*
 * Holds the records for the growth of the player's business. StageProgressModel is the full state
 * with costs and permissions, and an advance returns what was done, what it cost and what comes
 * next. The advance request is empty because the choice of step is not the caller's.
 */
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "ReZazerove/Engine.h"
#include "core/reflection/Reflect.h"

// Prices are in coins.
namespace ReZazerove {

struct StageProgressModel {
    int32_t currentLevel = 0, maxLevel = 0, unlockedTables = 0, recruitedPeople = 0, availableTables = 0,
            maxPeopleCapacity = 0;
    // Costs and balances are doubles, so compare them by order and not for exact equality.
    double tableUnlockCost = 0, personRecruitCost = 0;
    bool canUnlockTable = false, canRecruitPerson = false, canAdvanceLevel = false;
    DESCRIBE(StageProgressModel, Record, currentLevel, maxLevel, unlockedTables, recruitedPeople, availableTables,
             maxPeopleCapacity, tableUnlockCost, personRecruitCost, canUnlockTable, canRecruitPerson, canAdvanceLevel)
};

// Texts to compare with AdvanceStageResultModel::action; a string_view compares directly with a
// std::string.
struct StageAdvanceAction {
    static constexpr std::string_view RecruitPerson = "recruit_person", UnlockTable = "unlock_table",
                                      AdvanceLevel = "advance_level", MaxLevel = "max_level";
};

struct AdvanceStageRequest {
    DESCRIBE(AdvanceStageRequest, Record)
};

struct AdvanceStageResultModel {
    std::string action;  // a StageAdvanceAction
    int32_t currentLevel = 0, maxLevel = 0, unlockedTables = 0, recruitedPeople = 0;
    double spentCoin = 0, balanceAfter = 0;
    std::string nextUnlockType;  // what the next advance will do, and its price
    double nextUnlockPrice = 0;
    DESCRIBE(AdvanceStageResultModel, Record, action, currentLevel, maxLevel, unlockedTables, recruitedPeople,
             spentCoin, balanceAfter, nextUnlockType, nextUnlockPrice)
};

// Price and balance come in one answer, so they can be compared with each other: a cost of 120
// against a balance of 100 leaves 20 coins missing.
struct StageNextPersonPriceModel {
    int32_t currentLevel = 0;
    double personRecruitCost = 0, balance = 0;
    DESCRIBE(StageNextPersonPriceModel, Record, currentLevel, personRecruitCost, balance)
};

}  // namespace ReZazerove
