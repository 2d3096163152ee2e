#pragma once
#include "ReZazerove/Storage/LocalStorage.h"
#include "ReZazeroveUI/Platform/PlatformAdapter.h"
#include "core/Application.h"
#include "core/Event.h"

namespace ReZazerove {

// Shows a film of the game's own for a reward. It calls back once, true when the reward is earned.
class IVideoAdPlayer {
public:
    virtual ~IVideoAdPlayer() = default;
    virtual void Play(const std::string& videoId, std::function<void(bool)> onFinished) = 0;
};

// The game's one door to the host platform.
class PlatformBridge {
public:
    using Callback = IPlatformAdapter::Callback;
    static PlatformBridge& Instance() { return Application::Current().Service<PlatformBridge>(); }

    PlatformBridge();
    const PlatformBridgeConfig* Config() const { return config.get(); }  // none when the asset is missing
    void SetConfig(std::shared_ptr<const PlatformBridgeConfig> value) { config = std::move(value); }

    // What the platform offers, as it stands. A new adapter is not initialised by the bridge.
    IPlatformAdapter& Adapter() { return *adapter; }
    void SetAdapter(std::unique_ptr<IPlatformAdapter> customAdapter);
    static void RegisterAdapterFactory(const std::function<std::unique_ptr<IPlatformAdapter>()>& factory);
    void SetVideoAdPlayer(std::shared_ptr<IVideoAdPlayer> player) { videoAdPlayer = std::move(player); }
    void InitPlatform(Callback onSuccess = nullptr, Callback onFail = nullptr) {
        adapter->Init(config.get(), std::move(onSuccess), std::move(onFail));
    }

    // Exactly one callback, and the first only when the reward is earned; at once the second while a film is running.
    //     bridge.ShowVideoAd("mini_game_revive", {this, &LosePanel::Revive}, {this, &LosePanel::Unlock});
    void ShowVideoAd(const std::string& desc, Delegate<void()> onSuccess, Delegate<void()> onFail = {},
                     const std::string& videoId = "");
    void ReportCustomEvent(const std::string& eventName, const OrderedMap<std::string>& parameters) {
        adapter->ReportCustomEvent(eventName, parameters);
    }
    void ShowToast(const std::string& message, const std::string& type = "message", int duration = 2000) {
        adapter->ShowToast({type, message, duration});
    }

private:
    friend class AdService;
    void ShowPlatformVideoAd(const std::string& desc, Callback onSuccess, Callback onFail, const std::string& videoId);

    std::shared_ptr<const PlatformBridgeConfig> config;
    std::unique_ptr<IPlatformAdapter> adapter;
    std::shared_ptr<IVideoAdPlayer> videoAdPlayer;
};

class LocalPlayerInfoStore : public ILocalPlayerInfoStore {
public:
    static constexpr const char* LocalKey = "localPlayerInfo";
    explicit LocalPlayerInfoStore(std::shared_ptr<ILocalStorage> storage);
    PlayerInfo GetLocal() override;
    void SaveLocal(const PlayerInfo& info) override;
    void NotifyFetched() override;

private:
    std::shared_ptr<ILocalStorage> storage;
};

}  // namespace ReZazerove
