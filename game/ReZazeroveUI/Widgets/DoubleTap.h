#pragma once
#include "core/Application.h"
#include "ui/Interface.h"

namespace ReZazerove {

// The second tap of a double tap may come only after what the first has brought, such as the answer on a quick line or
// another button in the same place. Within this time it means nothing.
constexpr double DoubleTapSeconds = 0.4;

// Whether the tap that is heard of now was made so soon after this moment, in seconds of Clock::Real.
inline bool IsSecondTap(double moment) {
    return engine::Application::Current().Service<engine::Interface>().pointers.Time() - moment < DoubleTapSeconds;
}

}  // namespace ReZazerove
