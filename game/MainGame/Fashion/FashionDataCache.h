#pragma once
#include <optional>

#include "GameServerApi/Belongings/FashionModels.h"
#include "MainGame/Core/DataCache.h"
#include "core/Application.h"

namespace MainGame {

// What the player wears.
class FashionDataCache : public DataCache {
public:
    static FashionDataCache& Current() { return Application::Current().Service<FashionDataCache>(); }

    const std::optional<FashionCurrentModel>& Worn() const { return worn; }
    std::optional<int32_t> CurrentFashionId() const {  // none until the server has spoken
        return worn ? std::optional(worn->fashionId) : std::nullopt;
    }

    void Apply(FashionCurrentModel record) { worn = std::move(record); }  // raises nothing
    // The name is not known then.
    void ApplyChange(int32_t fashionId, const std::string& wornAt) {
        Apply({.playerId = worn ? worn->playerId : 0, .fashionId = fashionId, .wornAt = wornAt});
        MarkLoaded();
        NotifyChanged();
    }

private:
    void DropData() override { worn.reset(); }

    std::optional<FashionCurrentModel> worn;
};

}  // namespace MainGame
