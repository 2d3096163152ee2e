/*
 * Hang makes one door and registers it for the Fade transition. OnEnter dresses that same door for
 * the scene it is given, then starts ComeWhole, which hides the house while its pictures are late.
 * The handle in coming lets a new entry or a closing door stop that wait.
 */
#include "GameBootstrap/ShopDoor.h"

#include <algorithm>

#include "ReZazeroveUI/Panels/Pictures.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/reflection/Template.h"
#include "ui/Motion.h"

namespace ReZazerove {

void ShopDoor::Hang() {
    const TemplateRef door = Application::Current().Service<Templates>().Screen("UI/ShopDoor");
    auto& page = *door->Instantiate(UIManager::Instance()->GlobalLayer()).Get<ShopDoor>();
    SceneTransitionManager::Instance()->RegisterLoadingPage(SceneTransitionAnimations::Fade, page);
}

void ShopDoor::OnEnter() {
    auto next = std::ranges::find(houses, GetParameter<std::string>(), &House::scene);
    place->node.SetActive(next != houses.end());
    // The label is switched before this line, because afterwards an unknown scene looks like the
    // first house. The list needs at least one entry.
    if (next == houses.end()) next = houses.begin();
    room->SetSprite(next->room);
    glint->node.SetActive(!next->open);
    door->SetSprite(next->door);
    place->FaceLabel()->SetKey(next->nameKey.empty() ? next->scene : next->nameKey);
    coming.Stop();
    coming = Start(ComeWhole());
}

Task ShopDoor::ComeWhole() {
    const bool isLate = !HasItsPictures(house->node);
    house->SetAlpha(isLate ? 0 : 1);
    if (!isLate) co_return;
    co_await Until([this] { return HasItsPictures(house->node); }, LongestWaitForPictures);
    house->SetAlpha(1);
    house->node.SetAnchoredPosition({0, house->node.Size().y});
    SlideTo(house->node, {0, 0}, 0.2f).SetEase(Ease::OutCubic);
}

// One that is leaving comes no more.
void ShopDoor::OnPanelVisibilityChanged(bool isShown) {
    if (!isShown) coming.Stop();
}

REGISTER(ShopDoor)

}  // namespace ReZazerove
