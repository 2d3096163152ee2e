#include "assets/Assets.h"

#include <atomic>
#include <pugixml.hpp>

#include "assets/Catalog.h"
#include "assets/ContentCheck.h"
#include "audio/Audio.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/reflection/Template.h"
#include "net/LostLine.h"
#include "ui/Sprites.h"
#include "video/VideoClip.h"

namespace engine {

namespace {

// Shared with whoever decodes the music, on a thread of his own.
struct Arrival {
    MediaSource source;
    std::atomic<bool> here = false;
};

// For as long as somebody has the clip: one lost request must not leave a place without its music.
Task Bring(std::string name, std::weak_ptr<Arrival> wanted) {
    for (Pauses pauses; !wanted.expired(); co_await Seconds(pauses.Next(), Clock::Real)) {
        const auto music = Application::Current().Service<Catalog>().Load<AudioClip>(name);
        co_await music.Wait();
        const auto clip = music.Result();
        if (!clip) {
            Log::Warning("[Assets] \"{}\" is still silent: {}", name, music.Error());
        } else if (const auto arrival = wanted.lock()) {
            arrival->source = clip->Source();
            arrival->here = true;
            co_return;
        }
    }
}

// Music that content names before it has been downloaded. Its length is known, so it plays like any other, and is heard
// as soon as it has come.
std::shared_ptr<const AudioClip> ComingMusic(const std::string& name, double seconds) {
    constexpr int Channels = 2;
    const auto arrival = std::make_shared<Arrival>();
    Application::Current().Start(Bring(name, arrival));
    const auto read = [arrival] { return arrival->here ? arrival->source.read() : nullptr; };
    return AudioClip::Streamed({.address = name, .read = read}, name, seconds, Channels);
}

// What the catalog has that is too long to be kept decoded, by name.
std::map<std::string, double, std::less<>> RemoteMusic(const std::string& catalog) {
    std::map<std::string, double, std::less<>> music;
    pugi::xml_document document;
    document.load_string(catalog.c_str());
    for (const pugi::xml_node bundle : document.document_element().children())
        for (const pugi::xml_node sound : bundle.children("sound"))
            if (const double seconds = sound.attribute("seconds").as_double();
                seconds > AudioClip::UsualLongestInMemory)
                music[sound.attribute("name").value()] = seconds;
    return music;
}

}  // namespace

void Assets::Open(Application& application, Read read) {
    auto& sprites = application.Service<Sprites>();
    const auto index = read("index.xml");
    if (!index) Log::Error("[Assets] The package has no index");
    shelf = std::make_shared<Shelf>(index.value_or("<package/>"), read, &sprites);

    application.Service<Templates>().read = read;
    auto& catalog = application.Service<Catalog>();
    const std::string remote = read("catalog.xml").value_or("");
    catalog.Open(remote);
    sprites.more = [&catalog](const std::string& name) { return catalog.FindOpen<Sprite>(name); };
    application.Service<Audio>().findClip = [this, &catalog, music = RemoteMusic(remote)](std::string_view name) {
        if (const auto clip = catalog.FindOpen<AudioClip>(name)) return clip;
        const auto coming = music.find(name);
        return coming == music.end() ? Load<AudioClip>(name) : ComingMusic(coming->first, coming->second);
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
    return ContentCheck(Application::Current().Service<Templates>().read).Mistakes();
}

}  // namespace engine
