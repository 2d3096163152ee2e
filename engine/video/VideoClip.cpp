/*
 * Opens a media file to learn its picture size and length without playing it, and turns a clip's
 * name in text into the clip through a finder that an application service holds.
 */
#include "video/VideoClip.h"

#include <stdexcept>

#include "core/Application.h"
#include "video/VideoPlayer.h"

extern "C" {
#include <libavformat/avformat.h>
}

namespace engine {

std::shared_ptr<const VideoClip> VideoClip::Load(MediaSource source, std::string name) {
    MediaFile file(source);
    const AVStream* picture = file.Picture();
    if (!picture) throw std::runtime_error(source.address + ": there is no picture in it");
    const glm::ivec2 size(picture->codecpar->width, picture->codecpar->height);
    return std::make_shared<VideoClip>(std::move(name), source, size, file.Seconds());
}

VideoClips::VideoClips() {}

bool TextForm<std::shared_ptr<const VideoClip>>::Parse(std::string_view text, std::shared_ptr<const VideoClip>& clip) {
    // Without a finder a name fails to parse; empty text succeeds and clears the clip.
    const auto& find = Application::Current().Service<VideoClips>().find;
    clip = find && !text.empty() ? find(text) : nullptr;
    return clip || text.empty();
}

}  // namespace engine
