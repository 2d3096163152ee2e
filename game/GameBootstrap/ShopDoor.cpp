#include "GameBootstrap/ShopDoor.h"

#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/reflection/Template.h"

namespace ReZazerove {

void ShopDoor::Hang() {
    const TemplateRef door = Application::Current().Service<Templates>().Screen("UI/ShopDoor");
    auto& page = *door->Instantiate(UIManager::Instance()->GlobalLayer()).Get<ShopDoor>();
    SceneTransitionManager::Instance()->RegisterLoadingPage(SceneTransitionAnimations::Fade, page);
}

REGISTER(ShopDoor)

}  // namespace ReZazerove
