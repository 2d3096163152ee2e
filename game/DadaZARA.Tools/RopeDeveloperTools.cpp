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
        // Figures of two worlds make no report, so each has a run of its own.
        if (autoCapture) Destroy(autoCapture->node);
        if (host->RunAutoCapture) {
            autoCapture = &node.AddChild("AutoCapture").Add<RopeDemoAutoCapture>();
            autoCapture->Bind(&world);
        }
        const RopeTubeRenderer* tube = host->Session()->looks.Tube(0);
        const RopeMaterial material = tube ? tube->Material() : host->ActiveMaterial();
        RopeRenderDiagnostics::ReportOnce("ContentPromote",
                                          {material.get(), host->DemoCamera(), host->KeyLight(), &node});
    }

    bool BoardEditActive() const override { return boardEdit && boardEdit->Active(); }

    DESCRIBE(RopeDeveloperTools, Component)

private:
    Ref<RopeDemoBootstrap> host;
    Ref<RopeDemoHud> hud;
    Ref<RopeBoardEditController> boardEdit;
    Ref<RopeDemoAutoCapture> autoCapture;
};

REGISTER(RopeDeveloperTools)

}  // namespace DadaZARA
