#include "boot/Boot.h"

#include "boot/UpdateScene.h"
#include "core/Application.h"

namespace Boot {

void AddBootComponents(Application& application) { application.types.Add<UpdateScene, StartScreen>(""); }

}  // namespace Boot
