#pragma once
#include <set>
#include <string>
#include <vector>

#include "MainGame/Draw/ActivityModels.h"
#include "MainGame/Draw/PrizeMarquee.h"
#include "ReZazeroveUI/Audio/AudioManager.h"
#include "motion/Tween.h"

namespace engine {
class Image;
}  // namespace engine

namespace MainGame {

class ItemElementBase;

// The prizes in their ring, and the marquee in light and sound. Its children are the cells, in the light's order.
class PrizeRing : public Component {
public:
    static constexpr bool HasRectangle = true;

    void ShowPrizes(const std::vector<ActivityPrizeModel>& prizes);  // again and again, round the ring
    std::string LitItemCode() const;

    void StartIdle();
    void BeginSpin();
    // Lands on the first cell with that item, flickers, and goes back to its slow walk.
    Task LandOn(std::string itemCode);
    void Halt();   // where it is
    void Clear();  // and no cell is lit

    DESCRIBE(PrizeRing, Component, pace, slotNormalSprite, slotSelectedSprite, spinStepVolume, spinHumVolume,
             spinLandingVolume, spinWinVolume)

protected:
    void OnBuilt() override;
    void OnUpdate() override;
    void OnDisabled() override { Clear(); }

private:
    struct DrawSlot {
        Ref<ItemElementBase> item;
        Ref<Image> frame, icon;
    };
    void ApplyHighlight();
    Task PlayFlicker(DrawSlot slot);

    MarqueePace pace;
    std::string slotNormalSprite, slotSelectedSprite;
    float spinStepVolume = 1, spinHumVolume = 1, spinLandingVolume = 1, spinWinVolume = 1;

    std::vector<DrawSlot> slots;
    PrizeMarquee marquee;
    AudioPlaybackHandle stepHandle, humHandle, winHandle;
    Tween flicker;
    std::set<std::string> warnedMissingNameCodes;
};

}  // namespace MainGame
