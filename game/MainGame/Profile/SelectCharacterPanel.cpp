/*
 * Lets a new player pick a face and a nickname, then sends both to the server. Each group becomes
 * one cell, which holds the character bound for the current sex. Selected reads the choice back
 * from the cell at index `selected`, so the details, the figure and the submission all follow from
 * that one index. Entering locks the button, Submit sets the nickname and then the identity, and a
 * refusal unlocks it again. A guide, tried once for each panel, runs beside this and does not
 * start while a submission is under way.
 */
#include "MainGame/Profile/SelectCharacterPanel.h"

#include <cmath>

#include "MainGame/Common/People/CharacterDisplay.h"
#include "MainGame/Common/UntilScreenIsClear.h"
#include "MainGame/Core/Telling.h"
#include "MainGame/Guides/GuideOverlayPanel.h"
#include "MainGame/Profile/IdentityConfigService.h"
#include "MainGame/Profile/UserDataService.h"
#include "ReZazerove/Guidance/GuideModule.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazerove/Tools/MyTool.h"
#include "ReZazeroveUI/Guide/GuideAnchor.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "core/formats/Unicode.h"
#include "motion/NodeTweens.h"

namespace MainGame {
namespace {

// The dashes stay wherever neither the server nor the local table fills a field.
struct CharacterDetails {
    std::string description;
    std::string iq = "--", eq = "--", aq = "--", skillName = "--", skillEffect = "--";
};

// The server's numbers, and the table's words, which are translated; each stands in for the other.
CharacterDetails DetailsOf(const CharacterConfigSO& character) {
    // The character's own text comes first, so the description has something to show when the
    // local table has no entry or only an empty one.
    CharacterDetails details{.description = GetText(character.descKey)};
    // An empty translation must not wipe out what is there already.
    const auto prefer = [](std::string& text, std::string better) {
        if (!better.empty()) text = std::move(better);
    };
    const auto whole = [](float value) { return std::to_string(std::lrint(value)); };
    const IdentityConfigService& table = IdentityConfigService::Current();
    const IdentitySkillConfig* local = table.TryGet(character.identityCode);
    const IdentityConfigEntry* remote = UserDataService::Current().TryGetIdentityConfig(character.identityCode);
    // For the numbers the server wins over the table. They arrive as floats and are rounded to
    // whole ones, so 82.6 shows as "83".
    if (remote) {
        details.iq = whole(remote->iq), details.eq = whole(remote->eq), details.aq = whole(remote->aq);
    } else if (local) {
        details.iq = std::to_string(local->iq), details.eq = std::to_string(local->eq);
        details.aq = std::to_string(local->aq);
    } else if (!table.IsLoaded()) {
        // Told only while the table is not loaded: OnStart refreshes the details once loading
        // ends, so these dashes may be temporary. A loaded table that lacks the code stays quiet.
        Log::Warning(
            "[SelectCharacterPanel] identity_config 未命中且本地身份表未加载，identityCode={}，三商/技能降级显示 --",
            character.identityCode);
    }
    // For the words the order is the other way round: the table wins, and the server's skill name
    // and effect serve only when the table has no entry at all.
    if (local) {
        prefer(details.description, IdentityConfigService::ResolveDescription(local));
        prefer(details.skillName, IdentityConfigService::ResolveSkillName(local));
        prefer(details.skillEffect, IdentityConfigService::ResolveSkillEffect(local));
    } else if (remote) {
        prefer(details.skillName, remote->skillName);
        prefer(details.skillEffect, remote->skillEffect);
    }
    return details;
}

}  // namespace

const CharacterConfigSO* GetCharacter(const CharacterGroup& group, Sex sex) {
    const auto& all = group.characterConfigs;
    // The search reads `sex` through each pointer, so the list must hold no null entries.
    const auto found = std::ranges::find(all, sex, &CharacterConfigSO::sex);
    return found != all.end() ? *found : all.empty() ? nullptr : all.front();
}

std::string RandomNickname(Random& random) {
    constexpr std::string_view Words[] = {"奋斗", "追梦", "拼搏", "坚持", "勇敢", "超越", "逆袭",
                                          "破晓", "逐光", "闪耀", "无畏", "热血", "破浪", "登峰",
                                          "领跑", "精进", "昂扬", "启航", "绽放", "向阳"};
    constexpr std::string_view Animals[] = {"小熊",   "小兔",   "小猫", "小狗", "小鹿",   "小羊",   "小狐",   "小鲸",
                                            "小恐龙", "小企鹅", "小鸭", "小狮", "小熊猫", "小考拉", "小松鼠", "小刺猬"};
    constexpr std::string_view Signs = "23456789ABCDEFGHJKLMNPQRSTUVWXYZ";
    // The upper bound of Range is exclusive. The size can therefore be passed as it is, and
    // Range(2, 4) below gives 2 or 3 signs.
    const auto any = [&](const auto& all) { return all[random.Range(0, static_cast<int>(std::size(all)))]; };
    std::string name = GetText(any(Words));
    name += GetText(any(Animals));
    for (int left = random.Range(2, 4); left > 0; --left) name += any(Signs);
    return name;
}

// ---- A face

void SelectCharacterAvatarItem::Bind(const CharacterConfigSO* character) {
    // Only the pointer is kept, and Submit uses it later, so the configuration must outlive the
    // cell. Null makes an empty face that cannot be tapped.
    shown = character;
    toggle->SetInteractable(character != nullptr);
    avatar->Clear();
    if (!character) return nameText->SetText("");
    avatar->SetCharacter(character->identityCode, CharacterAssetType::Avatar);
    // Without a key the plain name is passed in its place.
    nameText->SetKey(IsBlank(character->nameKey) ? character->characterName : character->nameKey);
}

void SelectCharacterAvatarItem::SetSelected(bool isSelected, bool animate) {
    // Silently, because `changed` leads to Select, which calls this for every cell again.
    toggle->SetOnSilently(isSelected);
    // With the default sizes a selected face grows to 192 / 170, about 1.13. A normal size of zero
    // would divide by zero, so the scale then stays 1.
    const float scale = isSelected && normalAvatarSize > 0 ? selectedAvatarSize / normalAvatarSize : 1;
    Node& face = *avatar->node.Parent();
    // A tween still running from the last choice would go on writing the scale against the new
    // one.
    scaling.Kill();
    if (animate)
        scaling = ScaleTo(face, scale, animationDuration).SetEase(Ease::OutBack);
    else
        face.SetScale(scale);
}

// ---- Coming and going

void SelectCharacterPanel::OnStart() {
    male->changed.Add({this, &SelectCharacterPanel::OnSexChanged});
    female->changed.Add({this, &SelectCharacterPanel::OnSexChanged});
    // Refreshes whether or not the loading succeeded, since the callback ignores its argument.
    IdentityConfigService::Current().EnsureLoaded({this, [this](bool) { RefreshDetails(); }});
    RegisterCleanup([this] { StopFirstEntryGuide(); });
}

void SelectCharacterPanel::OnEnter() {
    const auto context = GetParameter<SelectCharacterPanelContext>();
    groups = context.Groups;
    if (groups.empty()) Log::Warning("SelectCharacterPanel: 页面节点或上下文未准备完成。");
    // The cells come first: RefreshAvatars indexes them by group and expects one for each.
    BuildCells();
    RefreshAvatars();
    // A name that is already in the field is kept.
    if (IsBlank(nicknameInput->Text())) OnClickRandomName();
    // A deferred entrance blocks input and holds back the guide, both until
    // CompleteEntranceTransition.
    entranceTransitionPending = context.DeferEntrance;
    if (entranceTransitionPending)
        SetInputBlocked(true);
    else
        Start(StartFirstEntryGuide());
}

void SelectCharacterPanel::CompleteEntranceTransition() {
    // The exchange lets this through once. A second call, or one on a panel that was not deferred,
    // does nothing.
    if (!std::exchange(entranceTransitionPending, false)) return;
    SetInputBlocked(false);
    Start(StartFirstEntryGuide());
}

// It is wanted once in an account's life, so everything that it has loaded goes with it.
void SelectCharacterPanel::OnExit() {
    StopFirstEntryGuide();
    ReleaseSelf();
}

// ---- Choosing

void SelectCharacterPanel::BuildCells() {
    // The member is emptied before the old nodes go, so Selected finds no cell, rather than a
    // dying one, in the meantime.
    for (const auto& item : std::exchange(avatarItems, {})) Destroy(item->node);
    for (size_t index = 0; index < groups.size(); ++index) {
        Node& cell = avatarTemplate->Instantiate(*avatarRow);
        cell.SetName(fmt::format("tempAvatar_{}", EnumName(groups[index].background)));
        auto* item = cell.Get<SelectCharacterAvatarItem>();
        // The new state is ignored on purpose: a tap that switches the selected face off selects
        // it again, so one face stays on.
        item->toggle->changed.Add({this, [this, index](bool) { Select(index, true); }});
        if (auto* anchor = cell.Get<GuideAnchor>())
            anchor->SetAnchorId(fmt::format("select_character.avatar.{}", index));
        else
            Log::Warning("[SelectCharacterPanel] 头像模板未配置 GuideAnchor，index={}", index);
        avatarItems.emplace_back(item);
    }
}

void SelectCharacterPanel::OnSexChanged(bool isOn) {
    // When one toggle goes off as the other goes on, only the second refreshes the faces.
    if (isOn) RefreshAvatars();
}

void SelectCharacterPanel::RefreshAvatars() {
    // Male also stands for "neither is on", which is how the guide leaves the toggles while it
    // waits for a choice.
    const Sex sex = female->On() ? Sex::female : Sex::male;
    for (size_t index = 0; index < groups.size(); ++index) avatarItems[index]->Bind(GetCharacter(groups[index], sex));
    // The index survives a change of sex: with the third face selected, the third stays selected
    // and shows its other character.
    Select(selected, false);
}

void SelectCharacterPanel::Select(size_t index, bool animate) {
    selected = index;
    for (size_t each = 0; each < avatarItems.size(); ++each) avatarItems[each]->SetSelected(each == index, animate);
    // Before the early return below, which is meant to skip only the figure.
    RefreshDetails();
    const CharacterConfigSO* character = Selected();
    // Reloading the same skeleton would be wasted work.
    if (character && character->identityCode == figure->DebugLastCode()) return;
    figure->Clear();
    if (character) figure->SetCharacter(character->identityCode, CharacterAssetType::SkeletalPrefab);
}

const CharacterConfigSO* SelectCharacterPanel::Selected() const {
    // The bounds check covers an empty list, where `selected` is still 0. A cell bound to nothing
    // gives null as well.
    return selected < avatarItems.size() ? avatarItems[selected]->CurrentCharacterConfig() : nullptr;
}

void SelectCharacterPanel::RefreshDetails() {
    const CharacterDetails details = Selected() ? DetailsOf(*Selected()) : CharacterDetails();
    descText->SetText(details.description);
    iqText->SetText(details.iq);
    eqText->SetText(details.eq);
    aqText->SetText(details.aq);
    skillNameText->SetText(details.skillName);
    skillEffectText->SetText(details.skillEffect);
}

void SelectCharacterPanel::OnClickRandomName() {
    nicknameInput->SetText(RandomNickname(Luck()));
}

// ---- Entering

void SelectCharacterPanel::OnClickEnterGame() {
    if (isSubmittingIdentity) return Log::Info("[SelectCharacterPanel] SetIdentity 请求进行中，忽略重复点击");
    const CharacterConfigSO* character = Selected();
    if (!character) {
        Log::Warning("[SelectCharacterPanel] 未选中任何角色，不提交 SetIdentity");
        return Toast("请先选择一个角色");
    }
    if (IsBlank(character->identityCode)) {
        Log::Error("[SelectCharacterPanel] 角色 {} (id={}) 未配置 identityCode，无法提交服务端",
                   character->characterName, character->id);
        return Toast("角色配置缺失 identityCode，请联系开发");
    }
    if (IsBlank(nicknameInput->Text())) return Toast("昵称不能为空");
    // From here the button stays locked until OnRefused. After a success nothing unlocks it, so
    // the same choice cannot be sent twice.
    isSubmittingIdentity = true;
    enterButton->SetInteractable(false);
    enterButton->node.Find("submitting")->SetActive(true);
    // Trimmed only now, so " Bo " is sent as "Bo". The blank check above ensures that something is
    // left.
    Start(Submit(std::string(Trim(nicknameInput->Text())), character));
}

// The nickname is taken by value because the coroutine outlives the caller's string. `code` refers
// into the character, which must stay alive across every wait.
Task SelectCharacterPanel::Submit(std::string nickname, const CharacterConfigSO* character) {
    UserDataService& user = UserDataService::Current();
    const std::string& code = character->identityCode;
    Log::Info("[SelectCharacterPanel] 提交 SetNickname: nickname={}", nickname);
    const auto naming = user.SetNickname(nickname);
    Tell(naming, {.refused = "昵称设置失败：{{error}}"});
    // The identity is not sent without an accepted nickname. If the identity is refused later, the
    // nickname is already set, and the next try sends both again.
    if (const auto named = co_await naming.truth; !named) co_return OnRefused("SetNickname", named.errorMessage);

    Log::Info("[SelectCharacterPanel] 提交 SetIdentity: identityCode={}, characterName={}", code,
              character->characterName);
    const auto making = user.SetIdentity(code);
    Tell(making, {.done = "角色设定成功", .refused = "角色设定失败：{{error}}"});
    if (const auto made = co_await making.truth; !made) co_return OnRefused("SetIdentity", made.errorMessage);

    Log::Info("[SelectCharacterPanel] SetIdentity 成功，通知 MainGameEntry 接管后续流程");
    // A failure here is no refusal, as the server has already accepted both. The local record is
    // then given the nickname and code, and the signal goes out either way.
    if (const auto profile = co_await user.RefreshProfile()) {
        Log::Info("[SelectCharacterPanel] SetIdentity 后重拉 profile 成功: playerId={}, identityCode={}, identityId={}",
                  user.Profile()->PlayerId, user.Profile()->IdentityCode, user.Profile()->IdentityId.value_or(0));
    } else {
        Log::Warning("[SelectCharacterPanel] SetIdentity 后重拉 profile 失败: {}", profile.errorMessage);
        user.ApplyLocalIdentityFallback(nickname, code);
    }
    SignalBus::Publish(CharacterSelectionConfirmedSignal{code, character});
}

void SelectCharacterPanel::OnRefused(std::string_view request, const std::string& error) {
    Log::Warning("[SelectCharacterPanel] {} 失败：{}", request, error);
    // Undoes the three steps of OnClickEnterGame. The nickname and the chosen face stay, so the
    // player can try again at once.
    isSubmittingIdentity = false;
    enterButton->SetInteractable(true);
    enterButton->node.Find("submitting")->SetActive(false);
}

// ---- The guide of the first visit

Task SelectCharacterPanel::StartFirstEntryGuide() {
    // OnEnter and CompleteEntranceTransition both come here. The attempt counts even if one of the
    // checks below ends it.
    if (!First(forceGuideAttempted)) co_return;
    co_await NextFrame();
    co_await Until([this] { return !IsPlayingAnimation(); });
    co_await Panels::PreloadAsync(PanelType::GuideOverlayPanel);
    co_await UntilScreenIsClear();
    // Checked after the waits, since the player can tap the button during them.
    if (isSubmittingIdentity) co_return;  // he has chosen already
    IGuideModule* guide = ServiceContainer::Find<IGuideModule>();
    if (!guide) co_return Log::Warning("[SelectCharacterPanel] IGuideModule 未注册，跳过首次进入引导");
    if (guide->IsRunning())
        co_return Log::Warning("[SelectCharacterPanel] 引导流程 '{}' 运行中，跳过首次进入引导", guide->CurrentFlowId());
    if (!Panels::Get(PanelType::GuideOverlayPanel))
        co_return Log::Warning("[SelectCharacterPanel] 引导遮罩面板预载失败，跳过首次进入引导");

    // Silent, so the faces are not bound again. They stay as they are until a toggle is tapped.
    male->SetOnSilently(false);  // also if he was quicker: there must be something to choose
    GuideOverlayPanel::StartFlow(ForceGuideFlowId);
    co_await Until([guide] { return !guide->IsRunning(); });
    // If the guide ended without female being chosen, male is put back. This needs no refresh,
    // because RefreshAvatars already treats "neither" as male.
    if (!female->On()) male->SetOnSilently(true);
}

void SelectCharacterPanel::StopFirstEntryGuide() {
    auto* guide = ServiceContainer::Find<IGuideModule>();
    // The flow is compared by its id, so leaving this panel does not stop a guide that something
    // else started.
    if (guide && guide->CurrentFlowId() == ForceGuideFlowId) guide->StopFlow();
}

REGISTER(SelectCharacterAvatarItem, SelectCharacterPanel)

}  // namespace MainGame
