// The two screens that play the film of a level. Whatever goes wrong, they close: a guide may be waiting for that.
#include "MainGame/Core/Assets/ArtCatalogs.h"
#include "MainGame/Core/Assets/HeldAssets.h"
#include "MainGame/Core/Signals.h"
#include "MainGame/Profile/UserDataService.h"
#include "ReZazeroveUI/Attention/Attention.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "core/Changes.h"
#include "core/formats/Format.h"
#include "video/VideoClip.h"
#include "video/VideoPlayer.h"

namespace MainGame {

// Plays the film that belongs to a level and closes itself when it cannot. Entering loads the
// catalogue, finds the entry for the level, loads its clip and prepares the player; the player's
// prepared event then shows the picture and starts playback. Failures on the way meet in Abandon,
// and Abandon and a regular end meet in FinishPlayback, where the shared flag ended lets just the
// first of them close the page. The derived panels supply the level, the log texts and, where
// needed, another index or a further time limit.
class LevelVideoPanel : public BasePanel {
public:
    DESCRIBE(LevelVideoPanel, BasePanel, videoPlayer, videoImage, prepareTimeout)

protected:
    using Films = EquipAndFashionGuideVideosSO;

    // The log's words for one of the two.
    struct Wording {
        // These are views, so the text must outlive the panel; both panels pass literals. The
        // prefix brings its own trailing space.
        std::string_view prefix, closing;
        // Templates with a fixed order of arguments: catalogFailed gets prefix, address and
        // status, noEntry the level and the number of entries, noClip the level and the index.
        // noCatalog is used as it stands.
        std::string_view catalogFailed, noCatalog, noEntry, noClip;
    };
    explicit LevelVideoPanel(const Wording& wording) : wording(wording) {}

    virtual int32_t TakeLevel() = 0;
    virtual int32_t IndexFor(const Films&, int32_t level) const { return level; }
    virtual void OnPlaying() {}

    void OnStart() override {
        videoPlayer->prepared.Add({this, &LevelVideoPanel::OnPrepared});
        videoPlayer->failed.Add(
            {this, [this](const std::string& error) { Abandon("视频播放出错", "视频播放出错：" + error); }});
    }

    void OnEnter() override {
        turn = Attention::Current().Seize(PanelKey());
        ended = false;
        // Hidden until OnPrepared has given it the new picture, so that nothing of an earlier film
        // shows during loading.
        videoImage->SetEnabled(false);
        // Started before the loading, so one limit covers catalogue, clip and preparation
        // together.
        watchdogRoutine =
            Start(AbandonAfter(prepareTimeout, "Prepare 超时", Format("视频 Prepare 超时（{0}s）", prepareTimeout)));
        Start(ResolveLevelVideoRoutine(TakeLevel()));
    }

    void OnExit() override {
        // Tasks stop first, so that no loading routine wakes up later and hands the player a clip.
        // The player then lets go of its clip before the clips are released. The catalogue is not
        // released here.
        StopTasks();
        turn.reset();
        videoPlayer->SetClip(nullptr);
        clips.ReleaseAll();
    }

    // The strings come by value because they must live in the coroutine through the wait, while
    // callers pass temporaries.
    Task AbandonAfter(double seconds, std::string reason, std::string warning) {
        co_await Seconds(seconds, Clock::Unscaled);
        Abandon(reason, warning);
    }

    void FinishPlayback(std::string_view reason) {
        if (!First(ended)) return;
        Log::Info("{}{}，自动关闭面板", wording.prefix, reason);
        ClosePage();
    }

    Ref<VideoPlayer> videoPlayer;

private:
    Task ResolveLevelVideoRoutine(int32_t level) {
        const AssetHandle<Films> catalog = catalogs.Load<Films>(Films::Address);
        co_await catalog.Wait();
        const AssetPtr<Films> films = catalog.Result();
        // Records the technical cause; the next line does the closing.
        if (!films)
            Log::Warning(Format(wording.catalogFailed, wording.prefix, Films::Address, EnumName(catalog.Status())));
        if (!films) co_return Abandon("配置表不可用", wording.noCatalog);

        const int32_t index = IndexFor(*films, level);
        const AssetReference<VideoClip>* film = films->TryResolveVideoReference(index);
        if (!film) co_return Abandon("等级视频未配置", Format(wording.noEntry, level, films->equipGuideVideos.size()));

        const AssetHandle<VideoClip> clip = clips.Load<VideoClip>(film->key);
        co_await clip.Wait();
        if (!clip.Result()) co_return Abandon("视频加载失败", Format(wording.noClip, level, index));
        Log::Info("{0}播放展示视频: openLevel={1}, 下标={2}, clip={3}", wording.prefix, level, index,
                  clip.Result()->Name());
        videoPlayer->SetClip(clip.Result());
        videoPlayer->Prepare();
    }

    void OnPrepared() {
        // This limit counts from entering. Left running, with 10 seconds of which 4 went on
        // loading, it would cut the film off after 6.
        watchdogRoutine.Stop();
        videoImage->SetTexture(videoPlayer->Picture());
        videoImage->SetEnabled(true);
        videoImage->Rebuild();
        videoPlayer->Play();
        OnPlaying();
    }

    void Abandon(std::string_view reason, std::string_view warning) {
        // Once playback has ended, a late error or timeout is neither logged nor acted on.
        if (!ended) Log::Warning("{}{}{}", wording.prefix, warning, wording.closing);
        FinishPlayback(reason);
    }

    Ref<RawImage> videoImage;
    float prepareTimeout = 10;  // seconds, with the download

    Wording wording;
    HeldAssets catalogs, clips;
    TaskHandle watchdogRoutine;
    Attention::Turn turn;
    bool ended = false;
};

// Opened with the level that opens an outfit. The last picture stays until the player taps.
class FashionShowVideoPanel : public LevelVideoPanel {
public:
    FashionShowVideoPanel()
        : LevelVideoPanel({.prefix = "[FashionShowVideoPanel] ",
                           .closing = "，关闭面板",
                           .catalogFailed = "{0}展示视频配置表加载失败: address={1}, status={2}",
                           .noCatalog = "展示视频配置表不可用（address=EquipAndFashionGuideVideosSO）",
                           .noEntry = "OpenLevel {0} 未配置展示视频（equipGuideVideos 共 {1} 项）",
                           .noClip = "展示视频加载失败（openLevel={0}, 下标={1}）"}) {}
    DESCRIBE(FashionShowVideoPanel, LevelVideoPanel)

private:
    // The opener's number goes to the lookup as it is, so a level without a film closes the panel
    // instead of falling back to an earlier one.
    int32_t TakeLevel() override { return GetParameter<int32_t>(); }
};

// A step of the guide: the last film that the player's real level has reached, once.
class EquipAndFashionVideoPanel : public LevelVideoPanel {
public:
    EquipAndFashionVideoPanel()
        : LevelVideoPanel({.prefix = "[EquipAndFashionVideoPanel] ",
                           .closing = "，关闭面板（防引导链卡死）",
                           .catalogFailed = "{0}引导视频配置表加载失败: address={1}, status={2}",
                           .noCatalog = "引导视频配置表不可用（address=EquipAndFashionGuideVideosSO）",
                           .noEntry = "世界等级 {0} 未配置引导视频（equipGuideVideos 共 {1} 项）",
                           .noClip = "引导视频加载失败（worldLevel={0}, 下标={1}）"}) {}
    DESCRIBE(EquipAndFashionVideoPanel, LevelVideoPanel)

protected:
    void OnStart() override {
        LevelVideoPanel::OnStart();
        // Just this panel listens for the end of the film; the other one stays open on it.
        videoPlayer->ended.Add({this, [this] { FinishPlayback("视频播放完成"); }});
    }

    void OnExit() override {
        // The base gives back the turn and the clip before the signal goes out, so whoever reacts
        // to it finds them free. Failures also pass through here, so the signal follows them too.
        LevelVideoPanel::OnExit();
        SignalBus::Publish(OnboardingPanelClosedSignal{PanelKey()});
    }

private:
    int32_t TakeLevel() override {
        // The forced level is dropped before the level is read, so it cannot decide which film
        // plays.
        UserDataService::Current().ClearForcedWorldLevel();
        return UserDataService::Current().WorldLevel();
    }

    int32_t IndexFor(const Films& films, int32_t level) const override {
        // Clamps to the list, then walks back to the nearest entry with a film: with 5 entries,
        // level 9 gives 4, and 3 if entry 4 has none. The walk stops at 0 even if that has none
        // either, and the failed lookup in the routine then closes the panel. An empty list gives
        // -1.
        int32_t index = std::min(std::max(level, 0), static_cast<int32_t>(films.equipGuideVideos.size()) - 1);
        while (index > 0 && !films.TryResolveVideoReference(index)) --index;
        return index;
    }

    void OnPlaying() override {
        // A second limit, in case the end is never reported: a film of 12 seconds is given 14.
        // Leaving the panel stops it with the other tasks.
        Start(AbandonAfter(videoPlayer->Seconds() + 2, "播放超时", "视频播放超时（clip 长度 + 2s 仍未收到结束事件）"));
    }
};

// LevelVideoPanel is left out because it is abstract.
REGISTER(FashionShowVideoPanel, EquipAndFashionVideoPanel)

}  // namespace MainGame
