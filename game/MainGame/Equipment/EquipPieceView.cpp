#include "MainGame/Equipment/EquipPieceView.h"

#include "MainGame/Equipment/EquipConfigService.h"
#include "MainGame/Profile/UserDataService.h"
#include "core/formats/Format.h"

namespace MainGame {

REGISTER(EquipPieceView)

void EquipPieceView::Show(const EquipPiece& piece, const EquipIconsSO* icons, const EquipFramesSO* frames) {
    const EquipConfigService& tables = EquipConfigService::Current();
    const auto info = tables.TryGetEquipInfo(piece.slot, piece.level, piece.gender).value_or(EquipConfigInfo());
    const auto level = static_cast<size_t>(std::max(piece.level, 0));

    if (nameText) nameText->SetText(info.Name.empty() ? std::to_string(level) : info.Name);
    if (typeText) typeText->SetText(tables.GetTypeName(piece.slot));
    if (levelText) levelText->SetText(Format("Lv.{0}", piece.level));
    if (describeText) describeText->SetText(info.Describe);
    for (size_t i = 0; i < bonusTexts.size(); ++i) {
        const bool hasLine = i < info.BonusLines.size();
        bonusTexts[i]->SetText(hasLine ? info.BonusLines[i] : "");
        bonusTexts[i]->node.SetActive(hasLine);
    }

    const std::string icon = icons ? icons->GetSprite(info.Icon) : "";
    iconImage->SetSprite(icon);
    iconImage->SetEnabled(!icon.empty());
    if (frameImage && frames && level < frames->equipFrames.size()) frameImage->SetSprite(frames->equipFrames[level]);
}

int32_t OwnWorldLevel() {
    const UserData* profile = UserDataService::Current().Profile();
    return profile ? profile->WorldLevel() : 0;
}

}  // namespace MainGame
