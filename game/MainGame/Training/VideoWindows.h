#pragma once
#include "MainGame/Training/FilmPlayback.h"
#include "MainGame/Training/LessonCards.h"
#include "MainGame/Training/TrainingParams.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace MainGame {

// The lesson that settles a training. Once begun it cannot be left before its end, which it announces once;
// TrainingVideoFlow tells the server and closes the window. It can be closed before the start, after a failure, and
// when that answer is overdue.
class VideoPopupWindow : public BasePanel {
public:
    int32_t ShownTrainingId() const { return param.IsFriendTraining() ? param.FriendTrainingId : param.TrainingId(); }
    DESCRIBE(VideoPopupWindow, BasePanel, titleText, noteText, windowedCover, windowRoot, fullWindowRoot, btn_play,
             btn_fullscreen, btn_back, btn_close, overdueSeconds, OnPlayClicked, ExitFullscreen)

protected:
    void OnStart() override;
    void OnEnter() override;
    void OnExit() override;

private:
    Task ShowCover();
    void OnPlayClicked();
    void ExitFullscreen() { SetFullscreen(false); }
    void SetFullscreen(bool isOn);
    void ShowState();
    void PublishWatched();
    Task AwaitSettlement();

    Ref<Label> titleText, noteText;
    Ref<Image> windowedCover;
    Ref<Node> windowRoot, fullWindowRoot;
    Ref<Button> btn_play, btn_fullscreen, btn_back, btn_close;
    float overdueSeconds = 8;

    Ref<FilmPlayback> playback;
    TrainingVideoParam param;
    LessonCovers covers{"VideoPopupWindow"};
    bool isOverdue = false;
};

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
