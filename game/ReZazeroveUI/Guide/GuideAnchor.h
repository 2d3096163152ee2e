#pragma once
#include <string>

#include "ReZazerove/Guidance/GuideAnchorRegistry.h"
#include "ui/Element.h"

namespace ReZazerove {

// Lets tutorials and hints point at its node: <Button … GuideAnchor.id="BagPanel.close"
// GuideAnchor.semanticType="Close"/>. It is known while it is active. A tap on the node is reported before it takes
// effect, unless it meets a disabled control; it goes its way as it would without the anchor.
class GuideAnchor : public Element, public IGuideAnchor {
public:
    std::string id;
    AnchorSemanticType semanticType = AnchorSemanticType::None;
    std::string openerTarget;
    bool autoRegister = true;  // false: only SetAnchorId makes it known
    bool isChoice = false;     // it lies around several controls, and any of them will do
    Ref<Node> face;            // the part of it that says what a tap does; none: all of it

    std::string OwnerPanelKey;  // for those who look for anchors; nothing here reads it

    // For cells that show one thing after another; empty for none.
    void SetAnchorId(const std::string& value);
    void ManualRegister(const std::string& value);  // the same, but an empty id is a mistake
    void NotifyClicked() { GuideAnchorRegistry::NotifyClicked(std::string(id)); }

    const std::string& AnchorId() const override { return id; }
    AnchorSemanticType SemanticType() const override { return semanticType; }
    const std::string& OpenerTarget() const override { return openerTarget; }
    Node& Target() override { return node; }
    bool TryInvokeTarget() override;  // of a choice, the one nearest to the finger

    void OnClickSeen(PointerEvent&) override;
    DESCRIBE(GuideAnchor, Element, id, semanticType, openerTarget, autoRegister, isChoice, face)

protected:
    void OnEnabled() override;
    void OnDisabled() override;

private:
    Node* ControlAtFinger() const;
};

}  // namespace ReZazerove
