#include "MainGame/MainGame.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

// Windows that are nothing but their screen files. One that comes to do something gets a file of its own.
namespace MainGame {

class DailyProblemFinishWindow : public BasePanel {
    DESCRIBE(DailyProblemFinishWindow, BasePanel)
};
class DailyTaskWindow : public BasePanel {
    DESCRIBE(DailyTaskWindow, BasePanel)
};
class EnterNewWorldTipWindow : public BasePanel {
    DESCRIBE(EnterNewWorldTipWindow, BasePanel)
};
class GetHealthWindow : public BasePanel {
    DESCRIBE(GetHealthWindow, BasePanel)
};
class ItemGetWaysWindow : public BasePanel {
    DESCRIBE(ItemGetWaysWindow, BasePanel)
};
class LoginRequestWindow : public BasePanel {  // nothing opens it: it holds its place in the catalogue of panels
    DESCRIBE(LoginRequestWindow, BasePanel)
};
class PromoteDelayWindow : public BasePanel {
    DESCRIBE(PromoteDelayWindow, BasePanel)
};
class PromoteTipWindow : public BasePanel {
    DESCRIBE(PromoteTipWindow, BasePanel)
};
class TeamNotesWindow : public BasePanel {
    DESCRIBE(TeamNotesWindow, BasePanel)
};

REGISTER(DailyProblemFinishWindow, DailyTaskWindow, EnterNewWorldTipWindow, GetHealthWindow, ItemGetWaysWindow,
         LoginRequestWindow, PromoteDelayWindow, PromoteTipWindow, TeamNotesWindow)

}  // namespace MainGame
