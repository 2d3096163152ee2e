#include "MainGame/Training/LessonCards.h"

#include "MainGame/Bag/ItemCatalog.h"
#include "MainGame/Training/FilmPlayback.h"
#include "MainGame/Training/TrainVideoConfigService.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "core/formats/Unicode.h"
#include "ui/widgets/Bars.h"

namespace MainGame {

// ---- Titles

namespace TopicTitleFormatter {
namespace {

constexpr size_t NoSplitMaxUnits = 2, ShortTopMaxUnits = 2, SmallLineMaxUnits = 4;
constexpr int SmallFontSize = 42;

size_t SizeTagLength(std::string_view text) {
    const size_t end = text.find('>');
    if (!text.starts_with('<') || end == text.npos) return 0;
    return EqualsIgnoreCase(text.substr(text.starts_with("</") ? 2 : 1, 4), "size") ? end + 1 : 0;
}

}  // namespace

bool IsCjk(char32_t character) {
    constexpr std::pair<char32_t, char32_t> Ranges[] = {
        {0x2E80, 0x9FFF}, {0xAC00, 0xD7AF}, {0xF900, 0xFAFF}, {0xFF00, 0xFFEF}};
    return std::ranges::any_of(Ranges,
                               [&](auto range) { return character >= range.first && character <= range.second; });
}

bool ContainsCjk(std::string_view text) {
    const Characters characters(text);
    return std::any_of(characters.begin(), characters.end(), IsCjk);
}

size_t UnitEnd(std::string_view text, size_t start) {
    const Characters rest(TrimStart(text.substr(start)));
    auto next = rest.begin();
    if (next == rest.end()) return text.npos;
    const bool isWord = !IsCjk(*next);
    for (++next; isWord && next != rest.end() && !IsCjk(*next) && !IsWhiteSpace(*next);) ++next;
    return next == rest.end() ? text.size() : static_cast<size_t>(next.Bytes().data() - text.data());
}

size_t CountUnits(std::string_view text) {
    size_t count = 0;
    for (size_t end = UnitEnd(text, 0); end != text.npos; end = UnitEnd(text, end)) ++count;
    return count;
}

size_t FindSplitIndex(std::string_view text, size_t unitCount) {
    size_t end = UnitEnd(text, 0);
    for (size_t unit = 1; unit < unitCount && end != text.npos; ++unit) end = UnitEnd(text, end);
    return end;
}

std::string Normalize(std::string_view title) {
    std::string plain;
    while (!title.empty()) {
        const size_t tag = SizeTagLength(title);
        if (tag == 0 && !title.starts_with("\r\n")) plain += title[0] == '\r' || title[0] == '\n' ? ' ' : title[0];
        title.remove_prefix(std::max<size_t>(tag, 1));
    }
    return std::string(Trim(plain));
}

std::string Format(std::string_view title) {
    const std::string plain = Normalize(title);
    const size_t units = CountUnits(plain);
    if (units <= NoSplitMaxUnits || !ContainsCjk(plain)) return plain;
    const bool isLong = units > SmallLineMaxUnits;
    const size_t split = FindSplitIndex(plain, isLong ? SmallLineMaxUnits : ShortTopMaxUnits);
    const std::string_view top = std::string_view(plain).substr(0, split),
                           bottom = TrimStart(std::string_view(plain).substr(split));
    return isLong ? fmt::format("<size={}>{}</size>\n{}", SmallFontSize, top, bottom)
                  : fmt::format("{}\n{}", top, bottom);
}

}  // namespace TopicTitleFormatter

// ---- Covers

void LessonCovers::Show(Image& image, int32_t videoId) {
    Hide(image);
    const TrainVideoConfigService& table = TrainVideoConfigService::Current();
    const auto address = table.IsLoaded() ? table.TryResolveCoverAddress(videoId) : std::nullopt;
    if (!address) return;
    const auto show = [&image](AssetPtr<Sprite> cover) {
        image.SetSprite(std::move(cover));
        image.SetEnabled(true);
    };
    const auto warn = [name = logName, videoId, address](const std::string& reason) {
        Log::Warning("[{}] 视频 {} 封面加载失败（address={}, {}）", name, videoId, *address, reason);
    };
    if (!loader) loader.emplace();
    loader->LoadCover(*address, {&image, show}, {&image, warn});
}

void LessonCovers::Hide(Image& image) {
    image.SetEnabled(false);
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
    const TrainClassSkin& skin = classSkins[place % classSkins.size()];
    button->SetSprites(skin.cardSprite);
}

void TopicCard::ShowProgress(std::optional<TopicVideoStats> stats) {
    const bool isShown = stats && stats->total > 0;
    progressBar->node.SetActive(isShown);
    countText->SetText(isShown ? Format("{0}/{1}", stats->watched, stats->total) : "");
    if (isShown) progressBar->SetValue(static_cast<float>(stats->watched) / static_cast<float>(stats->total));
}

void LessonRow::OnBuilt() {
    for (Button* button : {rowButton.Get(), playButton.Get()}) button->clicked.Add({this, [this] { chosen(); }});
}

void LessonRow::Show(const std::string& title, bool isWatched) {
    titleText->SetText(title);
    finishMark->SetActive(isWatched);
}

void LessonRow::ShowCost(const std::string& itemCode, int32_t owned, int32_t needed) {
    trainItemCode = itemCode;
    const bool hasItem = !itemCode.empty();
    const std::string picture = hasItem ? ItemCatalog::GetIcon(itemCode) : "";
    itemIcon->node.SetActive(!picture.empty());
    itemIcon->SetSprite(picture);
    noteText->SetText(hasItem ? ItemCatalog::GetName(itemCode, "") + "\n" + GetText("持有/需要") : "");
    numText->node.SetActive(hasItem);
    numText->SetText(Format("{0}/{1}", owned, needed));
    numText->SetColor(owned < needed ? lackingColor : enoughColor);
    rowButton->SetInteractable(hasItem);
    playButton->SetInteractable(hasItem);
}

void LessonRow::ShowLength(int32_t seconds) {
    noteText->SetText(seconds > 0 ? FilmPlayback::FormatTime(seconds) : "");
}

REGISTER(TopicCard, LessonRow)

}  // namespace MainGame
