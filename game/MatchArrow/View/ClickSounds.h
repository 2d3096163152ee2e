#pragma once
#include <limits>
#include <string>

#include "MatchArrow/Rules/ArrowGameService.h"

namespace MatchArrow {

// Lines that leave less than a second apart climb five notes; a bump starts them again.
class ArrowMatchClickSfxPresenter {
public:
    static constexpr double ComboWindowSeconds = 1;
    static constexpr const char* ComboSfxKeys[] = {"match_arrow.click_1", "match_arrow.click_2", "match_arrow.click_3",
                                                   "match_arrow.click_4", "match_arrow.click_5"};
    static constexpr const char* BlockedSfxKey = "match_arrow.blocked";

    // The sound of a tap's result; empty for none.
    std::string HandleMoveResolved(const ArrowMoveResult& result, double now) {
        if (result.State == ArrowMoveState::Blocked) return Reset(), BlockedSfxKey;
        if (!result.Removed()) return {};
        if (now - std::exchange(lastComboClickTime, now) > ComboWindowSeconds) comboStep = 0;
        return ComboSfxKeys[comboStep++ % std::size(ComboSfxKeys)];
    }
    void Reset() { *this = {}; }

private:
    size_t comboStep = 0;
    double lastComboClickTime = -std::numeric_limits<double>::infinity();
};

}  // namespace MatchArrow
