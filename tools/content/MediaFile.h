#pragma once

#include <filesystem>
#include <memory>

#include "contentbuild/Studio.h"
#include "contentbuild/sound/Synthesizer.h"

namespace content {

// Writes a compressed sound (.ogg, Vorbis) or film (.mp4, H.264 and AAC, which every phone decodes in hardware).
// Give the sound first, then the frames, then close.
class MediaFile {
public:
    struct Picture {
        int width = 0, height = 0, framesPerSecond = 30;
    };

    explicit MediaFile(const std::filesystem::path& file, const Picture* picture = nullptr);
    ~MediaFile();

    void AddSound(const Sound& sound);
    void AddFrame(const Image& image);  // of any size
    void Close();

private:
    struct Parts;
    std::unique_ptr<Parts> parts;
};

}  // namespace content
