#pragma once
#include <string>

#include "ReZazerove/Engine.h"
#include "core/Event.h"

namespace MainGame {
using namespace ReZazerove;

enum class StoryOutcome {
    Ended,    // it was read to its end
    Aborted,  // its panel was closed before that
    Failed,   // it never began
};

// Shows one story at a time in the dialogue panel:
//
//     auto* stories = ServiceContainer::Find<IStoryPlaybackController>();
//     if (!stories || !stories->Play("初遇vad", {}, {this, &Venue::OnStoryOver})) GoOnWithoutIt();
class IStoryPlaybackController {
public:
    virtual ~IStoryPlaybackController() = default;
    virtual bool IsPlaying() const = 0;
    virtual const std::string& CurrentStoryId() const = 0;  // empty while none plays

    // False while another plays, and for a story that is missing or damaged. After true, `onDone` is called exactly
    // once, when the playback is over and has left the screen: the next story may be played from there.
    using Done = Delegate<void(StoryOutcome)>;
    virtual bool Play(const std::string& storyId, const std::string& savedStateJson = {}, Done onDone = {}) = 0;

    virtual void OnPanelClosed() = 0;  // from the dialogue panel, when it has left the screen
};

}  // namespace MainGame
