#pragma once
#include <string>

#include "MainGame/Services/Push/PushDeliveryGate.h"
#include "MiniGames/MiniGames.h"
#include "ReZazerove/ConfigRegistry.h"
#include "ReZazeroveUI/Audio/AudioCatalogs.h"
#include "device/Device.h"
#include "ui/Canvas.h"
#include "ui/widgets/Image.h"

// Small things that a game's scene and screens place where they need them.
namespace MiniGames {

// The root of MiniGames/Venue, which brings the shared panels into a scene: what they say and show of this game.
// It also keeps pop-ups out of the rounds: they wait for the start panel, the win panel or the town.
class MiniGameVenue : public Component {
public:
    static const MiniGameVenue* Instance();

    std::string hue = "lagoon-shade";  // of awnings and plates
    std::string backdropSprite, coverSprite;
    std::string place;                    // none: the scene's name
    std::string title, hint;              // the game's name, and its rule in a sentence
    std::string pauseHint;                // what is special about a pause here
    std::string gamePanel = "GamePanel";  // that the start button shows; none: the game swaps the panels itself

    DESCRIBE(MiniGameVenue, Component, hue, backdropSprite, coverSprite, place, title, hint, pauseHint, gamePanel)

protected:
    void OnBuilt() override;
    void OnEnabled() override;
    void OnDisabled() override;

private:
    struct PopUpGate final : IScenePushGate {
        const std::string& SceneName() const override { return sceneName; }
        bool CanShowModal() const override;
        std::string sceneName;
    };
    PopUpGate popUps;
};

// Gives its node the look of the scene's venue: a Board its awning, a Plate its colour, an Image the backdrop.
class VenueLook : public Component {
public:
    DESCRIBE(VenueLook, Component)

protected:
    void OnEnabled() override;
};

// The scene's music and sounds, for as long as it stands.
class AudioManagerMiniAuto : public Component {
public:
    DESCRIBE(AudioManagerMiniAuto, Component, sceneBank)

protected:
    void OnFirstFrame() override;
    void OnDestroyed() override;

private:
    ConfigLink<SceneAudioBankSO> sceneBank;
    int sceneBankToken = 0;
};

// Changes settings of the whole game for as long as its scene stands.
class SystemSettingsGuard : public Component {
public:
    static glm::vec3& Gravity();  // for games in which things fall

    DESCRIBE(SystemSettingsGuard, Component, overrideGravity, targetGravity, overrideOrientation, targetOrientation,
             overrideFrameRate, targetFrameRate, overrideVSync, targetVSyncCount)

protected:
    void OnCreated() override { Swap(); }
    void OnDestroyed() override { Swap(); }

private:
    void Swap();  // the targets with what is in force

    bool overrideGravity = true, overrideOrientation = true, overrideFrameRate = false, overrideVSync = false;
    glm::vec3 targetGravity{0, -9.81f, 0};
    ScreenOrientation targetOrientation = ScreenOrientation::LandscapeLeft;
    int targetFrameRate = 60, targetVSyncCount = 0;
};

// Takes the colour out of the pictures below while it is enabled, also of those that come later.
class UIGrayscale : public GreyOut {
public:
    float GrayIntensity() const { return Amount(); }
    void SetGrayIntensity(float value) { SetAmount(glm::clamp(value, 0.0f, 1.0f)); }
    DESCRIBE(UIGrayscale, GreyOut)
};

enum class UIFilterPreset : int32_t {
    None,
    Grayscale,
    HighSaturation,
    Invert,
    HighContrast,
    Blur,
    EdgeDetect,
    Sketch,
    OilPaint,
    Vintage,
    Neon
};
DESCRIBE_ENUM(UIFilterPreset, None, Grayscale, HighSaturation, Invert, HighContrast, Blur, EdgeDetect, Sketch, OilPaint,
              Vintage, Neon)

// A colour filter for one picture, which blends from one setting to the next.
class UIFilterController : public Component {
public:
    // Grey, saturation, inversion, contrast, brightness, blur radius, edges, and how much of it all shows.
    using Values = std::array<float, 8>;

    void ApplyPreset(UIFilterPreset newPreset, bool immediate = false);
    void SetTargets(const Values& values) { targets = values; }
    void SetCustomParams(const Values& values) { preset = UIFilterPreset::None, targets = values; }
    UIFilterPreset Preset() const { return preset; }
    const Values& Shown() const { return current; }

    DESCRIBE(UIFilterController, Component, targetImage, preset, transitionDuration)

protected:
    void OnCreated() override;
    void OnUpdate() override;

private:
    void Write();

    Ref<Image> targetImage;  // none: that of its own node
    UIFilterPreset preset = UIFilterPreset::None;
    float transitionDuration = 0.3f;
    Values current{}, targets{};
};

namespace RectTransformExtensions {
// Resizes `rect`, in its own proportions, until it just fits into `target`.
void FitInside(Node& rect, const Node& target, bool allowEnlarge);
}  // namespace RectTransformExtensions

}  // namespace MiniGames
