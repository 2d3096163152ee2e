#pragma once
#include <cstdint>
#include <string>

namespace ReZazerove {

enum class LocalizationTextDirection : int32_t { LeftToRight, RightToLeft };

// The texts of another language are in force. Both codes are the same when the game is entered for the first time.
struct LocalizationLanguageChangedSignal {
    std::string PreviousLanguageCode, CurrentLanguageCode;
    LocalizationTextDirection Direction = LocalizationTextDirection::LeftToRight;
    bool IsUserSelection = false;
};

}  // namespace ReZazerove
