/*
 * Keeps one number per record in local storage, under the prefix plus the record's key; only
 * exactly 1 counts as played, and marking twice changes nothing.
 */
#include "MainGame/Guides/LocalGuideRecordStore.h"

#include "ReZazerove/Storage/LocalStorage.h"

namespace MainGame::LocalGuideRecordStore {
using namespace ReZazerove;

static constexpr const char* KeyPrefix = "guideRecord.";

bool HasPlayed(std::string_view recordKey) {
    return ILocalStorage::Current().GetInt(KeyPrefix + std::string(recordKey)) == 1;
}

void MarkPlayed(std::string_view recordKey) {
    ILocalStorage::Current().SetInt(KeyPrefix + std::string(recordKey), 1);
}

}  // namespace MainGame::LocalGuideRecordStore
