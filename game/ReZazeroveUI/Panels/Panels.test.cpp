/*
 * Drives a real UIManager on a test stage and checks how pages, windows, globals, loads, scene
 * changes, animations and veils behave together. Panels write their hooks into one diary string,
 * and the visibility event writes into the same string, so a single comparison checks what
 * happened and in which order. A provider whose loads finish on demand stands for slow resources.
 * Time passes only when a test runs the stage, which lets it look into the middle of an animation
 * or a load.
 */
#include <gtest/gtest.h>

#include "ReZazeroveUI/Audio/AudioManager.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ReZazeroveUI/Panels/Veil.h"
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"
#include "core/Log.h"
#include "ui/widgets/Image.h"
#include "uitesting/InterfaceStage.h"

namespace {
using namespace ReZazerove;

struct Parcel {
    int weight = 0;
};

// Writes its hooks into the diary: "a+" entered, "a-" left, "a|" paused, "a>" resumed.
class DiaryPanel : public AbstractBasePanel, public IPanelContext<Parcel>, public IPreloadablePanel {
public:
    // Null for panels that come out of a load, which then write nothing; Make sets it.
    std::string* diary = nullptr;
    std::function<void()> onStart, onEnter, onExit;
    int context = 0;
    void SetContext(const Parcel& parcel) override { context = parcel.weight; }
    void OnPanelPreloaded() override { Write("_"); }
    DESCRIBE(DiaryPanel, AbstractBasePanel)

protected:
    void Write(const char* mark) {
        if (diary) *diary += PanelKey() + mark + " ";
    }
    void OnEnter() override {
        // Written before the callback runs, so whatever the callback sets off stands after it in
        // the diary.
        Write("+");
        if (onEnter) onEnter();
    }
    void OnStart() override {
        if (onStart) onStart();
    }
    void OnExit() override {
        Write("-");
        if (onExit) onExit();
    }
    void OnPause() override { Write("|"); }
    void OnResume() override { Write(">"); }
};

// Loads that finish when the test says so.
struct SlowProvider : IPanelAssetProvider {
    // It stays valid throughout, so a load fails in two ways: `done` without a template, or
    // progress that stands still too long.
    struct Handle : IPanelAssetHandle {
        std::string key;
        TemplateRef made;
        bool done = false;
        float progress = 0;
        const std::string& PanelKey() const override { return key; }
        bool IsDone() const override { return done; }
        bool IsValid() const override { return true; }
        float Progress() const override { return progress; }
        TemplateRef Template() const override { return made; }
        std::string FailureException() const override { return "no network"; }
    };
    std::map<std::string, std::shared_ptr<Handle>> handles;
    int loads = 0;
    std::string_view Name() const override { return "SlowProvider"; }
    int Priority() const override { return 100; }
    bool CanLoad(const std::string& key) const override { return key.starts_with("slow"); }
    // Never at once, which forces these loads through the waiting coroutine.
    PanelAssetHandle TryLoadSync(const std::string&) override { return nullptr; }
    PanelAssetHandle LoadAsync(const std::string& key) override {
        // Counts the loads started, not the requests, so that a test can tell whether requests
        // were joined.
        ++loads;
        auto handle = std::make_shared<Handle>();
        handle->key = key;
        return handles[key] = handle;
    }
};

struct PanelManager : testing::Test {
    // Declared first and so destroyed last: the panels and the listener below hold on to it as
    // long as the stage stands.
    std::string diary;
    LogCapture log;
    InterfaceStage stage;
    std::shared_ptr<SlowProvider> slow = std::make_shared<SlowProvider>();
    UIManager* manager;

    PanelManager() {
        stage.application.types.Add<DiaryPanel>("");
        // Under the persistent root, so that the manager outlives the scene changes of the tests.
        Node& root = stage.application.world.Persistent().AddChild("UI", Node::Shape::Rectangle);
        root.Add<Canvas>();
        manager = &root.Add<UIManager>();
        manager->RegisterPanelAssetProvider(slow);
        // Adds "a! " when a shows and "a? " when it no longer does, between the marks of the
        // hooks.
        manager->OnPanelVisibilityChanged.Add({&stage.application, [this](const std::string& key, bool visible) {
                                                   diary += key + (visible ? "! " : "? ");
                                               }});
    }
    TemplateRef Source(const std::string& attributes) {
        return stage.application.Service<Templates>().Parse(
            "<DiaryPanel " + attributes + "><Button name='tap' width='400' height='400'/></DiaryPanel>", "panel");
    }
    DiaryPanel& Make(const std::string& key, const std::string& attributes = "") {
        // Goes past the providers, so the panel can be shown by its key without a load.
        auto& panel = static_cast<DiaryPanel&>(manager->InstantiatePanel(*Source(attributes), key));
        panel.diary = &diary;
        return panel;
    }
    void SwitchScene(const std::string& name) {
        // Each scene is empty, and the frame lets the change take place before the test goes on.
        stage.application.scenes.source = [](const std::string&) -> Scenes::Builder { return [](Node&) {}; };
        stage.application.scenes.Load(name);
        stage.Frame();
    }
    bool Locked(const std::string& key) { return LockedAt(manager->GetPanel(key)->node); }
    // Empties the diary as it is read, so each expectation covers only what happened since the
    // last one.
    std::string Diary() { return std::exchange(diary, ""); }
};

// A new page enters before the one beneath pauses, and the event comes last. Keys are listed from
// the top: after a, b, c and then a again the order is a, c, b.
TEST_F(PanelManager, PagesStackAndPauseWhatTheyCover) {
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
    EXPECT_EQ(a.GetParameter<int>(), 2);
    EXPECT_EQ(a.GetParameter<std::string>(), "") << "another type is a warning and the default";
    EXPECT_EQ(manager->GetActiveKeys(UILayerType::Panel), (std::vector<std::string>{"a", "c", "b"}));
    // c now lies below a, so neither a nor b is touched; the Pop that follows then resumes b,
    // which has become the next.
    EXPECT_TRUE(manager->Close("c"));
    EXPECT_FALSE(manager->Close("c"));
    EXPECT_EQ(Diary(), "c- c? ") << "closing a buried page leaves the top one running";
    EXPECT_EQ(manager->Pop(), "a");
    EXPECT_EQ(Diary(), "a- b> a? ");
}

// The page pauses with the first window and resumes with the last. Showing w twice enters it twice
// but counts it once: a second count would keep the page paused after w and v have each closed
// once.
TEST_F(PanelManager, WindowsPauseThePageUntilTheLastOneCloses) {
    Make("page");
    Make("w", "layer='Window'");
    Make("v", "layer='Window'");
    manager->Show("page");
    manager->Show("w");
    manager->Show("w");
    manager->Show("v");
    EXPECT_EQ(Diary(), "page+ page! page| w+ w! w+ w! v+ v! ");
    EXPECT_TRUE(CoveredAt(manager->GetPanel("page")->node));
    EXPECT_FALSE(CoveredAt(manager->GetPanel("w")->node)) << "a window below another goes on";
    EXPECT_EQ(manager->PeekTopmostPage(), "v");
    manager->Close("w");
    EXPECT_EQ(Diary(), "w- w? ");
    EXPECT_EQ(manager->Pop(UILayerType::Window), "v");
    EXPECT_EQ(Diary(), "v- page> v? ");
    EXPECT_FALSE(CoveredAt(manager->GetPanel("page")->node));
}

// Close tells of the hiding at once ("a? "), while OnExit and the close callback wait for the
// fade. A Show within those 0.2 seconds ends the fade early and runs both first, so that the new
// entry never overlaps the old exit.
TEST_F(PanelManager, ShowDuringAHideEndsItOnceAndCallbacksMayOpenPanels) {
    DiaryPanel& a = Make("a", "layer='Window'");
    a.SetAnimationConfig({.enterFade = true, .exitFade = true, .duration = 0.2f});
    manager->Show("a");
    stage.Run(0.3);
    Diary();
    manager->Close("a", {manager, [&] { diary += "closed "; }});
    EXPECT_FALSE(manager->Close("a")) << "it is no longer shown";
    EXPECT_TRUE(a.node.Active());
    manager->Show("a");
    EXPECT_EQ(Diary(), "a? a- closed a+ a! ");
    EXPECT_TRUE(a.node.Active());

    manager->Close("a", {manager, [&] { manager->Show("a"); }});
    // Half a second holds both fades: out until about 0.2, then in again until about 0.4, after
    // which the alpha must be back at 1.
    stage.Run(0.5);
    EXPECT_EQ(Diary(), "a? a- a+ a! ") << "reopened from its own close callback";
    EXPECT_TRUE(a.node.Active());
    EXPECT_FLOAT_EQ(a.node.Get<CanvasGroup>()->Alpha(), 1);
}

// OnExit must run before the new context is set: the panel leaves with parcel 1 and only then
// receives parcel 2. The four layers are tried in turn.
TEST_F(PanelManager, APanelThatIsShownAgainWhileItLeavesEndsWithItsOldData) {
    for (const std::string layer : {"Panel", "Window", "Global", "Tip"}) {
        DiaryPanel& panel = Make(layer, "layer='" + layer + "'");
        panel.SetAnimationConfig({.exitFade = true, .duration = 0.2f});
        int leftWith = 0;
        panel.onExit = [&] { leftWith = panel.context; };
        manager->Show(layer, Parcel{1});
        manager->Close(layer);
        manager->Show(layer, Parcel{2});
        stage.Run(0.5);
        EXPECT_EQ(leftWith, 1) << layer;
        EXPECT_TRUE(panel.State() == PanelState::Running && panel.node.Active() && panel.context == 2) << layer;
        // The hook refers to `leftWith`, which ends with this round, while the panel stays shown.
        panel.onExit = {};
    }
}

// The release waits for the exit fade, and a Show meanwhile cancels it, even when it was asked for
// twice.
TEST_F(PanelManager, ShowTakesAReleaseBackAndTheCountStaysRight) {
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
    // The page runs again only if no window is counted any more, after two shows and three
    // releases of the same one.
    EXPECT_EQ(manager->GetPanel("page")->State(), PanelState::Running);
}

// Reopening from OnExit has to win over the hide and the release that led to it, so the diary must
// end with "page! ".
TEST_F(PanelManager, TheLastWordAboutAPanelThatComesBackIsThatItShows) {
    DiaryPanel& page = Make("page");
    page.SetAnimationConfig({.exitFade = true, .duration = 0.2f});
    manager->Show("page");
    manager->Close("page");
    // The hook is taken out as it fires, or the page would reopen each time it leaves.
    page.onExit = [&] { std::exchange(page.onExit, {}), manager->Show("page"); };
    manager->ReleasePanel("page");  // while it leaves
    stage.Run(0.5);
    EXPECT_EQ(page.State(), PanelState::Running);
    EXPECT_EQ(Diary(), "page+ page! page? page- page+ page! ");

    SwitchScene("R");
    // Shown as a global from its own OnExit while the old scene is being cleared, w no longer
    // belongs to that scene and stays.
    Make("w", "layer='Window'").onExit = [&] { manager->ShowGlobal("w"); };
    manager->Show("w");
    SwitchScene("S");
    EXPECT_EQ(manager->PeekGlobal(), manager->GetPanel("w"));
    EXPECT_EQ(Diary(), "page| w+ w! page? w- w+ w! page- ");
}

// Both buttons lie under the same tap and count into the same number, so 1 means that exactly one
// of them reacted.
TEST_F(PanelManager, MovingBlockedAndCoveredPanelsKeepTheirTaps) {
    Make("page");
    DiaryPanel& window = Make("w", "layer='Window'");
    window.SetAnimationConfig({.enterFade = true, .duration = 0.4f});
    int taps = 0;
    for (const AbstractBasePanel* panel : {manager->GetPanel("page"), manager->GetPanel("w")})
        panel->node.Find("tap")->Get<Button>()->clicked.Add({manager, [&] { ++taps; }});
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
    // Now nothing of the window can answer the tap, and the page's button beneath it must not
    // answer either.
    window.node.Find("tap")->SetActive(false);
    EXPECT_EQ(tap(), 0) << "the page is paused";
}

// The three requests for slow1 share one load: a preload, a show with 7 and another wait. The show
// prevails over the preload, so the page stands in the stack with 7, and the callbacks answer in
// the order in which they asked, "1" before "2".
TEST_F(PanelManager, LoadsAreSharedAndFailuresToldOnce) {
    std::string answers;
    manager->PreloadPanelAsync("slow1", {manager, [&](AbstractBasePanel* panel) { answers += panel ? "1" : "-"; }});
    manager->LoadPanel("slow1", 7);
    manager->EnsurePanelReady("slow1", {manager, [&](AbstractBasePanel* panel) { answers += panel ? "2" : "-"; }});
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
    manager->EnsurePanelReady("slow2", {manager, [&](AbstractBasePanel* panel) { answers += panel ? "3" : "-"; }});
    // Done without a template counts as a failure. The event with its reason comes first, then the
    // callback with null, hence the "-" at the end.
    slow->handles["slow2"]->done = true;
    stage.Frame();
    EXPECT_EQ(answers, "12 slow2:no network-");
    EXPECT_FALSE(manager->IsPanelLoadInFlight("slow2"));
}

TEST_F(PanelManager, SceneChangeClearsPagesAndWindowsAndKeepsGlobals) {
    stage.application.scenes.source = [&](const std::string& name) -> Scenes::Builder {
        // The name is copied into the builder, which may run after this call has returned.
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
    // Asked for in scene R and finished in S: the panel is kept, loaded and hidden, but not shown.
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

// The Close runs inside the Show, before that has told anyone of the panel. The Show must notice
// this and leave out "a! "; the stack is empty again and the state is Started.
TEST_F(PanelManager, AScreenThatClosesItselfWhileItOpensStaysClosed) {
    DiaryPanel& a = Make("a");
    a.onEnter = [&] { manager->Close("a"); };
    manager->Show("a");
    EXPECT_FALSE(a.node.Active());
    EXPECT_EQ(a.State(), PanelState::Started);
    EXPECT_EQ(manager->PeekType(), "");
    EXPECT_EQ(Diary(), "a+ a- a? ") << "nobody is told afterwards that it shows";
}

// The calls are nested: a opens b from OnEnter, and b opens c from OnStart, so the outer shows
// finish last. They must not then set a or b running beneath c.
TEST_F(PanelManager, APageThatOpensAnotherOnItsWayInIsPausedByIt) {
    Make("a").onEnter = [] { Panels::Show("b"); };
    Make("b").onStart = [] { Panels::Show("c"); };
    Make("c");
    Panels::Show("a");
    for (const char* covered : {"a", "b"}) {
        EXPECT_EQ(Panels::Get(covered)->State(), PanelState::Paused) << covered;
        EXPECT_TRUE(Locked(covered));
    }
    EXPECT_EQ(Panels::Get("c")->State(), PanelState::Running);
}

// A top page stays drawn above the page that is shown over it, and both take taps although it is
// paused. With three pages the places run town, shop, hub from the back.
TEST_F(PanelManager, ATopPageFramesTheOthersAndBothTakeTaps) {
    DiaryPanel& hub = Make("hub", "isTopPanel='true'");
    DiaryPanel& town = Make("town");
    Panels::Show("hub");
    Panels::Show("town");
    EXPECT_EQ(hub.State(), PanelState::Paused);
    EXPECT_FALSE(Locked("hub") || Locked("town"));
    DiaryPanel& shop = Make("shop");
    Panels::Show("shop");
    EXPECT_LT(town.node.Place(), shop.node.Place()) << "a new page is not hidden by the one that it pauses";
    EXPECT_LT(shop.node.Place(), hub.node.Place());
    // The stack is now hub, shop, town: only the page directly below the hub stays unlocked with
    // it.
    Panels::Show("hub");
    EXPECT_TRUE(Locked("town"));
    EXPECT_FALSE(Locked("hub") || Locked("shop"));
    Make("w", "layer='Window'");
    Panels::Show("w");
    EXPECT_TRUE(Locked("hub") && Locked("shop"));
}

// The node goes without a Close, first as a page and then as a window. What lay beneath resumes
// and the event tells of the loss, but there is no "b- ", as OnExit is not run.
TEST_F(PanelManager, ADestroyedPanelLeavesAsIfItWereClosed) {
    Make("a");
    for (const char* attributes : {"", "layer='Window'"}) {
        Panels::Show("a");
        DiaryPanel& above = Make("b", attributes);
        Panels::Show("b");
        Diary();
        Destroy(above.node);
        EXPECT_EQ(Diary(), "a> b? ") << attributes;
        EXPECT_EQ(manager->PeekTopmostPage(), "a");
        EXPECT_EQ(Panels::Get("b"), nullptr);
    }
}

// When the scene changes, slow is in the middle of its exit, and late opens from the OnExit of w.
// Slow must be released just once, and late has to go along with the old scene.
TEST_F(PanelManager, ASceneTakesAlongWhatIsBeingReleasedAndWhatOpensMeanwhile) {
    SwitchScene("R");
    Panels::Load("slow");
    slow->handles["slow"]->made = Source("");
    slow->handles["slow"]->done = true;
    stage.Frame();
    Panels::Get("slow")->SetAnimationConfig({.exitFade = true});
    Panels::Release("slow");
    Make("late", "layer='Window'");
    Make("w", "layer='Window'").onExit = [] { Panels::Show("late"); };
    Panels::Show("w");
    SwitchScene("S");
    EXPECT_EQ(log.Count(Severity::Info, "释放页面 'slow'"), 1u);
    EXPECT_FALSE(manager->IsWindowShowing("late"));
    Make("page");
    Panels::Show("page");
    // A window that was still counted would keep this page paused.
    EXPECT_EQ(Panels::Get("page")->State(), PanelState::Running);
}

// The builder throws while the new scene is made. The old scene stays active with its page, the
// failure is logged once and the loading page goes away again.
TEST_F(PanelManager, ABrokenSceneLeavesThePlayerWhereHeWas) {
    SwitchScene("R");
    Make("page");
    Panels::Show("page");
    stage.application.scenes.source = [](const std::string&) -> Scenes::Builder {
        return [](Node&) { throw ContentError("scenes/S.xml", 1, "no such element"); };
    };
    SceneTransitionManager::Instance()->LoadSceneAsync("S", SceneTransitionAnimations::Fade);
    stage.Run(1);
    EXPECT_EQ(log.Count(Severity::Error, "无法异步加载场景 S"), 1u);
    EXPECT_EQ(stage.application.scenes.Active(), "R");
    EXPECT_TRUE(Panels::IsInStack("page"));
    EXPECT_FALSE(stage.Has("DefaultSceneLoadingPage") || SceneTransitionManager::Instance()->IsLoading());
}

TEST_F(PanelManager, ALoadEndsWhenNothingArrivesAndAnswersOnlyThoseWhoAreStillThere) {
    std::string answers;
    DiaryPanel& gone = Make("gone");
    // Each callback is tied to an owner. This owner is destroyed below, so its answer is left out
    // while the other one still comes.
    Panels::PreloadAsync("slow", {&gone, [&](AbstractBasePanel*) { answers += "gone "; }});
    Panels::PreloadAsync("slow", {manager, [&](AbstractBasePanel* panel) { answers += panel ? "loaded" : "failed"; }});
    Destroy(gone.node);
    stage.Run(UIManager::LongestStall - 1);
    // Progress starts the span anew: LongestStall - 1 passes after it without an answer, and two
    // seconds more bring the silence to LongestStall + 1, which ends the load.
    slow->handles["slow"]->progress = 0.5f;
    stage.Run(UIManager::LongestStall - 1);
    EXPECT_EQ(answers, "") << "slow is not dead";
    stage.Run(2);
    EXPECT_EQ(answers, "failed");
    EXPECT_FALSE(manager->IsPanelLoadInFlight("slow"));
}

TEST_F(PanelManager, DataArrivesAsTheTypeThatThePanelAsksFor) {
    struct Address {
        std::string street = "河边";
    };
    // Derives from two records, so that one value has to be found both as an Address and as a
    // Parcel, neither of which is its own type.
    struct Gift : Address, Parcel {};
    DiaryPanel& bag = Make("BagPanel", "layer='Window'");
    Panels::Load(PanelType::BagPanel, Gift{{}, {7}});
    EXPECT_EQ(bag.context, 7);
    EXPECT_EQ(bag.GetParameter<Address>().street, "河边");
    // A text holds no Parcel, so SetContext is not called and the context stays 7.
    Panels::Show(PanelType::BagPanel, "words");
    EXPECT_EQ(bag.GetParameter<std::string>(), "words");
    EXPECT_EQ(bag.context, 7);
    EXPECT_EQ(Panels::Get<DiaryPanel>(PanelType::BagPanel), &bag);
    Panels::Close(PanelType::BagPanel);
    Diary();
    // The panel is loaded and hidden, so the preload starts nothing and only calls
    // OnPanelPreloaded, which writes the "_".
    Panels::Preload(PanelType::BagPanel);
    EXPECT_EQ(Diary(), "BagPanel_ ");
}

// The column decides where its children rest: two images 100 high, the first above the second, at
// 100 and 0. A slide that read their places before the layout would bring them to rest elsewhere.
TEST_F(PanelManager, AnAnimationLeavesTheChildrenOfAColumnInTheirPlaces) {
    for (const std::string motion : {"enterFade='true'", "enter='SlideFromLeft'", "enter='Scale'"}) {
        const auto screen = stage.application.Service<Templates>().Parse(
            "<DiaryPanel with='Column' anchor='top' width='400'><animationConfig byElement='true' " + motion +
                "/><Image name='one' with='CanvasGroup' width='400' height='100'/>"
                "<Image name='two' with='CanvasGroup' width='400' height='100'/></DiaryPanel>",
            "panel");
        manager->InstantiatePanel(*screen, "list");
        Panels::Show("list");
        // The second child starts at 0.15 and takes 0.5, so everything has come to rest by 0.65.
        stage.Run(1);
        EXPECT_EQ(stage["one"].Place().min, glm::vec2(0, 100)) << motion;
        EXPECT_EQ(stage["two"].Place().min, glm::vec2(0, 0)) << motion;
        Panels::Release("list");
    }
}

// The veil has no canvas group, so byElement passes it over and moves only the node beside it. The
// veil darkens by itself, from 0 to 0x80, which is 128, and brightens again on close.
TEST_F(PanelManager, AVeilComesAndGoesWithItsWindow) {
    const auto window = stage.application.Service<Templates>().Parse(
        "<DiaryPanel layer='Window'><animationConfig enter='Scale' enterFade='true' exit='Shrink' exitFade='true' "
        "byElement='true' duration='0.2'/><Image name='veil' color='#00000080' anchor='fill' with='Veil'/>"
        "<Node with='CanvasGroup'/></DiaryPanel>",
        "panel");
    AudioManager::Instance();  // it has no sounds, and says which one it misses
    const auto asked = [this](const std::string& sound) {
        // A sound that is missing leaves a warning each time it is asked for, so counting the
        // warnings counts the requests.
        return log.Count(Severity::Warning, "'" + sound + "' 未找到");
    };
    Node& panel = manager->InstantiatePanel(*window, "window").node;
    const auto darkness = [&panel] { return panel.FindDeep("veil")->Get<Image>()->color.alpha; };
    manager->Show("window");
    EXPECT_EQ(darkness(), 0) << "who opens it late in a frame sees it flash";
    stage.Frame();
    EXPECT_LT(darkness(), 64);
    stage.Run(0.5);
    EXPECT_EQ(darkness(), 128);
    EXPECT_EQ(asked("open"), 1);
    EXPECT_EQ(asked("close"), 0);
    manager->Close("window");
    stage.Run(0.15);
    EXPECT_LT(darkness(), 96);
    EXPECT_EQ(asked("close"), 1);
    stage.Run(0.5);
    manager->Show("window"), stage.Run(0.5);
    EXPECT_EQ(asked("open"), 2);
}

// The canvas group of the root allows the whole window to be hidden, veil included, while the
// enter and exit animation moves only the board.
constexpr const char* WithAwning =
    "<DiaryPanel layer='Window' with='CanvasGroup'><animationConfig enter='Scale' enterFade='true' exit='Shrink' "
    "exitFade='true' byElement='true' duration='0.2'/><Image color='#00000080' anchor='fill' with='Veil'/>"
    "<Board with='CanvasGroup' width='400' height='400'/></DiaryPanel>";

TEST_F(PanelManager, ThePageStaysEquallyDarkWhereOneWindowFollowsAnother) {
    const auto window = stage.application.Service<Templates>().Parse(WithAwning, "panel");
    // Left active, they would count in the light below before they are shown.
    for (const char* key : {"letter", "gifts"}) manager->InstantiatePanel(*window, key).node.SetActive(false);
    const auto light = [this] {
        // Multiplies what each active part of the window layer lets through. A window counts with
        // its first child, the veil, weighed by the alpha of its group; a part without a group is
        // itself an image. One veil of 128 lets through 1 - 128/255 = 0.498, while two would leave
        // 0.248, far outside the tolerance.
        float light = 1;
        for (const Node* part : manager->WindowLayer().Children()) {
            if (!part->Active()) continue;
            const auto* group = part->Get<CanvasGroup>();
            const auto* dark = group ? part->Children()[0]->Get<Image>() : part->Get<Image>();
            light *= 1 - static_cast<float>(dark->color.alpha) / 255 * (group ? group->Alpha() : 1);
        }
        return light;
    };
    const auto watch = [&](int frames) {
        for (int frame = 0; frame < frames; ++frame) {
            stage.Frame();
            EXPECT_NEAR(light(), 0.5f, 0.05f) << frame;
        }
    };
    manager->Show("letter"), stage.Run(0.5);
    // For these 15 frames the dark has to outlast its window, so that the next window finds it
    // there and the page does not flash.
    manager->Close("letter"), watch(15);
    EXPECT_FALSE(stage.Has("letter")) << "it has gone, and an answer is awaited";
    manager->Show("gifts"), watch(30);
    manager->Close("gifts"), watch(6);
    manager->Show("letter"), watch(30);  // while the other leaves
    manager->Show("gifts"), watch(30);   // above it
    manager->Close("gifts"), watch(30);
    // No window follows this time, so the dark has to fade away completely.
    manager->Close("letter"), stage.Run(0.6);
    EXPECT_EQ(light(), 1);
}

TEST_F(PanelManager, ADarkThatWasHandedOverFadesBehindALightVeilAndBelowWhatFollows) {
    const auto light = stage.application.Service<Templates>().Parse(
        "<DiaryPanel layer='Window'><animationConfig enter='Scale' enterFade='true' byElement='true' duration='0.2'/>"
        "<Image color='#00000040' anchor='fill' with='Veil'/><Node with='CanvasGroup'/></DiaryPanel>",
        "panel");
    const auto add = [&](const char* key) -> const Node& {
        Node& panel = manager->InstantiatePanel(*light, key).node;
        panel.SetActive(false);
        return panel;
    };
    const Node &open = add("open"), &next = add("next");
    const auto darkness = [](const Node& veil) { return veil.Get<Image>()->color.alpha; };
    manager->Show("open"), stage.Run(0.5);
    // Leaves a dark of 128 in a node named dusk, twice as dark as the veil of the window that is
    // open.
    Veil::TakeOver({0, 0, 0, 128});
    const Node& dusk = *manager->WindowLayer().Find("dusk");
    stage.Run(0.2);
    EXPECT_GT(darkness(dusk), 90) << "it brightens slowly";
    EXPECT_GT(dusk.Place(), open.Place()) << "it has lain over that";
    manager->Show("next"), stage.Frame();
    EXPECT_GT(next.Place(), dusk.Place());
    EXPECT_GT(darkness(dusk), 85);
    stage.Run(1);
    EXPECT_EQ(darkness(dusk), 0);
    // The dusk has given way to the veil of the new window, which reaches its own 0x40, 64, and no
    // more.
    EXPECT_EQ(darkness(*next.Children()[0]), 64);
}

// As one does whose answer came late, when a pop-up has come meanwhile.
TEST_F(PanelManager, AWindowBelowAnotherAwningLeavesUnseenAndComesUpOnce) {
    AudioManager::Instance();
    const auto window = stage.application.Service<Templates>().Parse(WithAwning, "panel");
    const auto add = [&](const char* key) -> const Node& { return manager->InstantiatePanel(*window, key).node; };
    const Node &below = add("below"), &above = add("above");
    const auto alpha = [](const Node& panel) { return panel.Get<CanvasGroup>()->Alpha(); };
    const auto openBoth = [&] {
        manager->Show("below"), stage.Run(0.5);
        manager->Show("above"), stage.Run(0.5);
        // The second window of this kind hides the first, which stays open at alpha 0.
        EXPECT_EQ(alpha(below), 0);
    };
    openBoth();
    manager->Close("below");
    // The first pass is not checked, as no frame has run since the Close. The limit of 60 frames
    // turns a window that never leaves into a failure instead of an endless loop.
    for (int frame = 0; below.Active(); stage.Frame(), ++frame) {
        ASSERT_LT(frame, 60);
        if (frame > 0) EXPECT_EQ(alpha(below), 0);
    }
    EXPECT_EQ(log.Count(Severity::Warning, "'close' 未找到"), 0) << "nor is it heard";

    openBoth();
    // Shown again, below comes up over the other and must stand at full alpha from the first frame
    // on, without a blink; above is hidden in its turn.
    manager->Show("below");
    for (int frame = 0; frame < 40; ++frame) {
        stage.Frame();
        EXPECT_EQ(alpha(below), 1);
    }
    EXPECT_EQ(alpha(above), 0);
}

}  // namespace
