/*
 * Plays the promotion battle, the failure texts and the next star's window against a simulated
 * server and checks what the player sees. The first tests drive the battle's rules alone on a
 * hand-moved clock. The Battle tests then fight on the real screen while the server's verdict is
 * delayed, lost or refused, and count requests and success events to show that a win is told once.
 * The last tests go through quiz and promotion, editing the server's account between openings of
 * the window. Delays and cuts are set before the action whose answer they are to hit.
 */
#include "GameStage/Senses.h"
#include "MainGame/Bag/ItemCatalog.h"
#include "MainGame/Core/Commands.test.h"
#include "MainGame/Friends/FriendDataCache.h"
#include "MainGame/Friends/FriendDataService.h"
#include "MainGame/Friends/FriendScreens.h"
#include "MainGame/Profile/RankLevelConfig.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Promotion/ConvertFailure.h"
#include "MainGame/Promotion/PromoteBattlePanel.h"
#include "MainGame/Promotion/PromoteTimeAddWindow.h"
#include "MainGame/Promotion/StarPromotionService.h"
#include "MainGame/Story/Playback/StoryPlaybackController.h"
#include "MainGame/Team/Team.road.h"
#include "MainGame/Training/Training.road.h"
#include "ReZazeroveUI/Audio/AudioManager.h"
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"
#include "core/maths/Random.h"

namespace MainGame {
namespace {

using namespace TeamSteps;
using enum BattleState;

// ---- The rules

struct Fight : PromoteBattle {
    using PromoteBattle::PromoteBattle;
    // The battle has no clock of its own: Click and Advance are handed this time, so it moves only
    // in Pass.
    double now = 0;
    std::vector<Vibration> vibrations;

    void Tap(int times) {
        while (times-- > 0) Click(now);
    }
    // Time runs in steps of 1/64 second, which floating point holds exactly, so long waits gather
    // no rounding error. Other lengths go to the nearest step: 1.4 seconds become 90 steps, or
    // 1.40625. Vibrations are gathered on the way in the order they are felt.
    void Pass(double seconds) {
        for (long step = std::lround(seconds * 64); step > 0; --step)
            if (const Vibration felt = Advance(now += 1. / 64, 1.f / 64).vibration; felt != Vibration::None)
                vibrations.push_back(felt);
    }
    // Goes through one whole phase under the default rules: ten taps, a hold of 1.5 seconds, the
    // tap that releases, and the end of the release, without which the next phase does not begin.
    void WinPhase() { Tap(10), Press(), Pass(1.5), Lift(), Tap(1), FinishRelease(); }
};

TEST(PromoteBattle, FourPhasesFillTheBarAndTheLastReleaseStays) {
    Fight fight;
    float base = 0;
    // Each number is where the bar stands after a phase, and the taps of a phase fill the stretch
    // from the last one. Nine of ten taps in the second phase give 0.2 + 0.3 * 0.9 = 0.47.
    for (const float target : {0.2f, 0.5f, 0.8f, 1.f}) {
        fight.Tap(9);
        EXPECT_TRUE(IsClickState(fight.State()));
        EXPECT_NEAR(fight.Progress(), base + (target - base) * 0.9f, 1e-5);
        fight.Tap(1 + 3);  // those after the tenth count for nothing
        EXPECT_TRUE(IsChargeState(fight.State()));
        fight.Press(), fight.Pass(1.5), fight.Lift();
        // The first tap on a full charge releases it; a second during the same release must not
        // count towards the next phase.
        EXPECT_EQ(fight.Click(fight.now), Fight::ClickResult::Released);
        EXPECT_EQ(fight.Click(fight.now), Fight::ClickResult::Ignored);
        fight.FinishRelease();
        EXPECT_EQ(fight.Progress(), base = target);
    }
    // After the fourth phase FinishRelease has nowhere to go on to, so the state stays and further
    // taps are ignored.
    EXPECT_EQ(fight.State(), Release4);
    EXPECT_EQ(fight.Click(fight.now), Fight::ClickResult::Ignored);
}

TEST(PromoteBattle, APauseDrainsOnlyItsPhaseAndTheCountStartsOver) {
    Fight fight;
    fight.WinPhase();
    // Five of ten taps in the second phase stand at 0.2 + 0.3 * 0.5 = 0.35, and a pause of one
    // second does not yet cost anything.
    fight.Tap(5), fight.Pass(1);
    EXPECT_FLOAT_EQ(fight.Progress(), 0.35f);
    fight.Pass(0.25);
    EXPECT_NEAR(fight.Progress(), 0.30f, 0.005);
    // A tap after draining counts as the first of the phase again, so the bar goes to 0.2 + 0.3 *
    // 0.1 = 0.23 and not on from 0.30.
    fight.Tap(1);
    EXPECT_FLOAT_EQ(fight.Progress(), 0.23f);
    // However long the pause, the bar stops at the 0.2 that the first phase has won, and the phase
    // itself is kept.
    fight.Tap(8), fight.Pass(60);
    EXPECT_EQ(fight.State(), Click2);
    EXPECT_EQ(fight.Progress(), 0.2f);
}

TEST(PromoteBattle, AHoldThatIsBrokenOffStartsOver) {
    // A click count of 0 does not skip the tapping: a press is still refused until one tap has
    // been made.
    Fight fight({.phase1ClickCount = 0});
    EXPECT_FALSE(fight.Press());
    // Once charging, waiting costs nothing, unlike a pause between taps.
    fight.Tap(1), fight.Pass(5);
    ASSERT_EQ(fight.State(), Charge1);
    // A hold of 1.4 seconds falls just short, and lifting throws all of its charge away.
    fight.Press(), fight.Pass(1.4), fight.Lift();
    EXPECT_EQ(fight.Charge(), 0);
    fight.Press(), fight.Pass(0.2), fight.Lift();
    fight.Press(), fight.Pass(1.4);  // too soon after the last to be felt
    EXPECT_EQ(fight.State(), Charge1);
    // 1.4 seconds are 90 steps and 0.1 are 6, which together make exactly the 96 steps of 1.5
    // seconds.
    fight.Pass(0.1);
    EXPECT_EQ(fight.State(), Release1);
    using enum Fight::Vibration;
    // Four presses or fewer are told apart by feel: the first two holds give a short pulse each,
    // the third comes too soon after the second, and the full charge gives the long one.
    EXPECT_EQ(fight.vibrations, (std::vector{Short, Short, Long}));
}

TEST(PromoteBattle, NoSkillPlaysTwiceInARow) {
    // The fixed seed makes the draws the same in each run.
    Random random(7);
    // No skills give -1, and a single one has to repeat itself. Of four with 2 played last, a
    // hundred draws must bring each of the others and never 2.
    EXPECT_EQ(PickRandomEffectIndex(0, -1, random), -1);
    EXPECT_EQ(PickRandomEffectIndex(1, 0, random), 0);
    std::set<int> picked;
    for (int turn = 0; turn < 100; ++turn) picked.insert(PickRandomEffectIndex(4, 2, random));
    EXPECT_EQ(picked, (std::set{0, 1, 3}));
}

TEST(ConvertFailure, TellsOfKnownReasonsOnceAndOfRealGaps) {
    GameStage stage;
    using namespace ConvertFailure;
    // Reasons are trimmed and told once, in the order they first came, and unknown ones are
    // dropped. If none is left, a general sentence stands in for them.
    EXPECT_EQ(BuildFailReasonText({.reasons = {"gate_not_full", "tired", " gate_not_full ", "challenge_failed"}}),
              "好感度/信任度尚未达标\n三商挑战未通过");
    EXPECT_EQ(BuildFailReasonText({.reasons = {"tired"}}), "本次挑战未通过，请提升后再来");
    // The gap of 0 and the nameless entry are left out. The challenge is recognised in capitals
    // too and takes its name from the trimmed category instead of its own label. Numbers are
    // rounded to two places and grouped by thousands, so 1189.744 reads 1,189.74.
    EXPECT_EQ(BuildFailGapsText({.category = " EQ ",
                                 .gaps = {{"gate", "好感度", 100, 100, 0},
                                          {"CHALLENGE", "怪物挑战", 10.256, 1200, 1189.744},
                                          {"other", "", 1, 2, 1},
                                          {"gate", "信任度", 30, 100, 70}}}),
              "思维 10.26/1,200（还差 1,189.74）\n信任度 30/100（还差 70）");
}

// ---- The screen

constexpr const char* ConvertPath = "/game/friend/{relation}/convert";

// Logs in with one account for each test and records every success event, so that a test can tell
// both that a win was announced and how often.
struct Battle : testing::Test {
    GameStage stage;
    std::vector<std::pair<int32_t, int32_t>> successes;

    Battle() {
        stage.frameSeconds = 0.05;
        stage.LogInAs(Rich);
        FriendScreenEvents::Current().OnChallengeSucceeded.Add(
            {&stage.App(), [this](int32_t id, int32_t status) { successes.emplace_back(id, status); }});
    }
    // Reads the cache anew at each call, so a status checked after a verdict is the current one.
    // The code must belong to a known friend, as the result is not checked.
    static const FriendViewData& Relation(const char* code) {
        return *FriendDataCache::Current().TryGetByFriendCode(code);
    }
    static PromoteBattlePanel& Panel() { return *Panels::Get<PromoteBattlePanel>(PanelType::PromoteBattlePanel); }
    void Begin(const char* code) { stage.Open("PromoteBattlePanel", Relation(code).relationId); }
    // The server has judged, but its answer is lost, and the line stays dead.
    void LoseTheVerdict() {
        stage.server.Cut(ConvertPath);
        FightBattle(stage);
        // The request must have reached the server before the whole line goes dead, or there would
        // be no verdict to lose.
        ASSERT_TRUE(stage.RunUntil([&] { return stage.server.Requests(ConvertPath) == 1; }));
        stage.server.Refuse("*", "", {.status = 503, .times = 100'000});
    }
    // Closes the screen while the verdict is still on its way. The delay is set before the battle,
    // and the closing waits for the waiting sign, which shows that the last blow has been struck.
    void LeaveBeforeTheVerdict(std::chrono::milliseconds delay) {
        stage.server.Delay(ConvertPath, delay);
        Begin("jmy");
        FightBattle(stage);
        stage.See("waiting");
        Panels::Close(PanelType::PromoteBattlePanel);
    }
};

TEST_F(Battle, LiftingOverTheButtonReleasesAndLiftingElsewhereNeedsATap) {
    const int musicBefore = AudioManager::Instance()->BgmOverrideDepth();
    Begin("jmy");
    // The battle puts one layer of music over what was playing, and the end of this test checks
    // that it is taken off again.
    EXPECT_EQ(AudioManager::Instance()->BgmOverrideDepth(), musicBefore + 1);
    EXPECT_FALSE(stage.Has("PromoteBattlePanel/btn_close"));
    const glm::vec2 button = stage.Middle("btn_battle"), away = stage.Middle("Slider");
    TapUntilCharging(stage);
    // The first phase's taps bring the bar to 0.2, which is 0.3 of its width left of the middle:
    // with 760 units, 228 to the left.
    EXPECT_NEAR(stage.Middle("Handle").x, away.x - 0.3f * 760, 1);

    stage.Press(button).Run(1.2);
    // Sliding off breaks the hold after 1.2 seconds. The 2 seconds after coming back would be
    // enough for a full charge if they counted.
    stage.Slide(away).Slide(button).Run(2);  // coming back is no new press
    stage.Lift();
    EXPECT_EQ(Panel().Battle().State(), Charge1);

    stage.Press(button).Run(1.6);
    EXPECT_EQ(stage["tx_battle"].Text(), "释放");
    // The charge is full already, so lifting elsewhere neither loses it nor releases it; the state
    // waits for a tap.
    stage.Slide(away).Lift().Run(3);
    EXPECT_EQ(Panel().Battle().State(), Release1);
    EXPECT_TRUE(stage.Has("red"));
    stage.Tap("btn_battle");
    EXPECT_FALSE(stage.Has("red"));

    for (int round = 2; round <= 4; ++round) FightRound(stage);
    // The second tap comes while the screen is closing and must not announce the win again.
    stage.Tap("btn_success").TapNow("btn_success").Gone("PromoteBattlePanel");
    EXPECT_EQ(successes, (decltype(successes){{Relation("jmy").relationId, RelationStatus::Downline}}));
    EXPECT_EQ(stage.server.Requests(ConvertPath), 1);
    EXPECT_EQ(AudioManager::Instance()->BgmOverrideDepth(), musicBefore);
}

TEST_F(Battle, WhoTalksOverItStandsInFullSizeAsNoWindowLiesThere) {
    Begin("jmy");
    ASSERT_TRUE(StoryPlaybackController::Instance()->Play("提醒每日聊天"));
    stage.See("portraits/other");
    stage.Run(0.5);
    EXPECT_GT(stage["portraits/other"].node.Scale().x, 1);
}

TEST_F(Battle, AWinCountsAlthoughTheScreenHasGoneAndTheNextBattleStartsAfresh) {
    // The verdict needs 5 seconds, so it arrives during the next battle, after the first screen
    // has gone.
    LeaveBeforeTheVerdict(5s);
    stage.Gone("PromoteBattlePanel");
    Begin("lcy");
    stage.Run(6);
    EXPECT_EQ(Relation("jmy").status, RelationStatus::Downline);
    // The first win changes the relation and is counted, but neither its success button nor its
    // window may break into the battle now being fought.
    EXPECT_FALSE(stage.Has("btn_success") || stage.Has("waiting") || stage.Has("GetClientWindow"));
    EXPECT_EQ(stage["tx_battle"].Text(), "连续点击");
    EXPECT_EQ(successes, (decltype(successes){{Relation("jmy").relationId, RelationStatus::Downline}}));

    // An error that is no verdict gets a general text, and only then does the window for the
    // earlier win appear.
    stage.server.Refuse(ConvertPath, "FriendMessages.RELATION_NOT_FOUND");
    FightBattle(stage);
    EXPECT_EQ(stage.See("txt_failReason").Text(), "请求失败，请稍后重试");
    stage.See("获得下线");  // it has waited for the last blow
}

TEST_F(Battle, AWinIsToldOfInTheNextSceneIfItsVerdictComesOnTheWayThere) {
    LeaveBeforeTheVerdict(2s);
    // Of the 2 seconds that the verdict takes, 1.5 pass in the old scene, so that it falls into
    // the change of scenes, as the check of IsLoading confirms.
    stage.Run(1.5);
    SceneTransitionManager::Instance()->LoadSceneAsync("MainScene", SceneTransitionAnimations::Fade);
    stage.RunUntil([] { return Relation("jmy").status == RelationStatus::Downline; });
    EXPECT_TRUE(SceneTransitionManager::Instance()->IsLoading());
    stage.See("获得下线", 30);
}

TEST_F(Battle, AWinIsToldOfAlthoughItsVerdictComesWhileTheScreenFades) {
    stage.server.Delay(ConvertPath, 1s);
    Begin("jmy");
    PanelAnimationConfig slow = Panel().AnimationConfig();
    // A fade of 4 seconds outlasts the delay of 1 second, so the verdict finds the screen closing
    // but still present.
    slow.duration = 4;
    Panel().SetAnimationConfig(slow);
    FightBattle(stage);
    stage.See("waiting");
    Panels::Close(PanelType::PromoteBattlePanel);
    ASSERT_TRUE(stage.RunUntil([] { return Relation("jmy").status == RelationStatus::Downline; }));
    ASSERT_TRUE(stage.Has("PromoteBattlePanel"));
    stage.See("获得下线");
}

TEST_F(Battle, AVerdictThatIsLateIsAwaitedOnTheSpot) {
    Begin("jmy");
    LoseTheVerdict();
    stage.SeeToast("操作进行中").Run(1);
    EXPECT_TRUE(stage.Has("PromoteBattlePanel/waiting"));
    const Seen button = stage["btn_battle"];
    // The picture now drawn must differ from the button's own one, since no further blow is
    // possible.
    EXPECT_NE(button.As<Image>().sprite, button.As<Button>().sprite) << "it looks as if there were more to release";
    stage.server.ForgetTroubles();
    stage.Tap("btn_success").Gone("PromoteBattlePanel");
    EXPECT_EQ(successes.size(), 1u);

    Begin("lcy");
    // The way out was offered only because the verdict was late; the next battle starts without
    // it.
    EXPECT_FALSE(stage.Has("PromoteBattlePanel/btn_close")) << "nobody runs from the next one";
}

TEST_F(Battle, NobodyLeavesBetweenALateDefeatAndItsReasons) {
    // A low value on the server's side makes the challenge fail. The refresh and the second after
    // it bring the change to the client before the battle opens.
    EditAccount(stage, [](localserver::Player& rich) { rich.eq = 1; });
    UserProfileRefresher::Refresh();
    stage.Run(1);
    Begin("lcy");
    LoseTheVerdict();
    stage.SeeToast("操作进行中").See("PromoteBattlePanel/btn_close");
    stage.server.ForgetTroubles();
    // The close button vanishes with the waiting sign, so the player cannot slip away before the
    // story that explains the defeat.
    stage.Gone("PromoteBattlePanel/waiting", 40);
    EXPECT_FALSE(stage.Has("PromoteBattlePanel/btn_close"));
    stage.See("StoryDialogPanel");
}

TEST_F(Battle, AnOutageCostsNoSecondBattle) {
    // A copy, so that the panel is opened with the relation as it was before the battle.
    const FriendViewData jmy = Relation("jmy");
    stage.Open(PanelType::MyTeamPanel, MyTeamPanelContext{jmy.relationId, "jmy", jmy.npcConfig}).Tap("btn_upgrade");
    LoseTheVerdict();
    stage.SeeToast("操作进行中").Tap("PromoteBattlePanel/btn_close").Gone("PromoteBattlePanel");
    EXPECT_TRUE(successes.empty());
    // The player has left without knowing the result, so the team page holds the upgrade button
    // back until the verdict is known.
    stage.See("btn_upgrade/waiting");
    EXPECT_FALSE(stage["btn_upgrade"].Interactable()) << "another battle would be for nothing";
    stage.server.ForgetTroubles();
    stage.See("获得下线");
    stage.Tap("太好了").Gone("GetClientWindow");
    EXPECT_EQ(successes.size(), 1u);
    // The win was learned without sending the convert request a second time.
    EXPECT_EQ(stage.server.Requests(ConvertPath), 1);
}

TEST_F(Battle, AWinIsToldAlsoToWhoIsJustLeaving) {
    Begin("jmy");
    LoseTheVerdict();
    stage.SeeToast("操作进行中").See("PromoteBattlePanel/btn_close");
    stage.server.ForgetTroubles();
    const char* roster = "/game/friend/friend_downlines";
    stage.server.Delay(roster, 100ms);
    // Earlier roster requests count too, so the number is taken first and the wait is for one
    // more. With the answer held back by 100 ms, the tap on closing lands between the asking and
    // the answer.
    const int asked = stage.server.Requests(roster);
    ASSERT_TRUE(stage.RunUntil([&] { return stage.server.Requests(roster) > asked; }));
    stage.TapNow("PromoteBattlePanel/btn_close");
    stage.See("获得下线");
}

TEST_F(Battle, TheFirstDefeatLeadsToTheLessonsByAStoryAndTheNextByAToast) {
    EditAccount(stage, [](localserver::Player& rich) { rich.eq = 1; });
    UserProfileRefresher::Refresh();
    stage.Run(1);
    Begin("lcy");
    const std::string test = stage.See("PromoteBattlePanel/test").Text();
    FightBattle(stage);
    stage.See("txt_failGap");
    stage.See("StoryDialogPanel");
    stage.ReadStory();
    // The requirement shown on the battle screen must be the same text that the gap line gives,
    // followed by how much is lacking.
    EXPECT_TRUE(test.ends_with("/20") && Says(stage, "txt_failGap", test + "（还差")) << test;
    EXPECT_EQ(stage.Toast().find("培训中心"), std::string::npos);
    stage.Tap("btn_fail").Gone("PromoteBattlePanel");

    // The second defeat by the same account brings the toast alone, and the relation remains a
    // friendship.
    Begin("lcy");
    FightBattle(stage);
    stage.SeeToast("前往培训中心提升三商").Run(1);
    EXPECT_FALSE(stage.Has("StoryDialogPanel"));
    EXPECT_EQ(Relation("lcy").status, RelationStatus::Friend);
}

TEST_F(Battle, NobodyIsSentToLessonsForAHeartThatIsNotWon) {
    EditAccount(stage, [](localserver::Player& rich) {
        // Only the friend's metric is lowered and the player's abilities stay, so the battle fails
        // on affection. Lessons would not help there, and no toast may point to them.
        for (localserver::Relation& relation : rich.relations)
            if (relation.friendCode == "lcy") relation.metric = 31;
    });
    FriendDataService::Current().RefreshFromServer();
    stage.Run(1);
    Begin("lcy");
    const size_t toasts = stage.Toasts().size();
    FightBattle(stage);
    EXPECT_EQ(stage.See("txt_failReason").Text(), "好感度/信任度尚未达标");
    EXPECT_EQ(stage.Toasts().size(), toasts);
}

TEST_F(Battle, TheStoryOfTheFirstDefeatWaitsForThePopUpThatCameBeforeTheVerdict) {
    EditAccount(stage, [](localserver::Player& rich) { rich.eq = 1; });
    stage.server.Delay(ConvertPath, 5s);
    Begin("lcy");
    FightBattle(stage);
    // The income message opens its pop-up during the 5 seconds before the verdict. After 7 seconds
    // the defeat is known, but its story must wait until that pop-up is closed.
    stage.server.Push(Rich, "MANAGEMENT_INCOME", R"({"balanceAfter":1,"coin":1280,"isOffline":true})");
    stage.See("离线收益");
    stage.Run(7);
    EXPECT_TRUE(Panels::IsPresent(PanelType::SelectionsWindow));
    EXPECT_FALSE(Panels::IsPresent(PanelType::StoryDialogPanel));
    stage.Tap("SelectionsWindow/关闭").ReadStory().See("txt_failGap");
}

TEST_F(Battle, TheDevelopersSwitchAsksNobody) {
    Begin("jmy");
    Panel().debugSkipConvertRequest = true;
    // Reasons may be separated by commas of either width, and empty parts are dropped. They are
    // shown in the order typed, with made-up gaps and without a request.
    Panel().debugForceFailReasons = "challenge_failed， gate_not_full,,";
    FightBattle(stage);
    EXPECT_EQ(stage.See("txt_failReason").Text(), "三商挑战未通过\n好感度/信任度尚未达标");
    EXPECT_EQ(stage["txt_failGap"].Text(), "认知 100/120（还差 20）");
    EXPECT_EQ(stage.server.Requests(ConvertPath), 0);
}

// ---- The next star

TEST(StarPromotion, AQuizThatIsNotPassedIsGradedAndAnErrorIsNot) {
    PlayerStage stage;
    stage.Enter();
    StarPromotionService& service = StarPromotionService::Current();
    stage.server.Change(stage.Number(), R"({"starLevel":1,"starTrainings":99})");
    const auto quiz = stage.Wait(service.GetStarQuiz());
    ASSERT_TRUE(quiz);
    // A quiz that was marked but not passed comes back as a failure that carries the marks, so the
    // caller can say how many were right.
    const auto failed = stage.Wait(service.SubmitStarQuiz(2, {{1, 0}}));
    ASSERT_TRUE(!failed && failed.refusal);
    EXPECT_EQ(failed.refusal->totalCount, std::ssize(quiz.data->questions));

    // A star that is not the next one is an error without marks. Even then the conditions are
    // fetched, which the next check waits for.
    const auto outdated = stage.Wait(service.SubmitStarQuiz(5, {{1, 0}}));
    EXPECT_TRUE(!outdated && !outdated.refusal && !outdated.errorMessage.empty());
    EXPECT_TRUE(stage.RunUntil([&] { return TrainingDataCache::Current().PromotionLoaded(); }));
}

TEST(PromoteWindow, OpensTheQuizOnlyAfterDAndLessons) {
    GameStage stage;
    stage.LogInAs(Rich);
    // Puts the account in a given state, opens the window afresh and returns the usable buttons,
    // each followed by a space. Skipping 31 seconds makes the cached conditions stale; otherwise
    // the window would show those from before the edit. Buttons that are not on the screen are
    // left out.
    const auto reopen = [&](const std::function<void(localserver::Player&)>& edit) {
        if (stage.Has("PromoteWindow")) stage.Tap("PromoteWindow/close").Gone("PromoteWindow");
        stage.Run(0.5);
        EditAccount(stage, edit);
        stage.Skip(31s);
        stage.Tap("promote").Run(1);
        std::string usable;
        for (const std::string button : {"goD", "goClass", "goExam", "btn_submit"})
            if (stage.Has(button) && stage[button].Interactable()) usable += button + " ";
        return usable;
    };
    // Without any conditions the two ways to other pages stay usable, while exam and submission do
    // not.
    stage.server.Refuse("/game/star/promotion/progress", "", {.status = 503, .times = 100});
    EXPECT_EQ(reopen([](auto&) {}), "goD goClass ");
    stage.server.ForgetTroubles();
    EXPECT_EQ(reopen([](auto& rich) { rich.starTrainings = 1; }), "goD goClass ");
    const auto title = [](int star) { return RankLevelConfig::Current().GetLevelName(star, 1); };
    EXPECT_EQ(stage["txtNow"].Text(), title(3));
    EXPECT_EQ(stage["txtNext"].Text(), title(4));
    EXPECT_EQ(stage["classValue"].Text(), "1/6");
    stage.Tap("goD").See("TeamPanel");
    stage.Open(PanelType::MePanel).Tap("btn_晋升").Tap("goD").Gone("MePanel");
    stage.Tap("townTab");
    EXPECT_EQ(reopen([](auto& rich) { EarnNextStar(rich), rich.quizPassed = false; }), "goExam ");
    // The grade comes after 3 seconds and the conditions after 5 at the soonest, so what the
    // window shows in between can only come from the grade itself.
    stage.server.Delay("/game/star/quiz/submit", 3s);
    stage.server.Delay("/game/star/promotion/progress", 5s);
    stage.Tap("goExam");
    TrainingSteps::AnswerStarQuiz(stage, TrainingSteps::RightAnswers(stage));
    stage.Tap("TrainChoicePopupWindow/btn_submit").Tap("TrainChoicePopupWindow/close").Tap("promote");
    stage.See("goExam/waiting");
    EXPECT_FALSE(stage["goExam"].Interactable()) << "the first exam is still being graded";
    EXPECT_FALSE(stage.SeeToast("答题通过")["goExam"].Interactable());
    EXPECT_TRUE(stage["btn_submit"].Interactable()) << "the conditions are still on their way";
    EXPECT_EQ(reopen([](auto& rich) { rich.quizPassed = true; }), "btn_submit ");

    stage.server.Delay("/game/star/promote", 2s);
    // The second tap and the closing both fall into the 2 seconds of the request. Only the success
    // may be told, not a failure for the dropped tap.
    stage.Tap("btn_submit").TapNow("btn_submit").Tap("PromoteWindow/close").SeeToast("晋升成功");
    EXPECT_EQ(std::ranges::count(stage.Toasts(), "晋升失败，请稍后重试"), 0);

    // Taking the star back lets each of the following promotions start from star 3 again.
    EXPECT_EQ(reopen([](auto& rich) { --rich.starLevel, EarnNextStar(rich); }), "btn_submit ");
    stage.server.Delay("/game/star/promotion/progress", 5s);
    stage.Tap("btn_submit").SeeToast("晋升成功");
    EXPECT_FALSE(stage["btn_submit"].Interactable()) << "the next star's conditions are still on their way";
    stage.See("txtNow/" + title(4));

    EXPECT_EQ(reopen([](auto& rich) { --rich.starLevel, EarnNextStar(rich); }), "btn_submit ");
    stage.Tap("PromoteWindow/close").Gone("PromoteWindow").Skip(31s);
    // The conditions of the old star have been asked for but wait for the slow training answer
    // when the promotion succeeds. If that fetch were still accepted, the submit button would come
    // back to life.
    stage.server.Delay("/game/training/progress", 3s);
    stage.Tap("promote").Tap("btn_submit").SeeToast("晋升成功");
    EXPECT_FALSE(stage.RunUntil([&] { return stage["btn_submit"].Interactable(); }, 7)) << "as by the star before";

    EXPECT_EQ(reopen([](auto& rich) { --rich.starLevel, EarnNextStar(rich); }), "btn_submit ");
    // The promotion takes place but its answer is lost. Success must still be told, and the
    // account must have risen by exactly one star, not two.
    stage.server.Cut("/game/star/promote");
    const int star = stage.Account()["starLevel"].To<int>().value_or(0);
    stage.Tap("btn_submit").SeeToast("晋升成功");
    stage.Await("the new star", [&] { return stage["txtNow"].Text() == title(star + 1); });
    EXPECT_EQ(stage.Account()["starLevel"].To<int>(), star + 1);

    reopen([](auto& rich) { rich.starLevel = 1; });
    EXPECT_EQ(stage["dMet"].As<Image>().sprite, "ui/check-on") << "of a team nothing is asked yet";
    // At the highest star no button is usable.
    EXPECT_EQ(reopen([](auto& rich) { rich.starLevel = 7; }), "");
    EXPECT_TRUE(stage.Has("highest"));

    // An empty code is not looked up and an unknown one has no icon, so both leave the picture of
    // 02101 in place.
    for (const char* code : {"02101", "", "99999"}) {
        stage.Open("PromoteTimeAddWindow", PromoteTimeAddWindowContext{code});
        EXPECT_EQ(stage["Icon"].As<Image>().sprite, ItemCatalog::GetIcon("02101"));
        stage.Tap("知道了").Gone("PromoteTimeAddWindow");
    }
}

}  // namespace
}  // namespace MainGame
