#pragma once
#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "audio/MediaFile.h"

struct AVCodecContext;
struct AVFrame;
struct SwrContext;

namespace engine {

// Turns the packets of one stream into 16-bit samples at the mixer's rate that know their place in time.
class SoundDecoder {
public:
    // `begin` is the file's own time of frame 0, in seconds.
    SoundDecoder(const AVStream& stream, double begin);
    ~SoundDecoder();

    int Channels() const { return channels; }

    // Adds what the packet holds to the samples that wait; none as packet means the end. A damaged packet is
    // left out: the ones around it keep their places.
    void Feed(const AVPacket* packet);
    // After the file was sought: forgets everything and takes the place from the next packet.
    void Restart(double begin);
    // After the end, to go on with the file's beginning. The samples that wait stay.
    void NextRound(double begin);

    int64_t Frame() const { return frame; }  // place of the first waiting frame
    int64_t Waiting() const { return static_cast<int64_t>((samples.size() - taken) / channels); }
    const int16_t* Samples() const { return samples.data() + taken; }
    void Drop(int64_t frames);

private:
    void Convert(const AVFrame* decoded);

    AVCodecContext* codec = nullptr;
    SwrContext* resampler = nullptr;
    std::array<int, 3> form{};  // of what it takes: samples, rate, channels
    AVFrame* decoded = nullptr;
    double begin, timeBase;
    int channels = 2;
    int64_t frame = 0;
    bool placed = false;
    std::vector<int16_t> samples;
    size_t taken = 0;
};

// Reads the sound of a file in order, from any frame on.
class SoundReader {
public:
    explicit SoundReader(MediaSource source);
    ~SoundReader();

    int Channels() const { return decoder->Channels(); }
    int64_t Frames() const { return frames; }  // as the file tells it; 0 when it does not

    void Seek(int64_t frame);
    // Fewer than asked for only at the end.
    int64_t Read(int16_t* out, int64_t count);

private:
    MediaFile file;
    std::unique_ptr<SoundDecoder> decoder;
    AVPacket* packet;
    int64_t frames = 0, next = 0;
    bool ended = false;
};

}  // namespace engine
