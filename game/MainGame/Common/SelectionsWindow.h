#pragma once
#include <string>
#include <vector>

#include "MainGame/Common/PanelShowQueue.h"
#include "MainGame/MainGame.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "core/Event.h"
#include "core/reflection/Template.h"
#include "ui/widgets/Label.h"

namespace MainGame {

struct SelectionsWindowOption {
    std::string Label;
    Delegate<void()> OnSelected;
};

// Texts are shown as they are: translated already.
struct SelectionsWindowContext {
    std::string Title, Description;
    std::vector<SelectionsWindowOption> Options;
    bool AutoCloseOnSelect = true;
};

// The game's one dialog with a choice: a title, a description and a button for each option. It closes itself when
// any of them is missing.
class SelectionsWindow : public BasePanel {
public:
    static void Open(SelectionsWindowContext context, const PanelShowOptions& options = {});  // in its turn
    // For the login screen, and for questions of whatever has the player's attention: nobody else comes between there.
    static void OpenAtOnce(SelectionsWindowContext context);

    void SetContextObject(PanelData data) override;

    DESCRIBE(SelectionsWindow, BasePanel, titleText, descText, selectionsRoot, optionTemplate)

protected:
    void OnEnter() override;
    void OnExit() override;

private:
    void FitOptionHeight();
    void Choose(size_t index);
    void ClearOptions();

    Ref<Label> titleText, descText;
    Ref<Node> selectionsRoot;
    TemplateRef optionTemplate;
    std::vector<Ref<Node>> spawnedOptions;
    SelectionsWindowContext context;
    bool hasContext = false;
    int showing = 0;  // counts the openings
};

}  // namespace MainGame
