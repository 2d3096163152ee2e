/*
 * Declares the component that owns a round's state and that ball, camera and panels can ask about
 * it. The difficulty and course settings are read when a round is laid out, while the score is
 * worked out anew on each call.
 */
#pragma once
#include "Golf/Rules/Round.h"
#include "Golf/View/Ball.h"
#include "core/reflection/Template.h"
#include "terrain/Terrain.h"
#include "ui/widgets/Control.h"

namespace Golf {

// A round: one hole, from the tee until the ball drops. It needs no server, costs nothing and pays nothing.
class GolfManager : public Component {
public:
    static constexpr int CreationOrder = -1;  // ball and camera read this frame's Input
    static GolfManager* Instance();

    PlayerInput Input;
    Event<> OnGameStart;
    Event<ScoreResult> OnGameOver;

    bool IsLaidOut() const { return laidOut; }
    bool GameOver() const { return gameOver; }
    int ShotCount() const { return shotCount; }
    int Par() const { return ParOf(currentDifficulty); }
    // Has a meaning only after a launch: 0 shots at par 3 would already give Albatross.
    ScoreResult CurrentScoreResult() const { return Rate(shotCount, Par()); }
    // Needs a layout to exist, so ask IsLaidOut first; the optional is read unchecked.
    glm::vec3 TeeWorldPos() const { return layout->TeeWorldPos(); }
    glm::vec3 HoleWorldPos() const { return layout->HoleWorldPos(); }
    Ball* GetBall() const { return ball.Get(); }

    void RestartGame();  // at another hole
    void OnBallInHole();

    // Par follows a change at once, but the hole keeps its length until the next round, so change
    // it between rounds.
    Difficulty currentDifficulty = Difficulty::Easy;
    CourseSettings course;
    DESCRIBE(GolfManager, Component, playerObj, ball, terrain, camCtrl, actionButton, teePeg, holePrefab,
             currentDifficulty, course)

protected:
    void OnCreated() override;
    void OnFirstFrame() override;
    void OnUpdate() override;
    void OnDestroyed() override;

private:
    Task Begin();
    void InitializeRound();
    bool LayOutCourse();
    void SpawnHolePrefab(glm::vec3 position);
    void RefreshActionButton();
    void OnActionButtonClicked();
    void HandleBallLaunched();
    bool MayAct() const { return laidOut && !gameOver && ball && ball->IsStationary(); }

    Ref<Node> playerObj, teePeg;
    Ref<Ball> ball;
    Ref<Terrain> terrain;
    Ref<CamCtrl> camCtrl;
    Ref<Button> actionButton;
    TemplateRef holePrefab;

    // Stays filled when LayOut fails, so laidOut, not this, tells whether there is a course.
    std::optional<Course> layout;
    Random random{0};
    Ref<Node> holeInstance;
    int shotCount = 0;
    bool laidOut = false, gameOver = false;
};

}  // namespace Golf
