#include "MainGame/Profile/UserDataBinder.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "MainGame/Common/Effects/Unseen.h"
#include "MainGame/Common/People/CharacterDisplay.h"
#include "MainGame/Core/CommandsUnderWay.h"
#include "MainGame/Core/DataService.h"
#include "MainGame/Core/ECGlobal.h"
#include "MainGame/Profile/UserDataService.h"
#include "ReZazerove/Tools/NumberFormat.h"
#include "core/Changes.h"
#include "core/Now.h"
#include "motion/Tween.h"
#include "ui/Canvas.h"
#include "ui/Theme.h"
#include "ui/widgets/Label.h"

namespace MainGame {

namespace {

std::string Wealth(double sum) {
    const bool isWithinReach = sum < 0x1p63;  // the largest sum is rounded up to more than there is
    return ToDisplayString(isWithinReach ? static_cast<int64_t>(std::llround(sum)) : INT64_MAX);
}
std::string Coins(double sum) {
    return ToDisplayString(sum, NumberAbbreviation::Short);
}

}  // namespace

UserDataBinder::UserDataBinder() : gold{Wealth}, coin{Coins} {}

const Label* UserDataBinder::SumOf(std::string_view itemCode) const {
    if (ECGlobal::IsCoin(itemCode)) return coinText.Get();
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
        Write(goldText, gold, static_cast<double>(profile.Gold), ToDisplayString(profile.Gold), counts);
    if (isAll || kind == Coin) Write(coinText, coin, profile.Coin, Coins(profile.Coin), counts);
    write(energyText, Energy, fmt::format("{}/{}", profile.Energy, profile.EnergyMax));
    write(iqText, Attributes, std::to_string(profile.IQ));
    write(eqText, Attributes, std::to_string(profile.EQ));
    write(aqText, Attributes, std::to_string(profile.AQ));
    write(influenceText, Influence, ToDisplayString(static_cast<double>(profile.Influence)));
    if (isAll && enableCharacterVisuals) RefreshCharacterVisuals(profile);
}

// One that he knows counts up or down, by whole numbers. It ends with `text`: not every sum can be told exactly by a
// double.
void UserDataBinder::Write(const Ref<Label>& label, Sum& sum, double value, std::string text, bool counts) {
    const double spent = sum.value - value;
    const bool isNews = Changes(sum.value, value);
    sum.text = std::move(text);
    if (!label || (counts && !isNews)) return;  // it shows it already, or counts up to it
    sum.counting.Stop();
    Tweens::Current().Kill(*label);
    if (spent > 0) sum.due = std::min(value, std::max(sum.due - spent, WithoutUnseen(*label, value)));
    if (!counts) label->SetText(sum.form(sum.shown = sum.due = WithoutUnseen(*label, value)));
    sum.counting = Start(CountBeforeHisEyes(label, &sum));
}

double UserDataBinder::WithoutUnseen(const Label& label, double value) const {
    const double unseen = SumUnseen([&](const std::string& itemCode) { return SumOf(itemCode) == &label; });
    return std::max(0.0, value - unseen);
}

// What he has won is not added before he has been shown it, and its first coin has landed in the purse. He follows the
// coins with his eyes, also to a purse behind a window. A command that is under way may be what has won it. What he has
// spent is gone at once.
Task UserDataBinder::CountBeforeHisEyes(Ref<Label> label, Sum* sum) {
    const double since = Now(Clock::Unscaled);
    bool awaitedCoins = false;
    const auto due = [&] {
        const bool awaitsCoins = AwaitsCoins(*label);
        awaitedCoins |= awaitsCoins;
        const bool mayBeWon = IsAnyCommandUnderWay() && Now(Clock::Unscaled) - since < CommandSlots::PatienceSeconds;
        if (awaitsCoins || (!awaitedCoins && (mayBeWon || CoveredAt(label->node)))) return sum->due;
        return std::max(sum->due, WithoutUnseen(*label, sum->value));
    };
    const auto show = [sum](Label& it, double value) { it.SetText(sum->form(sum->shown = std::floor(value))); };
    const float seconds = Application::Current().Service<Theme>().Seconds("count");
    while (sum->shown != sum->value || sum->due != sum->value) {
        if (sum->value > sum->due) co_await NextFrame();  // whoever will show it may hear of it after the purse
        co_await Until([&] { return sum->due != sum->shown || due() != sum->due; });
        sum->due = due();
        co_await Tween::FromTo(*label, show, sum->shown, sum->due, seconds).SetEase(Ease::OutCubic);
        sum->shown = sum->due;
    }
    label->SetText(sum->text);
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
