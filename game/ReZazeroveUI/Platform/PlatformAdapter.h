#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>

#include "ReZazerove/Engine.h"
#include "core/Task.h"
#include "core/formats/Json.h"

namespace ReZazerove {

// Who the player is for the host platform.
struct PlayerInfo {
    std::string nickName, avatarUrl;  // empty until the platform has told
    std::string defaultNickName, defaultAvatar;
    std::string game_user_id;
    const std::string& GetNickName() const { return nickName.empty() ? defaultNickName : nickName; }
    bool HasCustomAvatar() const { return !avatarUrl.empty(); }
    DESCRIBE(PlayerInfo, Record, nickName, avatarUrl, defaultNickName, defaultAvatar, game_user_id)
};

struct MyToastParameter {
    std::string type, message;
    int duration = 0;  // milliseconds
};

struct PlatformBridgeConfig {
    bool NoAdMode = false;  // rewards without films
    std::string serverURL;  // the name of the server profile
    PlayerInfo playerInfo;
    std::string simulatedLoginCode = "MOCK_PASS_LOCALX";  // what the simulated platform answers to a login
    DESCRIBE(PlatformBridgeConfig, Record, NoAdMode, serverURL, playerInfo, simulatedLoginCode)
};

class ILocalPlayerInfoStore {
public:
    virtual ~ILocalPlayerInfoStore() = default;
    virtual PlayerInfo GetLocal() = 0;
    virtual void SaveLocal(const PlayerInfo& info) = 0;
    virtual void NotifyFetched() = 0;
};

// What a host platform offers. A request for a film ends in exactly one of its callbacks.
class IPlatformAdapter {
public:
    using Callback = std::function<void()>;  // may be none
    static void Call(const Callback& callback) {
        if (callback) callback();
    }
    virtual ~IPlatformAdapter() = default;
    virtual std::string PlatformName() const = 0;
    virtual void Init(const PlatformBridgeConfig* config, Callback onSuccess, Callback onFail) = 0;
    virtual Task Login(std::function<void(const std::string& code)> onSuccess,
                       Callback onFail) = 0;  // the caller runs it
    virtual std::string GetPlatform() = 0;
    virtual const Json& GetSystemInfo() = 0;
    virtual PlayerInfo GetPlayerInfo() = 0;
    virtual void SetPlayerUserID(const std::string& userID) = 0;
    virtual void RequestUserInfo(std::function<void(const PlayerInfo&)> onSuccess,
                                 std::function<void(const PlayerInfo&)> onValueChange) = 0;
    virtual void TryGetPlayerInfo() = 0;
    virtual void SetLocalPlayerInfoStore(std::shared_ptr<ILocalPlayerInfoStore> store) = 0;
    virtual void ShowVideoAd(const std::string& desc, Callback onSuccess, Callback onFail) = 0;
    virtual void ShowInterstitialAd() = 0;
    virtual void ShowBannerAd() = 0;
    virtual void HideBannerAd() = 0;
    virtual void ReportRankData(int value, const std::string& zoneId, int priority, const std::string& extra) = 0;
    virtual void ReportCustomEvent(const std::string& eventName, const OrderedMap<std::string>& parameters) = 0;
    virtual void ShareAPP(Callback onSuccess, Callback onFail) = 0;
    virtual std::string GetClickID() = 0;
    virtual void ShowToast(const MyToastParameter& toast) = 0;
    virtual void VibrateShort() = 0;
    virtual void VibrateLong() = 0;
};

// A platform that is only played: it logs, answers logins with its configured code and grants films at once. A real one
// derives from it and overrides what it offers; the bookkeeping around films and banners stays here.
class BasePlatformAdapter : public IPlatformAdapter {
public:
    std::string PlatformName() const override { return "EDITOR"; }
    void Init(const PlatformBridgeConfig* config, Callback onSuccess, Callback onFail) override;
    Task Login(std::function<void(const std::string&)> onSuccess, Callback onFail) override;
    std::string GetPlatform() override;
    const Json& GetSystemInfo() override;
    PlayerInfo GetPlayerInfo() override { return playerInfo; }
    void SetPlayerUserID(const std::string& userID) override { playerInfo.game_user_id = userID; }
    void RequestUserInfo(std::function<void(const PlayerInfo&)>, std::function<void(const PlayerInfo&)>) override;
    void TryGetPlayerInfo() override;
    void SetLocalPlayerInfoStore(std::shared_ptr<ILocalPlayerInfoStore> store) override {
        localPlayerInfoStore = std::move(store);
    }
    void ShowVideoAd(const std::string& desc, Callback onSuccess, Callback onFail) override;
    void ShowInterstitialAd() override;
    void ShowBannerAd() override;
    void HideBannerAd() override;
    void ReportRankData(int value, const std::string& zoneId, int priority, const std::string& extra) override;
    void ReportCustomEvent(const std::string&, const OrderedMap<std::string>&) override {}
    void ShareAPP(Callback onSuccess, Callback onFail) override;
    std::string GetClickID() override { return {}; }
    void ShowToast(const MyToastParameter& toast) override;
    void VibrateShort() override;
    void VibrateLong() override;

protected:
    virtual void PlayVideoAd(const std::string& desc, Callback onSuccess, Callback onFail);
    virtual void PlayInterstitialAd();
    virtual void SetBannerAdVisible(bool visible);

    static constexpr double InterstitialAdInterval = 60;
    const PlatformBridgeConfig* config = nullptr;
    PlayerInfo playerInfo;
    std::shared_ptr<ILocalPlayerInfoStore> localPlayerInfoStore;
    Json cachedSysInfo;
    bool noAdMode = false, isShowingVideo = false;
    double lastAdTime = 0;  // play time
    int bannerRefCount = 0;
};

}  // namespace ReZazerove
