/*
 * Runs the host in a test scene and checks which content reaches the board, who gets developer
 * tools, and how the HUD takes fingers from the ropes. Each test sets the host's fields before
 * Open, because the workflow reads most of them while it starts. Afterwards it drives the content
 * sources and reads the outcome from the session's status note, the host's last error or the world
 * itself. Tests that need stored files put a temporary folder in place of the installation's.
 */
#include <filesystem>

#include "DadaZARA.Content/RopeLevelStore.h"
#include "DadaZARA.Levels/Layout/RopeLayoutV2Json.h"
#include "DadaZARA.Scene/Hud/RopePublishedPlayerHud.h"
#include "DadaZARA.Scene/TestScene.h"
#include "DadaZARA/Gestures/RopeInputGate.h"
#include "ServerConnection/Session/Installation.h"
#include "crypto/Crypto.h"

namespace DadaZARA {
namespace {

using engine::GuiRect;
using engine::Severity;
using testing::StartsWith;

// Stands in for the real tools and is found by its class name, which must equal
// IRopeDeveloperTools::ClassName. It records the order of calls: attached needs a session without
// a world, framed needs a camera already higher than 5. BoardEditActive is true so that
// DebugPanelOpenOrEditing shows whether the host has found the tools.
struct RopeDeveloperTools : engine::Component, IRopeDeveloperTools {
    void Attach(RopeDemoBootstrap& host) override { attached = host.Session() && !host.World(); }
    void OnWorldPromoted(RopeWorld& world) override { framed = world.screen.ActiveCamera()->Position().y > 5; }
    bool BoardEditActive() const override { return true; }
    bool attached = false, framed = false;
    DESCRIBE(RopeDeveloperTools, Component)
};

struct Installed {
    // Must be declared before files, whose initializer uses it. The new id keeps tests out of each
    // other's folders.
    std::string folder = testing::TempDir() + engine::crypto::NewId();
    engine::Files& files = *(ReZazerove::Installation::Current().files = std::make_shared<engine::Files>(folder));
    ~Installed() { std::filesystem::remove_all(folder); }
};

TEST(RopeDemoBootstrap, WithNothingDownloadedItShowsTheDefaultTangleAndReplaysItWarmed) {
    TestScene scene;
    RopeRuntimeSession& session = scene.Open();
    EXPECT_EQ(scene.log.Count(Severity::Error, "[DadaZARA] 渲染材质资源加载失败"), 1u);
    EXPECT_EQ(session.StatusNote, "默认示例：4 根绳 · 9×9");
    // The last rope arches over the three others, so its middle shows best whether the warm start
    // has let it sink.
    const std::vector<Vec3> warmed = scene.World().Ropes[3].P;
    EXPECT_LT(warmed[warmed.size() / 2].y, 0.3f);  // it was laid at 0.394

    scene.host.sources.RebuildDemo();
    scene.Finish();
    EXPECT_EQ(scene.promotions, 1) << session.LastError;
    // Compared exactly: a rebuild has to begin from the warmed positions, not from the arch as it
    // was laid.
    EXPECT_EQ(scene.World().Ropes[3].P, warmed);

    // Eight columns no longer hold the cells that the tangle needs. The failure goes through
    // FailContent, so it can be read from LastLevelError.
    scene.host.InitialColumns = 8;
    scene.host.sources.UseProcedural();
    EXPECT_THAT(scene.host.LastLevelError, StartsWith("默认四绳摆法无法创建：初始矩阵棋盘缺少"));
    EXPECT_FALSE(scene.host.SetFraming(NAN));
    EXPECT_TRUE(scene.host.SetFraming(0.5f) && scene.host.FramingPreview());
}

TEST(RopeDemoBootstrap, ToolsAndHistoryAreOnlyForADeveloperWhoseSceneAllowsThem) {
    // The tools open only when both flags are true; the other two pairs each lack one.
    for (const auto [development, injected] : {std::pair{true, true}, {true, false}, {false, true}}) {
        TestScene scene;
        scene.application.types.Add<RopeDeveloperTools>("DadaZARA");
        ReZazerove::Development::Current().on = development;
        // Both flags must be set before Open, as the host asks the gate only once, while it
        // starts.
        RopeDemoDebugGate::Current().SetEnabled(injected);
        const bool open = development && injected;
        RopeRuntimeSession& session = scene.Open();
        const auto* tools = scene.host.node.Get<RopeDeveloperTools>();
        EXPECT_EQ(tools && tools->attached && tools->framed, open);
        EXPECT_EQ(scene.host.DebugPanelOpenOrEditing(), open);
        EXPECT_EQ(scene.Show(1).DebugToolsEnabled, open);
        // With tools the replaced world is kept for undo, which makes two. Otherwise
        // HistoryCapacity is 0 and only the current one is left.
        EXPECT_EQ(scene.Worlds(), open ? 2 : 1);
        EXPECT_EQ(session.editing.RequestDeleteRope("r0", scene.error), open) << scene.error;
    }
}

TEST(RopeContentSources, TheFirstSourceThatIsGivenDecides) {
    const RopeBookLevel level = BookLevel(1);
    // Gives the id of the layout on the board or, if there is none, the error, so that one string
    // covers success and failure.
    const auto shown = [&](const std::function<void(RopeDemoBootstrap&)>& author) {
        TestScene scene;
        const Installed installed;
        scene.host.ContentCatalog = std::make_shared<RopeContentCatalog>(CatalogOf(level));
        scene.host.InitialLayoutId = level.Layout.LayoutId;
        author(scene.host);
        const RopeLayoutV2* layout = scene.Open().CurrentLayout();
        return layout ? layout->LayoutId : scene.host.LastLevelError;
    };
    // The new folder holds no level used last, so this source is passed over and the catalog's
    // layout follows.
    EXPECT_EQ(shown([](auto& host) { host.LoadLevelOnStart = true; }), level.Layout.LayoutId);
    EXPECT_EQ(shown([](auto& host) { host.InitialLayoutId = ""; }), "default-tangle-4");
    // A source that is given but broken ends the search: the error comes back, although the
    // catalog still has a good layout.
    EXPECT_THAT(shown([](auto& host) { host.LevelAsset = "lost"; }), StartsWith("关卡资产解析失败（lost）："));
    EXPECT_EQ(shown([](auto& host) { host.InitialBoardId = "lost"; }), "内容列表中没有棋盘 lost");
    EXPECT_THAT(shown([](auto& host) { host.InitialLayoutRevision = 2; }), StartsWith("读取初始摆法失败："));
}

TEST(RopeContentSources, StoredLevelsAreCycledAndASavedLayoutIsReloadedOnlyOnItsBoard) {
    TestScene scene;
    const Installed installed;
    RopeRuntimeSession& session = scene.Open();
    RopeContentSources& sources = scene.host.sources;
    EXPECT_FALSE(sources.CycleLevel(1, scene.error));
    EXPECT_EQ(scene.error, "Levels 目录里还没有关卡文件");

    installed.files.Write("mine.json", session.draft.TrySaveCurrentLayoutV2Json(scene.error)->json);
    sources.RememberSavedLayout(*installed.files.Path("mine.json"));
    sources.ReloadFromSource();
    scene.Finish();
    EXPECT_EQ(session.StatusNote, "上次保存的摆法：mine.json");

    RopeLevel level{.ropes = {{.segments = 2, .segLen = 0.625f, .startCell = {-1, 0}, .endCell = {1, 0}}}};
    // Two segments need three points: one in each end cell and one in the cell between them.
    level.ropes[0].points = {level.CellToWorld({-1, 0}), level.CellToWorld({0, 0}), level.CellToWorld({1, 0})};
    installed.files.Write("RopeLevels/old.json", level.ToJson(false));
    ASSERT_TRUE(sources.CycleLevel(1, scene.error)) << scene.error;
    scene.Finish();
    EXPECT_EQ(session.StatusNote, "schema1：old") << session.LastError;
    EXPECT_EQ(sources.SuggestedSaveName(), "old");
    // The remembered layout still comes before old.json, but it was saved for the tangle's board.
    // The reload is refused instead of falling back to the level's file.
    sources.ReloadFromSource();
    EXPECT_THAT(session.LastError, StartsWith("重新载入上次保存的摆法失败：上次保存的摆法与当前棋盘身份不匹配"));
}

TEST(RopePublishedPlayerHud, GrowsWithItsWarningsAndKeepsFingersFromTheRopes) {
    TestScene scene;
    scene.host.UsePublishedContent = true;
    scene.host.PublishedAutoLoadOnStart = false;
    scene.Open();
    const auto& hud = *scene.host.node.InSubtree<RopePublishedPlayerHud>();
    EXPECT_EQ(hud.NumberText(), "—");
    EXPECT_EQ(hud.PanelRect(), (GuiRect{24, 1326, 960, 570}));
    // The panel starts at x 24 and is 960 wide, so its right edge is 984: 983 is still covered and
    // 984 is free.
    EXPECT_TRUE(RopeInputGate::IsBlocked({983, 500}));
    EXPECT_FALSE(RopeInputGate::IsBlocked({984, 500}));

    scene.World().Settings().DragLift = 1;
    EXPECT_FALSE(scene.host.published.LoadPublished(0));
    // The changed setting and the refused load add warnings, and the panel grows by 204 from 570.
    EXPECT_EQ(hud.PanelRect().height, 774);
    scene.host.DebugPanelOpen = true;
    // The HUD gives way to the debug panel, and after this frame the same point is free for the
    // ropes.
    scene.Frame();
    EXPECT_FALSE(RopeInputGate::IsBlocked({983, 500}));
}

}  // namespace
}  // namespace DadaZARA
