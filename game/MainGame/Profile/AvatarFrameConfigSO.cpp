/*
 * Finds the portrait frame for a rank in an authored list, comparing ranks trimmed and in
 * capitals, and warns on loading about entries that will not be used.
 */
#include "MainGame/Profile/AvatarFrameConfigSO.h"

#include "core/Log.h"
#include "core/formats/Unicode.h"
#include "core/reflection/DataClass.h"

namespace MainGame {

REGISTER_DATA(AvatarFrameConfigSO)

bool AvatarFrameConfigSO::Entry::IsValid() const {
    return !IsBlank(rankCode) && framePrefabRef.HasValidKey();
}

std::string AvatarFrameConfigSO::Normalize(std::string_view rank) {
    return ToUpper(Trim(rank));
}

// The caller passes the rank through Normalize first; only the entries' side is normalized here.
// The search runs from the back, so of "TS5" and " ts5" the later entry is found.
const AvatarFrameConfigSO::Entry* AvatarFrameConfigSO::TryGetEntry(std::string_view normalizedRank) const {
    for (auto entry = entries.rbegin(); entry != entries.rend(); ++entry)
        if (entry->IsValid() && Normalize(entry->rankCode) == normalizedRank) return &*entry;
    return nullptr;
}

void AvatarFrameConfigSO::OnLoaded() const {
    for (const Entry& entry : entries) {
        const std::string rank = Normalize(entry.rankCode);
        if (rank.empty()) continue;
        // A valid entry that the lookup does not return for its own rank is hidden by a later one.
        // Entries with a blank rank are skipped without a warning.
        if (!entry.IsValid())
            Log::Warning("[AvatarFrameConfig] rank '{}' 条目无效（缺框预制体引用），已忽略", rank);
        else if (TryGetEntry(rank) != &entry)
            Log::Warning("[AvatarFrameConfig] rank '{}' 重复配置，后者覆盖前者", rank);
    }
}

}  // namespace MainGame
