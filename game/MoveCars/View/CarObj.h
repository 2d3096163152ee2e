#pragma once
#include <string>
#include <vector>

#include "MiniGames/MiniGames.h"
#include "MoveCars/Rules/Lot.h"
#include "ReZazerove/Tools/MyObjectPool.h"
#include "motion/Tween.h"
#include "ui/Canvas.h"
#include "ui/widgets/Control.h"

namespace MoveCars {
using namespace MiniGames;

// On the EventCenter, with the mark of the car that was tapped.
inline constexpr const char* SelectGrid = "SelectGrid";

struct SkinInfo {
    std::string skinId, title;
    std::string icon, longSprite;  // for a car of two cells, and for a longer one
    int32_t UnlockAtLevel = 1;
    DESCRIBE(SkinInfo, Record, skinId, title, icon, longSprite, UnlockAtLevel)
};

struct SkinSystem_SO {
    std::vector<SkinInfo> skinInfos;
    // Those that the level has; all when it has none.
    std::vector<const SkinInfo*> AvailableAt(int32_t level) const;

    // ---- Without a caller in the game
    int Count() const { return static_cast<int>(skinInfos.size()); }
    // None after an error line.
    const SkinInfo* GetSkinInfoById(std::string_view skinId) const;
    const SkinInfo* GetSkinInfoByIndex(int index) const;

    DESCRIBE(SkinSystem_SO, Record, skinInfos)
};

// What the search makes of a car while a developer watches it.
enum class DeadLockMark : int32_t { NotChecked, IsChecking, FindAnswer, Reversed, IsDeadLock };
Color ToColor(DeadLockMark mark);

// The picture of one car. The lot has changed before it moves, and it only follows. Its node stands on the middle of
// its back edge; what bounces is its body.
class CarObj : public Component, public IMyPoolObject {
public:
    static constexpr bool HasRectangle = true;
    int32_t CarMark = 0;

    void Reset() override;                                      // at rest, whatever it was doing
    void SetCar(const SolveCarState& car, glm::vec2 position);  // the same; `position` is the middle of its tail cell
    void SetSkin(const SkinInfo& skin);
    void SetCheckState(DeadLockMark mark, float alpha = 1);  // until the next SetCar
    void AcceptTaps(bool accepts) { group->takesHits = accepts; }

    std::string ToString() const;

    // ---- Motion, in scaled time
    void Appear(float delay);
    Tween Drive(glm::vec2 position, float seconds, Ease ease);  // and bounces, and takes taps again
    Tween Leave(glm::vec2 position, float seconds, Ease ease);
    Tween Vanish(float delay);

    DESCRIBE(CarObj, Component, img_car, img_icon, btn_car, group, body, shadow)

protected:
    void OnBuilt() override;

private:
    void CarStopAni();
    glm::vec2 BackEdge(glm::vec2 tailPosition) const;
    glm::vec2 OwnWay(glm::vec2 way) const;  // of the lot, as the turned node sees it

    Ref<Image> img_car, img_icon;
    Ref<Button> btn_car;
    Ref<CanvasGroup> group;
    Ref<Node> body, shadow;
    glm::vec2 originalSize{0};
    SolveCarState state;
};

}  // namespace MoveCars
