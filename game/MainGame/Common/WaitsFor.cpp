#include "MainGame/Common/WaitsFor.h"

#include <algorithm>
#include <map>
#include <optional>
#include <utility>

#include "MainGame/Core/DataService.h"
#include "core/Application.h"
#include "ui/Canvas.h"
#include "ui/widgets/Pieces.h"

namespace MainGame {
namespace {

constexpr double SignAfter = 0.5;  // seconds since the tap
constexpr float Faded = 0.6f;      // a button that has no grey picture

class WaitingButton;

// For each command the button that was pressed for it last; maybe long before it, as a film came first. If that one has
// gone with its window, another takes its place.
struct PressedButtons {
    std::map<std::pair<const CommandSlots*, std::string>, Ref<WaitingButton>> latest;
};

class WaitingButton : public CanvasGroup {
public:
    void Bind(Button& itsButton, CommandSlots& itsSlots, const std::string& itsWhom, Alike others) {
        if (slots && slots != &itsSlots) slots->changed.Remove({this, &WaitingButton::Update});
        button = &itsButton;
        slots = &itsSlots;
        whom = itsWhom;
        alike = others;
        button->clicked.AddOnce({this, &WaitingButton::OnPressed});
        slots->changed.AddOnce({this, &WaitingButton::Update});
        Update();
    }

    DESCRIBE(WaitingButton, CanvasGroup)

private:
    void OnPressed() {
        const Ref<WaitingButton> before = std::exchange(Latest(), this);
        if (before) before->Update();  // its command may have begun before this is heard
        Update();
    }

    Ref<WaitingButton>& Latest() const {
        return Application::Current().Service<PressedButtons>().latest[{slots, whom}];
    }

    void Update() {
        const std::optional<double> since = slots->BusySince(whom);
        const bool waits = since || (alike == Alike::WaitToo && slots->IsAnyBusy());
        SetInteractable(!waits);
        SetAlpha(waits && button->disabledSprite.empty() ? Faded : 1);
        const bool isShownElsewhere = Latest() && Latest()->node.ActiveInTree();
        if (since && !isShownElsewhere && node.ActiveInTree()) Latest() = this;
        const bool isMine = since && Latest() == this;
        if (isMine && !sign) sign = &MakeSign();
        if (!sign) return;
        if (isMine) {
            PlaceSign();
            sign->Get<WaitingSign>()->showsAfter =
                static_cast<float>(std::max(0.0, *since + SignAfter - Now(Clock::Real)));
        }
        sign->Get<CanvasGroup>()->ignoresParents = Alpha() < 1;  // it does not fade with its button
        sign->SetActive(isMine);
    }

    Node& MakeSign() const {
        Node& made = node.AddChild("waiting", Node::Shape::Rectangle);
        made.SetActive(false);
        made.Add<WaitingSign>();
        made.Add<CanvasGroup>();
        return made;
    }

    // Where it covers no words: before them, or at the upper right corner of a button that has no room.
    void PlaceSign() const {
        constexpr float Size = WaitingSign::ButtonSize, Around = 8, FromEdge = 28;
        const Label* words = button->FaceLabel();
        const auto isSign = [](const Node* child) { return child->Get<WaitingSign>() != nullptr; };
        const bool isPlain =
            words && !button->FaceIcon() && std::ranges::count_if(node.Children(), std::not_fn(isSign)) == 1;
        const float before = isPlain ? (node.Size().x - words->node.Size().x) / 2 : 0;
        const bool hasRoom = before > Size + 2 * Around;
        const glm::vec2 anchor = hasRoom ? glm::vec2(0, 0.5f) : glm::vec2(1);
        const glm::vec2 place =
            hasRoom ? glm::vec2(std::min(before / 2, FromEdge + Size / 2), 4) : glm::vec2(-Size / 4);
        sign->SetLayout({.anchorMin = anchor, .anchorMax = anchor, .position = place, .size = glm::vec2(Size)});
    }

    Ref<Button> button;
    CommandSlots* slots = nullptr;  // of a service, which outlives the screen
    std::string whom;
    Alike alike = Alike::MayBePressed;
    Ref<Node> sign;
};

}  // namespace

void WaitsFor(Button& button, CommandSlots& slots, const std::string& whom, Alike others) {
    button.node.GetOrAdd<WaitingButton>().Bind(button, slots, whom, others);
}

}  // namespace MainGame
