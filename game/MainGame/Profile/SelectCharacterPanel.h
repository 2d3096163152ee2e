#pragma once
#include <vector>

#include "MainGame/Common/People/Characters.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "core/maths/Random.h"
#include "core/reflection/Template.h"
#include "ui/widgets/TextField.h"
#include "ui/widgets/Toggle.h"

namespace MainGame {

class CharacterDisplay;

struct SelectCharacterPanelContext {
    std::vector<CharacterGroup> Groups;
    bool DeferEntrance = false;  // it stands behind something else, and takes no taps until CompleteEntranceTransition
};

// The group's character of that sex, else its first; none for an empty group.
const CharacterConfigSO* GetCharacter(const CharacterGroup& group, Sex sex);
// A word, an animal, and two or three letters or digits that cannot be mistaken for one another.
std::string RandomNickname(Random& random);

// One walk of life in the row of faces.
class SelectCharacterAvatarItem : public Component {
public:
    static constexpr bool HasRectangle = true;

    void Bind(const CharacterConfigSO* character);
    void SetSelected(bool isSelected, bool animate);
    const CharacterConfigSO* CurrentCharacterConfig() const { return shown; }

    Ref<Toggle> toggle;
    DESCRIBE(SelectCharacterAvatarItem, Component, toggle, avatar, nameText, normalAvatarSize, selectedAvatarSize,
             animationDuration)

private:
    Ref<CharacterDisplay> avatar;
    Ref<Label> nameText;
    float normalAvatarSize = 170, selectedAvatarSize = 192, animationDuration = 0.2f;

    const CharacterConfigSO* shown = nullptr;
    Tween scaling;
};

// Where a new player says who he is. It ends with CharacterSelectionConfirmedSignal; whoever opened it closes it.
class SelectCharacterPanel : public BasePanel {
public:
    static constexpr const char* ForceGuideFlowId = "select_character_first_entry";

    bool IsEntranceTransitionPending() const { return entranceTransitionPending; }
    void CompleteEntranceTransition();

    DESCRIBE(SelectCharacterPanel, BasePanel, avatarRow, avatarTemplate, male, female, figure, descText, iqText, eqText,
             aqText, skillNameText, skillEffectText, nicknameInput, enterButton, OnClickRandomName, OnClickEnterGame)

protected:
    void OnStart() override;
    void OnEnter() override;
    void OnExit() override;

private:
    void BuildCells();
    void OnSexChanged(bool isOn);
    void RefreshAvatars();
    void Select(size_t index, bool animate);
    const CharacterConfigSO* Selected() const;
    void RefreshDetails();

    void OnClickRandomName();
    void OnClickEnterGame();
    Task Submit(std::string nickname, const CharacterConfigSO* character);
    void OnRefused(std::string_view request, const std::string& error);

    Task StartFirstEntryGuide();
    void StopFirstEntryGuide();

    Ref<Node> avatarRow;
    TemplateRef avatarTemplate;
    Ref<Toggle> male, female;
    Ref<CharacterDisplay> figure;
    Ref<Label> descText, iqText, eqText, aqText, skillNameText, skillEffectText;
    Ref<TextField> nicknameInput;
    Ref<Button> enterButton;

    std::vector<CharacterGroup> groups;
    std::vector<Ref<SelectCharacterAvatarItem>> avatarItems;  // one for each group
    size_t selected = 0;
    bool isSubmittingIdentity = false, forceGuideAttempted = false, entranceTransitionPending = false;
};

}  // namespace MainGame
