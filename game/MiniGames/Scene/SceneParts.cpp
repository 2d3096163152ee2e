/*
 * Fits a scene out for its game. MiniGameVenue fills the shared panels once they are built and
 * registers a gate that tells when pop-ups may come; VenueLook reads its hue and backdrop from the
 * same venue. The sound and settings components each change something global at their start and
 * undo it when destroyed. The filter keeps current and target values apart, so that a change can
 * blend over several frames.
 */
#include "MiniGames/Scene/SceneParts.h"

#include "MiniGames/Panels/RoundPanels.h"
#include "ReZazeroveUI/Audio/AudioManager.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Log.h"
#include "core/Now.h"
#include "graphics/Window.h"
#include "ui/Interface.h"
#include "ui/widgets/Pieces.h"

namespace MiniGames {

// ---- The venue

const MiniGameVenue* MiniGameVenue::Instance() {
    return Application::Current().world.Scene().InSubtree<MiniGameVenue>();
}

void MiniGameVenue::OnBuilt() {
    auto* start = node.InSubtree<StartPanel>();
    if (!start) return;
    start->sentEvent = true;
    start->openPanel = !gamePanel.empty();
    start->panelname = gamePanel;
    const auto part = [this](const char* name) { return node.FindDeep(name); };
    // The place is looked up as text here, while the labels below are given keys. The part names
    // must match the nodes under the venue.
    part("place")->Get<Plate>()->SetText(GetText(place.empty() ? Application::Current().scenes.Active() : place));
    part("gameTitle")->Get<Label>()->SetKey(title);
    part("gameHint")->Get<Label>()->SetKey(hint);
    part("pauseHint")->Get<Label>()->SetKey(pauseHint);
    part("pauseHint")->SetActive(!pauseHint.empty());
    part("cover")->Get<Image>()->SetSprite(coverSprite);
    part("cover")->SetActive(!coverSprite.empty());
}

void MiniGameVenue::OnEnabled() {
    // The name is set before the gate is registered, since SceneName hands it out from then on.
    popUps.sceneName = Application::Current().scenes.Active();
    if (auto* gate = PushDeliveryGate::Instance()) gate->Register(popUps);
    popUps.BecameModalReady();  // the scene stands; from here on the gate asks in every frame
}

void MiniGameVenue::OnDisabled() {
    if (Application::Current().Quitting()) return;
    if (auto* gate = PushDeliveryGate::Instance()) gate->Unregister(popUps);
}

// A panel that is locked is waiting for its round to be paid for.
bool MiniGameVenue::PopUpGate::CanShowModal() const {
    const UIManager* panels = UIManager::Instance();
    if (!panels) return false;
    // A present win panel counts even with another panel above it, a start panel only when Peek
    // returns it. In mid-round the cast yields null, and pop-ups wait.
    const AbstractBasePanel* betweenRounds = Panels::IsPresent(PanelType::WinPanel)
                                                 ? Panels::Get(PanelType::WinPanel)
                                                 : dynamic_cast<const StartPanel*>(panels->Peek());
    return betweenRounds && !betweenRounds->IsInputBlocked();
}

void VenueLook::OnEnabled() {
    const MiniGameVenue* venue = MiniGameVenue::Instance();
    if (!venue) return;
    Paint ink;
    TextForm<Paint>::Parse(venue->hue == "sun" ? "text" : "text-on-shade", ink);
    // The first match wins: a node with both a Plate and an Image is treated as a plate. A Board
    // without an awning goes on to the next tests.
    if (Node* awning = node.Get<Board>() ? node.Find("awning") : nullptr) {
        awning->Get<Image>()->SetSprite("ui/awning/" + venue->hue);
        awning->Find("title")->Get<Label>()->SetColor(ink);
    } else if (auto* plate = node.Get<Plate>()) {
        plate->textColor = ink;
        plate->SetSprites("ui/plate/" + venue->hue);
    } else if (auto* picture = node.Get<Image>(); picture && !venue->backdropSprite.empty()) {
        picture->SetSprite(venue->backdropSprite);
    }
}

// ---- Sound

void AudioManagerMiniAuto::OnFirstFrame() {
    AudioManager* audio = AudioManager::Instance();
    if (!audio) return;
    // A catalog that is already there is kept. The scene's bank is pushed below even if none could
    // be found.
    if (!audio->CurrentCatalog()) {
        if (const auto catalog = ConfigRegistry::Get<AudioGlobalCatalogSO>(AudioGlobalCatalogSO::ResourcesPath))
            audio->Initialize(catalog);
        else
            Log::Error("[AudioManagerMiniAuto] 缺少全局音频目录，clickUI 等全局音效不可用。");
    }
    const auto bank = sceneBank.Get();
    if (!bank)
        return Log::Error(
            "[AudioManagerMiniAuto] {} 未配置 sceneBank（SceneAudioBankSO），本场景 BGM 不切换。请检查场景配置。",
            node.Name());
    sceneBankToken = audio->PushSceneBank(bank);
}

void AudioManagerMiniAuto::OnDestroyed() {
    // Zero means that no bank was pushed, as after a missing bank or manager, so there is nothing
    // to pop.
    if (sceneBankToken == 0) return;
    if (AudioManager* audio = AudioManager::Instance()) audio->PopSceneBank(std::exchange(sceneBankToken, 0));
}

// ---- Settings

glm::vec3& SystemSettingsGuard::Gravity() {
    struct Pull {
        glm::vec3 value{0, -9.81f, 0};
    };
    // The local type makes this service reachable through this function alone, and all callers
    // share the one value.
    return Application::Current().Service<Pull>().value;
}

void SystemSettingsGuard::Swap() {
    if (Application::Current().Quitting()) return;
    // Calls must come in pairs with the same flags, as each one trades places. With a target of 60
    // and a game at 30, the first leaves 60 in force and 30 in the field; the second puts both
    // back.
    if (overrideGravity) std::swap(Gravity(), targetGravity);
    if (overrideOrientation)
        Device::Current().SetOrientation(std::exchange(targetOrientation, Device::Current().Orientation()));
    if (overrideFrameRate) std::swap(Application::Current().targetFrameRate, targetFrameRate);
    if (overrideVSync) Window::SetSwapInterval(std::exchange(targetVSyncCount, Window::SwapInterval()));
}

// ---- Filters

void UIFilterController::OnCreated() {
    if (!targetImage) targetImage = node.Get<Image>();
    if (targetImage)
        targetImage->SetMaterial(Application::Current().Service<Interface>().SharedMaterial("MainGame/UI/Filter"));
    // Immediate, because the current values begin as zeros and the picture would otherwise blend
    // in from those.
    ApplyPreset(preset, true);
}

void UIFilterController::ApplyPreset(UIFilterPreset newPreset, bool immediate) {
    static constexpr Values Presets[] = {
        {0, 1, 0, 1, 0, 0, 0, 0},                      // None
        {1, 1, 0, 1, 0, 0, 0, 1},                      // Grayscale
        {0, 1.8f, 0, 1.2f, 0, 0, 0, 0.3f},             // HighSaturation
        {0, 1, 1, 1, 0, 0, 0, 1},                      // Invert
        {0, 1, 0, 1.8f, 0, 0, 0, 0.5f},                // HighContrast
        {0, 1, 0, 1, 0, 3, 0, 1},                      // Blur
        {0, 1, 0, 1.5f, 0, 0, 1, 1},                   // EdgeDetect
        {1, 0.2f, 0, 1.5f, 0.1f, 0, 0.8f, 1},          // Sketch
        {0, 1.2f, 0, 1.6f, 0, 2, 0.3f, 0.9f},          // OilPaint
        {0.3f, 0.6f, 0, 1.3f, -0.05f, 0.5f, 0, 0.7f},  // Vintage
        {0, 2, 0, 1.8f, 0, 0, 0.6f, 0.8f},             // Neon
    };
    // The preset is taken even if the table has no row for it; then only the targets stay
    // unchanged.
    preset = newPreset;
    if (const auto index = static_cast<size_t>(preset); index < std::size(Presets)) targets = Presets[index];
    if (!immediate) return;
    current = targets;
    Write();
}

void UIFilterController::OnUpdate() {
    if (current == targets) return;
    const float seconds = FrameSeconds(Clock::Scaled);
    // The lower bound keeps a duration of 0 from dividing by zero: a frame of 0.016 seconds gives
    // 16, capped to 1, and the blend is done at once.
    const float share = std::min(seconds / std::max(transitionDuration, 0.001f), 1.0f);
    // Values closer than 0.001 snap to their target. Without that the exact comparison above might
    // long fail, and the material would be written in every frame.
    for (size_t i = 0; i < current.size(); ++i)
        current[i] = std::abs(targets[i] - current[i]) < 0.001f ? targets[i] : std::lerp(current[i], targets[i], share);
    Write();
}

void UIFilterController::Write() {
    static constexpr const char* Properties[] = {"_GrayScale",  "_Saturation", "_Invert",        "_Contrast",
                                                 "_Brightness", "_BlurRadius", "_EdgeIntensity", "_EffectIntensity"};
    if (!targetImage) return;
    Material& material = targetImage->MakeMaterial();
    // Names and values are paired by position, so a new value needs its property at the same
    // index.
    for (size_t i = 0; i < current.size(); ++i) material.Set(PropertyId(Properties[i]), current[i]);
}

void RectTransformExtensions::FitInside(Node& rect, const Node& target, bool allowEnlarge) {
    const glm::vec2 size = rect.Size(), room = target.Size();
    if (std::min({size.x, size.y, room.x, room.y}) <= 0) return;
    // A picture of 50 by 50 in a room of 100 by 80 gets 1.6, so it grows to 80 by 80, or keeps its
    // size if it may not be enlarged.
    const float scale = std::min(room.x / size.x, room.y / size.y);
    rect.SetSize(size * (allowEnlarge ? scale : std::min(scale, 1.0f)));
}

REGISTER(MiniGameVenue, VenueLook, AudioManagerMiniAuto, SystemSettingsGuard, UIGrayscale, UIFilterController)

}  // namespace MiniGames
