#pragma once
#include <string_view>

namespace ReZazerove {
class IStoryModule;
}

// The story module runs one story at a time, and keeps it after its screen has gone.
namespace MainGame::StorySessionCleanup {

// Somebody still plays or replays the module's story.
bool IsHeldByLivePlayer(const ReZazerove::IStoryModule* storyModule);
// Stops a story that nobody holds, without announcing an end. The texts are for the log.
bool TryClearStaleSession(std::string_view caller, std::string_view reason);

}  // namespace MainGame::StorySessionCleanup
