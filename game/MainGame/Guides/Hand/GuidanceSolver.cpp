/*
 * Works out the next single step towards a target from where the player is and which anchors are
 * registered now. It settles the scene first, then the page, then the node, and for each looks for
 * an anchor that leads there, going from the direct way to detours. It keeps no state, so the
 * caller asks again after each change, and a longer way comes about one step at a time.
 */
#include "MainGame/Guides/Hand/GuidanceSolver.h"

#include "MainGame/Guides/Hand/Guidance.h"
#include "ReZazerove/Guidance/GuideAnchorRegistry.h"
#include "ReZazerove/Tools/DebugLogger.h"
#include "core/Log.h"

namespace MainGame::GuidanceSolver {
namespace {
using enum SolveResultType;

constexpr const char *HubScene = "MainScene", *Town = "TownPanel";

// The reason goes to the log. A decision without an instruction keeps the default one, on which
// the runner waits for a way to appear.
struct Decision {
    std::string_view why;
    GuidanceInstruction instruction = {};
};

// Empty when nothing on the screen opens it.
std::string OpenerOf(AnchorSemanticType type, const std::string& target) {
    // The first match in the registry's order wins. An id may have no anchor behind it, hence the
    // check before its target is read.
    for (const std::string& id : GuideAnchorRegistry::GetAnchorsBySemantic(type))
        if (const IGuideAnchor* anchor = GuideAnchorRegistry::TryGet(id); anchor && anchor->OpenerTarget() == target)
            return id;
    return {};
}

Decision ToNode(const std::string& node) {
    // Scene and page are right by now, so without a node there is nothing left to tap.
    if (node.empty()) return {"no-target", {AtTarget}};
    if (!GuideAnchorRegistry::TryGet(node)) return {"node/not-registered"};
    return {"node/registered", {TargetNode, node, "guidance_hint_target"}};
}

// Most doors are in the town, whose own tab is there on every page of the hub.
Decision ToPage(const std::string& page, const Place& current) {
    if (const std::string opener = OpenerOf(AnchorSemanticType::PageOpener, page); !opener.empty())
        return {"page/direct-opener", {PageOpener, opener, "guidance_hint_open_page"}};
    const std::vector<std::string> closers = GuideAnchorRegistry::GetAnchorsBySemantic(AnchorSemanticType::Close);
    if (!closers.empty()) return {"page/close", {ClosePage, closers.front(), "guidance_hint_close_page"}};
    // On the town's page itself its tab would lead nowhere new, so it is left out and the result
    // is a wait. From the map, with no direct opener and nothing to close, the hand points at the
    // town's tab.
    const std::string town = current.page == Town ? "" : OpenerOf(AnchorSemanticType::PageOpener, Town);
    if (!town.empty()) return {"page/through-town", {PageOpener, town, "guidance_hint_open_page"}};
    return {"page/no-opener-no-close"};
}

Decision ToScene(const std::string& scene, const std::string& through, const Place& current) {
    if (const std::string opener = OpenerOf(AnchorSemanticType::SceneOpener, scene); !opener.empty())
        return {"scene/direct-opener", {SceneOpener, opener, "guidance_hint_enter_scene"}};
    // Once the page in between is open, pointing at its opener again would be no progress; its own
    // anchors should then offer the scene's opener.
    if (!through.empty() && through != current.page)
        if (const std::string opener = OpenerOf(AnchorSemanticType::PageOpener, through); !opener.empty())
            return {"scene/intermediate-panel", {PageOpener, opener, "guidance_hint_open_panel"}};
    // The last resort is the hub, unless the player is there already.
    if (current.scene != HubScene)
        if (const std::string opener = OpenerOf(AnchorSemanticType::SceneOpener, HubScene); !opener.empty())
            return {"scene/back-to-main", {SceneOpener, opener, "guidance_hint_back_to_main"}};
    return {"scene/no-opener"};
}

Decision Decide(const GuidanceTaskSO& task, const Place& current, const std::string& scene, const std::string& node) {
    // A page is compared only in the right scene, and a node is looked up only on the right page.
    // An empty scene or page sets no condition: a guidance with just a node goes straight to that
    // node.
    if (!scene.empty() && scene != current.scene) return ToScene(scene, task.intermediatePanel, current);
    if (!task.targetPage.empty() && task.targetPage != current.page) return ToPage(task.targetPage, current);
    return ToNode(node);
}

}  // namespace

GuidanceInstruction Solve(const GuidanceTaskSO& task, const Place& current, const std::string& node,
                          const std::string& overrideTargetScene) {
    // A scene worked out for this run takes precedence over the one written in the guidance.
    const std::string& scene = overrideTargetScene.empty() ? task.targetScene : overrideTargetScene;
    const auto [why, instruction] = Decide(task, current, scene, node);
    const auto shown = [](const std::string& text) { return NewPlatformDebugLog::Or(text, "<null>"); };
    Log::Info("[GuideTrace] Solve why={} scene={}/{} page={}/{} node='{}'(registered={}) -> {}@{}", why, current.scene,
              shown(scene), shown(current.page), shown(task.targetPage), shown(node),
              GuideAnchorRegistry::TryGet(node) != nullptr, EnumName(instruction.type),
              shown(instruction.targetAnchorId));
    return instruction;
}

}  // namespace MainGame::GuidanceSolver
