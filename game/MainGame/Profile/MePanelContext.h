#pragma once
#include <array>
#include <optional>
#include <string>

#include "GameServerApi/Career/RankModels.h"

namespace MainGame {

// Whose profile MePanel shows. Without one, the player's own.
struct MePanelContext {
    int32_t PlayerId = 0;
    std::string ListRankCode;
    std::string PrefillNickname, PrefillIdentityCode, PrefillLevelCode;  // shown until the server has told more
    bool UseMockData = false;

    bool IsVisitor() const { return PlayerId > 0; }
    static MePanelContext FromRankRow(const ReZazerove::RankRowModel& row, std::string listRankCode = {});
};

// A visited player.
struct MePanelViewData {
    static constexpr int32_t EquipSlotCount = 6;

    int32_t PlayerId = 0;
    std::string DisplayName, LevelCode, IdentityCode;
    int32_t Gender = 1;  // 1 is male, 0 female
    int32_t FashionId = 0;
    std::array<int32_t, EquipSlotCount> EquipLevels{};
    std::optional<float> Influence, Iq, Eq, Aq;

    int32_t GetEquipLevel(int32_t slot) const;  // from 1
    static MePanelViewData FromRankDetail(const ReZazerove::RankDetailModel& detail,
                                          std::optional<int32_t> configuredGender);

    // Without a configured one, the last digit of the code tells.
    static int32_t ResolveGender(std::string_view identityCode, std::optional<int32_t> configuredGender);
    static std::optional<int32_t> ResolveConfigGender(std::string_view identityCode);
};

inline const std::string& ShownName(const ReZazerove::RankRowModel& row) {
    return row.nickname.empty() ? row.displayName : row.nickname;
}

}  // namespace MainGame
