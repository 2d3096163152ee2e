/*
 * Sends a handful of coins from a reward to the sum that shows how much of it the player has.
 * FlyToPurse looks for a sum that is not covered, takes the sign beside it as target and picture,
 * and has the coins made on the tip layer. Their timings must be set before Play, which builds the
 * whole flight from them at once. On arrival the coins are destroyed and the sign jumps.
 */
#include "MainGame/Common/Effects/FlyingCoins.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "MainGame/Common/NodeSearch.h"
#include "ReZazerove/Tools/MyTool.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ReZazeroveUI/ResourceManager.h"
#include "core/maths/Random.h"
#include "motion/NodeTweens.h"
#include "ui/Interface.h"
#include "ui/Theme.h"
#include "ui/widgets/Image.h"
#include "ui/widgets/Label.h"

namespace MainGame {

Tween FlyingCoinItem::Play(glm::vec3 from, glm::vec3 to) {
    Reset();
    node.SetWorldPosition(from);
    Sequence flight;
    float start = lingerDuration;
    for (Node* coin : node.Children()) {
        const float angle = Luck().Real(0, 2 * std::numbers::pi_v<float>);
        // The root spreads the coins evenly over the disc; without it they would crowd in the
        // middle. A draw of 0.25 lands at half the radius.
        const float distance = std::sqrt(Luck().Real(0, 1)) * spreadRadius;
        coin->SetAnchoredPosition(distance * glm::vec2(std::cos(angle), std::sin(angle)));
        coin->SetActive(true);
        // With the default times a first coin leaves at 0.3 seconds, arrives at 0.8 and is gone at
        // 0.95; each further one is `stagger` later.
        flight.Insert(start, MoveToWorld(*coin, to, flyDuration).SetEase(Ease::InQuad));
        flight.Insert(start + flyDuration, ScaleTo(*coin, 0, shrinkDuration).SetEase(Ease::InQuad));
        start += stagger;
    }
    return currentTween = flight;
}

void FlyingCoinItem::Reset() {
    // Killed first, or the old flight would go on moving the coins that are put back here.
    currentTween.Kill();
    for (Node* coin : node.Children()) {
        coin->SetAnchoredPosition({0, 0});
        coin->SetScale(1);
        coin->SetActive(false);
    }
}

namespace {

// The sum in front, unless a page lies over it.
Label* PurseInSight(const UIManager& panels, std::string_view itemCode) {
    std::vector<const Element*> sums;
    for (const Node* layer : {&panels.PanelLayer(), &panels.WindowLayer()})
        layer->EachInSubtree<IPurse>([&](const IPurse& purse) { sums.push_back(purse.SumOf(itemCode)); });
    // Goes through the interface in order: a later sum replaces an earlier one, and an opaque
    // picture that fills the screen hides what came before it. A translucent one does not.
    Label* purse = nullptr;
    for (Element* element : Application::Current().Service<Interface>().Order()) {
        if (std::ranges::count(sums, element) > 0)
            purse = static_cast<Label*>(element);
        else if (const auto* picture = dynamic_cast<Image*>(element);
                 picture && purse && picture->color.alpha == 255 && FillsScreen(picture->node))
            purse = nullptr;
    }
    return purse;
}

// The centre of `thing` on the plane of `layer`, in world coordinates, so that both ends of a
// flight lie in the layer of the coins.
glm::vec3 PlaceIn(const Node& layer, const Node& thing) {
    return glm::vec3(layer.ToWorld() * glm::vec4(BoxIn(layer, thing).Centre(), 0, 1));
}

}  // namespace

void FlyToPurse(const Node& reward, std::string_view itemCode) {
    const UIManager* panels = UIManager::Instance();
    if (!panels || panels->IsClearingLayers()) return;
    Label* purse = PurseInSight(*panels, itemCode);
    Node* sign = purse ? purse->node.Parent()->FindDeep("sign") : nullptr;
    Node& layer = panels->TipLayer();
    auto* coins = sign ? ResourceManager::Instance()->Instantiate<FlyingCoinItem>("UI/FlyingCoins", &layer) : nullptr;
    if (!coins) return;
    coins->node.EachInSubtree<Image>([&](Image& coin) { coin.SetSprite(sign->Get<Image>()->Own()); });

    const Theme& theme = Application::Current().Service<Theme>();
    coins->lingerDuration = theme.Seconds("window-in");
    coins->flyDuration = theme.Seconds("count");
    coins->shrinkDuration = theme.Seconds("press");
    coins->stagger = theme.Seconds("stagger");
    // The page may close during the flight, so the sign is held by a Ref and checked on arrival,
    // after the coins have been cleared away.
    const auto arrive = [coins, sign = Ref(sign), jump = theme.Seconds("release")] {
        Destroy(coins->node);
        PlaySound("gold");
        if (!sign) return;
        // Another handful may have landed just before. Its jump is ended and the scale put back,
        // or this one would start from a swollen sign.
        Tweens::Current().Kill(*sign);
        sign->SetScale(1);
        PunchScale(*sign, glm::vec3(0.3f), 2 * jump, {.swings = 3});
    };
    Application::Current().scenes.unloaded.Add({coins, [coins](const std::string&) { Destroy(coins->node); }});
    coins->turn = Attention::Current().Seize("flying coins");
    coins->Play(PlaceIn(layer, reward), PlaceIn(layer, *sign)).OnCompleted(coins, arrive);
}

REGISTER(FlyingCoinItem)

}  // namespace MainGame
