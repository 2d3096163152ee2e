/*
 * Routes the game's platform requests and keeps the player's data in local storage. A film request
 * goes first to AdService, which guards and reports it, and comes back through ShowPlatformVideoAd
 * to be played. The bridge starts with a BasePlatformAdapter and refuses a null one, so an adapter
 * is there to call.
 */
#include "ReZazeroveUI/Platform/PlatformBridge.h"

#include <stdexcept>

#include "ReZazerove/EventCenter.h"
#include "ReZazeroveUI/Platform/AdService.h"
#include "core/Application.h"

namespace ReZazerove {

PlatformBridge::PlatformBridge() : adapter(std::make_unique<BasePlatformAdapter>()) {}

void PlatformBridge::SetAdapter(std::unique_ptr<IPlatformAdapter> customAdapter) {
    if (!customAdapter) throw std::invalid_argument("customAdapter");
    // The former adapter is destroyed here, and references got from Adapter() end with it.
    adapter = std::move(customAdapter);
}

void PlatformBridge::RegisterAdapterFactory(const std::function<std::unique_ptr<IPlatformAdapter>()>& factory) {
    if (!factory) throw std::invalid_argument("value");
    // A factory that returns null makes SetAdapter throw, and the present adapter stays.
    Instance().SetAdapter(factory());
}

void PlatformBridge::ShowVideoAd(const std::string& desc, Delegate<void()> onSuccess, Delegate<void()> onFail,
                                 const std::string& videoId) {
    AdService::Instance().ShowVideoAd(desc, std::move(onSuccess), std::move(onFail), videoId);
}

void PlatformBridge::ShowPlatformVideoAd(const std::string& desc, Callback onSuccess, Callback onFail,
                                         const std::string& videoId) {
    // The order decides: no-ad mode rewards at once, then the game's own player is used, and the
    // adapter comes last.
    if (config && config->NoAdMode) return IPlatformAdapter::Call(onSuccess);
    if (videoAdPlayer)
        return videoAdPlayer->Play(
            videoId, [onSuccess, onFail](bool earned) { IPlatformAdapter::Call(earned ? onSuccess : onFail); });
    adapter->ShowVideoAd(desc, std::move(onSuccess), std::move(onFail));
}

LocalPlayerInfoStore::LocalPlayerInfoStore(std::shared_ptr<ILocalStorage> given) : storage(std::move(given)) {
    if (!storage) throw std::invalid_argument("storage");
}
PlayerInfo LocalPlayerInfoStore::GetLocal() {
    const auto known = storage->GetData<PlayerInfo>(LocalKey);
    // Nothing stored yet gives an empty PlayerInfo, not an error.
    return known ? *known : PlayerInfo();
}
void LocalPlayerInfoStore::SaveLocal(const PlayerInfo& info) {
    // Stores a copy, so later changes to the caller's object don't reach it.
    storage->SaveData(LocalKey, std::make_shared<PlayerInfo>(info));
}
void LocalPlayerInfoStore::NotifyFetched() {
    EventCenter::Trigger(MyEventType::GetPlayerInfoSuccess);
}

}  // namespace ReZazerove
