#pragma once
#include <string>

#include "ReZazeroveUI/Attention/Attention.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ui/widgets/Control.h"
#include "video/VideoPlayer.h"

namespace ReZazerove {

struct MiniGameAdPopupParam {
    Delegate<void(bool earned)> onFinished;
    std::string videoId;  // none: any
};

// Plays a film for a reward. The reward is earned when the film ends, or when the countdown does and the player closes
// then. Whatever happens, the request is answered once. A paused game changes nothing here; while the game is
// suspended, film and countdown both stand still.
class MiniGameAdPopupWindow : public BasePanel {
public:
    // By way of the platform bridge, which counts and reports films.
    static void Show(const MiniGameAdPopupParam& param);

    UILayerType Layer() const override { return UILayerType::Tip; }
    int RenderSortingOrder() const override { return 90; }
    DESCRIBE(MiniGameAdPopupWindow, BasePanel, videoImage, videoPlayer, closeButton, countdownText, loadIcon, hall,
             prepareTimeout, loadTimeout)

protected:
    void OnStart() override;
    void OnEnter() override;
    void OnExit() override;
    void OnDestroyed() override;

private:
    enum class Stage { Counting, Earned, Over };  // Earned: whoever closes now gets the reward

    Task Play(std::string videoId);
    TaskOf<std::shared_ptr<const VideoClip>> LoadClip(std::string videoId);  // none when there is no film
    Task Countdown(double seconds);
    void OnClipEnded();
    void OnVideoError(const std::string& message);
    void OnClickClose();

    void Fail();  // says so to the player
    void Finish(bool completed);
    void CompleteRequest();  // with what was earned
    void ShowSecondsLeft(int seconds);
    void PauseBgm();
    void ResumeBgm();

    Ref<RawImage> videoImage;
    Ref<VideoPlayer> videoPlayer;
    Ref<Button> closeButton;
    Ref<Control> countdownText;
    Ref<Node> loadIcon, hall;                   // what is around the film comes with it
    float prepareTimeout = 5, loadTimeout = 5;  // seconds

    MiniGameAdPopupParam param;
    Stage stage = Stage::Over;
    bool earned = false;  // what the answer says
    MusicPause musicPause;
    Attention::Turn turn;
};

}  // namespace ReZazerove
