/*
 * Binds the parts of a screen to the nearest player of films and lays the picture out over a phone
 * turned on its side. Both views redraw when the player reports a change of state, while the
 * controls call the player directly and the result comes back through that same event. Time and
 * waiting are polled in late updates instead, since they move on within one state. The view for
 * the whole screen also holds the orientation and a turn of attention.
 */
#include "MainGame/Training/FilmViews.h"

#include "ReZazerove/ConfigRegistry.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "ui/widgets/Bars.h"
#include "video/VideoPlayer.h"

namespace MainGame {

// A screen by itself, without the one that plays its films, has an idle player of its own.
static FilmPlayback& PlaybackAround(Node& node) {
    FilmPlayback* playback = node.InAncestors<FilmPlayback>();
    return playback ? *playback : node.Add<FilmPlayback>();
}

// ---- Picture and controls

void FilmView::OnCreated() {
    playback = &PlaybackAround(node);
    playback->changed.Add({this, &FilmView::ShowState});
    picture->SetTexture(playback->Player().Picture());
    if (pauseButton) pauseButton->clicked.Add({playback.Get(), &FilmPlayback::TogglePause});
    if (volumeSlider) volumeSlider->changed.Add({playback.Get(), &FilmPlayback::SetVolume});
    if (debugButton) {
        debugButton->node.SetActive(GameConfigs::IsDebug());
        debugButton->clicked.Add({playback.Get(), &FilmPlayback::SkipToTail});
    }
}

void FilmView::ShowState() {
    const FilmState state = playback->State();
    picture->node.SetActive(playback->HasPicture());
    picture->Rebuild();  // this film may have another shape than the last one
    if (pauseButton) pauseButton->SetInteractable(state != FilmState::Ended);
    if (volumeSlider) {
        volumeSlider->SetValueSilently(playback->Volume());
        volumeSlider->interactable = state != FilmState::Ended;
    }
    // No film stands at second -1, so the next late update writes the text again even at an
    // unchanged time; the length may be another one by now.
    lastProgressSecond = -1;
}

void FilmView::OnLateUpdate() {
    if (waiting) waiting->SetActive(playback->IsWaiting());
    const double seconds = playback->Player().Time();
    if (!progressText || !Changes(lastProgressSecond, static_cast<int>(seconds))) return;
    const double length = playback->HasPicture() ? playback->Player().Seconds() : 0;
    progressText->SetText(FilmPlayback::FormatTime(seconds) + "/" + FilmPlayback::FormatTime(length));
}

// ---- On the whole screen

void FullscreenFilm::OnCreated() {
    playback = &PlaybackAround(node);
    playback->changed.Add({this, &FullscreenFilm::ShowState});
}

void FullscreenFilm::OnEnabled() {
    // Read before the screen is turned, otherwise OnDisabled would restore landscape.
    originalOrientation = Device::Current().Orientation();
    Device::Current().SetOrientation(ScreenOrientation::LandscapeLeft);
    Log::Info("[{}] 切横屏（原方向: {}）", playback->logName, EnumName(originalOrientation));
    ShowState();
}

void FullscreenFilm::OnDisabled() {
    turn.reset();
    Device::Current().SetOrientation(originalOrientation);
    Log::Info("[{}] 恢复屏幕方向: {}", playback->logName, EnumName(originalOrientation));
}

void FullscreenFilm::ShowState() {
    // The subscription outlasts OnDisabled, so a change may arrive while this node is off, and it
    // must not seize a turn then. From Loading through Paused one turn is kept, not seized anew.
    if (!Running() || !playback->IsUnderWay())
        turn.reset();
    else if (!turn)
        turn = Attention::Current().Seize(playback->logName);
    ApplyFullscreenFit();
}

glm::vec2 FullscreenFilm::PictureSize(float aspect, glm::vec2 area, glm::vec2 border, float screenMarginRatio) {
    // With the default frame and margin, an area of 1280x720 leaves about 1138x572. At 16:9 the
    // full width would need a height of 640, so the height decides and the picture becomes about
    // 1016x572.
    const glm::vec2 room = area - 2 * screenMarginRatio * std::min(area.x, area.y) - 2.0f * border;
    if (room.x <= 0 || room.y <= 0) return {0, 0};
    return room.y < room.x / aspect ? glm::vec2(room.y * aspect, room.y) : glm::vec2(room.x, room.x / aspect);
}

void FullscreenFilm::ApplyFullscreenFit() {
    constexpr float UsualAspect = 16.0f / 9;  // until the film tells its own
    const float aspect = playback->Aspect() > 0 ? playback->Aspect() : UsualAspect;
    const glm::vec2 size = PictureSize(aspect, area->Size(), border, screenMarginRatio);
    // Without room, the frame and the mask keep their last size.
    if (size.x <= 0) return;
    frame->SetSize(size + 2.0f * border);
    mask->SetSize(size);
    if (Running() && playback->State() == FilmState::Playing)
        Log::Info("[{}] 全屏画面适配: 逻辑屏={:.0f}x{:.0f}, 画面={:.0f}x{:.0f}, 边框={:.0f}x{:.0f}, 视频比例={:.3f}",
                  playback->logName, node.Size().x, node.Size().y, size.x, size.y, frame->Size().x, frame->Size().y,
                  aspect);
}

REGISTER(FilmView, FullscreenFilm)

}  // namespace MainGame
