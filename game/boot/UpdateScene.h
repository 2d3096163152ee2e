#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "ReZazerove/Engine.h"
#include "assets/Operation.h"
#include "boot/StartScreen.h"
#include "boot/VersionUpdate.h"
#include "core/Component.h"

namespace engine {
struct CatalogRequest;
}

namespace Boot {

enum class ChannelType : int32_t { dev, test, release };
DESCRIBE_ENUM(ChannelType, dev, test, release)

// The first scene. It asks the server where files lie and whether this version may be played, brings the remote catalog
// up to date, and gives way to "LoadingScene". Whatever stops it is said on the screen, and it stays
// stopped until the game is started anew.
class UpdateScene : public Component {
public:
    static constexpr const char* NextScene = "LoadingScene";

    DESCRIBE(UpdateScene, Component, channelType, version, platform, probeKeys, probeLoadAsset, serverBaseUrl,
             strictMode, warmUpRetryCount, warmUpRetryInterval, screen)

protected:
    void OnCreated() override;
    void OnFirstFrame() override { Start(Run()); }
    void OnUpdate() override { WatchRequests(); }

private:
    struct InFlightRequest {
        std::shared_ptr<CatalogRequest> request;
        std::string url;  // when it was seen
        double startTime;
    };

    Task Run();
    TaskOf<bool> Prepare();
    Task WarmUpOssResourceUrls();
    TaskOf<VersionUpdateOutcome> CheckVersionUpdateAsync();
    Task UpdateCatalog();
    Task ProbeRemoteDownloads();
    Task LogDownloadSize(std::string key, std::string phase);
    Task ProbeLoadFirstKey();
    void OnWebRequestObserved(const std::shared_ptr<CatalogRequest>& request);
    void WatchRequests();
    void OnBtnGoClicked();

    ChannelType channelType = ChannelType::dev;
    std::string version = "1.0";  // by which the server's files are published
    std::string platform;         // for systems that the server has no name for
    std::vector<std::string> probeKeys{"FashionVideosSO",
                                       "飞马引导视频"};  // brought onto the device before the game begins
    bool probeLoadAsset = true;                          // and the first of them is loaded once
    std::string serverBaseUrl;                           // empty: the game server's
    bool strictMode = true;
    int32_t warmUpRetryCount = 10;
    float warmUpRetryInterval = 1.5f;

    Ref<StartScreen> screen;
    AssetHandle<std::vector<std::string>> catalogCheck;
    double preparedBy = 0;  // on the unscaled clock
    std::string updateUrl;
    std::vector<InFlightRequest> inFlightRequests;
};

}  // namespace Boot
