#include "GameBootstrap/ShopDoor.h"

#include <algorithm>

#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/reflection/Template.h"

namespace ReZazerove {

void ShopDoor::Hang() {
    const TemplateRef door = Application::Current().Service<Templates>().Screen("UI/ShopDoor");
    auto& page = *door->Instantiate(UIManager::Instance()->GlobalLayer()).Get<ShopDoor>();
    SceneTransitionManager::Instance()->RegisterLoadingPage(SceneTransitionAnimations::Fade, page);
}

void ShopDoor::OnEnter() {
    auto house = std::ranges::find(houses, GetParameter<std::string>(), &House::scene);
    place->node.SetActive(house != houses.end());
    if (house == houses.end()) house = houses.begin();
    room->SetSprite(house->room);
    glint->node.SetActive(!house->open);
    door->SetSprite(house->door);
    place->FaceLabel()->SetKey(house->nameKey.empty() ? house->scene : house->nameKey);
}

REGISTER(ShopDoor)

}  // namespace ReZazerove
