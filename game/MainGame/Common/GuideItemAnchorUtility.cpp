/*
 * Gives nodes the anchors that guides look for, and scrolls a list to such a node. EnsureAnchor
 * makes an anchor or revives one that ClearAnchor put out of use, and TryGetRegisteredAnchorId
 * gives an id only if the registry leads back to this very anchor. ScrollToCenter needs no anchor.
 */
#include "MainGame/Common/GuideItemAnchorUtility.h"

#include <algorithm>

#include "MainGame/Common/NodeSearch.h"
#include "ReZazeroveUI/Guide/GuideAnchor.h"
#include "core/Application.h"
#include "core/Children.h"
#include "ui/Interface.h"
#include "ui/Motion.h"

namespace MainGame::GuideItemAnchorUtility {

GuideAnchor* FindAnchor(Node* target) {
    return target ? target->Get<GuideAnchor>() : nullptr;
}

GuideAnchor* EnsureAnchor(Node* target, const std::string& anchorId) {
    if (!target || anchorId.empty()) {
        ClearAnchor(target);
        return nullptr;
    }
    auto& anchor = target->GetOrAdd<GuideAnchor>();
    anchor.autoRegister = true;
    anchor.SetAnchorId(anchorId);
    anchor.SetEnabled(true);
    return &anchor;
}

void ClearAnchor(Node* target) {
    GuideAnchor* anchor = FindAnchor(target);
    if (!anchor) return;
    // The component stays on the node, so EnsureAnchor has to enable it again.
    anchor->SetEnabled(false);
    anchor->SetAnchorId("");
}

std::optional<std::string> TryGetRegisteredAnchorId(Node* target) {
    const GuideAnchor* anchor = FindAnchor(target);
    if (!anchor || GuideAnchorRegistry::TryGet(anchor->id) != anchor) return {};
    return anchor->id;
}

bool ScrollToCenter(ScrollView* scrollView, Node* target, float seconds) {
    Node* content = scrollView ? scrollView->Content() : nullptr;
    if (!content || !target || !target->IsBelow(*content)) return false;
    // The sizes read below must count cells that were added just now.
    Application::Current().Service<Interface>().LayoutNow(*content);
    const float visible = scrollView->node.Size().y, hidden = content->Size().y - visible;
    if (hidden <= 0) return true;
    const float aboveBottom = BoxIn(*content, *target).Centre().y - content->Area().min.y;
    // With a view of 400 over content of 1000, a centre 700 above the bottom gives (700 - 200) /
    // 600 = 0.83; one at 100 falls below 0 and is held at the bottom.
    const float share = std::clamp((aboveBottom - visible / 2) / hidden, 0.f, 1.f);
    scrollView->Stop();
    Tweens::Current().Kill(*scrollView);
    if (seconds > 0)
        ScrollTo(*scrollView, {scrollView->Position().x, share}, seconds).SetEase(Ease::OutCubic);
    else
        scrollView->SetVertical(share);
    return true;
}

}  // namespace MainGame::GuideItemAnchorUtility
