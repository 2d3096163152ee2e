#pragma once
#include <vector>

#include "GameServerApi/People/FriendModels.h"
#include "MainGame/Friends/FriendViewData.h"

// Makes the roster's records of what the server sends. The catalog of characters gives names and pictures; without it,
// or without the character, the server's codes stand in.
namespace MainGame::FriendViewDataFactory {

FriendViewData ToViewData(const FriendDownlineModel& model, const NpcCatalogConfigSO* catalog);
FriendViewData ToLockedViewData(const FriendCatalogItemModel& item, const NpcCatalogConfigSO* catalog);
RealMemberViewData ToRealMemberViewData(const PlacementMember& member);

// The left zone, the right one, then those who are not placed.
std::vector<FriendViewData> ToUnlocked(const FriendDownlinesModel& downlines, const NpcCatalogConfigSO* catalog);
std::vector<FriendViewData> ToLocked(const FriendCatalogListModel& cards, const NpcCatalogConfigSO* catalog);
std::vector<RealMemberViewData> ToRealMembers(const std::vector<PlacementMember>& members);

// With their names in the present language.
std::vector<FriendViewData> Retranslated(std::vector<FriendViewData> records);

}  // namespace MainGame::FriendViewDataFactory
