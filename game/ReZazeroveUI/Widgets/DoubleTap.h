#pragma once

namespace ReZazerove {

// The second tap of a double tap may come only after what the first has brought, such as the answer on a quick line or
// another button in the same place. Within this time it means nothing.
constexpr double DoubleTapSeconds = 0.4;

}  // namespace ReZazerove
