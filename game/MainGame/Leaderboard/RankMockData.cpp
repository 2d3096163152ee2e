/*
 * Serves a leaderboard from one constant table whose order is the ranking. The lists are built
 * anew from it on each call, and questions about one player search it by id, with an empty answer
 * for an id that it lacks. A player's detail is not stored but worked out from his rank through
 * RankLevelConfig.
 */
#include "MainGame/Leaderboard/RankMockData.h"

#include <span>

#include "MainGame/Equipment/EquipConfigService.h"
#include "MainGame/Profile/RankLevelConfig.h"
#include "core/Log.h"

namespace MainGame::RankMockData {
namespace {

// The last three members have defaults, so an entry may stop early: {9007, "1002", "白露汀", "TS9",
// 6} has six rings, no worship and no phone.
struct Sample {
    int32_t playerId;
    const char *identityCode, *nickname, *realLevel;
    int32_t ringCount = 0, worshipCount = 0;
    const char* phone = "";
};

// clang-format off
constexpr Sample Samples[] = {
    {9001, "2002", "沈晚晴", "DC", 0, 12, "000****0001"},
    {9004, "3001", "顾南山", "DC", 0, 9, "000****0002"},
    {9005, "4002", "叶知秋", "DC", 0, 5, "000****0003"},
    {9007, "1002", "白露汀", "TS9", 6}, {9014, "3001", "程听涛", "TS9", 6},
    {9019, "4002", "夏栀子", "TS9", 5}, {9022, "2001", "江一帆", "TS9", 6},
    {9030, "3002", "温可颂", "TS9", 6}, {9036, "1001", "陶然亭", "TS9", 5},
    {9040, "2002", "麦小穗", "TS9", 5}, {9042, "4001", "何望舒", "TS9", 5},
    {9049, "1002", "宋青禾", "TS8", 4}, {9054, "3001", "唐半糖", "TS8", 5},
    {9057, "4002", "罗星野", "TS8", 5}, {9065, "", "乔木棉", "TS8", 4},
    {9071, "3002", "孟海盐", "TS8", 4}, {9075, "1001", "方糖糕", "TS8", 4},
    {9077, "2002", "韩向晚", "TS8", 3}, {9084, "4001", "许柚宁", "TS7", 4},
    {9089, "1002", "钟四点", "TS7", 4}, {9092, "3001", "杜蘅芜", "TS7", 3},
    {9100, "4002", "石小径", "TS7", 3}, {9106, "2001", "柳迎风", "TS7", 3},
    {9110, "3002", "秦暖暖", "TS7", 2}, {9112, "1001", "邵云舟", "TS7", 3},
    {9119, "2002", "安豆蔻", "TS7", 3}, {9124, "", "丁香树", "TS6", 2},
    {9127, "1002", "尹朝露", "TS6", 2}, {9135, "3001", "谷雨生", "TS6", 2},
    {9141, "4002", "文竹心", "TS6", 1}, {9145, "2001", "莫负春", "TS6", 2},
    {9147, "3002", "楚天晴", "TS6", 2}, {9154, "1001", "米朵朵", "TS6", 1},
    {9159, "2002", "蓝屿川", "TS5", 1}, {9162, "4001", "舒小荷", "TS5", 1},
    {9170, "1002", "齐步走", "TS5", 0}, {9176, "3001", "苗青青", "TS5", 1},
    {9180, "", "常乐安", "TS5", 1}, {9182, "2001", "童画画", "TS5", 0},
    {9189, "3002", "万家灯", "TS5", 0},
};
// clang-format on

const Sample* Find(int32_t playerId) {
    for (const Sample& sample : Samples)
        if (sample.playerId == playerId) return &sample;
    return nullptr;
}

RankRowModel RowOf(const Sample& sample) {
    // The rank is the entry's distance from the start of the table plus one: 9004 stands at index
    // 1 and gets rank 2. The reference must therefore point into Samples itself, never to a copy.
    return {.rankNo = static_cast<int32_t>(&sample - Samples) + 1,
            .playerId = sample.playerId,
            .identityCode = sample.identityCode,
            .displayName = sample.nickname,
            .nickname = sample.nickname,
            .realLevel = sample.realLevel,
            .worshipCount = sample.worshipCount};
}

std::vector<RankRowModel> RowsOf(std::span<const Sample> samples) {
    std::vector<RankRowModel> rows;
    for (const Sample& sample : samples) rows.push_back(RowOf(sample));
    return rows;
}

}  // namespace

std::vector<RankRowModel> Rows() {
    return RowsOf(Samples);
}
std::vector<RankRowModel> GetTop3() {
    return RowsOf(std::span(Samples).first(3));
}
std::vector<RankRowModel> GetListRows() {
    // Ranks go on from 4 here, because RowOf counts from the start of the table and not of the
    // span.
    return RowsOf(std::span(Samples).subspan(3));
}

std::optional<RankDetailModel> TryGetDetail(int32_t playerId) {
    const Sample* sample = Find(playerId);
    if (!sample) return std::nullopt;
    int32_t level = RankLevelConfig::Current().GetLevel(sample->realLevel);
    // A negative level means that the config does not know the rank; the player is then dressed as
    // level 0.
    if (level < 0) {
        Log::Warning("[RankMockData] rank '{}' 不在等级表内，外观按 0 档兜底: playerId={}", sample->realLevel,
                     playerId);
        level = 0;
    }
    constexpr int32_t Slots = EquipConfigService::SlotCount;
    RankDetailModel detail{RowOf(*sample)};
    detail.fashion = RankFashionModel{.playerId = playerId, .fashionId = level > 0 ? level + 1 : 0};
    // Filled by position, so the order must match the model: six single levels, their total and
    // the number of pieces. Level 3 gives 3 * Slots and Slots, level 0 gives two zeros.
    detail.equipment =
        EquipmentLevelModel{playerId, level, level, level, level, level, level, level * Slots, level > 0 ? Slots : 0};
    detail.level = 1;
    detail.iq = 2.f;
    detail.eq = 4.f;
    detail.aq = 8.f;
    detail.influence = 0.f;
    return detail;
}

std::optional<int32_t> TryGetRingCount(int32_t playerId) {
    const Sample* sample = Find(playerId);
    // Zero rings and an unknown player stay apart: 9170 answers 0, an id outside the table answers
    // nullopt.
    return sample ? std::optional(sample->ringCount) : std::nullopt;
}

std::string GetPhone(int32_t playerId) {
    const Sample* sample = Find(playerId);
    return sample ? sample->phone : "";
}

}  // namespace MainGame::RankMockData
