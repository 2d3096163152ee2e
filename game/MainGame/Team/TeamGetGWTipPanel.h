#pragma once
#include "MainGame/MainGame.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ui/widgets/Control.h"

namespace engine {
class FigureView;
}

namespace MainGame {

struct TeamGetGWContext {
    int32_t Pairs = 0;
    int32_t GwEarned = 0;
};

// What a D collision has paid. It cannot be closed before its figure has appeared.
class TeamGetGWTipPanel : public BasePanel, public IPanelContext<TeamGetGWContext> {
public:
    void SetContext(const TeamGetGWContext& context) override;
    DESCRIBE(TeamGetGWTipPanel, BasePanel, btnClose, skeleton, txtPairs, txtGw)

protected:
    void OnEnter() override;

private:
    static constexpr std::string_view AnimAppear = "出现", AnimIdle = "待机";

    Ref<Button> btnClose;
    Ref<FigureView> skeleton;
    Ref<Label> txtPairs, txtGw;
};

}  // namespace MainGame
