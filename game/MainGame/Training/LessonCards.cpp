/*
 * Fills the cards of topics and the rows of lessons, and fetches their covers. The screen passes
 * in what to show; the widgets hold no data of the lessons beyond that, and a row only reports
 * that it was chosen. Covers arrive later through callbacks, and the loader behind them is made at
 * the first cover that has an address.
 */
#include "MainGame/Training/LessonCards.h"

#include "MainGame/Bag/ItemCatalog.h"
#include "MainGame/Common/WaitsFor.h"
#include "MainGame/Training/TopicTitleFormatter.h"
#include "MainGame/Training/TrainVideoConfigService.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "ui/widgets/Bars.h"

namespace MainGame {

// ---- Covers

void LessonCovers::Show(Image& image, int32_t videoId) {
    // An image may have shown another lesson before. Hidden first, it cannot keep that cover when
    // the new one has no address or fails to load.
    Hide(image);
    const TrainVideoConfigService& table = TrainVideoConfigService::Current();
    const auto address = table.IsLoaded() ? table.TryResolveCoverAddress(videoId) : std::nullopt;
    if (!address) return;
    const auto show = [&image](AssetPtr<Sprite> cover) {
        image.SetSprite(std::move(cover));
        image.node.SetActive(true);
    };
    const auto warn = [name = logName, videoId, address](const std::string& reason) {
        Log::Warning("[{}] 视频 {} 封面加载失败（address={}, {}）", name, videoId, *address, reason);
    };
    if (!loader) loader.emplace();
    loader->LoadCover(*address, {&image, show}, {&image, warn});
}

void LessonCovers::Hide(Image& image) {
    image.node.SetActive(false);
    image.SetSprite(SpriteRef());
}

bool IsListable(int32_t videoId) {
    const TrainVideoConfigService& table = TrainVideoConfigService::Current();
    return !table.IsLoaded() || table.IsKnownVideo(videoId);
}

// ---- Cards and rows

void TopicCard::Show(const std::string& title, size_t place) {
    titleText->SetText(TopicTitleFormatter::Format(title));
    if (classSkins.empty()) return;
    // The place wraps around: with three skins, place 4 takes skin 1.
    const TrainClassSkin& skin = classSkins[place % classSkins.size()];
    button->SetSprites(skin.cardSprite);
}

void TopicCard::ShowProgress(std::optional<TopicVideoStats> stats) {
    // A topic without videos hides the bar as well, which also keeps the division below from a
    // total of zero.
    const bool isShown = stats && stats->total > 0;
    progressBar->node.SetActive(isShown);
    if (isShown) progressBar->SetValue(static_cast<float>(stats->watched) / static_cast<float>(stats->total));
}

void LessonRow::OnBuilt() {
    for (Button* button : {rowButton.Get(), playButton.Get()}) button->clicked.Add({this, [this] { chosen(); }});
}

void LessonRow::Show(const std::string& title, bool isWatched) {
    titleText->SetText(title);
    finishMark->SetActive(isWatched);
}

void LessonRow::WaitFor(CommandSlots& slots, const std::string& whom) {
    for (Button* button : {rowButton.Get(), playButton.Get()}) WaitsFor(*button, slots, whom);
}

// The buttons depend on the item code alone, not on whether enough is owned: 0/1 can still be
// chosen here. An item without an icon still shows its numbers.
void LessonRow::ShowCost(int32_t owned, int32_t needed) {
    const bool hasItem = !trainItemCode.empty();
    const std::string picture = hasItem ? ItemCatalog::GetIcon(trainItemCode) : "";
    itemIcon->node.SetActive(!picture.empty());
    itemIcon->SetSprite(picture);
    numText->node.SetActive(hasItem);
    numText->SetText(Format("{0}/{1}", owned, needed));
    rowButton->SetInteractable(hasItem);
    playButton->SetInteractable(hasItem);
}

REGISTER(TopicCard, LessonRow)

}  // namespace MainGame
