#include "assets/Assets.h"

#include "assets/Catalog.h"
#include "audio/Audio.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/Node.h"
#include "core/reflection/Template.h"
#include "ui/Sprites.h"
#include "video/VideoClip.h"

namespace engine {

void Assets::Open(Application& application, Read read) {
    auto& sprites = application.Service<Sprites>();
    const auto index = read("index.xml");
    if (!index) Log::Error("[Assets] The package has no index");
    shelf = std::make_shared<Shelf>(index.value_or("<package/>"), read, &sprites);

    application.Service<Templates>().read = read;
    auto& catalog = application.Service<Catalog>();
    catalog.Open(read("catalog.xml").value_or(""));
    sprites.more = [&catalog](const std::string& name) { return catalog.FindOpen<Sprite>(name); };
    application.Service<Audio>().findClip = [this, &catalog](std::string_view name) {
        const auto clip = catalog.FindOpen<AudioClip>(name);
        return clip ? clip : Load<AudioClip>(name);
    };
    application.Service<VideoClips>().find = [this, &catalog](std::string_view name) {
        const auto clip = catalog.FindOpen<VideoClip>(name);
        return clip ? clip : Load<VideoClip>(name);
    };
}

std::shared_ptr<void> Assets::Load(const AssetType& type, std::string_view name) {
    std::string reason = "it is not in the package";
    try {
        if (auto asset = shelf ? shelf->Find(type, name) : nullptr) return asset;
        if (Has(name)) reason = "it is of another kind";
    } catch (const std::exception& error) {
        reason = error.what();
    }
    if (reported.emplace(name).second) Log::Error("[Assets] No {} \"{}\": {}", type.name, name, reason);
    return nullptr;
}

std::vector<std::string> Assets::Check() const {
    Application& application = Application::Current();
    Templates& templates = application.Service<Templates>();
    Node& hidden = application.world.Scene().AddChild("check", Node::Shape::Rectangle);
    hidden.SetActive(false);
    std::vector<std::string> mistakes;
    const auto build = [&](const std::string& name, TemplateRef (Templates::*find)(const std::string&)) {
        try {
            const TemplateRef found = (templates.*find)(name);
            found ? void(found->Instantiate(hidden)) : mistakes.push_back(name + ": there is no such file");
        } catch (const ContentError& error) {
            mistakes.emplace_back(error.what());
        } catch (const std::exception&) {
            // A component misses the running game, which is not its file's fault.
        }
    };
    for (const std::string& name : shelf->Names("screen")) build(name, &Templates::Screen);
    for (const std::string& name : shelf->Names("scene")) build(name, &Templates::Scene);
    Destroy(hidden);
    return mistakes;
}

}  // namespace engine
