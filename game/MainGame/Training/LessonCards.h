#pragma once
#include <optional>
#include <string>
#include <vector>

#include "MainGame/Training/TrainVideoAssetLoader.h"
#include "MainGame/Training/TrainingDataCache.h"
#include "core/Component.h"

namespace engine {
class Button;
class Image;
class Label;
class ProgressBar;
}  // namespace engine

// Topics and lessons as the choice of a training and the archive both show them.
namespace MainGame {

class CommandSlots;

// The covers that one screen has loaded. An image stays hidden until its cover is there.
class LessonCovers {
public:
    explicit LessonCovers(std::string_view logName) : logName(logName) {}
    void Show(Image& image, int32_t videoId);  // nothing while the table of videos is not loaded
    static void Hide(Image& image);
    void Release() { loader.reset(); }  // those that are on their way are dropped

private:
    std::string_view logName;
    std::optional<TrainVideoAssetLoader> loader;
};

// A list of lessons waits for the table of videos, but not for ever.
inline constexpr double ConfigWaitSeconds = 5;
// False for a lesson that the table, once loaded, has no film for.
bool IsListable(int32_t videoId);

struct TrainClassSkin {
    std::string cardSprite;
    DESCRIBE(TrainClassSkin, Record, cardSprite)
};

class TopicCard : public Component {
public:
    static constexpr bool HasRectangle = true;

    // Cards take the skins in turn, by their place in the list.
    void Show(const std::string& title, size_t place);
    void ShowProgress(std::optional<TopicVideoStats> stats);  // none hides the bar
    void SetRecommended(bool value) { recommendMark->SetActive(value); }

    int32_t topicId = 0;
    Ref<Button> button;
    DESCRIBE(TopicCard, Component, button, titleText, progressBar, recommendMark, classSkins)

private:
    Ref<Label> titleText;
    Ref<ProgressBar> progressBar;
    Ref<Node> recommendMark;
    std::vector<TrainClassSkin> classSkins;
};

class LessonRow : public Component {
public:
    static constexpr bool HasRectangle = true;

    void Show(const std::string& title, bool isWatched);
    void ShowCost(int32_t owned, int32_t needed);                // of `trainItemCode`
    void WaitFor(CommandSlots& slots, const std::string& whom);  // see WaitsFor.h

    Event<> chosen;
    std::string trainItemCode;  // what a training with it uses up; without one it cannot be chosen
    Ref<Image> cover;
    DESCRIBE(LessonRow, Component, cover, rowButton, playButton, titleText, finishMark, itemIcon, numText)

protected:
    void OnBuilt() override;

private:
    Ref<Button> rowButton, playButton;
    Ref<Label> titleText;
    Ref<Node> finishMark;
    Ref<Image> itemIcon;
    Ref<Label> numText;
};

}  // namespace MainGame
