/*
 * Flicks rope ends to sockets in a handful of frames and expects each to land, at even, uneven and
 * halting frame rates. Every pairing of flick and pace gets its own stage, sandbox and finger, so
 * nothing carries over. The frame lambda hands the finger its events, lets the gestures take input
 * and then advances the world, in that order. On top of it, expectToLand plays one whole drag and
 * waits for its outcome.
 */
#include <gtest/gtest.h>

#include "DadaZARA.Levels/Book/TestLevels.h"
#include "DadaZARA.Levels/Making/RopeGenerationSandbox.h"
#include "core/maths/Random.h"
#include "testing/Stage.h"

namespace DadaZARA {
namespace {

// Plays the view for the world: it supplies the pointer events and keeps the reason last shown
// with a candidate. An empty sign means that no reason is showing.
struct Finger : engine::Object, RopeView {
    std::vector<RopePointerEvent> events;
    std::string_view sign;
    // Copies without clearing, so a frame in which the finger does nothing has to set an empty
    // list.
    void CollectPointerEvents(std::vector<RopePointerEvent>& into) override { into = events; }
    void ShowCandidate(Vec3, Ring, std::string_view reason) override { sign = reason; }
    void HideCandidate() override { sign = {}; }
};

// Each rope catches on others, or still lies in too long a bend when its end arrives. A patient finger can place it.
TEST(FlickedEnds, LandWhereOneThatIsHeldThereDoes) {
    const struct {
        int level, rope;
        bool isStart;
        std::string socket, partnerSocket = "";  // the other end's, if it has been flicked there before
    } flicks[] = {{3, 2, false, "m:3:-4"},
                  {60, 5, false, "m:5:-6"},
                  {120, 0, false, "m:4:3"},
                  {150, 3, true, "m:-3:6"},
                  {39, 4, false, "m:2:-6", "m:-2:4"}};
    // Frame times in seconds. The last number is the chance that a frame takes 0.2 s instead of a
    // time from the range.
    const struct {
        const char* name;
        float shortest, longest, hitches;
    } paces[] = {{"60", 1 / 60.0f, 1 / 60.0f, 0},
                 {"30", 1 / 30.0f, 1 / 30.0f, 0},
                 {"busy", 1 / 30.0f, 0.2f, 0},
                 {"hitches", 1 / 60.0f, 1 / 60.0f, 0.1f}};
    for (const auto& flick : flicks)
        for (const auto& pace : paces) {
            engine::Stage stage;
            std::string error;
            const RopeBookLevel level = BookLevel(flick.level);
            const auto sandbox = RopeGenerationSandbox::TryCreate(
                level.Board, level.Layout, {.attachmentDepth = RopeBookLevel::AttachmentDepth}, error);
            ASSERT_TRUE(sandbox) << error;
            RopeWorld& world = *sandbox->World;
            Finger finger;
            world.SetView(engine::Ref(&finger));

            // Seeded anew for each case, so a failing one repeats with the same frame times.
            engine::Random random(1);
            const auto frame = [&](std::vector<RopePointerEvent> events) {
                finger.events = std::move(events);
                world.gestures.UpdateInput();
                world.TickContentReplay(random.Chance(pace.hitches) ? 0.2f : random.Real(pace.shortest, pace.longest));
            };
            const auto expectToLand = [&](bool isStart, const std::string& socket) {
                const RopeHandle& end = *world.Handles.FindHandle(flick.rope, isStart);
                const Vec3 place = world.binding.PlaceOf(*world.binding.FindSocket(socket));
                // The finger aims at the point DragLift above the socket, not at the socket
                // itself.
                const Vec2 from = *world.screen.Cam->ToScreen(end.Pin),
                           to = *world.screen.Cam->ToScreen(place + Up * world.Settings().DragLift);
                frame({{0, RopePointerPhase::Down, from}});
                // With the press and the release, the whole flick takes five frames, about 83 ms
                // at 60 a second.
                for (const float part : {0.3f, 0.7f, 1.0f})
                    frame({{0, RopePointerPhase::Move, glm::mix(from, to, part)}});
                frame({{0, RopePointerPhase::Up, to}});
                // The drag can outlast the release, so empty frames follow until it is over, at
                // most 300 of them: five seconds at 60 a second.
                for (int i = 0; i < 300 && world.gestures.IsPointerDragging(); ++i) {
                    frame({});
                    EXPECT_EQ(finger.sign, "") << "it may still land";
                }
                EXPECT_EQ(end.SocketId, socket)
                    << "level " << flick.level << ", " << pace.name << ": " << world.gestures.LastCancelReason;
            };
            if (!flick.partnerSocket.empty()) {
                expectToLand(!flick.isStart, flick.partnerSocket);
                // Gives the rope time to calm down after its first end has landed, before the
                // other one is flicked.
                for (int i = 0; i < 60; ++i) frame({});
            }
            expectToLand(flick.isStart, flick.socket);
        }
}

}  // namespace
}  // namespace DadaZARA
