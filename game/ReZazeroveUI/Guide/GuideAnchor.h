#pragma once
#include <string>

#include "ReZazerove/GuideAnchorRegistry.h"
#include "ui/Element.h"

namespace ReZazerove {

// Lets tutorials and hints point at its node: <Button … GuideAnchor.id="BagPanel.close"
// GuideAnchor.semanticType="Close"/>. It is known while it is active. Taps on the node are reported; they reach the
// node as they would without it.
class GuideAnchor : public Element, public IGuideAnchor {
public:
    std::string id;
    AnchorSemanticType semanticType = AnchorSemanticType::None;
    std::string openerTarget;
    bool autoRegister = true;  // false: only SetAnchorId makes it known

    // For cells that show one thing after another; empty for none.
    void SetAnchorId(const std::string& value);

    const std::string& AnchorId() const override { return id; }
    AnchorSemanticType SemanticType() const override { return semanticType; }
    const std::string& OpenerTarget() const override { return openerTarget; }
    Node& Target() override { return node; }
    bool TryInvokeTarget() override;

    // Takes taps only where something on the node does, so that it never keeps one from those above.
    uint8_t Handles() const override;
    void OnClick(PointerEvent&) override { GuideAnchorRegistry::NotifyClicked(id); }
    DESCRIBE(GuideAnchor, Element, id, semanticType, openerTarget, autoRegister)

protected:
    void OnEnabled() override;
    void OnDisabled() override;
};

}  // namespace ReZazerove
