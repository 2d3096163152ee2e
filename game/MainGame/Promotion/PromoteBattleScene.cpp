/*
 * Draws and sounds a battle from the state it is handed. ResolveReferences must run first: it
 * finds the parts by name and keeps their base colours. Show may then be called every frame; it
 * compares with shownState and shownStage, so sprites, texts and film change only with the state,
 * while bar, gauge, glow and flash are set each time. Stars and skills run as tasks beside it.
 * Clear stops them all and forgets what was shown, so the next Show applies everything anew.
 */
#include "MainGame/Promotion/PromoteBattleScene.h"

#include <cmath>
#include <numbers>

#include "ReZazerove/Tools/MyTool.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "audio/AudioSource.h"
#include "core/Application.h"
#include "core/Changes.h"
#include "core/Now.h"
#include "core/World.h"
#include "core/maths/Random.h"
#include "motion/Tween.h"
#include "ui/Interface.h"
#include "ui/widgets/FigureView.h"
#include "ui/widgets/Particles.h"
#include "video/VideoPlayer.h"

namespace MainGame {

REGISTER(PromoteBattleScene)

namespace {

// Starts at the colour's own alpha, and swings down to the least one and back once in a period.
Color Pulsed(Color base, float leastAlpha, float seconds, float period) {
    glm::vec4 color = base.ToVector();
    // With a period of 0.6 s the swing is 1 at 0 s, 0.5 at 0.15 s and 0 at 0.3 s. For an alpha of
    // 1 and a least one of 0.2 that gives 1, 0.6 and 0.2.
    const float swing = std::cos(seconds * 2 * std::numbers::pi_v<float> / period) * 0.5f + 0.5f;
    color.a = glm::mix(glm::clamp(leastAlpha, 0.f, 1.f), color.a, swing);
    return Color::From(color);
}

AudioPlaybackHandle PlayOrWarn(std::string_view kind, const std::string& key) {
    const AudioPlaybackHandle handle = PlaySound(key);
    if (!handle.IsValid()) Log::Warning("[PromoteBattlePanel] {} '{}' 未播放（音频库未配置或音源池缺失）。", kind, key);
    return handle;
}

void SetSprite(const Ref<Image>& image, const std::string& sprite) {
    // An empty name means none was set, and the image keeps the sprite it has.
    if (image && !sprite.empty()) image->SetSprite(sprite);
}

}  // namespace

void PromoteBattleScene::ResolveReferences() {
    ResolveBattlePart(sliderFill, node, "Fill", "未找到 Slider/Fill 的 Image 组件，战斗进度条不可用。");
    ResolveBattlePart(sliderBackground, node, "Background", "未找到 Slider/Background 的 Image 组件，阶段配色不可用。");
    ResolveBattlePart(battleButton, node, "btn_battle", "未找到 btn_battle 的 Button 组件，战斗按钮不可用。");
    ResolveBattlePart(battle_longPress_progress_background, node, "longPressProgressBcakground");
    ResolveBattlePart(battle_longPress_progress_fill, node, "longPressProgressFill");
    ResolveBattlePart(battleText, node, "tx_battle", "未找到 tx_battle 文本，战斗按钮无阶段文案。");
    ResolveBattlePart(sliderHandle, node, "Handle", "未找到 Slider/Handle 节点，Handle 跟随进度与粒子不可用。");
    ResolveBattlePart(starTemplate, node, "star", "未找到 star 节点，飞星效果不可用。");
    ResolveBattlePart(redImage, node, "red", "未找到 red 节点的 Image，红光闪动不可用。");
    ResolveBattlePart(videoImage, node, "video", "video 节点没有 RawImage，阶段形象视频无法铺满。");
    ResolveBattlePart(videoPlayer, node, "video", "video 节点没有 VideoPlayer，阶段形象视频不可用。");
    ResolveBattlePart(effectsRoot, node, "effects", "未找到 effects 节点，技能特效不可用。");

    // The template itself stays hidden, and SpawnStar makes its copies visible.
    if (starTemplate) starTemplate->SetActive(false);
    // The base colours must be read before the first pulse. SetColor overwrites the image's
    // colour, so reading it later would take a dimmed alpha for the base.
    if (redImage) redBaseColor = redImage->color;
    if (battle_longPress_progress_background) longPressGlowBaseColor = battle_longPress_progress_background->color;
    // The skills' own sound sources are silenced, as PlayEffectSfx plays the sound of each skill.
    if (effectsRoot) effectsRoot->EachInSubtree<AudioSource>([](AudioSource& sound) { sound.SetEnabled(false); });
    EnsureHandleParticle();
    Clear();
}

void PromoteBattleScene::Show(const PromoteBattle& battle) {
    const BattleState state = battle.State();
    if (Changes(shownState, state)) ApplyPhaseVisual(state);
    // Stage 0 lasts until the battle has started. Clear leaves -1 here, so that even stage 0
    // counts as a change and its film starts.
    if (Changes(shownStage, battle.Started() ? PhaseOf(state) : 0)) ShowVideo(shownStage);
    // The picture stays off until the player has a prepared film. That takes a while, so it is
    // asked again at each call.
    if (videoImage && videoPlayer && videoPlayer->Prepared()) videoImage->SetEnabled(true);
    SetSliderProgress(battle.Progress());
    if (battleButton) battleButton->SetInteractable(!battle.Releasing());
    if (battle_longPress_progress_fill) battle_longPress_progress_fill->SetFill(battle.Charge());
    UpdateLongPressBreathe(battle);
    UpdateRedFlash(!IsClickState(state) && !battle.Releasing());
}

// May be called at any time and more than once: at the end of ResolveReferences, on the panel's
// exit and when the component is disabled.
void PromoteBattleScene::Clear() {
    // The star tasks go first. A stopped one no longer removes its star, so the stars left over
    // are destroyed below.
    StopTasks();
    StopLongPressAudio();
    effectSfxHandle.Stop();
    UpdateRedFlash(false);
    HideAllEffects();
    for (const Ref<Node>& star : std::exchange(flyingStars, {})) Destroy(star.Get());
    if (videoPlayer) videoPlayer->Stop();
    if (videoImage) videoImage->SetEnabled(false);
    shownState.reset();
    shownStage = -1;
}

// ---- Bar and button

void PromoteBattleScene::ApplyPhaseVisual(BattleState state) {
    // Charging and releasing share the red look and the long-press sprites; only the text tells
    // them apart.
    const bool taps = IsClickState(state);
    SetSprite(sliderBackground, taps ? slider_background_blue : slider_background_red);
    SetSprite(sliderFill, taps ? slider_fill_blue : slider_fill_red);
    for (const Ref<Image>& gauge : {battle_longPress_progress_background, battle_longPress_progress_fill})
        if (gauge) gauge->node.SetActive(!taps);
    if (battleText) battleText->SetKey(taps ? "连续点击" : IsChargeState(state) ? "长按" : "释放");
    if (IsChargeState(state) && !redImage) Log::Error("[PromoteBattlePanel] 未找到 red 节点，红光闪动无法播放。");
    if (!battleButton) return;
    const std::string& normal = taps ? battle_click_normal : battle_longPress_normal;
    // Without a normal sprite of its own the button keeps its present one.
    battleButton->SetSprites(normal.empty() ? battleButton->sprite : normal,
                             taps ? battle_click_pressed : battle_longPress_pressed, battleButton->disabledSprite);
}

void PromoteBattleScene::SetSliderProgress(float value) {
    if (!sliderFill) return;
    value = glm::clamp(value, 0.f, 1.f);
    sliderFill->SetFill(value);
    if (!sliderHandle) return;
    const Box bar = sliderFill->node.Area();
    // The end of the filled part in the bar's own space, then in the world. A bar from -200 with a
    // width of 400 puts 0.25 at -100. Only x is used, so the handle keeps its height and depth.
    const glm::vec4 end = sliderFill->node.ToWorld() * glm::vec4(bar.min.x + value * bar.Size().x, 0, 0, 1);
    const glm::vec3 place = sliderHandle->WorldPosition();
    // Differences too small to see do not move the handle.
    if (std::abs(place.x - end.x) > 0.01f) sliderHandle->SetWorldPosition({end.x, place.y, place.z});
}

void PromoteBattleScene::EnsureHandleParticle() {
    if (!sliderHandle) return;
    // Without a prefab the sparks are built in code from the handle particle settings.
    if (!sliderHandleParticlePrefab) return CreateDefaultHandleParticle();
    Node& sparks = sliderHandleParticlePrefab->Instantiate(*sliderHandle);
    sparks.SetName("HandleParticle");
    if (auto* particles = sparks.InSubtree<Particles>()) return particles->Play();
    Log::Warning("[PromoteBattlePanel] sliderHandleParticlePrefab 上没有 Particles 组件，Handle 粒子不会播放。");
}

void PromoteBattleScene::CreateDefaultHandleParticle() {
    auto& sparks = PartOf<Particles>(*sliderHandle, "HandleParticle");
    // With the default size of 60 the sparks measure 30 to 60. A negative rate is taken as 0.
    sparks.cloud = {.loops = true,
                    .rate = std::max(sliderHandleParticleRate, 0.f),
                    .most = 64,
                    .radius = 8,
                    .speed = {20, 50},
                    .pullX = {-30, 30},
                    .pullY = {50, 150},
                    .life = {0.4f, 0.8f},
                    .size = {sliderHandleParticleSize / 2, sliderHandleParticleSize},
                    .colors = {sliderHandleParticleColor},
                    .growth = {{0, 0.4f}, {0.3f, 1}, {1, 0.1f}},
                    .fade = {{0, 0}, {0.25f, 1}, {1, 0}}};
    sparks.SetSprite(sliderHandleParticleDot);
    sparks.SetMaterial(Application::Current().Service<Interface>().SharedMaterial(sliderHandleParticleShader));
    sparks.Play();
}

// ---- Holding

void PromoteBattleScene::UpdateRedFlash(bool flashes) {
    if (!redImage) return;
    // While the node is off the start moves along with the clock, so a new flash begins at 0 s
    // with the full alpha. It must be done before SetActive, which would hide that the node was
    // off.
    if (!redImage->node.Active()) redFlashStart = Now(Clock::Scaled);
    redImage->node.SetActive(flashes);
    const auto seconds = static_cast<float>(Now(Clock::Scaled) - redFlashStart);
    // The lower bound keeps Pulsed from dividing by zero.
    if (flashes) redImage->SetColor(Pulsed(redBaseColor, redFlashMinAlpha, seconds, std::max(redFlashPeriod, 0.05f)));
}

// At least two breaths to a charge. Without a press no time is held, and the frame has its own colour.
void PromoteBattleScene::UpdateLongPressBreathe(const PromoteBattle& battle) {
    if (!battle_longPress_progress_background) return;
    // A charge of 1 s cuts the default period of 0.6 s to 0.5 s, and one of 2 s leaves it at 0.6
    // s. Both lower bounds keep the period above zero.
    const float period =
        std::min(std::max(longPressBreathePeriod, 0.05f), std::max(battle.Tuning().longPressDuration, 0.05f) / 2);
    battle_longPress_progress_background->SetColor(
        Pulsed(longPressGlowBaseColor, longPressBreatheMinAlpha, battle.HeldSeconds(), period));
}

void PromoteBattleScene::PlayLongPressAudio() {
    // A press while the handle is still valid starts no second sound.
    if (!longPressAudioHandle.IsValid()) longPressAudioHandle = PlayOrWarn("长按音效", BattleLongPressSfxId);
    if (!battle_longPress_progress_background)
        Log::Error("[PromoteBattlePanel] 未找到长按进度底框节点，长按呼吸灯无法播放。");
}

// ---- Stars

void PromoteBattleScene::ShowTap() {
    if (starTemplate) SpawnStar((battleButton ? battleButton->node : *starTemplate).WorldPosition());
}

void PromoteBattleScene::SpawnReleaseStars() {
    if (!starTemplate) return;
    const Box area = node.Area();
    Random& luck = Luck();
    for (int i = 0; i < starReleaseCount; ++i) {
        // A random point in the scene's own rectangle. The 1 at the end lets the matrix apply its
        // translation too.
        const glm::vec4 point{luck.Real(area.min.x, area.max.x), luck.Real(area.min.y, area.max.y), 0, 1};
        SpawnStar(glm::vec3(node.ToWorld() * point));
    }
}

// Needs a star template, which both callers check. The goal is the handle, else the parent of the
// fill, else the template's own place.
void PromoteBattleScene::SpawnStar(glm::vec3 fromWorld) {
    const Node& goal = sliderHandle ? *sliderHandle : sliderFill ? *sliderFill->node.Parent() : *starTemplate;
    Node& star = Copy(*starTemplate, *starTemplate->Parent());
    star.SetName(starTemplate->Name() + "_fly");
    star.SetActive(true);
    // Remembered so that Clear can destroy a star in mid-flight.
    flyingStars.emplace_back(&star);
    // The goal's place is taken once, so the star flies to where the handle was at launch, even if
    // the bar moves on.
    Start(FlyStarRoutine(&star, fromWorld, goal.WorldPosition()));
}

// The Ref turns empty if the star is destroyed elsewhere, and the loop then ends by itself. The
// least duration of 0.01 s avoids a division by zero.
Task PromoteBattleScene::FlyStarRoutine(Ref<Node> star, glm::vec3 fromWorld, glm::vec3 toWorld) {
    const double start = Now(Clock::Scaled), duration = std::max(starFlyDuration, 0.01f);
    while (star && Now(Clock::Scaled) - start < duration) {
        // Fast at first and slow at the end: after half the time the star has gone 1 - 0.5³ =
        // 0.875 of the way.
        const float way = Evaluate(Ease::OutCubic, static_cast<float>((Now(Clock::Scaled) - start) / duration));
        star->SetWorldPosition(glm::mix(fromWorld, toWorld, way));
        co_await NextFrame();
    }
    std::erase(flyingStars, star);
    Destroy(star.Get());
}

// ---- Skills

Task PromoteBattleScene::PlayRelease() {
    // The stars fly in tasks of their own. Only the skill is waited for, so its end is the end of
    // the release.
    SpawnReleaseStars();
    co_await PlayRandomEffectRoutine();
}

Task PromoteBattleScene::PlayRandomEffectRoutine() {
    const int count = effectsRoot ? static_cast<int>(effectsRoot->Children().size()) : 0;
    const int index = PickRandomEffectIndex(count, lastEffectIndex, Luck());
    // With no skill to show, the release is over at once and the battle goes on.
    if (index < 0) co_return;
    lastEffectIndex = index;
    HideAllEffects();
    // A Ref and not a plain reference, since the node may be destroyed during the waits below.
    const Ref<Node> effect = effectsRoot->Children()[static_cast<size_t>(index)];
    effect->SetActive(true);
    PlayEffectSfx(index);

    FigureView* view = effect->Get<FigureView>();
    Figure* figure = view ? view->Player() : nullptr;
    if (figure && figure->Data().Find(view->animation)) {
        const auto play = figure->Play(view->animation, {.blend = 0});
        // Also over when the skill is hidden or destroyed from outside, else the wait could
        // outlast it. The captured locals live in the coroutine's frame and so survive the wait.
        const std::function<bool()> isOver = [&] {
            return !effect || !effect->Active() || play->time >= play->animation->seconds;
        };
        co_await Until(isOver);
    } else {
        Log::Warning("[PromoteBattlePanel] 技能特效 '{}' 没有骨骼动画或起始动画，显示 {}s。", effect->Name(),
                     EffectFallbackShowDuration);
        // Without an animation there is no end to wait for, so a fixed time stands in for it.
        co_await Seconds(EffectFallbackShowDuration, Clock::Scaled);
    }
    if (effect) effect->SetActive(false);
}

void PromoteBattleScene::PlayEffectSfx(int index) {
    // The previous sound stops even if this skill has none.
    effectSfxHandle.Stop();
    const auto place = static_cast<size_t>(index);
    // The list may be shorter than the number of skills, or have gaps; those skills stay silent.
    if (place < effectSfxIds.size() && !effectSfxIds[place].empty())
        effectSfxHandle = PlayOrWarn("技能音效", effectSfxIds[place]);
}

void PromoteBattleScene::HideAllEffects() {
    if (!effectsRoot) return;
    for (Node* effect : effectsRoot->Children()) effect->SetActive(false);
}

// ---- Stages

void PromoteBattleScene::ShowVideo(int index) {
    if (!videoPlayer) return;
    // Show has already stored the stage, so this warning comes once per stage and not in every
    // frame.
    if (videoClips.empty()) return Log::Warning("[PromoteBattlePanel] videoClips 未配置，阶段形象视频不可用。");
    // Stages beyond the list use the last clip: with three clips, stage 4 shows index 2.
    index = std::min(index, static_cast<int>(videoClips.size()) - 1);
    const auto& clip = videoClips[static_cast<size_t>(index)];
    if (!clip) return Log::Warning("[PromoteBattlePanel] videoClips[{}] 未配置视频，跳过切换。", index);
    // Stages that share a clip let it run on without starting over.
    if (videoPlayer->Clip() == clip && videoPlayer->Playing()) return;
    videoPlayer->SetClip(clip);
    videoPlayer->Play();
    ApplyVideoCoverFit(*clip);
    Log::Info("[PromoteBattlePanel] 阶段形象视频切换: index={}, clip={}", index, clip->Name());
}

void PromoteBattleScene::ApplyVideoCoverFit(const VideoClip& clip) {
    if (!videoImage) return;
    videoImage->SetTexture(videoPlayer->Picture());
    // The clip's own size is preferred, and the player's is used if the clip has no height. If
    // neither is usable, a tall portrait ratio of about 0.43 is taken below.
    const glm::vec2 size = clip.Size().y > 0 ? clip.Size() : videoPlayer->Size();
    auto& fitter = videoImage->node.GetOrAdd<AspectFitter>();
    // Covers the whole area at the right ratio, and what sticks out goes beyond the edges.
    fitter.mode = AspectMode::Envelop;
    fitter.SetRatio(size.x > 0 && size.y > 0 ? size.x / size.y : 1080.f / 2520);
}

}  // namespace MainGame
