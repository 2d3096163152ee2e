/*
 * Drives the developer shell on a simulated device and checks what it does to the running rope
 * world. Tests with the Workshop fixture each start in a fresh debug stage that already stands in
 * the workshop scene; they tap labels, or hand an action straight to the shell and read the status
 * line. Many steps replace the world, so a test waits for the new one before it checks, and
 * fetches pointers into it again. Two tests stand outside the fixture: one for a stage without
 * debug, one for reading and naming colours.
 */
#include <gmock/gmock.h>

#include "DadaZARA.Content/RopeLevelStore.h"
#include "DadaZARA.Tools/Diagnostics/RopeDemoAutoCapture.h"
#include "DadaZARA.Tools/Diagnostics/RopePerformanceMonitor.h"
#include "DadaZARA.Tools/RopeTools.road.h"
#include "DadaZARA.Tools/Shell/ShellPage.h"
#include "DadaZARA.View/RopeContactShadow.h"
#include "DadaZARA.View/RopeTubeRenderer.h"
#include "DadaZARA/Gestures/RopeInputGate.h"
#include "GameStage/GameStage.h"
#include "ServerConnection/Session/Installation.h"
#include "device/TestDevice.h"

namespace DadaZARA::RopeRoad {
namespace {

using namespace engine;
using testing::HasSubstr, testing::StartsWith;

// Returns once the scene and a rope world in it are both there.
void GoToWorkshop(GameStage& stage) {
    stage.LogInAs(Rich);
    ReZazerove::SceneTransitionManager::Instance()->LoadSceneAsync("RopeWorkshop");
    stage.AwaitScene("RopeWorkshop");
    AwaitWorld(stage);
}

struct Workshop : testing::Test {
    // With debug on, the scene has the shell; a stage built without it has none, as the first test
    // checks.
    GameStage stage{{.screen = {720, 1280}, .debug = true}};
    Workshop() { GoToWorkshop(stage); }

    RopeDemoHud& Shell() { return Hud(stage); }
    // Taps no button: it leaves the action where the shell picks it up and runs it at once. The
    // status is emptied first, so that an operation that says nothing does not seem to return an
    // older line.
    std::string Do(ShellAction action) {
        Shell().SetContentStatus("");
        Shell().view.action = action;
        ExecuteShellActions(Shell());
        AwaitWorld(stage);
        return Shell().LastFullStatus();
    }
    static engine::Files& Files() { return *ReZazerove::Installation::Current().files; }
};

TEST(RopeDeveloperTools, APlayersSceneHasNone) {
    GameStage stage;
    GoToWorkshop(stage);
    EXPECT_FALSE(stage.App().world.First<RopeDemoHud>() || stage.Has("调试面板"));
}

TEST_F(Workshop, TheButtonIsDraggedOrTappedAndNoRopeIsTakenThroughTheShell) {
    const RopeWorld& world = *Host(stage).World();
    // Dropped in the corner, the button still lies wholly on the screen: 440 + 280 = 720 and 1200
    // + 80 = 1280.
    stage.Drag("调试面板", Vec2(719, 1));
    EXPECT_FALSE(Shell().IsOpen());
    EXPECT_EQ(Shell().BtnRect(), (GuiRect{440, 1200, 280, 80}));
    EXPECT_EQ(Host(stage).DebugButtonPos, Vec2(440, 1200));

    stage.Press("调试面板").Ui().pointers.Cancel(0);
    stage.Run(0.6);
    EXPECT_FALSE(RopeInputGate::IsBlocked({360, 640})) << "a press that the system took has ended";

    // Worked out before the shell opens. The same point is pressed with the shell open and again
    // after it has closed, and just the second press may start a gesture.
    const Vec2 handle = Pixel(world, Host(stage).World()->Handles.FindHandle(0, true)->Pin);
    stage.Tap("调试面板").Press(handle).Run(0.1);
    EXPECT_FALSE(world.IsGestureActive());
    stage.Slide(Vec2(1, 1)).Lift();
    // If the gate opened at once, a press still being handled in this frame could reach the rope
    // beneath the shell.
    Shell().SetPanelOpen(false);
    EXPECT_TRUE(RopeInputGate::IsBlocked(handle)) << "in the frame in which it closes";
    stage.Run(0.1);
    stage.Press(handle).Run(0.1);
    EXPECT_TRUE(world.IsGestureActive());
}

TEST_F(Workshop, AConfirmationTakesItsOwnPressesAndHoldsOnlyForWhatItAsked) {
    RopeSessionDraft& draft = Session(stage).draft;
    // One column fewer makes a draft, without which ResetBoard would go ahead instead of asking.
    Use(Use(stage.Tap("调试面板"), "棋盘设置"), "列 -");
    const int version = draft.DraftVersion();
    // Wherever the page stands, no button of it answers for the one above.
    for (float scroll = 0; scroll < 400; scroll += 50) {
        // Eight positions, from 0 to 350, bring different parts of the page beneath the cancel
        // button. The unchanged draft version afterwards shows that none of them was pressed along
        // with it.
        Shell().view.scroll = scroll;
        Do(ShellAction::ResetBoard);
        stage.Tap("取消");
        ASSERT_EQ(Shell().LastFullStatus(), "已取消") << scroll;
    }
    EXPECT_EQ(draft.DraftVersion(), version);

    Do(ShellAction::ResetBoard);
    // The draft no longer matches the key kept with the question, so the next drawing withdraws
    // it.
    draft.SetDraftSize(5, 5, 0.13f);
    Says(stage, "世界或草稿已变化，旧确认失效");
    Do(ShellAction::ResetBoard);
    // The replay brings a new world, which DropIfWorldHasChanged notices; its message is not the
    // one for a changed draft.
    stage.Key("R");
    Says(stage, "世界已切换，旧确认已失效");
    Do(ShellAction::ResetBoard);
    AwaitWorld(stage.Tap("放弃并重置"));
    // The draft is gone and the board has its nine columns, so the column taken off above was not
    // applied.
    EXPECT_FALSE(draft.HasDraft() || Shell().confirmation.Pending());
    EXPECT_EQ(Session(stage).CurrentColumns(), 9);
}

TEST_F(Workshop, AColourCanBeTypedDigitByDigit) {
    // Stepping back from rope 0 wraps round to the last of the four ropes, which is rope 3.
    const auto tint = [&] { return Color::From(Session(stage).looks.Tube(3)->Tint()); };
    const Color before = tint();
    Use(stage.Tap("调试面板").Tap("外观").Tap("◀ 上一根"), "自定义颜色 / 发光");
    ScrollTo(stage, "HEX 颜色").Type(stage.All("field")[0], "#");
    const auto type = [&](std::string_view letters) {
        // Runs a moment after each letter, so that the page is drawn with each unfinished text.
        for (const char letter : letters) stage.Ui().keyboard.Type({&letter, 1}), stage.Run(0.05);
    };
    // On the way these five digits pass through "#1a2", a complete short form that must not be
    // applied yet.
    type("1a2b3");
    EXPECT_EQ(tint(), before);
    type("c");
    EXPECT_EQ(tint(), Color::Hex(0x1A2B3C));
    EXPECT_EQ(stage.All("field")[0].Text(), "#1a2b3c");

    const RopeWorld* world = Host(stage).World();
    // The field still has the focus, so ContentHandleShortcuts returns before it looks at the key.
    AwaitWorld(stage.Key("R"));
    EXPECT_EQ(Host(stage).World(), world) << "a letter that is typed is no shortcut";

    // Three digits count once the button asks for them; five fit no form and are refused even
    // then.
    stage.Type(stage.All("field")[0], "#1A2").Tap("应用颜色");
    EXPECT_EQ(tint(), Color::Hex(0x11AA22));
    stage.Type(stage.All("field")[0], "#1A2B3").Tap("应用颜色");
    Says(stage, "颜色格式无效");
}

TEST_F(Workshop, GlowAndShadowAreSetOnTheLookPageWhichTheWheelScrolls) {
    Use(stage.Tap("调试面板").Tap("外观"), "自定义颜色 / 发光");
    // The second field is the emission, which is applied as soon as its seven characters are
    // there.
    ScrollTo(stage, "发光 HEX").Type(stage.All("field")[1], "#402000").Run(0.1);
    // Moving the density sends the emission along in the same request, so both are checked
    // afterwards.
    SlideToMost(stage, "纹理密度");
    const RopeTubeRenderer& tube = *Session(stage).looks.Tube(0);
    EXPECT_EQ(Color::From(tube.Emission()).WithAlpha(255), Color::Hex(0x402000));
    EXPECT_EQ(tube.LengthTiling(), 8);

    const auto turnWheel = [&](float notches) {
        stage.Ui().pointers.Wheel(OnScreen(stage, PageRect(stage).Centre()), {0, notches});
        stage.Run(0.1);
    };
    // Far more notches than the page is long: scrolling stops at both ends, so the way back leads
    // to exactly 0.
    turnWheel(-100);
    SlideToMost(stage.Tap("接触阴影  "), "不透明度");
    EXPECT_EQ(Session(stage).looks.CurrentContactShadow()->Opacity, 1);
    turnWheel(100);
    EXPECT_EQ(Shell().view.scroll, 0);
}

TEST_F(Workshop, AnAutoCaptureEndsWithItsWorldEvenWhenItsSwitchIsOffByThen) {
    // Set before the replay, because a capture starts with a new world.
    Host(stage).RunAutoCapture = true;
    Do(ShellAction::Replay);
    stage.Run(0.3);
    // Off again, so the world made by the deletion starts no capture of its own, and a sweep line
    // could come from the old one alone.
    Host(stage).RunAutoCapture = false;
    std::string error;  // after an edit the old world is kept, for undo
    ASSERT_TRUE(Session(stage).editing.RequestDeleteRope(Session(stage).looks.GetRopeId(3), error)) << error;
    stage.Run(3);
    EXPECT_EQ(stage.log.Count(Severity::Info, "[DadaZARA] sweep"), 0u) << "a world that stands still is not measured";
}

TEST_F(Workshop, AnotherWorldStartsAnotherAutoCaptureWhichWritesItsReport) {
    Host(stage).RunAutoCapture = true;
    // Two worlds follow each other 0.3 seconds apart. The counts of one below mean that the first
    // capture ended with its world, and that the second ran through to its report.
    Do(ShellAction::Replay);
    stage.Run(0.3);  // later on its world moves, and is not replaced
    EXPECT_EQ(Do(ShellAction::Replay), "已请求重玩当前摆法");
    stage.Run(30);
    EXPECT_EQ(stage.log.Count(Severity::Info, "[DadaZARA] report -> "), 1u);
    EXPECT_EQ(stage.log.Count(Severity::Info, "[DadaZARA] sweep v=8 m/s"), 1u);
    const auto report = Files().Read(Format("{0}/report.txt", RopeDemoAutoCapture::Folder));
    EXPECT_THAT(report.value(), HasSubstr("移动后: 3 号绳最近距离 — m，已收绳=True"))
        << "who has left has no neighbour";

    // A third world, after the report is written, starts nothing: the line for 1 m/s is still the
    // one from the run before.
    Do(ShellAction::Replay);
    stage.Run(3);
    EXPECT_EQ(stage.log.Count(Severity::Info, "[DadaZARA] sweep v=1 m/s"), 1u) << "it runs once";
}

TEST_F(Workshop, ABoardHasTheSizeThatThePageShows) {
    using enum ShellAction;
    const auto size = [&] { return std::pair(Session(stage).CurrentColumns(), Session(stage).CurrentRows()); };
    Use(Use(stage.Tap("调试面板"), "棋盘设置"), "列 -");
    Do(ApplyGenerate);
    EXPECT_EQ(size(), std::pair(8, 9));
    // 8 columns by 9 rows.
    EXPECT_EQ(Session(stage).CurrentBoard()->Sockets().size(), 72u);

    Do(Undo);
    EXPECT_EQ(size(), std::pair(9, 9));
    // The draft before had eight columns. The new one takes the size of the board that is shown,
    // which the undo has brought back to nine.
    Do(CreateGridDraft);
    EXPECT_EQ(Session(stage).draft.DraftColumns(), 9) << "not that of the last draft";

    // Each round takes one column off the board that the round before left: 9 to 8, then 8 to 7.
    // The first steps from a draft of another mode, the second discards that draft beforehand.
    for (const int columns : {8, 7}) {
        RopeBoardSetup authored = Session(stage).CurrentSetup();
        authored.mode = RopeRuntimeMode::Prefab;
        Session(stage).draft.SetDraftBoard(authored, 0.13f);
        if (columns == 7) Do(DiscardDraft);
        Use(stage, "列 -");
        Do(ApplyGenerate);
        EXPECT_EQ(size(), std::pair(columns, 9)) << "also when a board of another kind had been chosen before";
    }
}

TEST_F(Workshop, OnlyALevelThatStandsOnTheBoardIsNamedAndReadAgain) {
    // Three points bound two segments of 0.625 each, from -0.625 to 0.625.
    RopeLevelStrand rope{.segments = 2, .segLen = 0.625f, .startCell = {-1, 0}, .endCell = {1, 0}};
    rope.points = {{-0.625f, 0.13f, 0}, {0, 0.13f, 0}, {0.625f, 0.13f, 0}};
    const RopeLevel level{.name = "knot", .ropes = {rope}};
    Preferences preferences(Files(), "rope-preferences");
    std::string error;
    // Saved first, so that the level has a path from which a reload can read it.
    const auto path = RopeLevelStore(Files(), preferences).TrySave(level, error);
    ASSERT_TRUE(path) << error;
    Host(stage).sources.LoadLevel(level, *path);
    AwaitWorld(stage);
    const auto name = [&] { return ShellNames(Shell()).LevelNameText(); };
    EXPECT_EQ(name(), "关卡 knot") << Host(stage).LastLevelError;

    // The deletion takes away the level's one rope but not its name; the reload then brings the
    // rope back.
    ASSERT_TRUE(Session(stage).editing.RequestDeleteRope(Session(stage).looks.GetRopeId(0), error)) << error;
    AwaitWorld(stage);
    EXPECT_EQ(name(), "关卡 knot") << "it is the same level, with a change";
    Do(ShellAction::ReloadLevelSource);
    EXPECT_EQ(Session(stage).CurrentLayout()->LayoutId, "knot");
    EXPECT_EQ(Session(stage).CurrentLayout()->Ropes.size(), 1u);

    Host(stage).sources.LoadLevel({.name = "loop", .ropes = {rope}}, "");
    AwaitWorld(stage);
    EXPECT_EQ(name(), "关卡 loop");
    Do(ShellAction::Undo);
    EXPECT_EQ(name(), "关卡 knot") << "it stands there again";
    Do(ShellAction::ReloadLevelSource);
    EXPECT_EQ(Session(stage).CurrentLayout()->LayoutId, "knot");

    // The four steps lead back over the second reload, the first reload, the deletion and the
    // load, to the layout that the scene began with.
    for (int step = 0; step < 4; ++step) Do(ShellAction::Undo);
    EXPECT_EQ(name(), "当前摆法");
}

TEST_F(Workshop, ARefusedEditIsNamedPlainly) {
    // With a handle in the hand, the edit controller refuses to begin.
    RopeHandles& handles = Host(stage).World()->Handles;
    handles.BeginHandleMove(handles[0]);
    EXPECT_EQ(Do(ShellAction::BeginPlace), "无法进入棋盘编辑");
}

TEST_F(Workshop, ARefusedChangeOfLevelStandsInNobodysWay) {
    using enum ShellAction;
    // Begins with a board from the catalogue, since the scene's own board has no other layouts to
    // change to.
    Do(CycleBoardNext);
    Do(ApplyGenerate);
    RopeWorld* world = Host(stage).World();
    Do(CycleLayoutNext);
    // Fetched again, because the layout just applied brought a new world.
    world = Host(stage).World();
    world->Handles.BeginHandleMove(world->Handles[0]);
    EXPECT_THAT(Do(CycleLayoutNext), StartsWith("切换失败："));
    world->Handles.PutDown(world->Handles[0]);
    stage.Run(1);
    // Had the refused change left a draft behind, the check for unsaved drafts would stop this
    // one.
    EXPECT_THAT(Do(CycleLayoutNext), StartsWith("正在切换："));
}

TEST_F(Workshop, BoardsAndLayoutsOfTheCatalogGoRoundButNotPastADirtyDraft) {
    using enum ShellAction;
    RopeRuntimeSession& session = Session(stage);
    EXPECT_EQ(Do(CycleLayoutNext), "当前棋盘没有其它摆法");
    // The board shown so far has no follower in the catalogue, so the choice falls on the first
    // entry.
    EXPECT_THAT(Do(CycleBoardNext), StartsWith("已选棋盘草稿："));
    EXPECT_EQ(Do(ApplyGenerate), "已请求生成空摆法");
    EXPECT_EQ(session.CurrentBoard()->BoardId(), session.Catalog->Boards.front().BoardId);
    EXPECT_EQ(ShellNames(Shell()).LevelNameText(), "当前编辑摆法");

    const auto layouts = session.Catalog->ListCompatibleLayouts(*session.CurrentBoard());
    // The generated layout is not in the list and counts as index 0. A step back from there lands
    // on the last entry, and a step forward from that on the first.
    EXPECT_THAT(Do(CycleLayoutPrev), StartsWith("正在切换："));
    EXPECT_EQ(session.CurrentLayout()->LayoutId, layouts.back().LayoutId);
    Do(CycleLayoutNext);
    EXPECT_EQ(session.CurrentLayout()->LayoutId, layouts.front().LayoutId);

    Use(Use(stage.Tap("调试面板"), "棋盘设置"), "行 +");
    EXPECT_EQ(session.draft.DraftRows(), session.CurrentRows() + 1);
    for (const ShellAction action : {CycleLayoutNext, CycleBoardNext})
        EXPECT_THAT(Do(action), StartsWith("草稿未保存"));
    // The changed draft stops this one too. Once it is discarded, redo fails for a reason of its
    // own: nothing has been undone.
    EXPECT_THAT(Do(ApplyRetain), StartsWith("Player 构建不含保存"));
    Use(stage, "放弃草稿");
    EXPECT_THAT(Do(Redo), StartsWith("重做失败："));
}

TEST_F(Workshop, EveryControlCanBeTouchedOnEveryScreenAndMeasuringLeavesNoTrace) {
    // Pixels per unit with the screen size. The smallest height for a touch grows along: 44 units
    // are 77 pixels at 1.75.
    for (const auto& [ppu, size] :
         {std::pair{1.0f, Vec2(280, 500)}, {1.75f, {360, 640}}, {3, {360, 800}}, {2, {640, 360}}}) {
        const ShellLayoutSnapshot layout = Shell().MeasureShellForChecks(ppu, size);
        EXPECT_THAT(layout.PageNames, testing::ElementsAre("Level", "Board", "Look", "Diagnostics"));
        EXPECT_THAT(layout.PageMinControlHeights, testing::Each(testing::Ge(44 * ppu)));
        EXPECT_EQ(layout.PageSliders.size(), 5u + 34u);
        for (const GuiRect& rect : layout.PageRects)
            EXPECT_TRUE(rect.x >= layout.Body.x && rect.Right() <= layout.Body.Right() - layout.ScrollbarTrackWidth)
                << size.x;
        for (const SliderMetrics& slider : layout.PageSliders) EXPECT_LE(slider.Label.Right(), slider.Value.x);
    }
    // Measuring covers all four pages, yet the open tab and the folds are as before, and no
    // performance monitor has been added.
    EXPECT_TRUE(Shell().view.tab == ShellTab::Level && !Shell().view.techFold && Shell().view.diagOpenGroups.empty());
    EXPECT_FALSE(Shell().node.Get<RopePerformanceMonitor>());

    const auto footer = [](std::string text) {
        return RopeDemoHud::MeasureShellChromeForChecks(1, {280, 500}, "", text).FooterText;
    };
    // A line break becomes a space, and of twenty characters seventeen remain before the ellipsis.
    EXPECT_EQ(footer("甲\n乙"), "甲 乙");
    EXPECT_EQ(footer("一二三四五六七八九十一二三四五六七八九十"), "一二三四五六七八九十一二三四五六七…");
    EXPECT_EQ(ShellStyles(1.75f).body.fontSize, 24);
}

TEST(ShellColours, AreReadAndNamed) {
    // An empty optional stands for a refusal: no '#', five digits, letters that are no hex digits,
    // and no text at all.
    const std::pair<const char*, std::optional<Color>> texts[] = {{"#F80", Color::Hex(0xFF8800)},
                                                                  {"#F808", Color::Hex(0xFF8800, 0x88)},
                                                                  {"#ff880080", Color::Hex(0xFF8800, 0x80)},
                                                                  {"Teal", Color::Hex(0x008080)},
                                                                  {"FF8800", {}},
                                                                  {"#FF880", {}},
                                                                  {"#GG8800", {}},
                                                                  {"", {}}};
    for (const auto& [text, color] : texts) {
        const auto read = TryParseHtmlColor(text);
        EXPECT_EQ(read ? std::optional(Color::From(*read)) : std::nullopt, color) << text;
    }
    // A light grey counts as white, while a middle grey gets the general word. For purple, a lead
    // of 0.1 of red and blue over green is enough.
    const std::pair<glm::vec3, const char*> names[] = {{{0.8f, 0.8f, 0.8f}, "白色"},
                                                       {{0.9f, 0.5f, 0.2f}, "橙色"},
                                                       {{0.6f, 0.5f, 0.6f}, "紫色"},
                                                       {{0.5f, 0.5f, 0.5f}, "彩色"}};
    for (const auto& [color, name] : names) EXPECT_EQ(ShellNames::HumanColor({color, 1}), name);
}

}  // namespace
}  // namespace DadaZARA::RopeRoad
