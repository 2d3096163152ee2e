#pragma once
#include <optional>

#include "MainGame/Core/Signals.h"
#include "ReZazerove/Tools/NumberFormat.h"
#include "core/Component.h"

namespace MainGame {

class CharacterDisplay;
struct CharacterConfigSO;

// Keeps the player's own profile on whichever of these labels and pictures a screen names. While it is disabled it
// writes nothing, and the pictures are empty.
//
//     <Node UserDataBinder.coinText="coins" UserDataBinder.avatarImage="face">
//       <Label name="coins"/> <Portrait name="face" CharacterDisplay.displayType="Avatar"/>
class UserDataBinder : public Component {
public:
    DESCRIBE(UserDataBinder, Component, nicknameText, goldText, coinText, energyText, IDText, iqText, eqText, aqText,
             influenceText, avatarImage, halfBodyImage, fullBodyImage, figureSlot, enableCharacterVisuals)

protected:
    void OnEnabled() override;
    void OnDisabled() override;

private:
    void OnUserDataChanged(const UserDataChangedSignal& signal);
    void Refresh(const UserData& profile, UserDataChangeKind kind);
    void RefreshCharacterVisuals(const UserData& profile);
    void Show(const CharacterConfigSO* look);

    Ref<Label> nicknameText, goldText, coinText, energyText, IDText, iqText, eqText, aqText, influenceText;
    Ref<CharacterDisplay> avatarImage, halfBodyImage, fullBodyImage, figureSlot;
    bool enableCharacterVisuals = true;

    void WriteSum(const Ref<Label>& label, double& shown, double value, NumberAbbreviation form, std::string text);

    std::optional<int32_t> shownPlayer;  // none since it was enabled: then nothing counts up
    double shownGold = 0, shownCoin = 0;
    const CharacterConfigSO* shownLook = nullptr;  // the character, or the same in the suit
};

}  // namespace MainGame
