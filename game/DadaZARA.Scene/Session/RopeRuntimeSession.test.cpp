/*
 * Drives a real session frame by frame and checks what is left after each request: which world is
 * current, how many exist, what was reported. A TestScene opens a first world, book levels serve
 * as requests, and the tests step the frames themselves wherever the moment matters. The later
 * tests reach the draft, the editing and the looks through the same session, since their changes
 * also end in requests or depend on its generation.
 */
#include "DadaZARA.Levels/Layout/RopeLayoutV2Json.h"
#include "DadaZARA.Scene/TestScene.h"
#include "DadaZARA.View/RopeTubeRenderer.h"

namespace DadaZARA {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

// Counts from the middle of a 9 by 9 board, while BuildSocketId counts from a corner: Socket(0,
// -3) is column 4, row 1.
std::string Socket(int column, int row) {
    return RopeMatrixBoard::BuildSocketId(column + 4, row + 4, 9, 9);
}

TEST(RopeRuntimeSession, BuildsOutOfSightOverFramesAndShowsTheLevelAsStored) {
    TestScene scene;
    RopeRuntimeSession& session = scene.Open();
    RopeWorld& old = scene.World();
    const RopeBookLevel level = BookLevel(100);
    ASSERT_TRUE(scene.Request(level));
    // Refused because the first request is still pending, although no frame has passed yet.
    EXPECT_FALSE(scene.Request(BookLevel(1)));
    EXPECT_EQ(session.LastError, "已有请求正在执行；IsBusy 防重复提交");

    std::vector<std::string> progress;
    // The limit of ten keeps a build that hangs from hanging the test.
    for (; session.IsBusy() && progress.size() < 10; scene.Frame()) {
        progress.push_back(session.ProgressText);
        EXPECT_EQ(RopeWorld::Instance(), &old);
    }
    // One entry for each wait: the start, after ropes 4 and 8, and the first judgement. The two in
    // the middle are left open, since a missing skin changes their text.
    EXPECT_THAT(progress, ElementsAre("校验布局", testing::_, testing::_, "初始判定"));
    EXPECT_EQ(scene.promotions, 1);
    EXPECT_EQ(RopeWorld::Instance(), &scene.World());
    // The world from Open was the first, so this one carries a 2.
    EXPECT_EQ(scene.World().node.Name(), "RopeWorld_Content_2");
    // Holds exactly because the request asks for no warm-up, so the points are still those of the
    // level.
    EXPECT_EQ(scene.World().Ropes[9].P, level.Layout.Ropes[9].Points);
    EXPECT_FALSE(old.node.Active());
    EXPECT_EQ(session.LastError + session.ProgressText, "");
}

TEST(RopeRuntimeSession, WhatIsRefusedOrFailsLeavesTheWorldStanding) {
    TestScene scene;
    RopeRuntimeSession& session = scene.Open();
    const RopeWorld* standing = &scene.World();
    using Spoil = void (*)(RopeBoardSetup&, RopeLayoutV2&);
    // The flag tells a refusal from a failure. With false the call gives 0 and raises nothing;
    // with true it gives a serial and the error is reported once. The wrong rules and revision
    // fail within the call, the missing solution a frame later, when the layout is validated.
    const std::tuple<Spoil, bool, std::string> cases[] = {
        {[](auto& setup, auto&) { setup.board = nullptr; }, false, "Board 为空"},
        {[](auto& setup, auto&) { setup.mode = RopeRuntimeMode::None; }, false, "Mode 必须显式"},
        {[](auto& setup, auto&) { setup.mode = RopeRuntimeMode::Prefab; }, false, "Prefab 模式缺少"},
        {[](auto&, auto& layout) { layout.PhysicsProfileId = "x"; }, false, "正式内容 physicsProfileId"},
        {[](auto&, auto& layout) { layout.RulesVersion = "x"; }, true, "不支持的 rulesVersion：x"},
        {[](auto&, auto& layout) { layout.BoardRevision = 2; }, true, "layout.boardRevision"},
        {[](auto&, auto& layout) { layout.SolutionRef = ""; }, true, "布局校验失败：发布摆法缺少"}};
    for (const auto& [spoil, accepted, text] : cases) {
        RopeBookLevel level = BookLevel(1);
        RopeBoardSetup setup{level.Board};
        spoil(setup, level.Layout);
        scene.errors.clear();
        EXPECT_EQ(session.RequestApplyPublished(setup, level.Layout) > 0, accepted) << text;
        scene.Finish();
        EXPECT_THAT(session.LastError, StartsWith(text));
        // The flag counts as 0 or 1, so it is also the number of reports expected.
        EXPECT_EQ(scene.errors.size(), accepted) << text;
        EXPECT_TRUE(session.IsWorldCurrent(standing));
        EXPECT_EQ(scene.Worlds(), 1);
    }
}

TEST(RopeRuntimeSession, ABuildThatIsCancelledOrInterruptedAtAnyFrameLeavesNothingBehind) {
    TestScene scene;
    RopeRuntimeSession& session = scene.Open();
    // Replaced worlds are destroyed at once, so a count of one proves that no unfinished world is
    // left over.
    session.HistoryCapacity = 0;
    const RopeBookLevel large = BookLevel(100), small = BookLevel(1);
    // Covers each wait of the build: 0 is before the task has done any work, 1 and 2 are after
    // ropes 4 and 8, 3 is after the first judgement.
    for (int frames = 0; frames < 4; ++frames) {
        const auto begin = [&] {
            ASSERT_TRUE(scene.Request(large));
            for (int i = 0; i < frames; ++i) scene.Frame();
        };
        begin();
        session.Cancel();
        EXPECT_EQ(session.ProgressText, "已取消");
        EXPECT_EQ(scene.Worlds(), 1);
        EXPECT_EQ(scene.Show(1).Ropes.size(), small.Layout.Ropes.size());

        begin();
        // An inactive host ends the task but leaves the request pending. Reactivating it must
        // build the whole world anew, with no second request.
        scene.host.node.SetActive(false);
        scene.Run(0.2);
        EXPECT_EQ(scene.Worlds(), 1);
        scene.host.node.SetActive(true);
        scene.Finish();
        EXPECT_EQ(scene.World().Ropes.size(), large.Layout.Ropes.size());
        EXPECT_EQ(scene.Worlds(), 1);
    }
    // Four rounds with two worlds each, the small one and the resumed large one. The cancelled
    // builds add none.
    EXPECT_EQ(scene.promotions, 8);
    EXPECT_THAT(scene.errors, ElementsAre());

    ASSERT_TRUE(scene.Request(large));
    scene.Frame();
    // The unfinished world stands below the host, so it dies with it and the Scaffold finds its
    // node already gone.
    Destroy(scene.host.node);
    scene.Run(0.2);
    EXPECT_EQ(RopeWorld::Instance(), nullptr);
}

TEST(RopeRuntimeSession, AListenerMayMakeTheNextRequest) {
    TestScene scene;
    RopeRuntimeSession& session = scene.Open();
    RopeBookLevel broken = BookLevel(1);
    broken.Layout.RulesVersion = "x";
    // The broken request fails inside scene.Request, so this listener runs before that call
    // returns. Its own request is accepted because `pending` was cleared before the report.
    session.ErrorReported.Add({&scene, [&](const std::string&) { scene.Request(BookLevel(2)); }});
    // Asks for a third level after the first promotion only; without the condition each new world
    // would request another without end.
    session.WorldPromoted.Add({&scene, [&](RopeWorld&) { scene.promotions == 1 && scene.Request(BookLevel(3)); }});
    scene.Request(broken);
    scene.Finish();
    EXPECT_EQ(scene.promotions, 2);
    EXPECT_EQ(*session.CurrentLayout(), BookLevel(3).Layout);
}

TEST(RopeRuntimeSession, NothingChangesUnderAMovingHandleOrALeavingRope) {
    TestScene scene;
    RopeRuntimeSession& session = scene.Open();
    RopeWorld& world = scene.Show(1);
    scene.BeginMove(BookLevel(1).Solution.Steps[0]);
    // Replay and undo are both refused for the same movement, but undo has its own wording. The
    // world from Open is in the history, so undo gets past its check for emptiness.
    EXPECT_FALSE(session.RequestReplay(scene.error));
    EXPECT_EQ(scene.error, "正在拖动/回位/抬起，拒绝结构动作");
    EXPECT_FALSE(session.RequestUndo(scene.error));
    EXPECT_EQ(scene.error, "拖动/收绳动画中，拒绝 Undo");
    EXPECT_FALSE(session.TryCaptureLayout(scene.error));

    // The move frees a rope, which starts to leave by itself some frames later; 300 frames bound
    // the wait.
    for (int i = 0; i < 300 && !world.retraction.IsRetractionAnimating(); ++i) scene.Frame();
    EXPECT_EQ(session.StructureBlocked(), "收绳动画进行中，拒绝结构动作");
    scene.Run(2);
    // The rope has left for good, so the scene no longer matches a whole layout. A replay still
    // works, since it builds from the stored layout.
    EXPECT_FALSE(session.TryCaptureLayout(scene.error));
    EXPECT_EQ(scene.error, "收绳中/已收绳，拒绝捕获结构基线");
    ASSERT_TRUE(session.RequestReplay(scene.error)) << scene.error;
    scene.Finish();
    EXPECT_EQ(scene.World().retraction.RetractedCount(), 0);
    // This is the world from Open, put there by Show(1). The replay replaced its world without
    // keeping it.
    EXPECT_EQ(session.HistoryCount(), 1);
}

TEST(RopeRuntimeSession, UndoBringsBackTheVeryWorldAndTheOldestAreLetGo) {
    TestScene scene;
    RopeRuntimeSession& session = scene.Open();
    session.HistoryCapacity = 2;
    scene.Show(1);
    const RopeWorld *second = &scene.Show(2), *third = &scene.Show(3);
    // The three shown here. The world from Open was the oldest in the history and was pushed out
    // by the third.
    EXPECT_EQ(scene.Worlds(), 3);

    // Set on the world itself, it reaches the session through the policy, so the world brought
    // back by undo has it too.
    scene.World().tuning.SetAutoRetract(false);
    ASSERT_TRUE(session.RequestUndo(scene.error));
    EXPECT_EQ(RopeWorld::Instance(), second);
    EXPECT_FALSE(second->Settings().AutoRetract);
    ASSERT_TRUE(session.RequestRedo(scene.error));
    EXPECT_EQ(&scene.World(), third);
    EXPECT_FALSE(session.RequestRedo(scene.error));
    EXPECT_EQ(scene.error, "没有可重做的结构状态");

    // Leaves level 1 current and two worlds to redo, which the next Show must destroy.
    ASSERT_TRUE(session.RequestUndo(scene.error) && session.RequestUndo(scene.error));
    session.SetUserAutoRetract(true);
    session.SetAutoRetractEditHold(true);
    // The hold wins over the user's choice, even for a world built while it lasts.
    EXPECT_FALSE(scene.Show(4).Settings().AutoRetract);
    session.SetAutoRetractEditHold(false);
    EXPECT_TRUE(scene.World().Settings().AutoRetract);
    EXPECT_EQ(session.RedoCount(), 0);
    // Level 4 and level 1, now in the history. Both redo worlds are gone.
    EXPECT_EQ(scene.Worlds(), 2);
}

TEST(RopeRuntimeSession, OneThatIsNotPrimaryRunsNoWorldAndTellsNobody) {
    TestScene scene;
    RopeRuntimeSession& session = scene.Open();
    RopeWorld* primary = RopeWorld::Instance();
    session.PromoteAsPrimary = false;
    // The world is shown but disabled, and the earlier one remains the instance although its node
    // is inactive.
    EXPECT_FALSE(scene.Show(1).Running());
    EXPECT_EQ(RopeWorld::Instance(), primary);
    EXPECT_EQ(scene.promotions, 0);
}

TEST(RopeSessionDraft, CarriesTheRopesOverOnlyWhereTheyFitAsTheyLie) {
    TestScene scene;
    RopeRuntimeSession& session = scene.Open();
    RopeSessionDraft& draft = session.draft;
    const auto carry = [&](int size, float height) {
        draft.SetDraftBoard({RopeSessionDraft::TryCreateGridBoard("draft", 1, size, size, height, scene.error)},
                            height);
        return draft.RequestApplyDraft({.retainCurrentPlacement = true}, scene.error);
    };
    // A size alone makes no draft, so there is nothing to apply.
    draft.SetDraftSize(5, 5, 0.13f);
    EXPECT_FALSE(draft.DraftDirty());
    EXPECT_FALSE(draft.RequestApplyDraft({}, scene.error));
    EXPECT_EQ(scene.error, "没有待应用草稿");
    // The start of rope 0 has no socket on the smaller board. The next case has the socket but at
    // another height, and the rope is refused, not moved to fit.
    EXPECT_FALSE(carry(3, 0.13f));
    EXPECT_EQ(scene.error, "绳0 起点 socket 不在新棋盘：m:-4:-2");
    EXPECT_FALSE(carry(7, 0.16f));
    EXPECT_EQ(scene.error, "绳0 起点与新区块 socket/高度不兼容（不做静默吸附）");

    ASSERT_TRUE(carry(7, 0.13f)) << scene.error;
    // The draft outlives the accepted request and is discarded once the new world has been
    // promoted.
    EXPECT_TRUE(draft.HasDraft());
    scene.Finish();
    EXPECT_FALSE(draft.HasDraft());
    EXPECT_EQ(session.CurrentBoard()->Sockets().size(), 49u);
    EXPECT_EQ(session.looks.GetRopeId(3), "default-rope-3");
    const auto saved = draft.TrySaveCurrentLayoutV2Json(scene.error);
    ASSERT_TRUE(saved) << scene.error;
    // Reading the text back must give the hash that was stored with it.
    EXPECT_EQ(RopeLayoutV2Json::TryDeserialize(saved->json, scene.error)->ContentHash, saved->contentHash);

    draft.SetDraftBoard(session.CurrentSetup(), 0.13f);
    ASSERT_TRUE(draft.RequestResetBoard(true, scene.error));
    scene.Finish();
    EXPECT_THAT(session.CurrentLayout()->LayoutId, testing::MatchesRegex("draft-[0-9a-f]{32}"));
    EXPECT_TRUE(scene.World().Ropes.empty());
}

TEST(RopeEditing, RefusesARopeThatCannotBeLaid) {
    TestScene scene;
    RopeEditing& editing = scene.Open().editing;
    using Spoil = void (*)(RopeAddition&);
    const std::pair<Spoil, std::string> cases[] = {
        {[](auto& rope) { rope.Segments = 1; }, "段数必须 ≥ 2"},
        {[](auto& rope) { rope.Radius = INFINITY; }, "半径必须是有限正数"},
        {[](auto& rope) { rope.MaterialLength = NAN; }, "材料长度必须是有限正数"},
        {[](auto& rope) { rope.EndSocketId = "nowhere"; }, "终点不存在"},
        {[](auto& rope) { rope.EndSocketId = rope.StartSocketId; }, "起点与终点不能相同"},
        {[](auto& rope) { rope.StartSocketId = Socket(-2, 1); }, "起点已被占用"},
        {[](auto& rope) { rope.ViaSocketId = rope.EndSocketId; }, "中转点不能与端点相同"},
        {[](auto& rope) { rope.MaterialLength = 1; }, "路径 1.250m 超过材料上限 1.032m；请加长材料或改路径"}};
    // Each case spoils one field of a rope that is otherwise kept the same, so the message must
    // come from that field.
    for (const auto& [spoil, text] : cases) {
        RopeAddition rope{.StartSocketId = Socket(4, 0), .EndSocketId = Socket(4, 2), .MaterialLength = 1.4f};
        spoil(rope);
        EXPECT_FALSE(editing.TryBeginAddPreview(rope, scene.error));
        EXPECT_EQ(scene.error, text);
    }
    const Vec3 corners[] = {{0, 0, 0}, {3, 0, 0}, {3, 0, 1}};
    // The path is 3 + 1 = 4 long, so two segments put points at 0, 2 and 4. The corner at 3 is
    // passed over and doesn't become a point.
    EXPECT_THAT(RopeEditing::BuildPathPoints(corners, 2), ElementsAre(corners[0], Vec3(2, 0, 0), corners[2]));
}

TEST(RopeEditing, ANewRopeComesToRestOnTheOthersAndCanBeDeletedAgain) {
    TestScene scene;
    RopeRuntimeSession& session = scene.Open();
    const RopeAddition across{.StartSocketId = Socket(0, -3), .EndSocketId = Socket(0, 3), .MaterialLength = 3.9f};
    const auto stale = session.editing.TryPreviewAdd(across, scene.error);
    ASSERT_TRUE(stale) << scene.error;
    // Nothing is pending, but the generation still grows, and the preview was made for the earlier
    // one.
    session.Cancel();
    EXPECT_FALSE(session.editing.TryConfirmAddPreview(stale.get(), scene.error));
    EXPECT_EQ(scene.error, "世界代数已变化，预览失效");

    const auto dropped = session.editing.TryBeginAddPreview(across, scene.error);
    // True means that there is more to do, which is why the confirmation is refused.
    EXPECT_TRUE(dropped->Step(0));
    EXPECT_FALSE(session.editing.TryConfirmAddPreview(dropped.get(), scene.error));
    dropped->Cancel("no");
    EXPECT_EQ(dropped->Error(), "已取消：no");
    // The preview had its world under the persistent node, not below the host, so it is looked for
    // there.
    EXPECT_EQ(scene.application.world.Persistent().InSubtree<RopeWorld>(), nullptr);

    ASSERT_TRUE(session.editing.RequestAddRope(across, scene.error)) << scene.error;
    scene.Finish();
    // Four ropes from Open and the new one, which takes the last index and is named by its count
    // from one.
    ASSERT_EQ(scene.World().Ropes.size(), 5u) << session.LastError;
    EXPECT_EQ(scene.World().Ropes[4].Name, "绳5");
    EXPECT_LE(scene.World().judge.FrameInterPenetration, 0.002f);

    EXPECT_FALSE(session.editing.RequestDeleteRope("nobody", scene.error));
    EXPECT_EQ(scene.error, "找不到 stableRopeId：nobody");
    ASSERT_TRUE(session.editing.RequestDeleteRope("default-rope-0", scene.error)) << scene.error;
    scene.Finish();
    // Ropes are found by id because indices shift: with rope 0 deleted, the second moves to 0.
    EXPECT_EQ(session.looks.TryGetRopeIndex("default-rope-1"), 0);
    // One entry for the added rope and one for the deletion. The refused deletion left none.
    EXPECT_EQ(session.HistoryCount(), 2);
}

TEST(RopeLiveLooks, AreCapturedButNotReplayedAndAHighlightEndsWithItsWorld) {
    TestScene scene;
    RopeRuntimeSession& session = scene.Open();
    const glm::vec4 own = session.CurrentLayout()->Ropes[1].Tint, pink{1, 0.5f, 0.5f, 1};
    ASSERT_TRUE(session.looks.TrySetRopeTint(1, pink, scene.error));
    // An unknown skin is accepted with a warning in `error`, and its id is kept, as the capture
    // shows.
    EXPECT_TRUE(session.looks.TrySetRopeSkin(1, "lost", scene.error));
    EXPECT_THAT(scene.error, HasSubstr("皮肤缺失"));
    EXPECT_FALSE(session.looks.TrySetRopeTint(4, pink, scene.error));
    const RopeLayoutStrandV2 captured = session.TryCaptureLayout(scene.error)->Ropes[1];
    EXPECT_EQ(captured.Tint, pink);
    EXPECT_EQ(captured.SkinId, "lost");

    ASSERT_TRUE(session.RequestReplay(scene.error));
    // Looks can't be changed while a request is pending, even though the old world is still shown.
    EXPECT_FALSE(session.looks.TrySetRopeTint(1, pink, scene.error));
    scene.Finish();
    EXPECT_EQ(session.looks.Tube(1)->Tint(), own);

    const engine::Node& grip = *scene.World().Handles.FindHandle(1, true)->Tr;
    const Vec3 scale = grip.Scale();
    session.looks.HighlightRope("default-rope-1", true);
    // Highlighting twice must enlarge the grip once: 1.25 times, not 1.25 * 1.25 = 1.5625.
    session.looks.HighlightRope("default-rope-1", true);
    EXPECT_EQ(grip.Scale(), scale * 1.25f);
    scene.Show(1);
    // `grip` belongs to the replaced world, which the history keeps alive, so the reference still
    // holds. Its scale was restored by the ClearHighlight in Activate.
    EXPECT_EQ(grip.Scale(), scale);
}

}  // namespace
}  // namespace DadaZARA
