/*
 * Keeps one background alive across scenes, and shows one node out of several. The component only
 * asks for the background; the application's TheBackground service holds the reference and, after
 * each scene load, destroys the node if the new scene has no such component.
 */
#include "boot/Backgrounds.h"

#include "core/Application.h"
#include "core/Log.h"
#include "core/Now.h"
#include "core/maths/Random.h"
#include "core/reflection/Template.h"

namespace Boot {

namespace {
// It outlives the scenes that ask for it, and goes with the change to one that does not.
struct TheBackground : Object {
    Ref<Node> instance;
    TheBackground() { Application::Current().scenes.loaded.Add({this, &TheBackground::OnSceneLoaded}); }
    void OnSceneLoaded(const std::string&) {
        if (!Application::Current().world.Scene().InSubtree<GlobalBackgroundBootstrap>()) Destroy(instance.Get());
    }
};
}  // namespace

void GlobalBackgroundBootstrap::OnCreated() {
    Application& application = Application::Current();
    Ref<Node>& instance = application.Service<TheBackground>().instance;
    // The reference turns empty once its node is destroyed, so a later scene can make a new one.
    if (instance) return Log::Info("[GlobalBackground] 已存在常驻背景实例，跳过重复加载。");
    const TemplateRef made = application.Service<Templates>().Screen(resourcePath);
    if (!made) return Log::Error("[GlobalBackground] 未找到 screens/{}.xml，背景不会生效。", resourcePath);
    instance = &made->Instantiate(dontDestroyOnLoad ? application.world.Persistent() : application.world.Scene());
    instance->SetName(resourcePath.substr(resourcePath.rfind('/') + 1));
    Log::Info("[GlobalBackground] 已加载常驻背景：screens/{}.xml", resourcePath);
}

void RandomOne::OnFirstFrame() {
    if (objects.empty()) return;
    // The early return above keeps Range from being asked for a number out of none.
    const int chosen = Random(static_cast<uint64_t>(UtcNow())).Range(static_cast<int>(objects.size()));
    // Goes through all entries, so that nodes which the scene file left active are hidden too.
    for (int i = 0; i < static_cast<int>(objects.size()); ++i)
        if (objects[i]) objects[i]->SetActive(i == chosen);
}

REGISTER(GlobalBackgroundBootstrap, RandomOne)

}  // namespace Boot
