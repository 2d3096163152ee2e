/*
 * Picks a film's entry out of the configured list, by id or at random. Both searches return a
 * pointer into videos, or null when nothing fits, so the list must stay unchanged while the entry
 * is in use.
 */
#include "ReZazeroveUI/Adverts/MiniGameAdVideosSO.h"

#include "ReZazerove/Tools/MyTool.h"
#include "core/formats/Unicode.h"
#include "core/maths/Random.h"
#include "core/reflection/DataClass.h"

namespace ReZazerove {

REGISTER_DATA(MiniGameAdVideosSO)

const MiniGameAdVideoEntry* MiniGameAdVideosSO::TryGetById(std::string_view targetId) const {
    const std::string_view wanted = Trim(targetId);
    // Without this, a blank request would match an entry whose id is blank.
    if (wanted.empty()) return nullptr;
    for (const auto& entry : videos)
        if (EqualsIgnoreCase(Trim(entry.id), wanted)) return &entry;
    return nullptr;
}

const MiniGameAdVideoEntry* MiniGameAdVideosSO::TryGetRandom() const {
    std::vector<const MiniGameAdVideoEntry*> usable;
    for (const auto& entry : videos)
        if (entry.IsValid()) usable.push_back(&entry);
    return usable.empty() ? nullptr : usable[static_cast<size_t>(Luck().Range(static_cast<int>(usable.size())))];
}

}  // namespace ReZazerove
