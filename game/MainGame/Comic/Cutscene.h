#pragma once
#include <memory>

#include "MainGame/MainGame.h"
#include "assets/Operation.h"

namespace engine {
class Timeline;
}
namespace ReZazerove {
struct BgmTrackSO;
}

// A cut-scene is a screen of content/screens/Cutscenes that brings its own canvas. Either a timeline plays it, or it is
// a comic that the player reads at his own pace.
namespace MainGame {

// What the host of a comic knows of it. Each event is raised once at most.
class IMangaSequencePresenter {
public:
    virtual ~IMangaSequencePresenter() = default;
    virtual bool IsFinished() const = 0;
    Event<> Finished;  // before the comic's nodes go
};
class IMangaCloseTransition {
public:
    virtual ~IMangaCloseTransition() = default;
    // The comic is about to fade out, and waits for `ready`: until the view behind it stands.
    Event<const Delegate<void()>& /* ready */> Closing;
};

// The timeline that plays this cut-scene; none in a comic. Those of an animator are small movements, and don't count.
Timeline* FindDirector(const Node& cutscene);

// A cut-scene from its load to its end. It waits unseen until it is whole; its host says when it comes, and lets it go.
class CutsceneShow : public Object {
public:
    explicit CutsceneShow(std::string_view host) : host(host) {}  // for the log

    Event<std::string_view /* why */> Ended;

    void Load(const AssetReference<Template>& cutscene);  // not again what is on its way or there
    const AssetHandle<Template>& File() const { return file; }
    TaskOf<bool> Enter();  // on the screen, with its pictures; false when it cannot be loaded
    Node* Scene() const { return scene.Get(); }
    bool Begin();  // false when there is nothing in it that plays
    void Release();
    Ref<Node> TakeStage();  // with the last picture, for whoever lets that go

private:
    void Build(const Operation&);

    std::string host;
    AssetHandle<Template> file;
    Ref<Node> stage, scene;
};

// The music that a cut-scene has taken over, until it gives it back.
class CutsceneMusic {
public:
    // Plays the track from its start; without one, the present music pauses. False when there is no audio manager.
    bool TakeOver(const std::shared_ptr<const BgmTrackSO>& track);
    bool Restore();  // false when nothing was taken

private:
    int bgmOverrideToken = 0, bgmPauseToken = 0;
};

}  // namespace MainGame
