#pragma once
#include <string_view>

// Which one-time stories this device has shown, whoever was playing. Kept for good.
namespace MainGame::LocalGuideRecordStore {
bool HasPlayed(std::string_view recordKey);
void MarkPlayed(std::string_view recordKey);
}  // namespace MainGame::LocalGuideRecordStore
