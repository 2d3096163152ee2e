#pragma once
#include "MainGame/Core/Tables/TableService.h"

namespace MainGame {

// When a friend's story may be played.
struct StoryTriggerInfo {
    int32_t storyId = 0;                  // orders the stories and names their red dots
    std::string storyName;                // under which it is played, recorded and reported
    std::string character;                // an `npcName`
    std::vector<int32_t> stages;          // 0 friend, 1 customer, 2 member of the team
    std::vector<int32_t> stageAffection;  // what each of them must have reached
    std::string taskThresholdExpr;        // on the place in the main line: ">=3&<8"
    std::string taskDesc;
    int32_t preStoryId = 0;
    std::string preStoryName, triggerScene;
    std::string judgeChainId;  // an onboarding chain whose end marks it as played
};

// The stories of the friends, by their numbers.
class StoryTriggerConfigService final : public Table<StoryTriggerConfigService> {
public:
    StoryTriggerConfigService();
    ~StoryTriggerConfigService() override;

    const StoryTriggerInfo* TryGetStoryTriggerInfo(int32_t storyId) const { return FindRow(storyInfos, storyId); }
    pugi::xml_node TryGetStoryTrigger(int32_t storyId) const;  // its row as written; an empty node when there is none
    std::vector<int32_t> GetAllStoryTriggerIds() const;        // ascending
    static int32_t MapStage(std::string_view name);            // "朋友" 0, "客户" 1, "下线" 2, anything else -1

private:
    bool Apply(const Roots& roots) override;

    RowsBy<int32_t, StoryTriggerInfo> storyInfos;
    std::unique_ptr<pugi::xml_node> section;
};

}  // namespace MainGame
