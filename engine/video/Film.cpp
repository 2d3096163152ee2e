/*
 * Decodes a film with FFmpeg on a thread of its own and keeps a few finished pictures and a ring
 * of sound ready for the player. Run calls Work, which repeats Step until there is nothing left to
 * do; each Step opens the file, carries out a seek, decodes a picture, reads a packet or ends a
 * round. The player's calls meet the thread only in members guarded by `mutex` or in atomics, and
 * `changed` wakes either side. The Decoder belongs to the thread alone and is used without the
 * lock. An exception in a step becomes the error text and ends the thread's loop.
 */
#include "video/Film.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstring>
#include <exception>
#include <stdexcept>

#include "audio/SampleRing.h"
#include "audio/SoundDecoder.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswscale/swscale.h>
}

namespace engine {

namespace {
// PacketsAhead bounds the picture packets piled up while reading on for sound. MostPixels is
// 9,437,184, so 3840 x 2160 with 8,294,400 fits.
constexpr size_t PicturesAhead = 4, PacketsAhead = 500;
constexpr int MostPixels = 4096 * 2304;
}  // namespace

// Owns the FFmpeg objects. The destructor's body frees the codec and the packets first; `file`,
// which the stream pointers come from, goes afterwards with the other members.
struct Film::Decoder {
    explicit Decoder(MediaSource source) : source(std::move(source)) {}
    ~Decoder() {
        DropPackets();
        av_packet_free(&packet);
        sws_freeContext(scaler);
        av_frame_free(&frame);
        avcodec_free_context(&codec);
    }
    void DropPackets() {
        for (AVPacket* held : waiting) av_packet_free(&held);
        waiting.clear();
    }
    void Open(const std::atomic<bool>& cancelled);
    void Read();
    bool Receive();  // the next picture into `frame`
    void Convert(PixelBuffer& pixels, glm::ivec2 size);
    bool FillSound(SampleRing& ring, bool padded);

    const MediaSource source;
    std::unique_ptr<MediaFile> file;
    const AVStream *pictureStream = nullptr, *soundStream = nullptr;
    AVCodecContext* codec = nullptr;
    AVFrame* frame = av_frame_alloc();
    AVPacket* packet = av_packet_alloc();
    SwsContext* scaler = nullptr;
    std::vector<uint8_t> row;  // on its way to the other end of the picture
    std::unique_ptr<SoundDecoder> voice;

    std::deque<AVPacket*> waiting;  // pictures that are not decoded yet
    bool fileEnded = false, codecEnded = false, complete = false;
    int damaged = 0;    // packets since the last good one
    double from = 0;    // pictures that end before are left out
    double offset = 0;  // where the present round began
    double last = 0;    // where it ends, as far as it is known
};

// ---- Decoding ----

void Film::Decoder::Open(const std::atomic<bool>& cancelled) {
    file = std::make_unique<MediaFile>(source, &cancelled);
    pictureStream = file->Picture();
    soundStream = file->Sound();
    if (!pictureStream) throw std::runtime_error(source.address + ": there is no picture in it");
    const AVCodec* found = avcodec_find_decoder(pictureStream->codecpar->codec_id);
    if (!found) throw std::runtime_error(source.address + ": no decoder for this kind of picture");
    codec = avcodec_alloc_context3(found);
    avcodec_parameters_to_context(codec, pictureStream->codecpar);
    codec->pkt_timebase = pictureStream->time_base;
    codec->thread_count = 2;
    // This limit also holds for pictures that change size later in the stream; the check below
    // covers the size known at opening, in 64 bits so that the product cannot overflow.
    codec->max_pixels = MostPixels;
    if (int result = avcodec_open2(codec, found, nullptr); result < 0)
        throw std::runtime_error(MediaError(source.address, result));
    if (codec->width <= 0 || codec->height <= 0 || int64_t{codec->width} * codec->height > MostPixels)
        throw std::runtime_error(source.address + ": pictures of this size cannot be shown");
    if (soundStream) voice = std::make_unique<SoundDecoder>(*soundStream, file->Begin());
}

// Takes one packet from the file. Sound is decoded at once, while pictures are queued as clones,
// since `packet` itself is emptied for the next read.
void Film::Decoder::Read() {
    if (!file->Read(*packet)) {
        fileEnded = true;
        if (voice) voice->Feed(nullptr);
        return;
    }
    if (packet->stream_index == pictureStream->index) {
        waiting.push_back(av_packet_clone(packet));
    } else if (voice && packet->stream_index == soundStream->index) {
        voice->Feed(packet);
        // Sound moves the end of the round as well, so a round lasts as long as the longer of the
        // two.
        last = std::max(last, static_cast<double>(voice->Frame() + voice->Waiting()) / SampleRate);
    }
    av_packet_unref(packet);
}

bool Film::Decoder::Receive() {
    constexpr int MostDamaged = 60;
    while (true) {
        int result = avcodec_receive_frame(codec, frame);
        if (result >= 0) {
            damaged = 0;
            return true;
        }
        if (result == AVERROR_EOF) codecEnded = true;
        // EAGAIN means that the codec wants input. With no packet waiting and more in the file,
        // Step has to read first.
        if (result != AVERROR(EAGAIN) || (waiting.empty() && !fileEnded)) return false;
        if (waiting.empty()) {
            // The null packet makes the codec give out the pictures it still holds; after them it
            // reports AVERROR_EOF, which sets codecEnded.
            avcodec_send_packet(codec, nullptr);
            continue;
        }
        // Refused packets are skipped. The 61st without a picture in between gives up.
        if (avcodec_send_packet(codec, waiting.front()) < 0 && ++damaged > MostDamaged)
            throw std::runtime_error(source.address + ": the pictures are damaged");
        av_packet_free(&waiting.front());
        waiting.pop_front();
    }
}

// Scales to the size announced at opening, even if the frame has another one. A recycled buffer is
// kept when it is large enough: 1920 x 1080 needs 8,294,400 bytes and the overhang.
void Film::Decoder::Convert(PixelBuffer& pixels, glm::ivec2 size) {
    constexpr size_t Overhang = 64;  // the scaler writes whole vectors
    const size_t needed = static_cast<size_t>(size.x) * size.y * 4 + Overhang;
    if (pixels.Size() < needed) pixels = PixelBuffer(needed);
    auto* before = scaler;
    scaler = sws_getCachedContext(scaler, frame->width, frame->height, static_cast<AVPixelFormat>(frame->format),
                                  size.x, size.y, AV_PIX_FMT_RGBA, SWS_BILINEAR, nullptr, nullptr, nullptr);
    if (!scaler) throw std::runtime_error(source.address + ": pictures in a form that cannot be converted");
    if (scaler != before) {
        // Where the stream does not name its colour space, the height decides: 720 rows or more
        // count as BT.709, fewer as BT.601.
        bool high = frame->colorspace == AVCOL_SPC_BT709 ||
                    (frame->colorspace == AVCOL_SPC_UNSPECIFIED && frame->height >= 720);
        const int* colours = sws_getCoefficients(high ? SWS_CS_ITU709 : SWS_CS_ITU601);
        sws_setColorspaceDetails(scaler, colours, frame->color_range == AVCOL_RANGE_JPEG, colours, 1, 0, 1 << 16,
                                 1 << 16);
    }
    uint8_t* target = &pixels[0];
    int stride = size.x * 4;
    sws_scale(scaler, frame->data, frame->linesize, 0, frame->height, &target, &stride);
    row.resize(stride);
    // Turns the picture upside down in place by swapping rows from both ends inwards. Of five
    // rows, 0 and 4 then 1 and 3 change places, and row 2 stays.
    for (uint8_t* mirror = target + (size.y - 1) * stride; target < mirror; target += stride, mirror -= stride) {
        std::memcpy(row.data(), target, stride);
        std::memcpy(target, mirror, stride);
        std::memcpy(mirror, row.data(), stride);
    }
}

// Hands on what is decoded, in whole blocks. False when the ring has room and there is nothing to put in.
bool Film::Decoder::FillSound(SampleRing& ring, bool padded) {
    int channels = voice->Channels();
    int64_t begin = 0;
    while (int16_t* block = ring.Vacant(begin)) {
        // Sound from before the block's first frame is dropped. Sound that starts later leaves a
        // gap: for a block at frame 48000 and sound from 48100, the first 100 frames stay silent.
        if (voice->Frame() < begin) voice->Drop(begin - voice->Frame());
        int64_t there = voice->Waiting(),
                gap = there ? std::clamp<int64_t>(voice->Frame() - begin, 0, SampleRing::BlockFrames) : 0;
        int64_t count = std::min(there, SampleRing::BlockFrames - gap);
        // An incomplete block is not published; its samples stay with the decoder until more
        // arrive. With `padded` the rest is filled with silence.
        if (gap + count < SampleRing::BlockFrames && !padded) return false;
        std::fill_n(block, SampleRing::BlockFrames * channels, int16_t{0});
        std::copy_n(voice->Samples(), count * channels, block + gap * channels);
        voice->Drop(count);
        ring.Publish();
    }
    return true;
}

// ---- Its thread ----

Film::Film(MediaSource source, bool runsFreely)
    : runsFreely(runsFreely), decoder(std::make_unique<Decoder>(std::move(source))), thread([this] { Run(); }) {}

Film::~Film() {
    Cancel();
    thread.join();
}

void Film::Cancel() {
    // The flag is set under the lock so that a thread about to wait cannot miss the notification.
    std::lock_guard lock(mutex);
    cancelled = true;
    changed.notify_all();
}

void Film::Run() {
    // Sound is read without a word; its ring lasts for more than a second.
    constexpr std::chrono::milliseconds Pause(100);
    std::unique_lock lock(mutex);
    while (!cancelled && error.empty()) {
        // By hand, the thread sleeps until CatchUp sets `awaited`, and clearing it after Work is
        // what releases CatchUp.
        if (!runsFreely) changed.wait(lock, [this] { return cancelled || awaited; });
        working = true;
        lock.unlock();
        Work();
        lock.lock();
        awaited = working = false;
        changed.notify_all();
        if (runsFreely && error.empty()) changed.wait_for(lock, Pause, [this] { return cancelled || HasRoom(); });
    }
    pictures.clear();
    spare.clear();
    lock.unlock();
    decoder.reset();  // here, since it takes its time
    done = true;
}

// The mutex must be held. A pending seek counts as room because it makes all that was decoded
// obsolete.
bool Film::HasRoom() const {
    return sought || (pictures.size() < PicturesAhead && !end);
}

bool Film::Busy() const {
    std::lock_guard lock(mutex);
    return error.empty() && (working || HasRoom());
}

void Film::CatchUp() {
    std::unique_lock lock(mutex);
    awaited = true;
    changed.notify_all();
    changed.wait(lock, [this] { return !awaited || cancelled || !error.empty(); });
}

void Film::Work() {
    try {
        while (!cancelled && Step()) {
        }
    } catch (const std::exception& problem) {
        std::lock_guard lock(mutex);
        error = problem.what();
    }
}

// Does the one thing that is wanted most; false when there is no room for more.
bool Film::Step() {
    Decoder& d = *decoder;
    if (!d.file) {
        d.Open(cancelled);
        // Opening runs without the lock, so the player can keep asking; only the results are
        // published under it.
        std::lock_guard lock(mutex);
        about = About{{d.codec->width, d.codec->height}, d.file->Seconds(), d.voice ? 1 : 0};
        if (d.voice) sound = std::make_shared<SampleRing>(d.voice->Channels(), 0);
        return true;
    }

    bool full;
    {
        std::unique_lock lock(mutex);
        if (sought) {
            // `last` starts at the target too, so pictures without a timestamp are counted on from
            // there.
            d.from = d.last = *sought;
            lock.unlock();
            d.file->Seek(d.from);
            d.DropPackets();
            avcodec_flush_buffers(d.codec);
            if (d.voice) d.voice->Restart(d.file->Begin());
            d.fileEnded = d.codecEnded = d.complete = false;
            d.offset = 0;
            lock.lock();
            // A new ring keeps sound from before the seek out of the new place; a player holding
            // the old one still owns it.
            if (d.voice) sound = std::make_shared<SampleRing>(d.voice->Channels(), std::llround(d.from * SampleRate));
            roundLength = 0;
            // The lock was open while the file was sought. If the player has asked for another
            // place since, the request stays and the next step carries it out.
            if (*sought == d.from) sought.reset();
            return true;
        }
        // Only this thread adds pictures, so the answer can go stale only by places becoming free.
        full = pictures.size() >= PicturesAhead;
    }

    bool ahead = d.waiting.size() >= PacketsAhead;
    // At the end of a film that does not repeat, the last block is padded. When it repeats, the
    // next round's sound continues in that block. Padding also applies when too many packets wait,
    // so that missing sound does not hold up the film.
    bool soundFull = !d.voice || d.FillSound(*sound, ahead || (d.fileEnded && !loop));
    if (!full && !d.codecEnded && d.Receive()) {
        Show();
        return true;
    }
    // Even with all picture places taken, reading goes on for the sound until PacketsAhead is
    // reached.
    if (!d.fileEnded && (!full || (!soundFull && !ahead))) {
        d.Read();
        return true;
    }
    if (d.codecEnded && !d.complete) {
        FinishRound();
        return true;
    }
    return false;
}

void Film::Show() {
    Decoder& d = *decoder;
    double unit = av_q2d(d.pictureStream->time_base);
    AVRational rate = d.pictureStream->avg_frame_rate;
    // The packet's own duration comes first, then the average rate, and 0.04 seconds if neither is
    // known.
    double length = d.frame->pkt_duration > 0 ? static_cast<double>(d.frame->pkt_duration) * unit
                    : rate.num > 0            ? 1 / av_q2d(rate)
                                              : 0.04;
    // Times are shifted to count from the film's beginning and through all rounds: 2.5 in a file
    // that begins at 0.5, with an offset of 10, becomes 12.
    double begin = d.frame->best_effort_timestamp == AV_NOPTS_VALUE
                       ? d.last
                       : static_cast<double>(d.frame->best_effort_timestamp) * unit - d.file->Begin() + d.offset;
    d.last = std::max(d.last, begin + length);
    // Too late: the player is further on already.
    constexpr double Late = 0.1;
    // After a seek to 10, a picture from 9.96 to 10 is left out and one from 9.98 to 10.02 is
    // kept. `last` was updated before, so pictures left out still count towards the round.
    if (begin + length <= d.from || begin + length + Late < reached) return;

    PixelBuffer pixels;
    {
        std::lock_guard lock(mutex);
        if (!spare.empty()) {
            pixels = std::move(spare.back());
            spare.pop_back();
        }
    }
    d.Convert(pixels, about->size);
    std::lock_guard lock(mutex);
    // A seek during the conversion has cleared the queue, and this picture belongs to the old
    // place.
    if (!sought) pictures.push_back({begin, begin + length, std::move(pixels)});
}

void Film::FinishRound() {
    Decoder& d = *decoder;
    double played = d.last - d.offset, promised = d.file->Seconds();
    if (played <= 0) throw std::runtime_error(d.source.address + ": no picture can be decoded");
    // A round may fall short by a tenth, but by at least one second: 6 seconds of 60, 1 of 5. An
    // unknown length of 0 never fails here.
    if (played < promised - std::max(1.0, promised / 10))
        throw std::runtime_error(d.source.address + ": the film breaks off");
    if (loop) {
        roundLength = played;
        d.offset = d.last;
        d.file->Seek(0);
        // A drained codec takes no packets until it is flushed.
        avcodec_flush_buffers(d.codec);
        if (d.voice) d.voice->NextRound(d.file->Begin() - d.offset);
        d.fileEnded = d.codecEnded = false;
        return;
    }
    d.complete = true;
    std::lock_guard lock(mutex);
    if (!sought) end = d.last;
}

// ---- The player's side ----

std::string Film::Error() const {
    std::lock_guard lock(mutex);
    return error;
}

std::optional<Film::About> Film::Opened() const {
    std::lock_guard lock(mutex);
    return about;
}

void Film::Seek(double seconds) {
    std::lock_guard lock(mutex);
    // `reached` has to move too: after a jump back from 100 to 10, Show would otherwise drop the
    // new pictures as too late.
    sought = reached = seconds;
    for (Picture& picture : pictures) spare.push_back(std::move(picture.pixels));
    pictures.clear();
    end.reset();
    first = true;
    changed.notify_all();
}

bool Film::Ready() const {
    std::lock_guard lock(mutex);
    // Once `end` is known, it is enough without any picture, so a seek to the very end does not
    // wait forever.
    return about && !sought && (end || (!pictures.empty() && (!sound || sound->Ready())));
}

std::optional<Film::Picture> Film::Take(double seconds) {
    std::lock_guard lock(mutex);
    reached = seconds;
    std::optional<Picture> latest;
    // With pictures beginning at 1.00, 1.04 and 1.08, Take(1.05) returns the second, recycles the
    // first and leaves the third. Nothing is returned when no further picture has begun.
    while (!pictures.empty() && (first || pictures.front().begin <= seconds)) {
        if (latest) spare.push_back(std::move(latest->pixels));
        latest = std::move(pictures.front());
        pictures.pop_front();
        first = false;
    }
    if (latest) changed.notify_all();
    return latest;
}

void Film::Recycle(PixelBuffer pixels) {
    std::lock_guard lock(mutex);
    spare.push_back(std::move(pixels));
}

std::optional<double> Film::End() const {
    std::lock_guard lock(mutex);
    return pictures.empty() ? end : std::nullopt;
}

std::shared_ptr<SampleRing> Film::Sound() const {
    std::lock_guard lock(mutex);
    return sound;
}

}  // namespace engine
