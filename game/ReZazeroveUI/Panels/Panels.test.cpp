#include <gtest/gtest.h>

#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Log.h"
#include "uitesting/InterfaceStage.h"

namespace {
using namespace ReZazerove;

// Writes its hooks into the diary: "a+" entered, "a-" left, "a|" paused, "a>" resumed.
class DiaryPanel : public AbstractBasePanel {
public:
    std::string* diary = nullptr;
    std::function<void()> onEnter;
    int context = 0;
    DESCRIBE(DiaryPanel, AbstractBasePanel)

protected:
    void Write(const char* mark) {
        if (diary) *diary += PanelKey() + mark + " ";
    }
    void OnEnter() override {
        context = GetParameter<int>();
        Write("+");
        if (onEnter) onEnter();
    }
    void OnExit() override { Write("-"); }
    void OnPause() override { Write("|"); }
    void OnResume() override { Write(">"); }
};

// Loads that finish when the test says so.
struct SlowProvider : IPanelAssetProvider {
    struct Handle : IPanelAssetHandle {
        std::string key;
        TemplateRef made;
        bool done = false;
        const std::string& PanelKey() const override { return key; }
        bool IsDone() const override { return done; }
        bool IsValid() const override { return true; }
        float Progress() const override { return done; }
        TemplateRef Template() const override { return made; }
        std::string FailureException() const override { return "no network"; }
    };
    std::map<std::string, std::shared_ptr<Handle>> handles;
    int loads = 0;
    std::string_view Name() const override { return "SlowProvider"; }
    int Priority() const override { return 100; }
    bool CanLoad(const std::string& key) const override { return key.starts_with("slow"); }
    PanelAssetHandle TryLoadSync(const std::string&) override { return nullptr; }
    PanelAssetHandle LoadAsync(const std::string& key) override {
        ++loads;
        auto handle = std::make_shared<Handle>();
        handle->key = key;
        return handles[key] = handle;
    }
};

struct Panels : testing::Test {
    std::string diary;
    LogCapture log;
    InterfaceStage stage;
    std::shared_ptr<SlowProvider> slow = std::make_shared<SlowProvider>();
    UIManager* manager;

    Panels() {
        stage.application.types.Add<DiaryPanel>("");
        Node& root = stage.application.world.Persistent().AddChild("UI", Node::Shape::Rectangle);
        root.Add<Canvas>();
        manager = &root.Add<UIManager>();
        manager->RegisterPanelAssetProvider(slow);
        manager->OnPanelVisibilityChanged.Add({&stage.application, [this](const std::string& key, bool visible) {
                                                   diary += key + (visible ? "! " : "? ");
                                               }});
    }
    TemplateRef Source(const std::string& attributes) {
        return stage.application.Service<Templates>().Parse(
            "<DiaryPanel with='CanvasGroup' " + attributes +
                "><Button name='tap' width='400' height='400'/></DiaryPanel>",
            "panel");
    }
    DiaryPanel& Make(const std::string& key, const std::string& attributes = "") {
        auto& panel = static_cast<DiaryPanel&>(manager->InstantiatePanel(*Source(attributes), key));
        panel.diary = &diary;
        return panel;
    }
    std::string Diary() { return std::exchange(diary, ""); }
};

TEST_F(Panels, PagesStackAndPauseWhatTheyCover) {
    DiaryPanel& a = Make("a");
    Make("b");
    Make("c");
    manager->Show("a", 1);
    EXPECT_EQ(Diary(), "a+ a! ");
    manager->Show("b");
    manager->Show("c");
    EXPECT_EQ(Diary(), "b+ a| b! c+ b| c! ");
    manager->Show("a", 2);
    EXPECT_EQ(Diary(), "c| a> a! ") << "a buried page is lifted, not entered again";
    EXPECT_EQ(a.context, 1);
    EXPECT_EQ(a.GetParameter<int>(), 2);
    EXPECT_EQ(a.GetParameter<std::string>(), "") << "another type is a warning and the default";
    EXPECT_EQ(manager->GetActiveKeys(UILayerType::Panel), (std::vector<std::string>{"a", "c", "b"}));
    EXPECT_TRUE(manager->Close("c"));
    EXPECT_FALSE(manager->Close("c"));
    EXPECT_EQ(Diary(), "c- c? ") << "closing a buried page leaves the top one running";
    EXPECT_EQ(manager->Pop(), "a");
    EXPECT_EQ(Diary(), "a- b> a? ");
}

TEST_F(Panels, WindowsPauseThePageUntilTheLastOneCloses) {
    Make("page");
    Make("w", "layer='Window'");
    Make("v", "layer='Window'");
    manager->Show("page");
    manager->Show("w");
    manager->Show("w");
    manager->Show("v");
    EXPECT_EQ(Diary(), "page+ page! page| w+ w! w+ w! v+ v! ");
    EXPECT_EQ(manager->PeekTopmostPage(), "v");
    manager->Close("w");
    EXPECT_EQ(Diary(), "w- w? ");
    EXPECT_EQ(manager->Pop(UILayerType::Window), "v");
    EXPECT_EQ(Diary(), "v- page> v? ");
}

TEST_F(Panels, ShowDuringAHideEndsItOnceAndCallbacksMayOpenPanels) {
    DiaryPanel& a = Make("a", "layer='Window'");
    a.SetAnimationConfig({.enterFade = true, .exitFade = true, .duration = 0.2f});
    manager->Show("a");
    stage.Run(0.3);
    Diary();
    manager->Close("a", [&] { diary += "closed "; });
    EXPECT_FALSE(manager->Close("a")) << "it is no longer shown";
    EXPECT_TRUE(a.node.Active());
    manager->Show("a");
    EXPECT_EQ(Diary(), "a? a- closed a+ a! ");
    EXPECT_TRUE(a.node.Active());

    manager->Close("a", [&] { manager->Show("a"); });
    stage.Run(0.5);
    EXPECT_EQ(Diary(), "a? a- a+ a! ") << "reopened from its own close callback";
    EXPECT_TRUE(a.node.Active());
    EXPECT_FLOAT_EQ(a.node.Get<CanvasGroup>()->Alpha(), 1);
}

TEST_F(Panels, ShowTakesAReleaseBackAndTheCountStaysRight) {
    Make("page");
    DiaryPanel& w = Make("w", "layer='Window'");
    w.SetAnimationConfig({.exitFade = true, .duration = 0.2f});
    manager->Show("page");
    manager->Show("w");
    manager->ReleasePanel("w");
    manager->ReleasePanel("w");
    manager->Show("w");
    stage.Run(0.5);
    ASSERT_EQ(manager->GetPanel("w"), &w) << "whoever asked for it still sees it";
    manager->ReleasePanel("w");
    stage.Run(0.5);
    EXPECT_EQ(manager->GetPanel("w"), nullptr);
    EXPECT_EQ(manager->GetPanel("page")->State(), PanelState::Running);
}

TEST_F(Panels, MovingBlockedAndCoveredPanelsKeepTheirTaps) {
    Make("page");
    DiaryPanel& window = Make("w", "layer='Window'");
    window.SetAnimationConfig({.enterFade = true, .duration = 0.4f});
    int taps = 0;
    stage.ui.pointers.tapped.Add({&stage.application, [&](Node&) { ++taps; }});
    manager->Show("page");
    const auto tap = [&] {
        taps = 0;
        stage.TapAt({540, 960});
        return taps;
    };
    EXPECT_EQ(tap(), 1);
    manager->Show("w");
    EXPECT_EQ(tap(), 0) << "neither the window that moves nor the page beneath it";
    stage.Run(0.5);
    EXPECT_EQ(tap(), 1);
    window.SetInputBlocked(true);
    EXPECT_EQ(tap(), 0);
    window.SetInputBlocked(false);
    window.node.Find("tap")->SetActive(false);
    EXPECT_EQ(tap(), 0) << "the page is paused";
}

TEST_F(Panels, LoadsAreSharedAndFailuresToldOnce) {
    std::string answers;
    manager->PreloadPanelAsync("slow1", [&](AbstractBasePanel* panel) { answers += panel ? "1" : "-"; });
    manager->LoadPanel("slow1", 7);
    manager->EnsurePanelReady("slow1", [&](AbstractBasePanel* panel) { answers += panel ? "2" : "-"; });
    EXPECT_EQ(slow->loads, 1);
    stage.Frame();
    slow->handles["slow1"]->made = Source("");
    slow->handles["slow1"]->done = true;
    stage.Frame();
    EXPECT_EQ(answers, "12");
    EXPECT_TRUE(manager->IsPanelInStack("slow1"));
    EXPECT_EQ(manager->GetPanel("slow1")->GetParameter<int>(), 7);

    manager->OnPanelLoadFailed.Add({&stage.application, [&](const std::string& key, const std::string& reason) {
                                        answers += " " + key + ":" + reason;
                                    }});
    manager->EnsurePanelReady("slow2", [&](AbstractBasePanel* panel) { answers += panel ? "3" : "-"; });
    slow->handles["slow2"]->done = true;
    stage.Frame();
    EXPECT_EQ(answers, "12 slow2:no network-");
    EXPECT_FALSE(manager->IsPanelLoadInFlight("slow2"));
}

TEST_F(Panels, SceneChangeClearsPagesAndWindowsAndKeepsGlobals) {
    stage.application.scenes.source = [&](const std::string& name) -> Scenes::Builder {
        return [this, name](Node& root) {
            root.AddChild("placed" + name, Node::Shape::Rectangle).Add<DiaryPanel>().diary = &diary;
        };
    };
    stage.application.scenes.Load("R");
    stage.Frame();
    Make("page");
    Make("w", "layer='Window'");
    Make("g", "layer='Global'");
    for (const char* key : {"page", "w", "g"}) manager->Show(key);
    manager->LoadPanel("slow3");
    Diary();
    stage.application.scenes.Load("S");
    stage.Frame();
    EXPECT_EQ(Diary(), "page- page? w- w? ");
    EXPECT_EQ(manager->GetPanel("page"), nullptr);
    EXPECT_TRUE(manager->IsPanelPresent("g"));
    EXPECT_NE(manager->GetPanel("placedS"), nullptr) << "a scene brings panels of its own";
    EXPECT_FALSE(manager->IsClearingLayers());
    slow->handles["slow3"]->made = Source("");
    slow->handles["slow3"]->done = true;
    stage.Frame();
    EXPECT_FALSE(manager->IsPanelPresent("slow3")) << "a page of the old scene does not pop up in the new one";
    EXPECT_TRUE(manager->IsPanelLoaded("slow3"));
}

TEST_F(Panels, AScreenThatClosesItselfWhileItOpensStaysClosed) {
    DiaryPanel& a = Make("a");
    a.onEnter = [&] { manager->Close("a"); };
    manager->Show("a");
    EXPECT_FALSE(a.node.Active());
    EXPECT_EQ(a.State(), PanelState::Started);
    EXPECT_EQ(manager->PeekType(), "");
}

}  // namespace
