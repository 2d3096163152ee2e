#pragma once
#include <map>
#include <optional>
#include <string>

#include "core/Component.h"

namespace engine {
class Label;
class TextLayout;
}  // namespace engine

namespace DebugConsoles {

// Stands beside a label and warns of faults in how its text is set, once a frame after all updates.
class TextOverlapDetector : public engine::Component {
public:
    float overlapTolerance = 0.5f;  // units by which neighbours may reach into each other
    bool logFallbackChanges = true;
    float reportIntervalSeconds = 1;  // between two lines about the same kind of finding

    DESCRIBE(TextOverlapDetector, Component, overlapTolerance, logFallbackChanges, reportIntervalSeconds)

protected:
    void OnCreated() override;
    void OnLateUpdate() override;

private:
    void CheckIntrusion(const engine::TextLayout& layout, const std::string& text);
    void CheckFallbacks(const engine::TextLayout& layout, const std::string& text);
    void Report(const std::string& kind, const std::string& detail);

    struct Finding {
        int hits = 0;
        double lastReportTime = 0;
    };
    engine::Ref<engine::Label> target;
    std::map<std::string, Finding> findings;
    std::optional<std::string> lastFallbackSignature;
};

// Plays the running story to its end at one step a frame, so that all its lines pass under a detector.
class TextOverlapFastClickDriver : public engine::Component {
public:
    void Begin();
    void WatchDialogue();  // puts a detector beside the text of the story's panel

    DESCRIBE(TextOverlapFastClickDriver, Component, Begin, WatchDialogue)
};

}  // namespace DebugConsoles
