/*
 * Finds levels by number and checks a whole table for authors. The lookup searches by number and
 * so does not depend on the order of entries, while Validate insists on an unbroken sequence from
 * MinLevelNumber. The lookup does not validate first.
 */
#include "UntieTheRope/RopeGameLevelTable.h"

#include "DadaZARA.Levels/Layout/Refusals.h"
#include "core/reflection/DataClass.h"

namespace UntieTheRope {

REGISTER_DATA(RopeGameLevelTable)

using DadaZARA::Demand;

const RopeGameLevelEntry* RopeGameLevelTable::TryGet(int levelNumber) const {
    // A number outside the limits gives null even if an entry carries it. Should a number occur
    // twice, a disabled first entry hides the second.
    if (levelNumber < MinLevelNumber || levelNumber > MaxLevelNumber) return nullptr;
    const auto found = std::ranges::find(Levels, levelNumber, &RopeGameLevelEntry::LevelNumber);
    return found != Levels.end() && found->Enabled ? &*found : nullptr;
}

bool RopeGameLevelTable::Validate(std::string& error) const {
    // The first demand that fails ends the check, so `error` names one problem at a time.
    return DadaZARA::Passes(error, [this] {
        Demand(!Levels.empty(), "关卡表为空（应为 {0} 条，序号 {1}..{2}）", ExpectedLevelCount, MinLevelNumber,
               MaxLevelNumber);
        Demand(Levels.size() == ExpectedLevelCount, "关卡表应为 {0} 条，实际 {1} 条", ExpectedLevelCount,
               Levels.size());
        for (int number = MinLevelNumber; const RopeGameLevelEntry& entry : Levels) {
            Demand(entry.LevelNumber == number,
                   "序号不连续：Levels[{0}] 的 LevelNumber = {1}，应为 {2}（序号必须从 {3} 连续，不允许跳号/乱序）",
                   number - 1, entry.LevelNumber, number, MinLevelNumber);
            Demand(!entry.BoardId.empty(), "第 {0} 关的 BoardId 为空", number);
            Demand(!entry.LayoutId.empty(), "第 {0} 关的 LayoutId 为空", number);
            Demand(entry.BoardRevision >= 1, "第 {0} 关的 BoardRevision 非法：{1}", number, entry.BoardRevision);
            Demand(entry.LayoutRevision >= 1, "第 {0} 关的 LayoutRevision 非法：{1}", number, entry.LayoutRevision);
            ++number;
        }
    });
}

}  // namespace UntieTheRope
