#pragma once
#include <string>
#include <vector>

#include "MainGame/Core/Assets/ArtCatalogs.h"
#include "MainGame/Fashion/FashionConfigService.h"
#include "core/Component.h"
#include "ui/widgets/Image.h"
#include "ui/widgets/Label.h"

namespace MainGame {

// An outfit of the present player, on whichever of these parts its screen names.
class FashionListCell : public Component {
public:
    static constexpr bool HasRectangle = true;

    void Setup(const FashionConfigInfo& outfit, const FashionIconsSO* icons);
    int32_t FashionId() const { return fashionId; }

    void SetSelected(bool value) { selectedRoot->SetActive(value); }
    void SetChecked(bool value) { checkedRoot->SetActive(value); }  // it is worn
    void SetLocked(bool value) { lockedRoot->SetActive(value); }

    DESCRIBE(FashionListCell, Component, frameImage, frameSprites, iconImage, nameText, describeText, starsRoot,
             checkedRoot, selectedRoot, lockedRoot)

protected:
    void OnBuilt() override { defaultNameColor = nameText->color; }

private:
    Ref<Image> frameImage, iconImage;
    std::vector<std::string> frameSprites;  // by the outfit's Frame
    Ref<Label> nameText, describeText;
    Ref<Node> starsRoot, checkedRoot, selectedRoot, lockedRoot;

    Color defaultNameColor;
    int32_t fashionId = 0;
};

// In the order of their ids, for the player's gender; none while the table is not loaded.
std::vector<FashionConfigInfo> OwnFashions();

}  // namespace MainGame
