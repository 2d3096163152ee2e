/*
 * Shows the score, the misses and the time of a round, and a hint on the first level. Score and
 * misses follow the manager's events, which OnStart connects; time, loading sign and the hint's
 * swipe are looked at in each frame. The hint has two stages: while tipBaseX is set it waits for
 * the sword to move, then it is cleared and tipTween fades the hint out. HideTipImmediate ends
 * either stage and leaves the hint ready for the next time.
 */
#include "MiniGames/Panels/MiniGamePanelBase.h"
#include "MiniGames/Session/SessionController.h"
#include "MusicSword/MusicSwordManager.h"
#include "core/Changes.h"
#include "core/formats/Format.h"
#include "motion/NodeTweens.h"
#include "ui/Motion.h"
#include "ui/widgets/Label.h"
#include "ui/widgets/Particles.h"

namespace MusicSword {

// The figures above the stage, and on the first level how the sword is moved.
class GamePanel : public MiniGamePanelBase {
public:
    // For buttons of its own screen; the gym's has the shared pause panel in their place.
    void OnPauseButtonClicked() { gameManager->PauseGame(); }
    void OnResumeButtonClicked() { gameManager->ResumeGame(); }
    // The game starts from the callback handed to RequestRound, not from the tap itself.
    void OnRestartButtonClicked() {
        RequestRound(*this, {this, [] { EventCenter::Trigger(MyEventType::GameStart); }});
    }

    DESCRIBE(GamePanel, MiniGamePanelBase, gameManager, scoreText, missCountText, timerText, scoreParticle, bgNode,
             loading, tipCanvasGroup, tipHideDelay, tipFadeDuration, tipSwipeThreshold, OnPauseButtonClicked,
             OnResumeButtonClicked, OnRestartButtonClicked)

protected:
    void OnStart() override {
        // Read before any miss can paint the label red, because OnMissCountChanged returns to this
        // colour.
        missColor = missCountText->color;
        if (!gameManager) return;  // no gym around it
        gameManager->GameStateChanged.Add({this, &GamePanel::OnGameStateChanged});
        gameManager->ScoreChanged.Add({this, &GamePanel::OnScoreChanged});
        gameManager->MissCountChanged.Add({this, &GamePanel::OnMissCountChanged});
        gameManager->BlockHit.Add({this, &GamePanel::OnBlockHit});
        gameManager->GameCompleted.Add({this, &GamePanel::OnGameCompleted});
        gameManager->GameFailed.Add({this, &GamePanel::OnGameFailed});
    }
    void OnUpdate() override {
        if (!gameManager) return;
        RefreshTimerUI();
        TickIntroTipSwipe();
        loading->SetActive(gameManager->IsLoading());
    }

private:
    void OnGameStateChanged(GameState state) {
        Log::Info("[GamePanel] 游戏状态变化: {}", EnumName(state));
        // Only Idle makes the hint available again. Playing also comes after a pause, and
        // tipShownThisRound keeps it from showing twice.
        if (state == GameState::Idle) {
            tipShownThisRound = false;
            HideTipImmediate();
        }
        if (state == GameState::Playing && gameManager->CurrentLevel() == 1 && !tipShownThisRound) ShowIntroTip();
        if (!gameManager->IsUnderWay()) return;
        RefreshScoreUI();
        RefreshMissCountUI();
    }

    void OnGameCompleted() {
        Log::Info("[GamePanel] 游戏成功");
        HideTipImmediate();
    }

    void OnGameFailed() {
        Log::Info("[GamePanel] 游戏失败");
        HideTipImmediate();
    }

    // ---- Figures

    void RefreshScoreUI() {
        // A target below 1 is left out: the label reads "Score: 30" and not "Score: 30/0".
        const int32_t score = gameManager->Score(), target = gameManager->ScoreTarget;
        scoreText->SetText(target < 1 ? Format("Score: {0}", score) : Format("Score: {0}/{1}", score, target));
    }

    void RefreshMissCountUI() { missCountText->SetText(Format("Misses: {0}", gameManager->MissCount())); }

    void RefreshTimerUI() {
        // Cut to whole seconds, so 7.2 and 7.9 both show 7 and the text is set again only when the
        // number changes.
        const auto seconds = static_cast<int32_t>(gameManager->CurrentGameState().elapsedTime);
        if (Changes(shownSeconds, seconds)) timerText->SetText(Format("Time: {0}s", seconds));
    }

    // Grows, and comes back.
    static Sequence Pop(Node& what, float scale, float up, float down, Ease back = Ease::OutQuad) {
        // Two pops on one node would pull its scale in different directions.
        Tweens::Current().Kill(what);
        Sequence pop;
        return pop.Append(ScaleTo(what, scale, up)).Append(ScaleTo(what, 1, down).SetEase(back));
    }

    void OnScoreChanged(int32_t) {
        RefreshScoreUI();
        // A pop that was cut short leaves the label enlarged; from here each one starts at normal
        // size.
        scoreText->node.SetScale(1);
        Pop(scoreText->node, 1.2f, 0.2f, 0.2f);
        if (bgNode) Pop(*bgNode, 1.05f, 0.1f, 0.15f, Ease::InQuad);
    }

    void OnMissCountChanged(int32_t) {
        RefreshMissCountUI();
        missCountText->SetColor(Color::Hex(0xFF0000));
        // Ends the whole sequence with its callback, or an earlier miss could take the red away in
        // the middle of the new flash.
        missPop.Kill();
        // The growing part lasts 0.2 seconds, so the colour returns just as the label begins to
        // shrink.
        missPop = Pop(missCountText->node, 1.1f, 0.2f, 0.2f).CallAt(0.2f, this, [this] {
            missCountText->SetColor(missColor);
        });
    }

    void OnBlockHit(const CollisionResult&) {
        scoreParticle->Play();
        Tweens::Current().Kill(scoreParticle->node);
        scoreParticle->node.SetScale(1.3f);
        ScaleTo(scoreParticle->node, 1, 0.25f);
    }

    // ---- The first level's hint

    void ShowIntroTip() {
        // Must come before tipBaseX is set, as it clears it; it also stops a fade that is still
        // waiting.
        HideTipImmediate();
        tipShownThisRound = true;
        tipBaseX = gameManager->Sword().CurrentX();
        tipCanvasGroup->node.SetActive(true);
        Log::Info("[GamePanel] 第一关提示：显示（基准 x={:.3f}，阈值={:.3f}）", *tipBaseX, tipSwipeThreshold);
    }

    void TickIntroTipSwipe() {
        // The sword may go either way: from 0.5, a threshold of 0.04 is met at 0.45 or 0.55 but
        // not at 0.52.
        const float way = tipBaseX ? std::abs(gameManager->Sword().CurrentX() - *tipBaseX) : 0;
        if (!tipBaseX || way < tipSwipeThreshold) return;
        // Cleared before the fade, so that later frames return above instead of starting it again.
        tipBaseX.reset();
        Log::Info("[GamePanel] 第一关提示：检测到光剑左右滑动（Δx={:.3f}），{:.1f}s 后渐隐", way, tipHideDelay);
        tipTween = FadeTo(*tipCanvasGroup, 0, tipFadeDuration)
                       .SetDelay(tipHideDelay)
                       .OnCompleted(this, &GamePanel::HideTipImmediate);
    }

    void HideTipImmediate() {
        tipTween.Kill();
        tipBaseX.reset();
        // A fade leaves it at 0, and the next hint would be shown but invisible.
        tipCanvasGroup->SetAlpha(1);
        tipCanvasGroup->node.SetActive(false);
    }

    Ref<MusicSwordManager> gameManager;
    Ref<Label> scoreText, missCountText, timerText;
    Ref<Particles> scoreParticle;
    Ref<Node> bgNode, loading;
    Ref<CanvasGroup> tipCanvasGroup;
    float tipHideDelay = 0.5f, tipFadeDuration = 0.5f, tipSwipeThreshold = 0.04f;

    Color missColor;
    // No round shows -1, so the first frame writes its 0 too.
    int32_t shownSeconds = -1;
    bool tipShownThisRound = false;
    std::optional<float> tipBaseX;  // while the hint waits for a swipe
    Tween tipTween, missPop;
};

REGISTER(GamePanel)

}  // namespace MusicSword
