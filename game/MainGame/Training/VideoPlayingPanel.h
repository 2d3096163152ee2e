#pragma once
#include "MainGame/MainGame.h"
#include "MainGame/Training/FilmPlayback.h"
#include "MainGame/Training/TrainingParams.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace MainGame {

// Streams the address of its TrainingVideoParam on the whole screen, at once. It can be left after the end or a
// failure.
class VideoPlayingPanel : public BasePanel {
public:
    static constexpr const char* RegistryKey = "VideoPlayingPanel";
    int RenderSortingOrder() const override { return 45; }

    // An address without a host is one of the server at `baseUrl`.
    static std::string ResolveVideoUrl(const std::string& videoUrl, std::string_view baseUrl);
    DESCRIBE(VideoPlayingPanel, BasePanel, btn_back, OnBackClicked)

protected:
    void OnStart() override;
    void OnEnter() override;
    void OnExit() override;
    void OnUpdate() override;

private:
    Task ProbeVideoUrl(std::string url);
    void PublishWatched();
    void OnBackClicked();

    Ref<Button> btn_back;
    Ref<FilmPlayback> playback;
    TrainingVideoParam param;
};

}  // namespace MainGame
