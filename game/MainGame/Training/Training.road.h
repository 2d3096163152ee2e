#pragma once
#include <string>

#include "device/TestDevice.h"
#include "localserver/rules/Rules.h"
#include "tour/Road.h"

// Steps in the school. Each holds what happens against the server.
namespace TrainingSteps {

using Tour::Player;

inline int64_t TrainingsDone(const Player& player) {
    return player.Account()["starTrainings"].To<int64_t>().value_or(0);
}

inline bool Lies(const Player& player) {
    return player.Device().orientation == engine::ScreenOrientation::LandscapeLeft;
}

// In the choice of lessons. The first time, somebody explains.
inline void ChooseLesson(Player& player, int topicId, int videoId) {
    player.Tap(fmt::format("ClassItem_Topic{}", topicId)).Run(0.5);
    player.Tap(fmt::format("TrainVideoSelectItem_{}", videoId));
    player.Await("the training or a story",
                 [&] { return !player.Has("TrainSelectWindow") || player.Has("StoryDialogPanel"); });
    if (player.Has("StoryDialogPanel")) player.ReadStory();
    player.SeeToast("培训开始").Gone("TrainSelectWindow");
}

// From the lesson's window to the one that tells the gains, which stays open.
inline void WatchLesson(Player& player) {
    player.Tap("VideoPopupWindow/Button Play").See("TrainFinishTipWindow", 60);
    player.Gone("VideoPopupWindow").Check(!Lies(player), "the phone stands again");
}

// From the hub and back to its tab: one training of the player's own, with a lesson of that topic.
inline void TrainOnce(Player& player, int topicId, int videoId) {
    const int64_t before = TrainingsDone(player);
    player.Tap("trainTab").Tap("btn_self").Tap("开始培训");
    ChooseLesson(player, topicId, videoId);
    player.Skip(10min);
    player.Tap("State/培训视频");
    WatchLesson(player);
    player.Tap("TrainFinishTipWindow/btn_close").Tap("TrainScenePanel/btn_back").Gone("TrainScenePanel");
    player.CheckEqual(TrainingsDone(player), before + 1, "trainings");
}

// In the quiz: "t" or "f" for each question. It is not handed in.
inline void AnswerStarQuiz(Player& player, std::string_view answers) {
    for (size_t i = 0; i < answers.size(); ++i) {
        if (i > 0) player.Tap("TrainChoicePopupWindow/btn_next");
        player.Tap(answers[i] == 't' ? "option_true" : "option_false");
    }
}

// For the next star, as the server knows them.
inline std::string RightAnswers(Player& player) {
    std::string answers;
    player.server.Edit(player.Number(), [&](localserver::World& world, localserver::Player& account) {
        for (const localserver::Row& row : world.tables.Rows("StarQuestions"))
            if (row.Integer("Star") == account.starLevel + 1) answers += row.Integer("Answer") ? 't' : 'f';
    });
    return answers;
}

// From the window of the next star, once there have been enough trainings and sales, and to it again.
inline void PassStarQuiz(Player& player) {
    player.Tap("goExam");
    AnswerStarQuiz(player, RightAnswers(player));
    player.Tap("TrainChoicePopupWindow/btn_submit")
        .SeeToast("答题通过")
        .Picture("passed")
        .Gone("TrainChoicePopupWindow")
        .Tap("promote");
}

}  // namespace TrainingSteps
