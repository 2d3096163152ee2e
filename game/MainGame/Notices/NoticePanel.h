#pragma once
#include <string>

#include "MainGame/Login/WebPage.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace MainGame {

// A notice of the game server, to be read inside the screen. It is shown with the address of its page; without one it
// shows the notice that the screen names.
class NoticePanel : public BasePanel {
public:
    static std::string BuildNoticePageUrl(int32_t noticeId);
    DESCRIBE(NoticePanel, BasePanel, contentRect, testNoticeId)

protected:
    void OnEnter() override;
    void OnExit() override;

private:
    Ref<WebPage> contentRect;
    int32_t testNoticeId = 1;
};

}  // namespace MainGame
