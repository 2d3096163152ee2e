#pragma once
#include "DadaZARA.Scene/Host/RopeDemoBootstrap.h"

namespace DadaZARA {
class RopePegboard;
class RopePublishedPlayerHud;
}  // namespace DadaZARA

namespace RopeSeries {

// The pier, where the numbered rope levels are played for their own sake: no clock, no energy, no reward. It fetches
// them from the game's own server, begins with the first that is unsolved on this phone, and notes each that is solved.
class RopeSeriesHost : public DadaZARA::RopeDemoBootstrap {
public:
    DESCRIBE(RopeSeriesHost, DadaZARA::RopeDemoBootstrap, pegboard, topBar, waiting)

protected:
    // The default tangle is only for those who can get no level.
    bool ApplyInitialContentOnStart() const override { return IsContentWorkflowReady(); }
    engine::DirectionalLight* CreateKeyLight() override;
    void SetupFloor() override;
    void OnContentWorkflowReady() override;
    void OnCreated() override;
    void OnFirstFrame() override;
    void OnLateUpdate() override;

private:
    engine::Task Resume();
    void Present(DadaZARA::RopeWorld& world);
    void OnPointerFeedback();
    void KeepBoardClear();
    void NoteSolved();

    engine::Ref<DadaZARA::RopePegboard> pegboard;
    engine::Ref<engine::Node> topBar;   // the board stays below it
    engine::Ref<engine::Node> waiting;  // in the place of the first board, until that has come
    engine::Ref<DadaZARA::RopePublishedPlayerHud> hud;
    engine::Ref<DadaZARA::RopeWorld> solved;
};

}  // namespace RopeSeries
