/*
 * Lays out a board of cards, deals its faces and looks up levels, faces and backs in the config
 * data. OnLoaded gives the boards of the level table an even number of cards, which Deal needs to
 * find every face a partner. Faces and backs are returned as pointers into the vectors here, so
 * those must stay unchanged while a pointer is in use.
 */
#include "MatchPairs/Rules/Deck.h"

#include <algorithm>

#include "MiniGames/LevelRanges.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "core/reflection/DataClass.h"

namespace MatchPairs {

REGISTER_DATA(CardBackInfoSO, CardSkinPackageSO, LibraryLevelConfigSO)

glm::vec2 BoardConfigSO::Size() const {
    const glm::vec2 cards(boardWidth, boardHeight);
    // Gaps lie only between cards, so there is one fewer than cards. The default 4x4 board without
    // padding is 4 * 215 + 3 * 10 = 890 wide and 4 * 300 + 3 * 45 = 1335 high.
    return cellSize * cards + spacing * glm::max(cards - 1.0f, 0.0f) +
           glm::vec2(padding.left + padding.right, padding.top + padding.bottom);
}

glm::vec2 BoardConfigSO::PlaceOf(size_t index) const {
    const auto columns = static_cast<size_t>(boardWidth);
    const glm::vec2 fromCorner = glm::vec2(padding.left, padding.top) + cellSize / 2.0f +
                                 (cellSize + spacing) * glm::vec2(index % columns, index / columns);
    // Moves the origin from the top left corner to the middle and turns y upwards: card 0 of that
    // board goes from (107.5, 150) to (-337.5, 517.5).
    return (fromCorner - Size() / 2.0f) * glm::vec2(1, -1);
}

std::string BoardConfigSO::ToString() const {
    const auto text = [](glm::vec2 pair) { return Format("({0}, {1})", pair.x, pair.y); };
    return Format("BoardConfigSO: {0}x{1}, Cell={2}, Spacing={3}", boardWidth, boardHeight, text(cellSize),
                  text(spacing));
}

const LibraryLevelRange* LibraryLevelConfigSO::GetLevelConfigByLevel(int32_t level) const {
    return FindLevelRow(levelConfigs, level);
}

void LibraryLevelConfigSO::OnLoaded() {
    for (LibraryLevelRange& range : levelConfigs) {
        MendRange(range);
        const int32_t width = range.boardWidth = std::max(range.boardWidth, 2);
        const int32_t height = range.boardHeight = std::max(range.boardHeight, 2);
        // An odd product means that both sides are odd, so one more row makes it even: 3x3 becomes
        // 3x4.
        if (range.CardCount() % 2 == 0) continue;
        Log::Warning("[LibraryLevelConfig] 段 {0}-{1} 棋盘 {2}x{3} 格数为奇数、无法成对；已把高度 +1 凑偶为 {4}x{5}。",
                     range.levelStart, range.levelEnd, width, height, width, height + 1);
        ++range.boardHeight;
    }
}

const CardSkinInfo* CardSkinPackageSO::GetCardInfoByIndex(int32_t index) const {
    if (index >= 0 && index < Count()) return &cardSkins[static_cast<size_t>(index)];
    Log::Error("索引超出范围：{0}", index);
    return nullptr;
}

std::vector<const CardSkinInfo*> CardSkinPackageSO::Deal(int32_t cards, Random& random) const {
    // Without faces this logs the error and leaves before the modulo by Count() can divide by
    // zero.
    if (!GetCardInfoByIndex(0)) return {};
    const int32_t start = random.Range(Count());
    std::vector<const CardSkinInfo*> faces;
    // Two cards in a row share a face. With 5 faces and start 3, six cards get faces 4, 4, 0, 0,
    // 1, 1; more pairs than faces repeat some.
    for (int32_t card = 0; card < cards; ++card) faces.push_back(GetCardInfoByIndex((start + 1 + card / 2) % Count()));
    random.Shuffle(faces);
    return faces;
}

std::string CardSkinPackageSO::ToString() const {
    return Format("CardSkinPackageSO: {0} (ID: {1}, Count: {2})", skinPackageName, id, Count());
}

const CardBackInfo* CardBackInfoSO::GetCardBackInfo(const std::string& id) const {
    const auto found = std::ranges::find(cardBackInfos, id, &CardBackInfo::id);
    if (found != cardBackInfos.end()) return &*found;
    Log::Warning("未找到对应ID的卡背信息：{}，返回默认", id);
    return cardBackInfos.empty() ? nullptr : &cardBackInfos.front();
}

}  // namespace MatchPairs
