#pragma once
#include <string>
#include <vector>

#include "MainGame/MainGame.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "core/reflection/Template.h"
#include "ui/widgets/Control.h"

namespace MainGame {

// The player's language, chosen from those that the game has. The server hears of it too, so that it writes in it.
class LanguageSwitchPanel : public BasePanel {
public:
    void OnClickConfirm();
    DESCRIBE(LanguageSwitchPanel, BasePanel, okButton, itemContainer, toggleTemplate, OnClickConfirm)

protected:
    void OnEnter() override;
    void OnExit() override;

private:
    void RebuildToggleList(const std::string& currentLanguageCode);
    void ClearSpawnedToggles();

    Ref<Button> okButton;
    Ref<Node> itemContainer;
    TemplateRef toggleTemplate;
    std::vector<Ref<Node>> spawnedToggles;
    std::string pendingLanguageCode;
};

}  // namespace MainGame
