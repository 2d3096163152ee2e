/*
 * Decides what stands in for an empty list, going by how far its parts have arrived. Show keeps
 * the parts and hooks Update to their arrivalChanged, so the face follows them without another
 * Show, while isEmpty stays as the last Show said. The retry button and MustWait both ask through
 * AskAgain.
 */
#include "MainGame/Common/ListFace.h"

#include <algorithm>

#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Application.h"
#include "core/reflection/Template.h"
#include "ui/widgets/Pieces.h"

namespace MainGame {

void ListFace::Show(std::vector<Arriving*> itsParts, bool isNowEmpty) {
    parts = std::move(itsParts);
    isEmpty = isNowEmpty;
    for (Arriving* part : parts) part->arrivalChanged.AddOnce({this, &ListFace::Update});
    Update();
}

// The worst part speaks for all: one late and one on its way make Late. With no parts it is There.
Arrival ListFace::Where() const {
    const auto isAnyPart = [this](Arrival where) {
        return std::ranges::any_of(parts, [where](const Arriving* part) { return part->Where() == where; });
    };
    return isAnyPart(Arrival::Late) ? Arrival::Late : isAnyPart(Arrival::OnItsWay) ? Arrival::OnItsWay : Arrival::There;
}

void ListFace::Update() {
    const Arrival where = Where();
    const bool waits = isEmpty && where == Arrival::OnItsWay, isLate = isEmpty && where == Arrival::Late;
    if (waits && !sign) {
        sign = &node.AddChild("waiting", Node::Shape::Rectangle).Add<WaitingSign>().node;
        sign->SetSize(glm::vec2(WaitingSign::PageSize));
    }
    if (isLate && !late) {
        late = &Application::Current().Service<Templates>().Screen("MainGame/Common/ListIsLate")->Instantiate(node);
        late->FindDeep("retry")->Get<Button>()->clicked.Add({this, &ListFace::AskAgain});
    }
    // Children other than the two signs are the words for an empty list. If the list has rows, all
    // three conditions are false and every child is hidden.
    for (Node* child : node.Children())
        child->SetActive(child == sign.Get()   ? waits
                         : child == late.Get() ? isLate
                                               : isEmpty && where == Arrival::There);
}

bool ListFace::MustWait() {
    // Rows that are there already are enough to go on with, even while a part is still arriving.
    if (!isEmpty || Where() == Arrival::There) return false;
    AskAgain();
    Toast("操作进行中");
    return true;
}

void ListFace::AskAgain() {
    for (Arriving* part : parts)
        if (part->Where() != Arrival::There) part->AskFor();
}

REGISTER(ListFace)

}  // namespace MainGame
