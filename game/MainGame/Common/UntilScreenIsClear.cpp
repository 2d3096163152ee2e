/*
 * Holds the caller until an open session and a clear screen are both true at once.
 */
#include "MainGame/Common/UntilScreenIsClear.h"

#include "MainGame/Core/DataService.h"
#include "ReZazeroveUI/Attention/Attention.h"

namespace MainGame {

ConditionWait UntilScreenIsClear() {
    return Until([] { return DataService::IsSessionOpen() && Attention::Current().IsClear(); });
}

}  // namespace MainGame
