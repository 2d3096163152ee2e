#include "MainGame/Core/ShownData.h"
#include "MainGame/Friends/FriendDataService.h"
#include "MainGame/Profile/UserDataService.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace MainGame {

// Shows one of two nodes: whether life still runs, or has run out. Then `leaving` warns whoever has a team.
class LifeSigns : public Component {
public:
    DESCRIBE(LifeSigns, Component, beating, weak, leaving)

protected:
    void OnEnabled() override {
        shown.Open(*this, &LifeSigns::Refresh, {UserDataService::Current(), FriendDataService::Current()});
    }

private:
    void Refresh() {
        const UserData* profile = UserDataService::Current().Profile();
        const bool isWeak = profile && profile->IsWeak();
        beating->SetActive(!isWeak);
        weak->SetActive(isWeak);
        leaving->SetActive(FriendDataService::Current().TryGetDownlineCount() > 0);
    }

    Ref<Node> beating, weak, leaving;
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
