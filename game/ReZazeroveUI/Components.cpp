#include "ReZazeroveUI/Components.h"

#include "ReZazeroveUI/Guide/GuideAnchor.h"
#include "ReZazeroveUI/RedDots/RedDotComponent.h"
#include "core/Application.h"

namespace ReZazerove {

void AddFrameworkComponents(Application& application) {
    application.types.Add<GuideAnchor, RedDotComponent>("");
}

}  // namespace ReZazerove
