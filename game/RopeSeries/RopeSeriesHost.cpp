/*
 * Runs the pier's scene around the published rope levels. OnCreated sets their source before
 * anything loads; when the content workflow is ready, Resume asks for a level, and each promoted
 * world passes through Present. OnLateUpdate does the rest frame by frame: it shows or hides the
 * waiting sign, keeps the board clear of bar and panel, and notes a solved world by comparing it
 * with `solved`.
 */
#include "RopeSeries/RopeSeriesHost.h"

#include "DadaZARA.Scene/Hud/RopePublishedPlayerHud.h"
#include "DadaZARA.View/Pegboard/RopePegboard.h"
#include "DadaZARA.View/RopeCameraRig.h"
#include "MiniGames/MiniGames.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Panels/Panels.h"
#include "boot/GameServer.h"
#include "core/maths/Euler.h"
#include "graphics/scenery/Scenery.h"
#include "ui/Interface.h"

namespace RopeSeries {

using namespace DadaZARA;
using namespace ReZazerove;

REGISTER(RopeSeriesHost)

void RopeSeriesHost::OnCreated() {
    RopeDemoBootstrap::OnCreated();
    UsePublishedContent = true;
    // Resume chooses the level, so the base class must not load one by itself.
    PublishedAutoLoadOnStart = false;
    if (PublishedBaseUrl.empty())
        PublishedBaseUrl = Boot::GameServer::Current().Profile().httpUrl + "/files/series/" + ContentSeries;
}

// The way home is there also when a download outlasts the loading page.
void RopeSeriesHost::OnFirstFrame() {
    Panels::Show(PanelType::GamePanel);
}

// The town's sun stands at the upper left.
DirectionalLight* RopeSeriesHost::CreateKeyLight() {
    DirectionalLight* light = RopeDemoBootstrap::CreateKeyLight();
    light->node.SetRotation(Euler({58, 143, 0}));
    return light;
}

void RopeSeriesHost::SetupFloor() {
    DemoCamera()->clear = CameraClear::Depth;  // the scene has its own backdrop and board
}

void RopeSeriesHost::OnContentWorkflowReady() {
    hud = node.InSubtree<RopePublishedPlayerHud>();
    // Subscribed before Resume asks for a level, so that its world is dressed too.
    Session()->WorldPromoted.Add({this, &RopeSeriesHost::Present});
    Start(Resume());
}

// With 1 and 2 solved it asks for 3. With all 100 solved it asks for 101, and turns back to 1 only
// when the size of the series is known.
Task RopeSeriesHost::Resume() {
    while (published.IsPublishedCompleted(PublishedStartNumber)) ++PublishedStartNumber;
    published.LoadPublished(PublishedStartNumber);
    co_await Until([this] { return published.PublishedMaxNumber() > 0; });
    if (PublishedStartNumber > published.PublishedMaxNumber()) published.LoadPublished(PublishedStartNumber = 1);
}

void RopeSeriesHost::Present(RopeWorld& world) {
    pegboard->Dress(world);
    world.gestures.PointerFeedback.AddOnce({this, &RopeSeriesHost::OnPointerFeedback});
}

void RopeSeriesHost::OnPointerFeedback() {
    PlaySound("untie_rope.pop");
}

void RopeSeriesHost::OnLateUpdate() {
    if (waiting) waiting->SetActive(!World() && (!IsContentWorkflowReady() || published.IsPublishedLoading()));
    if (!IsContentWorkflowReady()) return;
    KeepBoardClear();
    // `solved` holds the world and not the number: a finished world is noted once, but a level
    // that is built anew can be noted again.
    if (World() && solved != World() && World()->AllRopesRetracted()) NoteSolved();
}

// The rig leaves more than this share of its room free above and below any board: that may lie behind bar and panel.
void RopeSeriesHost::KeepBoardClear() {
    constexpr float Spare = 0.05f;
    const GuiRect panel = hud->PanelRect();
    if (panel.width <= 0 || !topBar) return;
    const Interface& ui = Application::Current().Service<Interface>();
    const float barBottom = ui.ToScreen(*topBar, topBar->Area().min).y;
    // The panel's y counts from the top, the bar's from the bottom. On a screen 2400 high, with
    // the panel at 1900 and the bar's edge at 2200, 1700 lie between and 85 are spare: 415 are
    // reserved below and 115 above.
    const float panelTop = ui.Screen().y - panel.y, spare = Spare * (barBottom - panelTop);
    CameraRig()->SetViewportReservation(this, 0, panelTop - spare, 0, ui.Screen().y - barBottom - spare);
}

void RopeSeriesHost::NoteSolved() {
    solved = World();
    // An edited board has the number 0: it gets the sound but does not count.
    if (published.CurrentPublishedNumber() > 0) published.MarkPublishedCompleted();
    PlaySound("solved");
}

}  // namespace RopeSeries
