#pragma once
#include <functional>
#include <glm/vec2.hpp>
#include <memory>
#include <string>
#include <string_view>

#include "audio/MediaFile.h"
#include "core/reflection/Reflect.h"

namespace engine {

// A film as content. Its size and length are known before it is played.
class VideoClip {
public:
    // Any thread. A file that cannot be played is thrown as a std::runtime_error with a readable reason.
    static std::shared_ptr<const VideoClip> Load(MediaSource source, std::string name);
    // Without a look at it: size and length are what is known from elsewhere, or 0.
    VideoClip(std::string name, MediaSource source, glm::ivec2 size = glm::ivec2(0), double seconds = 0)
        : name(std::move(name)), source(std::move(source)), size(size), seconds(seconds) {}

    const std::string& Name() const { return name; }
    glm::ivec2 Size() const { return size; }
    double Seconds() const { return seconds; }  // 0 when the file does not tell
    const MediaSource& Source() const { return source; }

private:
    std::string name;
    MediaSource source;
    glm::ivec2 size;
    double seconds;
};

// How a clip that content names is found: application.Service<VideoClips>(). Screens know VideoPlayer from its first
// use on.
struct VideoClips {
    VideoClips();
    std::function<std::shared_ptr<const VideoClip>(std::string_view name)> find;
};

template <>
struct TextForm<std::shared_ptr<const VideoClip>> {
    static bool Parse(std::string_view text, std::shared_ptr<const VideoClip>& clip);
    static std::string Print(const std::shared_ptr<const VideoClip>& clip) {
        return clip ? clip->Name() : std::string();
    }
};

}  // namespace engine
