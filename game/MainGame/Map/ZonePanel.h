#pragma once
#include <optional>
#include <string>
#include <vector>

#include "MainGame/Core/Assets/InstanceLoader.h"
#include "MainGame/Core/Signals.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ReZazeroveUI/Widgets/IScrollablePanel.h"
#include "ui/widgets/Control.h"
#include "ui/widgets/ScrollView.h"

namespace MainGame {

class CharacterDisplay;
struct SceneDataEntry;

// A house on the map. A venue is locked, can be unlocked or is open, as the server says; a place that the server does
// not list has a `nameKey` of its own and is always open.
class ZoneSceneButton : public Component {
public:
    static constexpr bool HasRectangle = true;
    static constexpr std::string_view AnchorPrefix = "zone.scene_";
    struct FriendAvatarEntry {
        std::string identityCode;
        DESCRIBE(FriendAvatarEntry, Record, identityCode)
    };
    struct AffectionAvatarEntry {
        std::string identityCode, storyId;
        int32_t thresholdPct = 0;
        DESCRIBE(AffectionAvatarEntry, Record, identityCode, storyId, thresholdPct)
    };

    static std::string BuildCanonicalAnchorId(int32_t sceneId);  // empty below 1
    static bool IsCanonicalAnchorId(std::string_view anchorId) { return anchorId.starts_with(AnchorPrefix); }
    static int32_t SceneIdFromAnchorId(std::string_view anchorId);  // 0 for any other

    const std::string& SceneName() const { return sceneName; }
    int32_t SceneId() const;
    std::string CanonicalAnchorId() const { return BuildCanonicalAnchorId(SceneId()); }
    const std::string& LegacyAnchorId() const { return legacyAnchorId; }  // the one that its screen file gave it
    std::optional<std::string> TryGetAnchorId() const;                    // while guides can find it
    bool CanUnlock() const;

    void ApplyAccessFromCache();
    void RefreshStoryHint();
    void OnClick();

    DESCRIBE(ZoneSceneButton, Component, sceneName, nameKey, picture, autoWire, friendAvatars, affectionAvatars, house,
             sign, unlockButton, avatarDisplay, lockedColor, unlockedColor, OnClick)

protected:
    void OnBuilt() override;
    void OnEnabled() override;
    void OnDisabled() override;

private:
    const SceneDataEntry* Entry() const;
    void BindGuideAnchor();
    void ApplyLook();
    void OnUnlocked(const SceneUnlockStateChangedSignal& signal);
    bool Admits(const SceneDataEntry& entry);
    std::string WhoWaits() const;
    void ShowAvatar(const std::string& identityCode);

    std::string sceneName, nameKey, picture;
    bool autoWire = true;
    std::vector<FriendAvatarEntry> friendAvatars;        // who may be met here for the first time
    std::vector<AffectionAvatarEntry> affectionAvatars;  // who waits here once he is fond enough of the player
    Ref<Image> house;
    Ref<Control> sign;
    Ref<Node> unlockButton;
    Ref<CharacterDisplay> avatarDisplay;  // its parent shows and hides with it
    Paint lockedColor = Color::Hex(0x808080), unlockedColor = Color::Hex(0xFFFFFF);

    std::string legacyAnchorId, shownIdentityCode;
};

// The map of the town, a page of the hub. Guides and the way home from a venue bring a house into view.
class ZonePanel : public BasePanel, public IScrollablePanel {
public:
    static constexpr double HighlightSeconds = 3;

    ZoneSceneButton* GetButtonBySceneId(int32_t sceneId) const;  // both warn when there is none
    ZoneSceneButton* GetButtonBySceneName(std::string_view sceneName) const;
    std::optional<std::string> TryGetSceneAnchorId(int32_t sceneId) const;
    struct Unlockable {
        int32_t sceneId;
        std::string anchorId;
    };
    std::optional<Unlockable> TryGetFirstUnlockableScene() const;
    std::optional<std::string> TryResolveLegacySceneAnchorId(std::string_view legacyAnchorId) const;

    // By a scene's id, its anchor's id or its name.
    void ScrollToTarget(const std::string& param) override;
    void ScrollToTargetImmediate(const std::string& param) { Centre(Resolve(param), 0); }
    void ScrollToButton(int32_t sceneId) { Centre(GetButtonBySceneId(sceneId), ScrollSeconds); }
    void HighlightSceneButton(int32_t sceneId);

    // Zooming keeps a point of the screen where it is. No input leads here: the map is drawn for one size.
    float CurrentScale() const;
    void Zoom(float scale, glm::vec2 screenPoint);
    void ZoomByWheel(float delta, glm::vec2 screenPoint) {
        Zoom(CurrentScale() * (1 + delta * wheelZoomStep), screenPoint);
    }
    void Pinch(glm::vec2 finger, glm::vec2 otherFinger);
    void EndPinch();

    DESCRIBE(ZonePanel, BasePanel, guideIndicator, scrollView, minScale, maxScale, wheelZoomStep)

protected:
    void OnStart() override;
    void OnEnter() override;
    void OnExit() override;
    void OnPause() override { RefreshStoryHints(); }
    void OnResume() override { RefreshStoryHints(); }

private:
    static constexpr float ScrollSeconds = 0.3f;

    ZoneSceneButton* FindButton(const std::function<bool(const ZoneSceneButton&)>& isWanted) const;
    ZoneSceneButton* Resolve(const std::string& param) const;
    void Centre(const ZoneSceneButton* button, float seconds);
    void OnAccessRefreshed(bool isFresh);
    void ShowAccess();
    void RefreshStoryHints();
    Task Highlight(Ref<Node> button);
    void RemoveIndicator();

    AssetReference<Template> guideIndicator;
    Ref<ScrollView> scrollView;
    float minScale = 0.5f, maxScale = 3, wheelZoomStep = 0.1f;

    InstanceLoader indicators{{"[ZonePanel] 引导指示器未配置", "[ZonePanel] 引导指示器加载失败: status={0}, key={1}"}};
    TaskHandle highlighting;
    float pinchDistance = 0;
};

struct SceneUnlockTipContext {
    int32_t SceneId = 0;
    std::string SceneName, NameKey;
};

}  // namespace MainGame
