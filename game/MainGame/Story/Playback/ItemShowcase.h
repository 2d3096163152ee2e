#pragma once
#include "MainGame/MainGame.h"
#include "MainGame/Story/Playback/StoryLineRules.h"
#include "core/Component.h"

namespace engine {
class CanvasGroup;
class Image;
}  // namespace engine

namespace MainGame {

// Holds an item up on a halo, for a few seconds or until the next line.
class ItemShowcase : public Component {
public:
    static constexpr bool HasRectangle = true;
    static constexpr std::string_view ShowItemTagKey = "showItem";

    void HandleShowItemTag(StoryLineRules::Tags tags);
    void HideAtOnce();
    DESCRIBE(ItemShowcase, Component, itemShowGroup, itemShowGlowImage, itemShowIconImage, itemShowDuration)

private:
    Task ShowItemShowcase(std::string icon);
    void StartItemShowBreathe();
    void FadeOut();
    void KillItemShowTweens();

    Ref<CanvasGroup> itemShowGroup;
    Ref<Image> itemShowGlowImage, itemShowIconImage;
    float itemShowDuration = 4;
};

}  // namespace MainGame
