/*
 * Puts a demo host into a test stage and offers short steps to load levels, wait for the session
 * and begin moves. Open comes first, as the other steps reach through the session that it waits
 * for. Each wait ends after 30 frames at most, so a stuck load cannot hang a test.
 */
#pragma once
#include <gmock/gmock.h>

#include "DadaZARA.Levels/Book/TestLevels.h"
#include "DadaZARA.Scene/Host/RopeDemoBootstrap.h"
#include "DadaZARA.Scene/RopeDemoDebugGate.h"
#include "core/Log.h"
#include "testing/Stage.h"

namespace DadaZARA {

// For tests: a host in a developer's run, without a display and with nothing to download.
struct TestScene : engine::Stage, engine::Object {
    engine::LogCapture log;
    RopeDemoBootstrap& host = Scene().AddChild("host").Add<RopeDemoBootstrap>();
    int promotions = 0;
    std::vector<std::string> errors;
    std::string error;

    TestScene() { ReZazerove::Development::Current().on = true; }

    // Until the default tangle stands, or whatever the host has been told to begin with.
    RopeRuntimeSession& Open() {
        for (int frames = 0; frames < 30 && !host.Session(); ++frames) Frame();
        Finish();
        // Subscribed after the opening world has settled, so `promotions` starts from zero for
        // what the test itself requests.
        Session().WorldPromoted.Add({this, [this](RopeWorld&) { ++promotions; }});
        Session().ErrorReported.Add({this, [this](const std::string& text) { errors.push_back(text); }});
        return Session();
    }
    RopeRuntimeSession& Session() { return *host.Session(); }
    RopeWorld& World() { return *host.World(); }

    void Finish() {
        for (int frames = 0; frames < 30 && Session().IsBusy(); ++frames) Frame();
    }
    bool Request(const RopeBookLevel& level, const RopeApplyOptions& options = {}) {
        return Session().RequestApply({level.Board}, level.Layout, options);
    }
    RopeWorld& Show(int level) {
        // A refused request fails the test but does not end it; the world returned is then the
        // host's current one.
        EXPECT_TRUE(Request(BookLevel(level))) << Session().LastError;
        Finish();
        return World();
    }
    int Worlds() {
        int count = 0;
        Scene().EachInSubtree<RopeWorld>([&](RopeWorld&) { ++count; });
        return count;
    }
    void BeginMove(const RopeSolutionStep& step) {
        // Placement works by index, so the step's rope id is translated first; it must be known to
        // the session. One frame follows, which begins the move without waiting for its end.
        const int rope = *Session().looks.TryGetRopeIndex(step.RopeId);
        EXPECT_TRUE(World().placement.TryMoveHandleToSocket(rope, step.IsStart, step.TargetSocketId, {}, error))
            << error;
        Frame();
    }
};

}  // namespace DadaZARA
