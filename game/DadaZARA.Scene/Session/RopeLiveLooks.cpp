/*
 * Reads and changes the looks of single ropes through the tube renderers of the session's current
 * world. Ids are looked up in the current layout and renderers in the world, with one index
 * serving both. The TrySet methods go through ChangeableTube, which refuses unless editing is
 * allowed and no request is running. Highlighting skips that gate and keeps its own state: the lit
 * rope and the handle scale to restore.
 */
#include "DadaZARA.Scene/Session/RopeLiveLooks.h"

#include "DadaZARA.Levels/Layout/Refusals.h"
#include "DadaZARA.Scene/Session/RopeRuntimeSession.h"
#include "DadaZARA.Scene/Session/RopeWorldLayouts.h"
#include "DadaZARA.View/RopeTubeRenderer.h"
#include "DadaZARA.View/RopeWorldView.h"

namespace DadaZARA {

constexpr float HighlightScale = 1.25f;

std::string RopeLiveLooks::GetRopeId(int index) const {
    const RopeLayoutV2* layout = session.CurrentLayout();
    return layout && index >= 0 && index < std::ssize(layout->Ropes) ? layout->Ropes[index].RopeId : "";
}

// Asks the renderer, not the layout, so a skin changed live is the one reported.
std::string RopeLiveLooks::GetRopeSkinId(int index) const {
    return Tube(index) ? Tube(index)->SkinId() : "";
}

// With no layout the loop does not start and the result is nullopt. The index holds only for the
// current layout, while the id is what callers should keep.
std::optional<int> RopeLiveLooks::TryGetRopeIndex(std::string_view ropeId) const {
    const RopeLayoutV2* layout = session.CurrentLayout();
    for (int i = 0; layout && i < std::ssize(layout->Ropes); ++i)
        if (layout->Ropes[i].RopeId == ropeId) return i;
    return std::nullopt;
}

RopeTubeRenderer* RopeLiveLooks::Tube(int index) const {
    const RopeWorld* world = session.CurrentWorld();
    return world ? RopeWorldLayouts::TubeOf(*world, index) : nullptr;
}

RopeContactShadow* RopeLiveLooks::CurrentContactShadow() const {
    const RopeWorld* world = session.CurrentWorld();
    return world ? &world->node.Get<RopeWorldView>()->EnsureContactShadow() : nullptr;
}

// The checks build on each other: the world must exist before the index is tested, and the index
// must name a rope before its tube is fetched. The reference is meant for immediate use, as it
// belongs to the current world.
RopeTubeRenderer& RopeLiveLooks::ChangeableTube(int index) const {
    Demand(session.EditingAllowed, "编辑/外观入口未授权（正式包/调试开关关闭）");
    Demand(!session.IsBusy(), "已有结构请求正在执行，拒绝即时外观修改");
    Demand(session.CurrentWorld(), "当前没有已接管的 World");
    Demand(session.CurrentWorld()->HasRope(index), "绳索引越界");
    Demand(Tube(index), "绳渲染器缺失");
    return *Tube(index);
}

bool RopeLiveLooks::TrySetRopeTint(int index, glm::vec4 tint, std::string& error) {
    return Passes(error, [&] { ChangeableTube(index).SetTint(tint, RopeRenderAssets::RopeSmoothness); });
}

bool RopeLiveLooks::TrySetRopeLook(int index, float lengthTiling, glm::vec4 emission, std::string& error) {
    return Passes(error, [&] { ChangeableTube(index).SetLook(lengthTiling, emission); });
}

bool RopeLiveLooks::TrySetRopeSkin(int index, const std::string& skinId, std::string& error) {
    return Passes(error, [&] {
        // A missing skin is not a refusal: the lambda returns normally, so the result is true
        // while `error` carries the notice.
        if (!RopeWorldLayouts::Dress(ChangeableTube(index), session.ResolveSkinCatalog(), skinId))
            error = "皮肤缺失，已回退保底材质（保留 id 供诊断）";
    });
}

void RopeLiveLooks::HighlightRope(std::string_view ropeId, bool on) {
    // Switching off clears the current highlight, whichever rope the id names.
    if (!on) return ClearHighlight();
    const auto index = TryGetRopeIndex(ropeId);
    if (!index) return;
    // Comes after the lookup, so an unknown id leaves the present highlight alone. It must come
    // before the scale is read: lighting the same rope twice would otherwise store the enlarged
    // scale and grow the handles to 1.25 * 1.25 = 1.5625.
    ClearHighlight();
    highlighted = *index;
    if (RopeTubeRenderer* tube = Tube(highlighted)) tube->SetHighlight(true);
    for (RopeHandle& handle : session.CurrentWorld()->Handles) {
        if (handle.RopeIndex != highlighted || !handle.Tr) continue;
        handleScale = handle.Tr->Scale();
        handle.Tr->SetScale(handleScale * HighlightScale);
    }
}

void RopeLiveLooks::ClearHighlight() {
    // Forgets the rope first, so the mark is gone even when there is no world left to restore, and
    // a second call does nothing.
    const int index = std::exchange(highlighted, -1);
    if (index < 0 || !session.CurrentWorld()) return;
    if (RopeTubeRenderer* tube = Tube(index)) tube->SetHighlight(false);
    for (RopeHandle& handle : session.CurrentWorld()->Handles)
        if (handle.RopeIndex == index && handle.Tr) handle.Tr->SetScale(handleScale);
}

}  // namespace DadaZARA
