/*
 * Decodes one stream into 16-bit samples at 48 kHz and reads them out by frame number. SoundReader
 * takes packets from its MediaFile and feeds them to SoundDecoder, where Convert resamples each
 * decoded frame and appends it to a queue. `frame` is the place of the first one waiting there;
 * SoundReader compares it with its own `next` to drop what is too early and fill what is missing
 * with silence. After a seek the decoder has to be restarted, so that its place comes from a time
 * stamp again.
 */
#include "audio/SoundDecoder.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "audio/Samples.h"
#include "core/Changes.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswresample/swresample.h>
}

namespace engine {

SoundDecoder::SoundDecoder(const AVStream& stream, double begin) : begin(begin), timeBase(av_q2d(stream.time_base)) {
    const AVCodec* found = avcodec_find_decoder(stream.codecpar->codec_id);
    if (!found) throw std::runtime_error("no decoder for this kind of sound");
    codec = avcodec_alloc_context3(found);
    decoded = av_frame_alloc();
    int result = avcodec_parameters_to_context(codec, stream.codecpar);
    codec->pkt_timebase = stream.time_base;
    if (result >= 0) result = avcodec_open2(codec, found, nullptr);
    channels = codec->ch_layout.nb_channels == 1 ? 1 : 2;
    if (result < 0 || codec->sample_rate <= 0) {
        avcodec_free_context(&codec);
        av_frame_free(&decoded);
        throw std::runtime_error(MediaError("sound", result));
    }
}

SoundDecoder::~SoundDecoder() {
    swr_free(&resampler);
    av_frame_free(&decoded);
    avcodec_free_context(&codec);
}

void SoundDecoder::Feed(const AVPacket* packet) {
    if (avcodec_send_packet(codec, packet) < 0) return;
    while (avcodec_receive_frame(codec, decoded) >= 0) Convert(decoded);
    // The resampler may hold back some samples, which come out only now. If no frame was ever
    // decoded, there is none to empty.
    if (!packet && resampler) Convert(nullptr);
}

void SoundDecoder::Convert(const AVFrame* in) {
    // A stream may go over to another form on the way.
    if (in && Changes(form, std::array{in->format, in->sample_rate, in->ch_layout.nb_channels}) && resampler) {
        // What the old resampler still holds has to join the queue before the first samples of the
        // new form.
        Convert(nullptr);
        swr_free(&resampler);
    }
    if (in && !resampler) {
        AVChannelLayout layout;
        av_channel_layout_default(&layout, channels);
        if (swr_alloc_set_opts2(&resampler, &layout, AV_SAMPLE_FMT_S16, SampleRate,
                                const_cast<AVChannelLayout*>(&in->ch_layout), static_cast<AVSampleFormat>(in->format),
                                in->sample_rate, 0, nullptr) < 0 ||
            swr_init(resampler) < 0)
            throw std::runtime_error("sound in a form that cannot be converted");
    }
    if (in && in->best_effort_timestamp != AV_NOPTS_VALUE) {
        int64_t place = std::llround((static_cast<double>(in->best_effort_timestamp) * timeBase - begin) * SampleRate);
        // How far the time stamp lies beyond the end of the queue. With `frame` at 48 000 and 2
        // 000 waiting, a place of 51 200 gives 1 200, more than 960 (20 ms), so 1 200 silent
        // frames go in. A place of 50 500 gives 500, and the sound simply joins on.
        int64_t gap = place - (frame + Waiting());
        if (!placed) frame = place;
        // Time stamps jitter; only what is missing for longer is filled in.
        else if (gap > SampleRate / 50 && gap < 10 * SampleRate)
            samples.resize(samples.size() + static_cast<size_t>(gap) * channels);
        placed = true;
    }
    // An upper bound; what swr_convert does not fill is cut off again below.
    int room = swr_get_out_samples(resampler, in ? in->nb_samples : 0);
    if (room <= 0) return;
    size_t before = samples.size();
    samples.resize(before + static_cast<size_t>(room) * channels);
    auto* out = reinterpret_cast<uint8_t*>(samples.data() + before);
    int made = swr_convert(resampler, &out, room, in ? const_cast<const uint8_t**>(in->extended_data) : nullptr,
                           in ? in->nb_samples : 0);
    samples.resize(before + static_cast<size_t>(std::max(made, 0)) * channels);
}

void SoundDecoder::NextRound(double wanted) {
    // A codec that was drained takes no more packets until it is flushed. `placed` stays as it is,
    // so the next time stamp, measured from the new `begin`, is compared with the end of the
    // queue.
    avcodec_flush_buffers(codec);
    swr_free(&resampler);
    begin = wanted;
}

void SoundDecoder::Restart(double wanted) {
    NextRound(wanted);
    samples.clear();
    taken = 0;
    frame = 0;
    placed = false;
}

void SoundDecoder::Drop(int64_t count) {
    count = std::min(count, Waiting());
    frame += count;
    // `taken` counts samples, not frames: 100 stereo frames are 200.
    taken += static_cast<size_t>(count * channels);
    // Blocks and packets need never end together. What is moved is less than what has gone, so it costs next to
    // nothing.
    if (taken * 2 < samples.size()) return;
    samples.erase(samples.begin(), samples.begin() + static_cast<std::ptrdiff_t>(taken));
    taken = 0;
}

SoundReader::SoundReader(MediaSource source) : file(source), packet(nullptr) {
    const AVStream* stream = file.Sound();
    if (!stream) throw std::runtime_error(source.address + ": there is no sound in it");
    decoder = std::make_unique<SoundDecoder>(*stream, file.Begin());
    if (stream->duration == AV_NOPTS_VALUE)
        frames = std::llround(file.Seconds() * SampleRate);
    else
        frames = av_rescale_q(stream->duration, stream->time_base, {1, SampleRate}) - stream->codecpar->initial_padding;
    // Comes last, since an exception above would skip the destructor that frees it.
    packet = av_packet_alloc();
}

SoundReader::~SoundReader() {
    av_packet_free(&packet);
}

void SoundReader::Seek(int64_t frame) {
    // Compressed sound needs a run-up before it is exact again.
    constexpr double RunUp = 0.1;
    file.Seek(std::max(0.0, static_cast<double>(frame) / SampleRate - RunUp));
    decoder->Restart(file.Begin());
    next = frame;
    ended = false;
}

int64_t SoundReader::Read(int16_t* out, int64_t count) {
    int64_t done = 0;
    while (done < count) {
        // After a seek to 48 000 the packets may begin at 43 200: then 4 800 frames are dropped,
        // over several rounds if fewer are waiting.
        if (int64_t early = next - decoder->Frame(); early > 0) decoder->Drop(early);
        int64_t waiting = decoder->Waiting();
        // Asks for waiting samples, too, because after a restart the place is not known until a
        // frame has been decoded.
        if (int64_t late = decoder->Frame() - next; waiting > 0 && late > 0) {
            int64_t part = std::min(late, count - done);
            std::fill_n(out + done * Channels(), part * Channels(), int16_t{0});
            done += part;
            next += part;
        } else if (waiting > 0) {
            int64_t part = std::min(waiting, count - done);
            std::copy_n(decoder->Samples(), part * Channels(), out + done * Channels());
            decoder->Drop(part);
            done += part;
            next += part;
        } else if (ended) {
            break;
        } else if (file.Read(*packet)) {
            decoder->Feed(packet);
            av_packet_unref(packet);
        } else {
            // Draining can still add samples, so the loop goes on and stops only when these are
            // used up.
            decoder->Feed(nullptr);
            ended = true;
        }
    }
    return done;
}

}  // namespace engine
