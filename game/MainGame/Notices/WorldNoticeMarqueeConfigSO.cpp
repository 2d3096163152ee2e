/*
 * Answers which prefab, priority and lifespan belong to a type of notice, through an index that is
 * built when the asset has loaded.
 */
#include "MainGame/Notices/WorldNoticeMarqueeConfigSO.h"

#include "core/Log.h"
#include "core/formats/Unicode.h"
#include "core/reflection/DataClass.h"

namespace MainGame {

REGISTER_DATA(WorldNoticeMarqueeConfigSO)

bool WorldNoticeMarqueeConfigSO::Entry::IsValid() const {
    return !IsBlank(typeKey) && prefabRef.HasValidKey();
}

// The index holds positions in `entries`, so it must be built again after that list changes.
// Invalid entries are left out, hence a broken later one does not hide a valid earlier one of the
// same type.
void WorldNoticeMarqueeConfigSO::OnLoaded() {
    lookup.clear();
    for (size_t i = 0; i < entries.size(); ++i) {
        const std::string& key = entries[i].typeKey;
        if (!entries[i].IsValid()) {
            if (!IsBlank(key))
                Log::Warning("[WorldNoticeMarqueeConfig] 条目 '{}' 无效（缺预制体引用或非法 key），已忽略", key);
            continue;
        }
        if (lookup.contains(key)) Log::Warning("[WorldNoticeMarqueeConfig] 类型 '{}' 重复配置，后者覆盖前者", key);
        lookup[key] = i;
    }
}

const WorldNoticeMarqueeConfigSO::Entry* WorldNoticeMarqueeConfigSO::GetEntry(std::string_view typeKey) const {
    const auto found = lookup.find(typeKey);
    return found == lookup.end() ? nullptr : &entries[found->second];
}

int32_t WorldNoticeMarqueeConfigSO::DefaultPriority(std::string_view typeKey) const {
    const Entry* entry = GetEntry(typeKey);
    // An unknown type gets the defaults of a fresh Entry, priority 50 and, in Lifespan, 60
    // seconds.
    return entry ? entry->priority : Entry().priority;
}

float WorldNoticeMarqueeConfigSO::Lifespan(std::string_view typeKey) const {
    const Entry* entry = GetEntry(typeKey);
    return entry ? entry->lifespanSeconds : Entry().lifespanSeconds;
}

}  // namespace MainGame
