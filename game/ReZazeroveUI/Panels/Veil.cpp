#include "ReZazeroveUI/Panels/Veil.h"

#include <algorithm>
#include <optional>
#include <ranges>
#include <utility>

#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Panels/AbstractBasePanel.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Application.h"
#include "ui/Graphic.h"
#include "ui/Interface.h"
#include "ui/widgets/Image.h"
#include "ui/widgets/Pieces.h"

namespace ReZazerove {

// For whoever is to darken the screen next, while he is on his way.
class WaitInTheDark {
public:
    void Begin(std::function<bool()> isNextComing) {
        isComing = std::move(isNextComing);
        waited = missed = 0;
    }
    void End() { isComing = {}; }
    void Step(double seconds);
    bool IsOn() const { return isComing != nullptr; }
    bool IsLong() const { return IsOn() && waited > Short; }

private:
    static constexpr double Short = 2, Longest = 15;
    static constexpr double LongestGap = 0.25;  // nobody is on his way while the server is told of the last

    std::function<bool()> isComing;
    double waited = 0, missed = 0;  // seconds: in all, and since nobody is on his way
};

void WaitInTheDark::Step(double seconds) {
    if (!IsOn()) return;
    waited += seconds;
    missed = isComing() ? 0 : missed + seconds;
    // Who touches the page after a while has something else in mind.
    const bool isTouched = IsLong() && !Application::Current().Service<Interface>().pointers.All().empty();
    if (isTouched || waited > Longest || missed > LongestGap) End();
}

// The one dark between scenes. It keeps the page behind the windows equally dark, however many there are and while one
// follows another: from above, each veil adds only what those before it lack, and so does the dusk, which lies below
// them all. It fades once the last has gone. A story or a tutorial has darkened the open windows, too. When it hands
// its dark over, the dusk lies above those until it has faded. Whatever opens next comes above it:
//
//     page   window that was there   dusk   window that follows
class Dusk : public Component {
public:
    static Dusk& In(Node& layer);
    void TakeOver(Color color, std::function<bool()> isNextComing);
    float GiveWay(Color color);
    DESCRIBE(Dusk, Component)

protected:
    void OnLateUpdate() override;

private:
    void Spread(float fade);  // by how much of the whole
    float Darken(float light, const Veil* above, float fade);
    void Clear() { begun = dark = 0, wait.End(), node.Get<Image>()->SetAlpha(0); }

    float dark = 0;              // here, with all that lies above
    float begun = 0, faded = 0;  // how dark it was when the fade began, and how much of that is over
    WaitInTheDark wait;
    Ref<Node> sign;  // of a long one
};

Dusk& Dusk::In(Node& layer) {
    constexpr const char* Name = "dusk";
    if (Node* known = layer.Find(Name)) return *known->Get<Dusk>();
    Node& node = layer.AddChild(Name, Node::Shape::Rectangle);
    node.Stretch();
    auto& dark = node.Add<Image>();
    dark.hit = false;  // who taps the page once the last window has gone means the page
    dark.SetAlpha(0);
    auto& dusk = node.Add<Dusk>();
    dusk.sign = &node.AddChild("waiting", Node::Shape::Rectangle);
    dusk.sign->SetLayout({.size = glm::vec2(WaitingSign::PageSize)});
    dusk.sign->Add<WaitingSign>().showsAfter = 0;
    dusk.sign->SetActive(false);
    return dusk;
}

void Dusk::OnLateUpdate() {
    constexpr double FadeSeconds = 0.3;
    const double seconds = Application::Current().clocks.Delta(Clock::Unscaled);
    wait.Step(seconds);
    sign->SetActive(wait.IsLong());
    for (const Node* window : node.Parent()->Children())
        if (Veil* veil = window->Active() && window->Get<AbstractBasePanel>() ? Veil::Of(*window) : nullptr)
            veil->Move();
    Spread(wait.IsOn() ? 0 : static_cast<float>(seconds / FadeSeconds));
}

static float Lacks(float light, float wanted) {
    return std::max(0.0f, 1 - (1 - wanted) / light);
}

void Dusk::Spread(float fade) {
    float light = 1;  // that comes through from below
    const Veil* lowest = nullptr;
    bool isSeen = false;
    for (const Node* part : node.Parent()->Children() | std::views::reverse) {
        if (part == &node) light *= 1 - Darken(light, lowest, fade), isSeen = true;
        const auto* panel = part->Active() ? part->Get<AbstractBasePanel>() : nullptr;
        if (!panel) continue;
        const Veil* veil = Veil::Of(*part);
        if (!veil) {  // a whole page, which hides what lies below
            if (!isSeen && !panel->IsPlayingAnimation()) Clear();
            break;
        }
        const auto* group = part->Get<CanvasGroup>();
        const float alpha = Lacks(light, veil->wanted);
        veil->node.Get<Graphic>()->SetAlpha(alpha);
        light *= 1 - alpha * (group ? group->Alpha() : 1);
        lowest = veil;
    }
    auto& image = *node.Get<Image>();
    if (!lowest || image.color.alpha > 0) return;
    image.SetColor(lowest->node.Get<Graphic>()->color.WithAlpha(0));
    const int window = lowest->node.Parent()->Place(), own = node.Place();
    if (own + 1 != window) node.SetPlace(own < window ? window - 1 : window);
}

float Dusk::Darken(float light, const Veil* above, float fade) {
    const float wanted = above ? above->darkness : 0;
    if (above) wait.End();
    if (dark <= wanted) {
        begun = dark = std::max(dark, std::min(1 - light, wanted));
        faded = 0;
    } else {
        faded = std::min(faded + fade, 1.0f);
        dark = std::max(begun * (1 - faded * faded), wanted);  // slowly at first: who follows at once finds it dark
    }
    const float alpha = Lacks(light, dark);
    node.Get<Image>()->SetAlpha(alpha);
    return alpha;
}

void Dusk::TakeOver(Color color, std::function<bool()> isNextComing) {
    auto& image = *node.Get<Image>();
    begun = dark = std::max(image.color.alpha > 0 ? dark : 0, static_cast<float>(color.alpha) / 255);
    faded = 0;
    wait.Begin(std::move(isNextComing));
    image.SetColor(color);
    node.SetPlace(-1);
    // What the same tap has opened or closed is on its way, and was not darkened.
    const auto isOnItsWay = [](const Node& window) {
        const auto* panel = window.Get<AbstractBasePanel>();
        return !window.Active() || (panel && panel->IsPlayingAnimation());
    };
    int place = node.Place();
    while (place > 0 && isOnItsWay(*node.Parent()->Children()[place - 1])) --place;
    node.SetPlace(place);
    Spread(0);
}

float Dusk::GiveWay(Color color) {
    wait.End();
    if (node.Get<Image>()->color.alpha == 0) return 0;
    const float wanted = static_cast<float>(color.alpha) / 255, share = dark < wanted ? dark / wanted : 1;
    begun = dark = Lacks(1 - wanted, dark);
    faded = 0;
    Spread(0);
    return share;
}

void Veil::TakeOver(Color dark, std::function<bool()> isNextComing) {
    Dusk::In(UIManager::Instance()->WindowLayer()).TakeOver(dark, std::move(isNextComing));
}

float Veil::GiveWay(Color dark) {
    return Dusk::In(UIManager::Instance()->WindowLayer()).GiveWay(dark);
}

Veil* Veil::Of(const Node& window) {
    for (const Node* child : window.Children())
        if (auto* veil = child->Get<Veil>(); veil && veil->darkness < 1) return veil;
    return nullptr;
}

void Veil::OnCreated() {
    auto& dark = *node.Get<Graphic>();
    darkness = static_cast<float>(dark.color.alpha) / 255;
    dark.SetAlpha(0);  // a window that opens late in a frame is drawn once before it moves
    const auto* board = node.Parent()->InSubtree<Board>();
    hasAwning = board && !board->awning.empty();
}

bool Veil::IsOutdone(const Node& window) const {
    const auto windows = window.Parent()->Children();
    return std::any_of(std::ranges::find(windows, &window) + 1, windows.end(), [](const Node* other) {
        const auto* panel = other->Active() ? other->Get<AbstractBasePanel>() : nullptr;
        if (!panel || panel->State() == PanelState::Started) return false;  // on its way out
        return std::ranges::any_of(other->Children(), [](const Node* child) {
            const auto* veil = child->Get<Veil>();
            return veil && veil->hasAwning;
        });
    });
}

void Veil::OnLateUpdate() {
    const auto* panel = node.InAncestors<AbstractBasePanel>();
    if (panel && panel->Layer() == UILayerType::Window && Of(panel->node) == this)
        return void(Dusk::In(*panel->node.Parent()));  // which moves it with the others
    Move();
    node.Get<Graphic>()->SetAlpha(wanted);
}

void Veil::Move() {
    const auto* panel = node.InAncestors<AbstractBasePanel>();
    const bool moves = panel && panel->IsPlayingAnimation(), leaves = panel && panel->State() == PanelState::Started;
    const bool isWindow = panel && panel->Layer() == UILayerType::Window;
    const bool begins = !std::exchange(panelMoved, moves) && moves;
    if (moves && !leaves) sight = 1;  // above all others
    if (begins && speaks && sight > 0 && isWindow) PlayUISound(leaves ? "close" : "open");
    std::optional<float> shown;
    if (moves)
        for (const Node* sibling : node.Parent()->Children())
            if (const auto* board = sibling->Active() ? sibling->Get<CanvasGroup>() : nullptr)
                shown = std::max(shown.value_or(0), board->Alpha());
    wanted = darkness * std::min(shown.value_or(1), 1.0f);
    if (panel && hasAwning) Step(*panel->node.Get<CanvasGroup>(), moves);
}

// Out of sight and back.
void Veil::Step(CanvasGroup& window, bool moves) {
    if (moves) {
        // Its way out would bring it into sight once more.
        if (sight < 1) window.SetAlpha(std::min(window.Alpha(), sight));
        return;
    }
    constexpr float FadeSeconds = 0.2f;
    const float goal = IsOutdone(window.node) ? 0 : 1;
    if (sight == goal) return;
    const float step = static_cast<float>(Application::Current().clocks.Delta(Clock::Unscaled)) / FadeSeconds;
    sight += std::clamp(goal - sight, -step, step);
    window.SetAlpha(sight);
}

REGISTER(Veil, Dusk)

}  // namespace ReZazerove
