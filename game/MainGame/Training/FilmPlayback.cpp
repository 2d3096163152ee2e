/*
 * Plays one film at a time, from a clip found by its id or from an address. Open sets the source,
 * and Prepare starts the Load task, which ends in OnPrepared or in Fail. Play runs a film that is
 * ready, or leaves a wish that OnPrepared fulfils. While the film plays, OnUpdate watches whether
 * its time moves. Halt clears an attempt before another source, a close or a failure, and Enter
 * announces each change of state.
 */
#include "MainGame/Training/FilmPlayback.h"

#include <algorithm>
#include <optional>

#include "MainGame/Training/TrainVideoAssetLoader.h"
#include "MainGame/Training/TrainVideoConfigService.h"
#include "ReZazerove/Tools/NumberFormat.h"
#include "ReZazeroveUI/Localization/Films.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/Now.h"
#include "core/formats/Format.h"
#include "video/VideoPlayer.h"

// One task fetches and prepares, and its loader is a local of it. So stopping the task is all that it takes to be deaf
// to an attempt that is over.
namespace MainGame {
namespace {

constexpr const char* ToastKeyLoadFailedRetry = "视频加载失败，请重试";
constexpr double AutoplayProbeSeconds = 0.5;  // a film that stands for longer is waiting for something
constexpr double LeastSecondsLeft = 0.5;      // after a jump

}  // namespace

void FilmPlayback::OnBuilt() {
    player = &node.GetOrAdd<VideoPlayer>();
    player->ended.Add({this, &FilmPlayback::OnEnded});
    player->failed.Add({this, &FilmPlayback::OnError});
}

// ---- Commands

void FilmPlayback::Open(FilmSource film) {
    // The running attempt is stopped before the source changes, as Load reads the source again
    // after its waits.
    Halt();
    source = std::move(film);
    Enter(FilmState::Idle);
}

void FilmPlayback::Close() {
    Halt();
    Enter(FilmState::Closed);
}

void FilmPlayback::Prepare() {
    if (state == FilmState::Closed || IsUnderWay()) return;
    Enter(FilmState::Loading);
    loading = Start(Load());
}

void FilmPlayback::Play() {
    if (state == FilmState::Ready || state == FilmState::Paused) return Run();
    // Noted before Prepare, which returns at once if a load is under way: that load then goes on
    // to play when it is done.
    playOnPrepared = true;
    Prepare();
}

// The music stays quiet during a pause.
void FilmPlayback::TogglePause() {
    if (state == FilmState::Paused) return Run();
    if (state != FilmState::Playing) return;
    player->Pause();
    Log::Info("[{}] 视频处于暂停态（非自动播放失败）", logName);
    Enter(FilmState::Paused);
}

void FilmPlayback::JumpTo(double seconds) {
    if (!player->Prepared() || player->Seconds() <= 0) return;
    // In a film of 10 seconds a jump to 12 lands at 9.5 and one to -3 at 0. The outer max also
    // serves films shorter than half a second, whose upper bound would be negative.
    player->SetTime(std::max(0.0, std::min(seconds, player->Seconds() - LeastSecondsLeft)));
}

void FilmPlayback::SkipToTail() {
    if (state == FilmState::Closed) return Log::Warning("[{}] 调试跳转：无可用视频源，忽略", logName);
    if (state == FilmState::Ended) return;
    // Without a picture the jump is only noted and the film started. OnPrepared then calls this
    // method again, and that second call makes the jump.
    debugSeekPending = !HasPicture();
    Play();
    if (!HasPicture()) return;
    JumpTo(player->Seconds() - debugSkipTailSeconds);
    Log::Info("[{}] 调试跳转：跳到末 {} 秒（{:.2f}/{:.2f}）", logName, debugSkipTailSeconds, player->Time(),
              player->Seconds());
}

void FilmPlayback::SetVolume(float value) {
    player->SetVolume(volume = value);
}

// ---- Getting the film

Task FilmPlayback::Load() {
    if (source.videoId > 0) {
        const std::string failure = co_await FetchClip();
        if (!failure.empty()) co_return Fail(failure);
    } else if (!source.url.empty()) {
        deadline = Now(Clock::Unscaled) + prepareTimeout;
        player->SetAddress(source.url);
    } else {
        co_return Fail("无可用视频源");
    }
    player->Prepare();
    co_await Until([this] { return player->Prepared() || Now(Clock::Unscaled) >= deadline; });
    // Asked before the timeout is reported, so a film that gets ready just at the deadline still
    // counts.
    if (player->Prepared()) co_return OnPrepared();
    if (!source.url.empty())
        Log::Warning("[{}] 拉流诊断: Prepare 超时（{} 秒），isPrepared=False, url长度={}", logName, prepareTimeout,
                     source.url.size());
    Fail(Format("视频 Prepare 超时（{0} 秒）", prepareTimeout));
}

// Gives an empty string once the clip is in the player, otherwise the reason, which Load passes to
// Fail.
TaskOf<std::string> FilmPlayback::FetchClip() {
    TrainVideoConfigService& table = TrainVideoConfigService::Current();
    if (!table.IsLoaded()) co_await table.WaitLoaded(configWaitSeconds);
    if (!table.IsLoaded()) co_return Format("培训视频配置表未就绪（等待 {0} 秒超时）", configWaitSeconds);
    std::optional<std::string> address = table.TryResolveVideoAddress(source.videoId);
    if (!address) co_return Format("本地视频映射失败（videoId={0}，见 TrainVideoConfigService 日志）", source.videoId);
    address = co_await FilmInThePlayersLanguage(*address);

    Log::Info("[{}] 本地片源加载: videoId={}, address={}", logName, source.videoId, *address);
    // One deadline covers both fetching the clip and preparing it, since Load waits on with the
    // same one. The wait for the table and the choice of language come before it and do not count.
    deadline = Now(Clock::Unscaled) + prepareTimeout;
    // Two kinds of nothing: an empty optional means no answer yet, a null pointer inside it means
    // that loading ended without a clip.
    std::optional<AssetPtr<VideoClip>> clip;
    std::optional<std::string> refusal;
    TrainVideoAssetLoader loader;
    loader.LoadClip(*address, {this, [&](AssetPtr<VideoClip> loaded) { clip = std::move(loaded); }},
                    {this, [&](const std::string& reason) { refusal = reason; }});
    co_await Until([&] { return clip || refusal || Now(Clock::Unscaled) >= deadline; });
    if (refusal)
        co_return Format("本地视频加载失败（videoId={0}, address={1}, {2}）", source.videoId, *address, *refusal);
    if (!clip) co_return Format("视频 Prepare 超时（{0} 秒）", prepareTimeout);
    if (!*clip) co_return "本地视频加载结果为空";
    player->SetClip(*clip);
    co_return "";
}

void FilmPlayback::OnPrepared() {
    // The starting place is used up here, so preparing the same source again begins at the start.
    // A pending jump to the tail takes precedence over it.
    const double startSeconds = std::exchange(source.startSeconds, 0);
    if (startSeconds > 0 && !debugSeekPending) {
        JumpTo(startSeconds);
        Log::Info("[{}] 续播：跳到 {:.2f}/{:.2f} 秒", logName, player->Time(), player->Seconds());
    }
    Log::Info("[{}] Prepare 完成（{}x{}），{}", logName, player->Size().x, player->Size().y,
              playOnPrepared ? "已调用 Play" : "停首帧等待点播");
    if (!playOnPrepared) return Enter(FilmState::Ready);
    Run();
    if (debugSeekPending) SkipToTail();
}

// ---- Playing

void FilmPlayback::Run() {
    PauseBgm();
    player->Play();
    // The present place is the mark for OnUpdate, so only a time that differs from it counts as
    // movement. Resuming after a pause starts the watch afresh as well.
    lastTime = player->Time();
    standingSeconds = 0;
    hasMoved = probeLogged = false;
    Enter(FilmState::Playing);
}

// A film that does not begin gives the music back until it does; one that stands for too long has failed.
void FilmPlayback::OnUpdate() {
    if (state != FilmState::Playing) return;
    if (const double time = player->Time(); Changes(lastTime, time)) {
        standingSeconds = 0;
        // The music may have been given back below while the film did not begin, so the first
        // movement quiets it again.
        if (First(hasMoved)) PauseBgm();
        return;
    }
    standingSeconds += Application::Current().clocks.Delta(Clock::Unscaled);
    // Checked ahead of the next line, so it also ends a film that had moved and then stopped.
    if (standingSeconds >= prepareTimeout) return Fail(Format("视频停滞超过 {0} 秒", prepareTimeout));
    // Once for each Run, and only for a film that has not moved yet. One that stops midway keeps
    // the music quiet until the timeout above.
    if (hasMoved || standingSeconds < AutoplayProbeSeconds || !First(probeLogged)) return;
    Log::Warning("[{}] 自动播放未生效（{:.1f}s）: time={:.2f}, length={:.2f}, audioTracks={}", logName,
                 AutoplayProbeSeconds, lastTime, player->Seconds(), player->SoundTracks());
    ResumeBgm();
}

void FilmPlayback::OnEnded() {
    if (state != FilmState::Playing) return;
    ResumeBgm();
    Enter(FilmState::Ended);
    // Comes last because the receiver may open another film from here, and anything set afterwards
    // would overwrite the state of that one.
    finished();
}

void FilmPlayback::OnError(const std::string& message) {
    // The player's message may quote the address, so its query is masked before the text is
    // logged.
    Fail("视频错误: " + WithoutQuery(message));
}

void FilmPlayback::Fail(const std::string& reason) {
    Halt();
    // The rest of the source stays, so the film can be prepared again, but from its beginning.
    source.startSeconds = 0;
    Log::Warning("[{}] {}，{}", logName, reason, retryHint);
    Toast(ToastKeyLoadFailedRetry);
    Enter(FilmState::Failed);
}

void FilmPlayback::Halt() {
    loading.Stop();
    playOnPrepared = debugSeekPending = false;
    // The player is only set in OnBuilt, and Open or Close may come here earlier.
    if (player) player->SetClip(nullptr);
    ResumeBgm();
}

void FilmPlayback::Enter(FilmState next) {
    // The new state is stored before the call, so a listener reads it already. Entering the same
    // state again announces nothing.
    if (Changes(state, next)) changed();
}

void FilmPlayback::PauseBgm() {
    if (musicPause.Begin()) Log::Info("[{}] 背景音乐已暂停", logName);
}

void FilmPlayback::ResumeBgm() {
    if (musicPause.End()) Log::Info("[{}] 背景音乐已恢复", logName);
}

// ---- Readings

bool FilmPlayback::IsWaiting() const {
    // A playing film counts as waiting too once its time has stood still for half a second.
    return state == FilmState::Loading || (state == FilmState::Playing && standingSeconds >= AutoplayProbeSeconds);
}

float FilmPlayback::Aspect() const {
    const glm::vec2 size = player->Size();
    // Zero means that no shape is known yet; the check of the height also avoids a division by
    // zero.
    return HasPicture() && size.y > 0 ? size.x / size.y : 0;
}

std::string FilmPlayback::WithoutQuery(std::string text) const {
    const size_t mark = source.url.find('?');
    // An address that ends in its question mark has an empty query. That would be found at every
    // position, and the loop below would never end.
    if (mark == source.url.npos || mark + 1 == source.url.size()) return text;
    const std::string_view query = std::string_view(source.url).substr(mark + 1);
    constexpr std::string_view Hidden = "***";
    // With a source ending in ?k=1, the text "k=1 refused" becomes "*** refused". The search goes
    // on behind the inserted stars, so they are not themselves searched.
    for (size_t at = text.find(query); at != text.npos; at = text.find(query, at + Hidden.size()))
        text.replace(at, query.size(), Hidden);
    return text;
}

std::string FilmPlayback::FormatTime(double seconds) {
    // Cut to the range of int32_t before the cast, which is undefined for larger values. Negative
    // times and NaN fail the comparison and give 0, and 75.9 gives 75.
    const auto whole = static_cast<int32_t>(seconds > 0 ? std::min<double>(seconds, INT32_MAX) : 0);
    return MinutesAndSeconds(whole);
}

REGISTER(FilmPlayback)

}  // namespace MainGame
