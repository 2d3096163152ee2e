/*
 * Writes the player's profile into whichever labels and pictures are set, first in full when
 * enabled and then by the kind of each change signal. Gold and coins count towards their new value
 * from `shownGold` and `shownCoin`, which hold what the labels show at the moment. `shownPlayer`
 * and `shownLook` remember whose data and which look are on display, so a new player starts
 * without counting and an unchanged look is not loaded again.
 */
#include "MainGame/Profile/UserDataBinder.h"

#include <cmath>
#include <utility>

#include "MainGame/Common/People/CharacterDisplay.h"
#include "MainGame/Profile/UserDataService.h"
#include "ReZazerove/Tools/NumberFormat.h"
#include "core/Changes.h"
#include "motion/Tween.h"
#include "ui/Theme.h"
#include "ui/widgets/Label.h"

namespace MainGame {

void UserDataBinder::OnEnabled() {
    // A nickname is the player's own text, so tags in it must appear as typed.
    if (nicknameText) nicknameText->SetMarkup(false);
    // Makes the Refresh below take the current sums as already shown, so they appear at once.
    shownPlayer.reset();
    SignalBus::Subscribe(this, &UserDataBinder::OnUserDataChanged);
    if (const UserData* profile = UserDataService::Current().Profile()) Refresh(*profile, UserDataChangeKind::Full);
}

void UserDataBinder::OnDisabled() {
    SignalBus::Unsubscribe(this, &UserDataBinder::OnUserDataChanged);
    // A running count would go on writing to its label after the binder is disabled.
    for (const Ref<Label>& sum : {goldText, coinText})
        if (sum) Tweens::Current().Kill(*sum);
    Show(nullptr);
}

void UserDataBinder::OnUserDataChanged(const UserDataChangedSignal& signal) {
    if (signal.Snapshot) Refresh(*signal.Snapshot, signal.Kind);
}

void UserDataBinder::Refresh(const UserData& profile, UserDataChangeKind kind) {
    using enum UserDataChangeKind;
    // Full and Identity rewrite everything. Another kind, such as Gold, touches only what belongs
    // to it.
    const bool isAll = kind == Full || kind == Identity;
    const double gold = static_cast<double>(profile.Gold);
    // For another player the sums start at his own amounts, not at those of the one before.
    if (Changes(shownPlayer, std::optional(profile.PlayerId))) shownGold = gold, shownCoin = profile.Coin;
    const auto write = [&](const Ref<Label>& label, UserDataChangeKind changesWith, std::string_view value) {
        if (label && (isAll || kind == changesWith)) label->SetText(value);
    };
    write(nicknameText, Identity, profile.Nickname);
    // Padded to seven digits: 1234 becomes "0001234". Longer ids are not cut.
    write(IDText, Identity, fmt::format("{:07}", profile.PlayerId));
    if (isAll || kind == Gold)
        WriteSum(goldText, shownGold, gold, NumberAbbreviation::None, ToDisplayString(profile.Gold));
    if (isAll || kind == Coin)
        WriteSum(coinText, shownCoin, profile.Coin, NumberAbbreviation::Short,
                 ToDisplayString(profile.Coin, NumberAbbreviation::Short));
    write(energyText, Energy, fmt::format("{}/{}", profile.Energy, profile.EnergyMax));
    write(iqText, Attributes, std::to_string(profile.IQ));
    write(eqText, Attributes, std::to_string(profile.EQ));
    write(aqText, Attributes, std::to_string(profile.AQ));
    write(influenceText, Influence, ToDisplayString(static_cast<double>(profile.Influence)));
    if (isAll && enableCharacterVisuals) RefreshCharacterVisuals(profile);
}

// It counts up or down by whole numbers, and ends with `text`: not every sum can be told exactly by a double.
void UserDataBinder::WriteSum(const Ref<Label>& label, double& shown, double value, NumberAbbreviation form,
                              std::string text) {
    if (!label) return;
    // Stopped before the comparison, or an older count would overwrite the text written here.
    // `shown` keeps the point it had reached: a count from 100 to 250 stopped at 180 goes on from
    // 180 to the next value.
    Tweens::Current().Kill(*label);
    if (shown == value) return label->SetText(text);
    const auto show = [&shown, form](Label& it, double sum) {
        shown = std::floor(sum);
        it.SetText(ToDisplayString(shown, form));
    };
    const auto end = [&shown, label, value, text = std::move(text)] {
        // Restores the fraction that floor took away. With 12.5 coins the count leaves 12, and the
        // next refresh would otherwise count again.
        shown = value;
        label->SetText(text);
    };
    // Both callbacks write to a member of this binder through a reference, hence the binding to
    // it.
    Tween::FromTo(*label, show, shown, value, Application::Current().Service<Theme>().Seconds("count"))
        .SetEase(Ease::OutCubic)
        .BindTo(*this)
        .OnCompleted(this, end);
}

void UserDataBinder::RefreshCharacterVisuals(const UserData& profile) {
    Show(PlayerSkinResolver::LookOf(&profile));
}

void UserDataBinder::Show(const CharacterConfigSO* look) {
    // Compares pointers, so refreshes with the same look leave the pictures alone.
    if (!Changes(shownLook, look)) return;
    using enum CharacterAssetType;
    for (const auto& [display, type] :
         {std::pair(avatarImage, Avatar), std::pair(halfBodyImage, HalfLengthPhoto),
          std::pair(fullBodyImage, FullBodyPhoto), std::pair(figureSlot, SkeletalPrefab)}) {
        if (!display) continue;
        // Released even when no look follows, which is how OnDisabled empties the pictures.
        display->ReleaseAll();
        if (look) display->SetCharacter(look->identityCode, type);
    }
}

REGISTER(UserDataBinder)

}  // namespace MainGame
