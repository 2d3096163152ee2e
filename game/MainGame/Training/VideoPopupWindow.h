#pragma once
#include "MainGame/MainGame.h"
#include "MainGame/Training/FilmPlayback.h"
#include "MainGame/Training/LessonCards.h"
#include "MainGame/Training/TrainingParams.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace MainGame {

// The lesson that settles a training. It is watched to its end, which it announces once; TrainingVideoFlow tells the
// server and closes the window. It can be closed only where there is no film, or after a failure.
class VideoPopupWindow : public BasePanel {
public:
    int32_t ShownTrainingId() const { return param.IsFriendTraining() ? param.FriendTrainingId : param.TrainingId(); }
    DESCRIBE(VideoPopupWindow, BasePanel, titleText, windowedCover, fullscreenCover, windowRoot, fullWindowRoot,
             btn_play, btn_fullscreen, btn_back, btn_close, settling, OnPlayClicked, ExitFullscreen)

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

    Ref<Label> titleText;
    Ref<Image> windowedCover, fullscreenCover;  // the film lies over them
    Ref<Node> windowRoot, fullWindowRoot, settling;
    Ref<Button> btn_play, btn_fullscreen, btn_back, btn_close;

    Ref<FilmPlayback> playback;
    TrainingVideoParam param;
    LessonCovers covers{"VideoPopupWindow"};
};

}  // namespace MainGame
