#include "MainGame/Friends/FriendCards.h"
#include "MainGame/Friends/FriendScreens.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ui/widgets/Pieces.h"

namespace MainGame {

// Celebrates somebody who has just become a friend, a customer or a member of the team. Stories wait for its end:
// FriendScreenEvents::WindowClosed is raised once for everybody whom it has shown.
class GetClientWindow : public BasePanel, public IPanelContext<GetClientWindowContext> {
public:
    void SetContext(const GetClientWindowContext& value) override { context = value; }

    DESCRIBE(GetClientWindow, BasePanel, titleText, identityText, character, backgroundImage, raritySprites)

protected:
    void OnEnter() override;
    void OnExit() override;

private:
    void BuildView();
    void ShowCharacter(const std::string& code, const NpcConfigSO* npc);
    void EndReveal();

    Ref<Label> titleText;
    Ref<Plate> identityText;
    Ref<FriendBaseItem> character;  // with the name, the window and the tag
    Ref<Image> backgroundImage;
    ConfigLink<RaritySpriteSets> raritySprites;

    // The next one may be handed over while the last is still on its way out.
    std::optional<GetClientWindowContext> context, revealed;
};

void GetClientWindow::OnEnter() {
    if (!context)
        Log::Warning("[GetClientWindow] OnStart 时上下文为空，未渲染。请通过 Show(context) 传入角色 code 与身份。");
    else
        BuildView();
}

void GetClientWindow::OnExit() {
    character->ReleaseAll();
    EndReveal();
}

void GetClientWindow::EndReveal() {
    if (const auto ended = std::exchange(revealed, {})) FriendScreenEvents::Current().WindowClosed(*ended);
}

void GetClientWindow::BuildView() {
    EndReveal();
    revealed = context;
    const auto [code, identity] = *context;
    const NpcConfigSO* npc = NpcConfigSO::Of(code);
    if (!npc && !code.empty())
        Log::Warning("[GetClientWindow] 未在 NPC 目录找到角色 code={}，名称回退为 code，立绘走兜底。", code);
    const CharacterClass rarity = npc ? npc->characterClass : CharacterClass::None;

    titleText->SetText(identity == CharacterIdentity::Customer   ? GetText("获得顾客")
                       : identity == CharacterIdentity::Downline ? GetText("获得下线")
                                                                 : GetText("获得朋友"));
    identityText->SetText(GetText(CharacterIdentityExtensions::GetDisplayName(identity)));
    identityText->node.SetActive(rarity != CharacterClass::SR);
    const RaritySpriteSet art = FriendBaseItem::GetRaritySet(raritySprites.Get().get(), rarity);
    if (!art.background.empty()) backgroundImage->SetSprite(art.background);
    ShowCharacter(code, npc);
    PlayUISound("fanfare");
}

void GetClientWindow::ShowCharacter(const std::string& code, const NpcConfigSO* npc) {
    character->Setup({.friendId = code,
                      .displayName = npc ? npc->DisplayName() : code,
                      .rarity = npc ? npc->characterClass : CharacterClass::None,
                      .npcConfig = npc,
                      .isUnlocked = true});
    character->SetNpc(code, CharacterAssetType::SkeletalPrefab);
}

REGISTER(GetClientWindow)

}  // namespace MainGame
