#pragma once
#include <optional>
#include <string>
#include <vector>

#include "MainGame/Training/TrainVideoAssetLoader.h"
#include "MainGame/Training/TrainingDataCache.h"
#include "core/Component.h"
#include "ui/Theme.h"

namespace engine {
class Button;
class Image;
class Label;
class ProgressBar;
}  // namespace engine

// Topics and lessons as the choice of a training and the archive both show them.
namespace MainGame {

// Lays a title out for a narrow card. Its length counts in units: a CJK character, or a word of any other script.
namespace TopicTitleFormatter {
// Up to two units, or without CJK: one line. Up to four: two and the rest. More: four in a smaller size, and the rest.
std::string Format(std::string_view title);
std::string Normalize(std::string_view title);  // without size tags and line breaks

bool IsCjk(char32_t character);  // with the punctuation, kana, Hangul and full-width forms among the ideographs
bool ContainsCjk(std::string_view text);
size_t CountUnits(std::string_view text);
// Places are in bytes. After the first unit from `start` on, and after the first so many; npos when there are fewer.
size_t UnitEnd(std::string_view text, size_t start);
size_t FindSplitIndex(std::string_view text, size_t unitCount);
}  // namespace TopicTitleFormatter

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
    Ref<Image> cover;
    DESCRIBE(TopicCard, Component, button, cover, titleText, countText, progressBar, recommendMark, classSkins)

private:
    Ref<Label> titleText, countText;
    Ref<ProgressBar> progressBar;
    Ref<Node> recommendMark;
    std::vector<TrainClassSkin> classSkins;
};

class LessonRow : public Component {
public:
    static constexpr bool HasRectangle = true;

    void Show(const std::string& title, bool isWatched);
    // What a training with it uses up, and how many there are. Without a code it cannot be chosen.
    void ShowCost(const std::string& itemCode, int32_t owned, int32_t needed);
    void ShowLength(int32_t seconds);

    Event<> chosen;
    std::string trainItemCode;
    Ref<Image> cover;
    DESCRIBE(LessonRow, Component, cover, rowButton, playButton, titleText, finishMark, itemIcon, numText, noteText,
             enoughColor, lackingColor)

protected:
    void OnBuilt() override;

private:
    Ref<Button> rowButton, playButton;
    Ref<Label> titleText;
    Ref<Node> finishMark;
    Ref<Image> itemIcon;
    Ref<Label> numText, noteText;
    Paint enoughColor, lackingColor;
};

}  // namespace MainGame
