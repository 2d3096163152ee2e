/*
 * Plays the part of a host platform by logging requests and answering them itself. The public Show
 * methods keep the state: one film at a time, a pause between adverts and a count of banner users.
 * They then call the protected Play and Set methods, which a derived platform overrides. Init
 * copies the ad mode and the player's data from the config, so it comes before calls that depend
 * on them.
 */
#include "ReZazeroveUI/Platform/PlatformAdapter.h"

#include <cmath>

#include "core/Changes.h"
#include "core/Log.h"
#include "core/Now.h"
#include "core/reflection/DataClass.h"
#include "device/Device.h"

namespace ReZazerove {

REGISTER_DATA(PlatformBridgeConfig)

void BasePlatformAdapter::Init(const PlatformBridgeConfig* given, Callback onSuccess, Callback) {
    Log::Info("[{}] 初始化平台SDK", PlatformName());
    config = given;
    // Without a config the present ad mode and player data stay, and success is still reported.
    if (config) {
        noAdMode = config->NoAdMode;
        playerInfo = config->playerInfo;
    }
    Call(onSuccess);
}

Task BasePlatformAdapter::Login(std::function<void(const std::string&)> onSuccess, Callback) {
    // The answer comes a frame later, so the caller is never called back while still asking.
    co_await NextFrame();
    Log::Info("[{}] 模拟登录", PlatformName());
    // Without a config the code is the default one of a fresh PlatformBridgeConfig.
    if (onSuccess) onSuccess(config ? config->simulatedLoginCode : PlatformBridgeConfig().simulatedLoginCode);
}

std::string BasePlatformAdapter::GetPlatform() {
    return Device::Current().Info().system;
}

const Json& BasePlatformAdapter::GetSystemInfo() {
    const DeviceInfo& device = Device::Current().Info();
    // Built at the first call and kept, so later calls return the same object.
    if (!cachedSysInfo.Exists())
        cachedSysInfo =
            Json::Of({{"system", device.system}, {"platform", device.platform}, {"host_name", PlatformName()}});
    return cachedSysInfo;
}

void BasePlatformAdapter::RequestUserInfo(std::function<void(const PlayerInfo&)>,
                                          std::function<void(const PlayerInfo&)>) {
    Log::Info("[{}] RequestUserInfo 默认空实现", PlatformName());
}
void BasePlatformAdapter::TryGetPlayerInfo() {
    Log::Info("[{}] TryGetPlayerInfo 默认空实现", PlatformName());
}

void BasePlatformAdapter::ShowVideoAd(const std::string& desc, Callback onSuccess, Callback onFail) {
    // Rewards at once, without touching the running flag or the time of the last advert.
    if (noAdMode) return Call(onSuccess);
    if (isShowingVideo) return Log::Warning("已有视频广告正在播放，忽略本次请求");
    isShowingVideo = true;
    // Films and interstitials share this time, so a film also delays the next interstitial.
    lastAdTime = Now(Clock::Scaled);
    const auto finished = std::make_shared<bool>(false);
    // Wraps an answer so that both endings share one flag: whichever comes first counts, and the
    // other does nothing.
    const auto ending = [this, finished](Callback answer) -> Callback {
        return [this, finished, answer] {
            if (!First(*finished)) return;
            // Cleared before the answer runs, so the answer may itself ask for another film.
            isShowingVideo = false;
            Call(answer);
        };
    };
    try {
        PlayVideoAd(desc, ending(onSuccess), ending(onFail));
    } catch (const std::exception& error) {
        Log::Error("[{}] 激励视频广告播放异常: {}", PlatformName(), error.what());
        // Does nothing if an answer was already given, as when onSuccess itself threw inside
        // PlayVideoAd.
        ending(onFail)();
    }
}

void BasePlatformAdapter::ShowInterstitialAd() {
    if (noAdMode) return;
    // lastAdTime starts at 0, so the first 60 seconds of play time are also free of interstitials.
    const double elapsed = Now(Clock::Scaled) - lastAdTime;
    if (elapsed < InterstitialAdInterval)
        return Log::Info("插页式广告间隔时间未到，跳过播放, 剩余时间: {:.0f}秒",
                         std::nearbyint(InterstitialAdInterval - elapsed));
    // Set before playing, so an advert that throws uses up its turn too.
    lastAdTime = Now(Clock::Scaled);
    try {
        PlayInterstitialAd();
    } catch (const std::exception& error) {
        Log::Error("[{}] 插页式广告播放异常: {}", PlatformName(), error.what());
    }
}

void BasePlatformAdapter::ShowBannerAd() {
    // Two shows and one hide leave the count at 1 and the banner visible; just the steps from 0 to
    // 1 and from 1 to 0 switch it.
    if (!noAdMode && bannerRefCount++ == 0) SetBannerAdVisible(true);
}

void BasePlatformAdapter::HideBannerAd() {
    if (noAdMode) return;
    // An extra hide must not take the count to -1, or the next show would not find 0 and the
    // banner would stay hidden.
    if (bannerRefCount == 0) return Log::Warning("[{}] Banner广告引用计数已为0，忽略隐藏请求", PlatformName());
    if (--bannerRefCount == 0) SetBannerAdVisible(false);
}

void BasePlatformAdapter::PlayVideoAd(const std::string& desc, Callback onSuccess, Callback) {
    Log::Info("[{}] 播放激励视频广告: {}", PlatformName(), desc);
    Call(onSuccess);
}
void BasePlatformAdapter::PlayInterstitialAd() {
    Log::Info("[{}] 播放插页式广告", PlatformName());
}
void BasePlatformAdapter::SetBannerAdVisible(bool visible) {
    Log::Info("[{}] {}Banner广告", PlatformName(), visible ? "显示" : "隐藏");
}

void BasePlatformAdapter::ReportRankData(int value, const std::string& zoneId, int priority, const std::string& extra) {
    Log::Info("[{}] 上报排行榜数据 value:{}, zoneId:{}, priority:{}, extra:{}", PlatformName(), value, zoneId, priority,
              extra);
}

void BasePlatformAdapter::ShareAPP(Callback onSuccess, Callback) {
    Log::Info("[{}] 分享APP", PlatformName());
    Call(onSuccess);
}

void BasePlatformAdapter::ShowToast(const MyToastParameter& toast) {
    Log::Info("显示Toast消息: {}, 类型: {}, 持续时间: {}毫秒", toast.message, toast.type, toast.duration);
}

void BasePlatformAdapter::VibrateShort() {
    Device::Current().Vibrate(Vibration::Short);
}
void BasePlatformAdapter::VibrateLong() {
    Device::Current().Vibrate(Vibration::Long);
}

}  // namespace ReZazerove
