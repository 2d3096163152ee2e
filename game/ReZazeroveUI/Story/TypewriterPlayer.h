#pragma once
#include "ReZazerove/Engine.h"
#include "core/Event.h"
#include "core/OwnTask.h"
#include "ui/widgets/Label.h"

namespace ReZazerove {

// Lets a text appear character by character, as somebody speaks it. It runs while its host does.
class TypewriterPlayer {
public:
    explicit TypewriterPlayer(Component& host) : host(&host) {}

    // Begins anew with the label's present text, at `from`. Without a rate the text is there at once. `onFrame` is
    // called whenever more appears.
    void Play(Label* target, float charsPerSecond, int from = 0, Delegate<void()> onFrame = {});
    void Skip();    // shows the rest, if it is still typing
    void Cancel();  // leaves the text as far as it has come

    bool IsTyping() const { return routine.Running(); }
    const TaskHandle& Running() const { return routine; }  // to wait for the end

private:
    static Task Reveal(Ref<Label> target, double charsPerSecond, double shown, Delegate<void()> onFrame);

    Ref<Component> host;
    Ref<Label> target;
    OwnTask routine;
};

}  // namespace ReZazerove
