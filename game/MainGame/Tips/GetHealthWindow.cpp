#include "MainGame/Core/ShownData.h"
#include "MainGame/Profile/UserDataService.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace MainGame {

// Shows one of two nodes: whether life still runs, or has run out.
class LifeSigns : public Component {
public:
    DESCRIBE(LifeSigns, Component, beating, weak)

protected:
    void OnEnabled() override { shown.Open(*this, &LifeSigns::Refresh, {UserDataService::Current()}); }

private:
    void Refresh() {
        const UserData* profile = UserDataService::Current().Profile();
        const bool isWeak = profile && profile->IsWeak();
        beating->SetActive(!isWeak);
        weak->SetActive(isWeak);
    }

    Ref<Node> beating, weak;
    ShownData shown;
};

// How to gain life, and the way to the capsules.
class GetHealthWindow : public BasePanel {
public:
    DESCRIBE(GetHealthWindow, BasePanel, OpenBag)

private:
    void OpenBag() {
        ClosePage();
        Panels::Load(PanelType::BagPanel);
    }
};

REGISTER(LifeSigns, GetHealthWindow)

}  // namespace MainGame
