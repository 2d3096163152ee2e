/*
 * Loads a cut-scene, holds it unseen under an inactive stage node, shows it, and hands the
 * background music over for its duration. Load requests the template; Build instantiates it under
 * the stage, called both by the finished load and by Enter. Enter must have returned true before
 * Begin, which uses the scene without a check. Begin starts the timeline or listens to the comic,
 * and either end is passed on through Ended.
 */
#include "MainGame/Comic/Cutscene.h"

#include "ReZazeroveUI/Audio/AudioManager.h"
#include "ReZazeroveUI/Panels/Pictures.h"
#include "assets/Catalog.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/reflection/Template.h"
#include "motion/Animator.h"
#include "motion/Timeline.h"

namespace MainGame {

Timeline* FindDirector(const Node& cutscene) {
    Timeline* director = nullptr;
    cutscene.EachInSubtree<Timeline>([&](Timeline& timeline) {
        const Node* above = timeline.node.Parent();
        if (!director && !(above && above->Get<Animator>())) director = &timeline;
    });
    return director;
}

void CutsceneShow::Load(const AssetReference<Template>& cutscene) {
    const bool isOnItsWay = file.Valid() && file.Status() != OperationStatus::Failed;
    // The same key is loaded again only after a failure.
    if (isOnItsWay && file.Key() == cutscene.key) return;
    Release();
    stage = &Application::Current().world.Scene().AddChild("stage");
    stage->SetActive(false);
    file = Application::Current().Service<Catalog>().Load(cutscene);
    file.WhenDone({this, &CutsceneShow::Build});
}

// At once, so that its pictures come before anybody sees it.
void CutsceneShow::Build(const Operation&) {
    const auto content = file.Result();
    // Whichever caller comes second finds `scene` set and does nothing.
    if (content && stage && !scene) Guarded([&] { scene = &content->Instantiate(*stage); });
}

TaskOf<bool> CutsceneShow::Enter() {
    co_await file.Wait();
    Build(file);
    // After LongestWaitForPictures the scene is shown even if pictures are still outstanding.
    co_await Until([this] { return !scene || HasItsPictures(*scene); }, LongestWaitForPictures);
    if (scene) stage->SetActive(true);
    co_return scene.Get() != nullptr;
}

bool CutsceneShow::Begin() {
    constexpr float Speed = 0.75f;
    Log::Info("[{}] Timeline 已实例化: {}", host, scene->Name());
    if (Timeline* director = FindDirector(*scene)) {
        director->stopped.Add({this, [this] { Ended("Timeline 播放结束"); }});
        director->speed = Speed;
        director->Play();
        return true;
    }
    auto* comic = scene->InSubtree<IMangaSequencePresenter>();
    if (comic)
        comic->Finished.Add({this, [this] { Ended("静态漫画展示结束"); }});
    else
        Log::Error("[{}] 内容既没有 Timeline 也没有 IMangaSequencePresenter", host);
    return comic;
}

void CutsceneShow::Release() {
    Destroy(std::exchange(stage, nullptr).Get());
    file.Release();
}

Ref<Node> CutsceneShow::TakeStage() {
    // Emptying `stage` first keeps Release from destroying the node that the caller now owns.
    const Ref<Node> taken = std::exchange(stage, nullptr);
    Release();
    return taken;
}

bool CutsceneMusic::TakeOver(const std::shared_ptr<const BgmTrackSO>& track) {
    // Gives back an earlier takeover first, so that at most one of the two tokens is held.
    Restore();
    AudioManager* audio = AudioManager::Instance();
    if (audio && track) bgmOverrideToken = audio->PushBgmOverride(track, true);
    if (audio && !track) bgmPauseToken = audio->AcquireBGMPause();
    return audio != nullptr;
}

bool CutsceneMusic::Restore() {
    // 0 stands for nothing held. Both are cleared before use, so a second Restore returns false.
    const int overrideToken = std::exchange(bgmOverrideToken, 0), pauseToken = std::exchange(bgmPauseToken, 0);
    if (!overrideToken && !pauseToken) return false;
    AudioManager* audio = AudioManager::Instance();
    if (audio && overrideToken) audio->PopBgmOverride(overrideToken);
    if (audio && pauseToken) audio->ReleaseBGMPause(pauseToken);
    return true;
}

}  // namespace MainGame
