#pragma once
#include <optional>
#include <string>

#include "MainGame/MainGame.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace engine {
class Label;
}

namespace MainGame {

struct CommonBlockTipsContext {
    std::string Text;        // a key, or translated already, as the title
    std::string Title = {};  // none: the screen's own
};

// A message that any tap closes:  LoadQueued(PanelType::CommonBlockTipsPanel, CommonBlockTipsContext{text, title});
class CommonBlockTipsPanel : public BasePanel {
public:
    void SetContextObject(PanelData data) override;  // its context, or a text

    DESCRIBE(CommonBlockTipsPanel, BasePanel, contentText, titleText)

protected:
    void OnStart() override;
    void OnEnter() override;

private:
    Ref<Label> contentText, titleText;
    std::optional<CommonBlockTipsContext> context;
    std::string ownTitle;
};

}  // namespace MainGame
