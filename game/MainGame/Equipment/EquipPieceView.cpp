/*
 * Fills the labels and pictures of one piece of equipment from the tables and the icon and frame
 * catalogs. Show does it all in one pass and keeps no state of its own, so it can be called again
 * whenever level or icons change.
 */
#include "MainGame/Equipment/EquipPieceView.h"

#include "MainGame/Equipment/EquipConfigService.h"
#include "core/formats/Format.h"

namespace MainGame {

REGISTER(EquipPieceView)

void EquipPieceView::Show(const EquipPiece& piece, const EquipIconsSO* icons, const EquipFramesSO* frames) {
    const EquipConfigService& tables = EquipConfigService::Current();
    const auto row = piece.level ? tables.TryGetEquipInfo(piece.slot, *piece.level, piece.gender) : std::nullopt;
    const EquipConfigInfo info = row.value_or(EquipConfigInfo());
    // An unknown or negative level counts as 0, since a negative one would turn into a huge index.
    const auto level = static_cast<size_t>(std::max(piece.level.value_or(0), 0));

    if (nameText) nameText->SetText(!info.Name.empty() ? info.Name : piece.level ? std::to_string(level) : "--");
    if (typeText) typeText->SetText(tables.GetTypeName(piece.slot));
    if (describeText) describeText->SetText(info.Describe);
    for (size_t i = 0; i < bonusTexts.size(); ++i) {
        const bool hasLine = i < info.BonusLines.size();
        bonusTexts[i]->SetText(hasLine ? info.BonusLines[i] : "");
        bonusTexts[i]->node.SetActive(hasLine);
    }

    const std::string icon = icons ? icons->GetSprite(info.Icon) : "";
    iconImage->SetSprite(icon);
    iconImage->SetEnabled(!icon.empty());
    // A level beyond the last frame leaves the present frame in place.
    if (frameImage && frames && level < frames->equipFrames.size()) frameImage->SetSprite(frames->equipFrames[level]);
}

}  // namespace MainGame
