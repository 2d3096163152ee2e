/*
 * Keeps the player's consent as a number in local storage, looked up anew on each call. Without
 * storage the agreement counts as not accepted.
 */
#include "MainGame/Login/UserAgreementLocalStore.h"

#include "ReZazerove/ServiceContainer.h"
#include "ReZazerove/Storage/LocalStorage.h"
#include "core/Log.h"

namespace MainGame {

bool UserAgreementLocalStore::IsAccepted() {
    auto* storage = ServiceContainer::Find<ILocalStorage>();
    // Only exactly 1 counts, so a missing key must not read as 1.
    return storage && storage->GetInt(AcceptedKey) == 1;
}

void UserAgreementLocalStore::MarkAccepted() {
    if (auto* storage = ServiceContainer::Find<ILocalStorage>())
        storage->SetInt(AcceptedKey, 1);
    else
        Log::Warning("[UserAgreement] 本地存储未就绪，本次同意状态未持久化（下次进入仍需勾选）。");
}

void UserAgreementLocalStore::ClearAccepted() {
    if (auto* storage = ServiceContainer::Find<ILocalStorage>()) storage->DeleteKey(AcceptedKey);
}

}  // namespace MainGame
