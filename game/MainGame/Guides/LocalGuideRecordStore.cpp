#include "MainGame/Guides/LocalGuideRecordStore.h"

#include "ReZazerove/ServiceContainer.h"
#include "ReZazerove/Storage/LocalStorage.h"

namespace MainGame::LocalGuideRecordStore {
using namespace ReZazerove;

static constexpr const char* KeyPrefix = "guideRecord.";

bool HasPlayed(std::string_view recordKey) {
    return ServiceContainer::Default().ResolveOrThrow<ILocalStorage>().GetInt(KeyPrefix + std::string(recordKey)) == 1;
}

void MarkPlayed(std::string_view recordKey) {
    ServiceContainer::Default().ResolveOrThrow<ILocalStorage>().SetInt(KeyPrefix + std::string(recordKey), 1);
}

}  // namespace MainGame::LocalGuideRecordStore
