#pragma once
#include "MainGame/Common/ListFace.h"
#include "MainGame/Friends/FriendScreens.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ui/widgets/Toggle.h"

namespace MainGame {

struct StoryTriggerInfo;

// One story of the list: locked, waiting to be read (with a red dot), or read.
class StoryListItem : public Component {
public:
    static constexpr bool HasRectangle = true;

    void Setup(const StoryTriggerInfo& info, const std::string& bgSprite);
    void SetLocked(bool locked);
    void SetSelected(bool selected) { toggle->SetOn(selected); }
    void SetRedDot(int count) { redDot->SetActive(count > 0); }

    const StoryTriggerInfo* Info() const { return info; }
    const std::string& AnchorId() const;  // for guides
    bool IsNew() const;                   // it can be read, and has not been
    bool Selected() const { return toggle->On(); }
    bool Locked() const { return !toggle->interactable; }
    DESCRIBE(StoryListItem, Component, bg, txt, toggle, lockRoot, bgGray, redDot, lockedTextColor, lockedBgTint)

private:
    Ref<Image> bg;
    Ref<Label> txt;
    Ref<Toggle> toggle;
    Ref<Node> lockRoot, redDot;
    Ref<GreyOut> bgGray;
    Paint lockedTextColor, lockedBgTint = Color::Hex(0x6E6E6E);
    const StoryTriggerInfo* info = nullptr;  // in the table, which stays
};

// The stories of one character. The player picks one to read it, for the first time or again.
class StoryListWindow : public BasePanel, public IPanelContext<MyTeamPanelContext> {
public:
    struct SceneBackgroundEntry {
        std::string key, sprite;  // a trigger's scene; empty for stories without one
        DESCRIBE(SceneBackgroundEntry, Record, key, sprite)
    };

    static constexpr const char* CloseAnchorId = "StoryListWindow.close";

    void SetContext(const MyTeamPanelContext& context) override { Context = context; }
    // For guides: the first new story, or the button that opens it once it is chosen. Empty without one.
    std::string AnchorToNewStory() const;
    void OnConfirm();
    void Rebuild();
    DESCRIBE(StoryListWindow, BasePanel, btnConfirm, content, face, itemPrefab, sceneBackgrounds, OnConfirm)

protected:
    void OnStart() override;
    void OnEnter() override;
    void OnResume() override { Rebuild(); }
    void OnExit() override;

private:
    void OnTableLoaded(bool loaded);
    void BuildList();
    void AddRow(const StoryTriggerInfo& info);
    void ClearRows();
    void OnTaskData();
    void OnOtherPanel(const std::string& key, bool isVisible);

    Ref<Button> btnConfirm;
    Ref<Node> content;
    Ref<ListFace> face;
    TemplateRef itemPrefab;
    std::vector<SceneBackgroundEntry> sceneBackgrounds;

    MyTeamPanelContext Context;
    std::vector<Ref<StoryListItem>> items;
    bool valid = false;  // between entering and leaving
};

}  // namespace MainGame
