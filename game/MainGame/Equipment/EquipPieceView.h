#pragma once
#include <optional>
#include <vector>

#include "MainGame/Core/Assets/ArtCatalogs.h"
#include "core/Component.h"
#include "ui/widgets/Image.h"
#include "ui/widgets/Label.h"

namespace MainGame {

struct EquipPiece {
    int32_t slot = 0;              // 1 to 6
    std::optional<int32_t> level;  // none while the server has not told it: shown as "--"
    int32_t gender = 1;
};

// One piece of equipment, on whichever of these parts its screen names. A piece that the tables lack is called by its
// level. Without `icons` its picture waits for the next Show; without `frames` it stands on what it stood on.
class EquipPieceView : public Component {
public:
    static constexpr bool HasRectangle = true;

    void Show(const EquipPiece& piece, const EquipIconsSO* icons, const EquipFramesSO* frames = nullptr);

    DESCRIBE(EquipPieceView, Component, iconImage, frameImage, nameText, typeText, describeText, bonusTexts)

protected:
    Ref<Image> iconImage, frameImage;
    Ref<Label> nameText, typeText, describeText;
    std::vector<Ref<Label>> bonusTexts;
};

}  // namespace MainGame
