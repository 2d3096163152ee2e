#pragma once
#include <string>
#include <vector>

#include "MiniGames/MiniGames.h"
#include "core/maths/Random.h"
#include "ui/Layout.h"

// The levels, faces and backs of the library's memory game, and how they are dealt.
namespace MatchPairs {
using namespace MiniGames;

struct BoardConfigSO {
    int32_t boardWidth = 4, boardHeight = 4;
    glm::vec2 cellSize{215, 300}, spacing{10, 45};
    Insets padding;

    int32_t CardCount() const { return boardWidth * boardHeight; }
    glm::vec2 Size() const;
    glm::vec2 PlaceOf(size_t index) const;  // a card's middle, from the board's; row by row from the top
    std::string ToString() const;
    DESCRIBE(BoardConfigSO, Record, boardWidth, boardHeight, cellSize, spacing, padding)
};

struct LibraryLevelRange : BoardConfigSO {
    int32_t levelStart = 1, levelEnd = 1;
    std::string difficulty = "普通";
    float timeLimit = 120, reviveAddTime = 30;
    DESCRIBE(LibraryLevelRange, BoardConfigSO, levelStart, levelEnd, difficulty, timeLimit, reviveAddTime)
};

struct LibraryLevelConfigSO {
    std::vector<LibraryLevelRange> levelConfigs;

    // Levels past the table replay its last range. None only for an empty table.
    const LibraryLevelRange* GetLevelConfigByLevel(int32_t level) const;
    void OnLoaded();  // gives every board an even number of cards
    DESCRIBE(LibraryLevelConfigSO, Record, levelConfigs)
};

// A face. Cards match when their ids are equal.
struct CardSkinInfo {
    std::string id, name, cardSprite;
    DESCRIBE(CardSkinInfo, Record, id, name, cardSprite)
};

struct CardSkinPackageSO {
    std::string id, skinPackageName;
    std::vector<CardSkinInfo> cardSkins;

    int32_t Count() const { return static_cast<int32_t>(cardSkins.size()); }
    const CardSkinInfo* GetCardInfoByIndex(int32_t index) const;  // a miss is an error
    // Pairs of neighbouring faces from any of them on, shuffled. Nothing without faces.
    std::vector<const CardSkinInfo*> Deal(int32_t cards, Random& random) const;
    std::string ToString() const;
    DESCRIBE(CardSkinPackageSO, Record, id, skinPackageName, cardSkins)
};

struct CardBackInfo {
    std::string id, skinName;
    std::string background, foreground;  // sprites: the back, and the frame behind a face
    std::string ToString() const { return "CardBackInfo: ID=" + id + ", Name=" + skinName; }
    DESCRIBE(CardBackInfo, Record, id, skinName, background, foreground)
};

struct CardBackInfoSO {
    std::vector<CardBackInfo> cardBackInfos;
    const CardBackInfo* GetCardBackInfo(const std::string& id) const;  // for an unknown one the first, if there is any
    DESCRIBE(CardBackInfoSO, Record, cardBackInfos)
};

}  // namespace MatchPairs
