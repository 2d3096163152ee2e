#pragma once
#include <set>

#include "MainGame/Core/DataService.h"

namespace MainGame {

// The red dots of stories that wait to be played, one for each story below its character's. They stay as they were
// last counted until the next refresh, or the logout.
class StoryPendingService : public DataService {
public:
    static StoryPendingService& Current();
    StoryPendingService() : DataService("StoryPendingService") {}

    // At once when the table of triggers is loaded, else as soon as it is.
    void RefreshRedDots(const std::string& characterCode);
    static std::string ResolveCharacterName(std::string_view characterCode);  // as the table has it; empty if unknown

private:
    void Forget() override;
    Task Refresh(std::string characterCode);

    std::set<std::string> writtenKeys;
};

}  // namespace MainGame
