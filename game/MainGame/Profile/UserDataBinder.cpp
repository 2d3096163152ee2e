#include "MainGame/Profile/UserDataBinder.h"

#include <cmath>
#include <utility>

#include "MainGame/Common/People/CharacterDisplay.h"
#include "MainGame/Core/ECGlobal.h"
#include "MainGame/Profile/UserDataService.h"
#include "ReZazerove/Tools/NumberFormat.h"
#include "core/Changes.h"
#include "motion/Tween.h"
#include "ui/Theme.h"
#include "ui/widgets/Label.h"

namespace MainGame {

namespace {

std::string Wealth(double sum) {
    return ToDisplayString(static_cast<int64_t>(std::llround(sum)));
}
std::string Coins(double sum) {
    return ToDisplayString(sum, NumberAbbreviation::Short);
}

// A sum that changes before the player's eyes counts up from the one that he knows, by whole numbers. It ends with
// `text`: not every sum can be told exactly by a double.
void WriteSum(const Ref<Label>& label, double& shown, double sum, const std::string& text, std::string (*form)(double),
              bool counts) {
    const double known = std::exchange(shown, sum);
    if (!label || (counts && known == sum)) return;  // it shows it already, or counts up to it
    Tweens::Current().Kill(*label);
    label->SetText(text);
    if (!counts) return;
    Tween::To(
        *label, [known](Label&) { return known; },
        [=](Label& it, double value) { it.SetText(value == sum ? text : form(std::round(value))); }, sum,
        Application::Current().Service<Theme>().Seconds("count"))
        .SetEase(Ease::OutCubic)
        .OnCompleted(label.Get(), [it = label.Get(), text] { it->SetText(text); });
}

}  // namespace

// Rewards name a currency either by its item or, as prices do, by itself.
const Label* UserDataBinder::SumOf(std::string_view itemCode) const {
    if (itemCode == ECGlobal::CoinItemCode || itemCode == "coin") return coinText.Get();
    return itemCode == ECGlobal::GwItemCode || itemCode == "gold_wealth" ? goldText.Get() : nullptr;
}

void UserDataBinder::OnEnabled() {
    if (nicknameText) nicknameText->SetMarkup(false);
    shownPlayer.reset();
    SignalBus::Subscribe(this, &UserDataBinder::OnUserDataChanged);
    if (const UserData* profile = UserDataService::Current().Profile()) Refresh(*profile, UserDataChangeKind::Full);
}

void UserDataBinder::OnDisabled() {
    SignalBus::Unsubscribe(this, &UserDataBinder::OnUserDataChanged);
    Show(nullptr);
}

void UserDataBinder::OnUserDataChanged(const UserDataChangedSignal& signal) {
    if (signal.Snapshot) Refresh(*signal.Snapshot, signal.Kind);
}

void UserDataBinder::Refresh(const UserData& profile, UserDataChangeKind kind) {
    using enum UserDataChangeKind;
    const bool isAll = kind == Full || kind == Identity;
    const bool counts = std::exchange(shownPlayer, profile.PlayerId) == profile.PlayerId;
    const auto write = [&](const Ref<Label>& label, UserDataChangeKind changesWith, std::string_view value) {
        if (label && (isAll || kind == changesWith)) label->SetText(value);
    };
    write(nicknameText, Identity, profile.Nickname);
    write(IDText, Identity, fmt::format("{:07}", profile.PlayerId));
    if (isAll || kind == Gold)
        WriteSum(goldText, shownGold, static_cast<double>(profile.Gold), ToDisplayString(profile.Gold), Wealth, counts);
    if (isAll || kind == Coin) WriteSum(coinText, shownCoin, profile.Coin, Coins(profile.Coin), Coins, counts);
    write(energyText, Energy, fmt::format("{}/{}", profile.Energy, profile.EnergyMax));
    write(iqText, Attributes, std::to_string(profile.IQ));
    write(eqText, Attributes, std::to_string(profile.EQ));
    write(aqText, Attributes, std::to_string(profile.AQ));
    write(influenceText, Influence, ToDisplayString(static_cast<double>(profile.Influence)));
    if (isAll && enableCharacterVisuals) RefreshCharacterVisuals(profile);
}

void UserDataBinder::RefreshCharacterVisuals(const UserData& profile) {
    Show(PlayerSkinResolver::LookOf(&profile));
}

void UserDataBinder::Show(const CharacterConfigSO* look) {
    if (!Changes(shownLook, look)) return;
    using enum CharacterAssetType;
    for (const auto& [display, type] :
         {std::pair(avatarImage, Avatar), std::pair(halfBodyImage, HalfLengthPhoto),
          std::pair(fullBodyImage, FullBodyPhoto), std::pair(figureSlot, SkeletalPrefab)}) {
        if (!display) continue;
        display->ReleaseAll();
        if (look) display->SetCharacter(look->identityCode, type);
    }
}

REGISTER(UserDataBinder)

}  // namespace MainGame
