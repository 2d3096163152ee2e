#include "DadaZARA.Scene/Host/RopeDemoBootstrap.h"
#include "DadaZARA.Tools/Diagnostics/RopeDemoAutoCapture.h"
#include "DadaZARA.Tools/Diagnostics/RopeRenderDiagnostics.h"
#include "DadaZARA.Tools/Editor/RopeBoardEditController.h"
#include "DadaZARA.Tools/Shell/RopeDemoHud.h"
#include "DadaZARA.View/RopeTubeRenderer.h"

namespace DadaZARA {

using namespace engine;

// Gives a rope scene whose gate is open its shell and its board editor, and each new world to them and to the reports.
class RopeDeveloperTools : public Component, public IRopeDeveloperTools {
public:
    void Attach(RopeDemoBootstrap& to) override {
        host = &to;
        hud = &node.AddChild("DemoHud").Add<RopeDemoHud>();
        hud->Bind(nullptr, &to);
        hud->BindSession(to.Session());
        boardEdit = &node.AddChild("BoardEditController").Add<RopeBoardEditController>();
        boardEdit->Bind(to.Session(), hud.Get());
        hud->BindBoardEdit(boardEdit.Get());
    }

    void OnWorldPromoted(RopeWorld& world) override {
        hud->RebindWorld(&world);
        if (!autoCapture || !autoCapture->HasReported()) StartAutoCapture(world);
        const RopeTubeRenderer* tube = host->Session()->looks.Tube(0);
        const RopeMaterial material = tube ? tube->Material() : host->ActiveMaterial();
        RopeRenderDiagnostics::ReportOnce("ContentPromote",
                                          {material.get(), host->DemoCamera(), host->KeyLight(), &node});
    }

    bool BoardEditActive() const override { return boardEdit && boardEdit->Active(); }

    DESCRIBE(RopeDeveloperTools, Component)

private:
    // Figures of two worlds make no report, so a run that has not come to its end begins anew.
    void StartAutoCapture(RopeWorld& world) {
        if (autoCapture) Destroy(autoCapture->node);
        if (!host->RunAutoCapture) return;
        autoCapture = &node.AddChild("AutoCapture").Add<RopeDemoAutoCapture>();
        autoCapture->Bind(&world);
    }

    Ref<RopeDemoBootstrap> host;
    Ref<RopeDemoHud> hud;
    Ref<RopeBoardEditController> boardEdit;
    Ref<RopeDemoAutoCapture> autoCapture;
};

REGISTER(RopeDeveloperTools)

}  // namespace DadaZARA
