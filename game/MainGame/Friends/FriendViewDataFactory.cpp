/*
 * Converts server models into the records that the screens show. Relations and locked cards both
 * pass through Identify, which finds the catalog entry and settles name and rarity; the callers
 * then add what is particular to each. Real members have no catalog entry and take their names
 * from player data where there is any. Retranslated renews the names of existing records without
 * building them again.
 */
#include "MainGame/Friends/FriendViewDataFactory.h"

#include "MainGame/Core/Tables/DataManager.h"
#include "MainGame/Friends/FriendRules.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/formats/Unicode.h"

namespace MainGame::FriendViewDataFactory {
namespace {

CharacterClass RarityOf(std::string_view name, const NpcConfigSO* npc) {
    using enum CharacterClass;
    // The server's name wins when it matches a class, ignoring case and outer spaces: " ssr "
    // gives SSR. A name that matches nothing falls back to the class in the catalog, or to None
    // without an entry.
    for (const CharacterClass rarity : {None, R, SR, SSR, UR})
        if (EqualsIgnoreCase(Trim(name), EnumName(rarity))) return rarity;
    return npc ? npc->characterClass : None;
}

// Without a catalog name the display name stays as it was, so Identify must set the code or the
// nameless text beforehand.
void TranslateName(FriendViewData& record) {
    const NpcConfigSO* npc = record.npcConfig;
    if (npc && !npc->npcName.empty()) record.displayName = DataManager::GetInstance().LocalizeDisplay(npc->npcName);
}

// Who somebody is, whether met or not. `nameless` is shown for one without even a code.
FriendViewData Identify(const std::string& code, std::string_view rarity, const std::string& nameless,
                        const NpcCatalogConfigSO* catalog) {
    // The catalog may be null; the record then has no config and shows its plain code.
    const NpcConfigSO* npc = catalog ? catalog->TryGetNpcByIdentityCode(code) : nullptr;
    FriendViewData record{.friendId = code,
                          .displayName = code.empty() ? nameless : code,
                          .rarity = RarityOf(rarity, npc),
                          .npcConfig = npc};
    TranslateName(record);
    return record;
}

}  // namespace

FriendViewData ToViewData(const FriendDownlineModel& model, const NpcCatalogConfigSO* catalog) {
    FriendViewData record = Identify(model.friendCode, model.friendRarity, GetText("朋友") + model.friendId, catalog);
    record.isUnlocked = true;
    record.relationId = model.relationId;
    record.starLevel = model.starLevel;
    record.status = model.status;
    record.affection = model.affection;
    record.trust = model.trust;
    record.intimacy = model.intimacy;
    // The server's maximum is only logged; the record gets DEFAULT_METRIC_MAX.
    record.metricMax = FriendConstants::ResolveMetricBase(model.metricBase);
    record.zone = model.zone;
    record.pendingDCount = model.pendingDCount;
    record.totalEarnings = model.totalEarnings;
    record.iq = model.iq;
    record.eq = model.eq;
    record.aq = model.aq;
    return record;
}

// `isUnlocked` and `relationId` keep their defaults, false and 0, which mark the card as locked.
FriendViewData ToLockedViewData(const FriendCatalogItemModel& item, const NpcCatalogConfigSO* catalog) {
    FriendViewData card = Identify(item.friendCode, item.rarity, "朋友" + std::to_string(item.friendId), catalog);
    card.fragmentRequiredQuantity = item.fragmentRequiredQuantity;
    card.catalogFriendId = item.friendId;
    return card;
}

RealMemberViewData ToRealMemberViewData(const PlacementMember& member) {
    // Missing player data is replaced by an empty value, so the fields below can be read without a
    // check; `hasPlayerData` still tells the two cases apart.
    const PlacementPlayerData player = member.playerData.value_or(PlacementPlayerData());
    // The name shown is the nickname, else the real name, else the member id.
    const std::string& plainName = member.realName.empty() ? member.memberId : member.realName;
    return {.memberId = member.memberId,
            .ownerId = member.ownerId,
            .displayName = player.nickname.empty() ? plainName : player.nickname,
            .realName = member.realName,
            .rankCode = member.rank,
            .starLevel = player.starLevel,
            .identityCode = player.identityCode,
            .hasPlayerData = member.playerData.has_value()};
}

std::vector<FriendViewData> ToUnlocked(const FriendDownlinesModel& downlines, const NpcCatalogConfigSO* catalog) {
    std::vector<FriendViewData> records;
    // The result runs through the left side, the right side and then those on neither, each in the
    // order received.
    for (const auto* bucket : {&downlines.leftSide, &downlines.rightSide, &downlines.noSide})
        for (const FriendDownlineModel& model : *bucket) records.push_back(ToViewData(model, catalog));
    return records;
}

std::vector<FriendViewData> ToLocked(const FriendCatalogListModel& cards, const NpcCatalogConfigSO* catalog) {
    std::vector<FriendViewData> locked;
    for (const FriendCatalogItemModel& item : cards.items)
        if (!item.isUnlocked) locked.push_back(ToLockedViewData(item, catalog));
    return locked;
}

std::vector<RealMemberViewData> ToRealMembers(const std::vector<PlacementMember>& members) {
    std::vector<RealMemberViewData> records;
    for (const PlacementMember& member : members) records.push_back(ToRealMemberViewData(member));
    return records;
}

// Works on its own copy of the records. Those without a catalog name keep their present text,
// including a nameless one made in an earlier language.
std::vector<FriendViewData> Retranslated(std::vector<FriendViewData> records) {
    for (FriendViewData& record : records) TranslateName(record);
    return records;
}

}  // namespace MainGame::FriendViewDataFactory
