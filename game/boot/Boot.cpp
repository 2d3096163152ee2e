/*
 * Registers the four component types of the start, so that scene files can name them.
 */
#include "boot/Boot.h"

#include "boot/Backgrounds.h"
#include "boot/UpdateScene.h"
#include "core/Application.h"

namespace Boot {

void AddBootComponents(Application& application) {
    application.types.Add<UpdateScene, StartScreen, GlobalBackgroundBootstrap, RandomOne>("");
}

}  // namespace Boot
