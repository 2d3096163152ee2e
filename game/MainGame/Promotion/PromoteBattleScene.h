#pragma once
#include <memory>
#include <string>
#include <vector>

#include "MainGame/Promotion/PromoteBattle.h"
#include "ReZazeroveUI/Audio/AudioManager.h"
#include "core/Log.h"
#include "ui/widgets/Control.h"
#include "video/VideoClip.h"

namespace engine {
class VideoPlayer;
}  // namespace engine

namespace MainGame {

// For a part that the battle's screen has not named: the first node below `root` that is called so. Without it the
// battle goes on.
template <class T>
void ResolveBattlePart(Ref<T>& part, Node& root, std::string_view name, std::string_view warning = {}) {
    if (Node* found = part ? nullptr : root.FindDeep(name)) {
        if constexpr (std::is_same_v<T, Node>)
            part = found;
        else
            part = found->InSubtree<T>();
    }
    if (!part && !warning.empty()) Log::Warning("[PromoteBattlePanel] {}", warning);
}

// How a battle looks and sounds: the film behind it, the bar, the button with its gauge, stars and skills. It decides
// nothing.
class PromoteBattleScene : public Component {
public:
    static constexpr bool HasRectangle = true;

    void ResolveReferences();  // once
    Button* BattleButton() const { return battleButton.Get(); }

    void Show(const PromoteBattle& battle);  // as it stands now; cheap when nothing has changed
    void Clear();                            // nothing plays, flashes or flies any more

    void ShowTap();
    void PlayLongPressAudio();
    void StopLongPressAudio() { longPressAudioHandle.Stop(); }
    Task PlayRelease();  // stars, and a skill to its end

    DESCRIBE(PromoteBattleScene, Component, sliderFill, sliderBackground, slider_background_blue, slider_fill_blue,
             slider_background_red, slider_fill_red, sliderHandle, sliderHandleParticlePrefab, sliderHandleParticleDot,
             sliderHandleParticleShader, sliderHandleParticleColor, sliderHandleParticleSize, sliderHandleParticleRate,
             battleButton, battleText, battle_click_normal, battle_click_pressed, battle_longPress_normal,
             battle_longPress_pressed, battle_longPress_progress_background, battle_longPress_progress_fill,
             longPressBreathePeriod, longPressBreatheMinAlpha, redImage, redFlashPeriod, redFlashMinAlpha, starTemplate,
             starReleaseCount, starFlyDuration, effectsRoot, effectSfxIds, videoImage, videoPlayer, videoClips)

protected:
    void OnDisabled() override { Clear(); }

private:
    static constexpr const char* BattleLongPressSfxId = "battle_longPress";
    static constexpr float EffectFallbackShowDuration = 0.8f;

    void ApplyPhaseVisual(BattleState state);
    void SetSliderProgress(float value);
    void EnsureHandleParticle();
    void CreateDefaultHandleParticle();
    void UpdateRedFlash(bool flashes);
    void UpdateLongPressBreathe(const PromoteBattle& battle);

    void SpawnReleaseStars();
    void SpawnStar(glm::vec3 fromWorld);
    Task FlyStarRoutine(Ref<Node> star, glm::vec3 fromWorld, glm::vec3 toWorld);

    Task PlayRandomEffectRoutine();
    void PlayEffectSfx(int index);
    void HideAllEffects();

    void ShowVideo(int index);
    void ApplyVideoCoverFit(const VideoClip& clip);

    Ref<Image> sliderFill, sliderBackground;
    std::string slider_background_blue, slider_fill_blue, slider_background_red, slider_fill_red;
    Ref<Node> sliderHandle;
    TemplateRef sliderHandleParticlePrefab;  // none: sparks made of the five below
    std::string sliderHandleParticleDot = "battle/dot", sliderHandleParticleShader = "UI/Additive";
    Color sliderHandleParticleColor = Color::Hex(0xFFD966);
    float sliderHandleParticleSize = 60, sliderHandleParticleRate = 10;

    Ref<Button> battleButton;
    Ref<Label> battleText;
    std::string battle_click_normal, battle_click_pressed, battle_longPress_normal, battle_longPress_pressed;
    Ref<Image> battle_longPress_progress_background, battle_longPress_progress_fill;
    float longPressBreathePeriod = 0.6f, longPressBreatheMinAlpha = 0.15f;

    Ref<Image> redImage;
    float redFlashPeriod = 0.6f, redFlashMinAlpha = 0.2f;
    Ref<Node> starTemplate;
    int starReleaseCount = 20;
    float starFlyDuration = 0.5f;
    Ref<Node> effectsRoot;                  // each child is a skill
    std::vector<std::string> effectSfxIds;  // by child

    // By stage: 0 before the first tap, then the four phases.
    Ref<RawImage> videoImage;
    Ref<VideoPlayer> videoPlayer;
    std::vector<std::shared_ptr<const VideoClip>> videoClips;

    std::optional<BattleState> shownState;
    int shownStage = -1, lastEffectIndex = -1;
    Color redBaseColor, longPressGlowBaseColor;
    double redFlashStart = 0;
    std::vector<Ref<Node>> flyingStars;
    AudioPlaybackHandle longPressAudioHandle, effectSfxHandle;
};

}  // namespace MainGame
