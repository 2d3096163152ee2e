#pragma once
#include <optional>
#include <set>
#include <string>

#include "MainGame/Core/Assets/InstanceLoader.h"
#include "MainGame/Profile/AvatarFrameConfigSO.h"
#include "core/Component.h"

namespace engine {
class Image;
class Label;
}  // namespace engine
namespace ReZazerove {
struct LocalizationLanguageChangedSignal;
}

namespace MainGame {

class UserData;
struct UserDataChangedSignal;

// The root of a frame's screen file. What is not known leaves what stands there.
class AvatarFrameView : public Component {
public:
    static constexpr bool HasRectangle = true;

    void Apply(const AssetPtr<Sprite>& avatarSprite, std::string_view rankText);
    void ApplyRankText(std::string_view rankText);
    bool HasAvatarSlot() const { return static_cast<bool>(avatar); }
    bool HasRankText() const { return static_cast<bool>(txt_rank); }

    DESCRIBE(AvatarFrameView, Component, avatar, txt_rank)

private:
    Ref<Image> avatar;
    Ref<Label> txt_rank;
};

// The player's own face in the frame of their rank, with its title; it follows profile and language by itself. The
// plain frame stands in below the first rank, while a frame loads, and when it can't be had. Frames are scaled to fit.
//
//     <AvatarFrameBinder width="160" height="160"/>
class AvatarFrameBinder : public Component {
public:
    static constexpr bool HasRectangle = true;

    DESCRIBE(AvatarFrameBinder, Component, frameSlot, releaseOnDisable, preInstantiateFallback)

protected:
    void OnEnabled() override;
    void OnDisabled() override;

private:
    void OnUserDataChanged(const UserDataChangedSignal& signal);
    void OnLanguageChanged(const LocalizationLanguageChangedSignal&) { RefreshViewData(); }

    void EnsureFrame();
    void RequestRankFrame(const AvatarFrameConfigSO::Entry& entry, const std::string& rankCode);
    void TakeRankFrame(AvatarFrameTicket ticket);
    void FallBack();
    void ReleaseRankFrame();
    void EnsureDefaultFrame();
    void DestroyDefaultFrame();
    void RefreshViewData();
    void OnRankLevelTable(bool loaded);

    Node& Slot() const { return frameSlot ? *frameSlot : node; }
    std::optional<int32_t> KnownLevel(const UserData* profile);  // none until the table of ranks is there
    AvatarFrameView* CurrentView() const;
    std::string RankText(const UserData* profile);

    Ref<Node> frameSlot;  // none: its own node
    bool releaseOnDisable = true, preInstantiateFallback = true;

    AvatarFrameAssetLoader loader;
    AvatarFrameTicket currentTicket;
    std::string activeRankCode;
    Ref<Node> fallbackInstance;
    std::set<int32_t> warnedLevels;
    bool configMissingWarned = false, awaitingRankLevelTable = false;
};

}  // namespace MainGame
