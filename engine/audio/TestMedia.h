/*
 * Encodes generated samples and pictures with FFmpeg and returns the finished file as bytes. Make
 * opens a track for each codec that is named, writes the header, then encodes sound and pictures
 * in order of time. Streams must exist before the header is written, and both encoders must be
 * drained before the trailer.
 */
#pragma once
// For tests: makes a small sound or film in memory, so that no recording has to be kept beside the code.
#include <cstdint>
#include <functional>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/opt.h>
#include <libswresample/swresample.h>
}

#include "audio/Samples.h"

namespace engine {

// A codec left null leaves its track out. With a codec, its function must be set too: `sound`
// gives one value for a frame, which all channels share, and `brightness` gives the grey of a
// whole picture.
struct TestMedia {
    const char* container;  // "wav", "ogg", "matroska"
    double seconds = 1;

    const char* soundCodec = nullptr;  // "pcm_s16le", "libvorbis", "libopus"
    int channels = 1;
    std::function<float(int64_t frame)> sound = {};

    const char* pictureCodec = nullptr;  // "mpeg4", "ffv1"
    int width = 64, height = 48, rate = 25;
    std::function<uint8_t(int picture)> brightness = {};

    std::shared_ptr<const std::vector<unsigned char>> Make() const;
};

namespace detail {
// Turns FFmpeg's negative error codes into exceptions and passes other results through.
inline int Checked(int result) {
    if (result < 0) throw std::runtime_error("test media: error " + std::to_string(result));
    return result;
}

struct TestTrack {
    AVCodecContext* codec = nullptr;
    // Belongs to the file's context, unlike the codec and the frame, which the destructor frees.
    AVStream* stream = nullptr;
    AVFrame* frame = av_frame_alloc();
    // Counts sound frames or pictures made so far. It serves as the timestamp as well, since the
    // codec's time base is one such unit.
    int64_t next = 0;
    ~TestTrack() {
        av_frame_free(&frame);
        avcodec_free_context(&codec);
    }

    void Open(AVFormatContext* file, const char* name, const std::function<void(AVCodecContext&)>& setUp) {
        const AVCodec* found = avcodec_find_encoder_by_name(name);
        if (!found) throw std::runtime_error(std::string("test media: no encoder ") + name);
        codec = avcodec_alloc_context3(found);
        codec->strict_std_compliance = FF_COMPLIANCE_EXPERIMENTAL;
        setUp(*codec);
        // Some containers keep the codec's setup data in their own header. The encoder has to know
        // this before it is opened.
        if (file->oformat->flags & AVFMT_GLOBALHEADER) codec->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
        Checked(avcodec_open2(codec, found, nullptr));
        stream = avformat_new_stream(file, nullptr);
        Checked(avcodec_parameters_from_context(stream->codecpar, codec));
        // Only a wish: writing the header may put the container's own time base here, so Write
        // converts every packet.
        stream->time_base = codec->time_base;
    }
    void Write(AVFormatContext* file, AVFrame* wanted) {
        // A null frame tells the encoder that no more will come, and makes it give up what it
        // still holds.
        Checked(avcodec_send_frame(codec, wanted));
        AVPacket* packet = av_packet_alloc();
        // One frame may yield no packet or several. The loop ends when the encoder wants more
        // input or is drained.
        while (avcodec_receive_packet(codec, packet) >= 0) {
            // Picture 3 at 25 a second becomes 120 in a stream that counts milliseconds.
            av_packet_rescale_ts(packet, codec->time_base, stream->time_base);
            packet->stream_index = stream->index;
            // Takes over the packet's data and leaves it blank, ready for the next round.
            Checked(av_interleaved_write_frame(file, packet));
        }
        av_packet_free(&packet);
    }
};
}  // namespace detail

inline std::shared_ptr<const std::vector<unsigned char>> TestMedia::Make() const {
    using detail::Checked;
    AVFormatContext* file = nullptr;
    Checked(avformat_alloc_output_context2(&file, nullptr, container, nullptr));
    Checked(avio_open_dyn_buf(&file->pb));
    detail::TestTrack voice, film;
    if (soundCodec)
        voice.Open(file, soundCodec, [&](AVCodecContext& codec) {
            codec.sample_rate = SampleRate;
            codec.sample_fmt = codec.codec->sample_fmts[0];
            codec.bit_rate = 192000;
            codec.time_base = {1, SampleRate};
            av_channel_layout_default(&codec.ch_layout, channels);
        });
    if (pictureCodec)
        film.Open(file, pictureCodec, [&](AVCodecContext& codec) {
            codec.width = width;
            codec.height = height;
            codec.pix_fmt = AV_PIX_FMT_YUV420P;
            codec.time_base = {1, rate};
            codec.gop_size = rate / 2;
            codec.bit_rate = 400000;
        });
    Checked(avformat_write_header(file, nullptr));

    auto soundFrames = static_cast<int64_t>(soundCodec ? seconds * SampleRate : 0);
    auto pictures = static_cast<int64_t>(pictureCodec ? seconds * rate : 0);
    while (voice.next < soundFrames || film.next < pictures) {
        // Compares film.next / rate with voice.next / SampleRate, multiplied out to stay in whole
        // numbers. The track that is behind goes next, and the picture goes first when both are
        // level.
        bool pictureDue =
            film.next < pictures && (voice.next >= soundFrames || film.next * SampleRate <= voice.next * rate);
        if (pictureDue) {
            film.frame->format = AV_PIX_FMT_YUV420P;
            film.frame->width = width;
            film.frame->height = height;
            Checked(av_frame_get_buffer(film.frame, 0));
            for (int plane = 0; plane < 3; ++plane) {
                int rows = plane ? height / 2 : height;
                // Fills whole lines, padding included. The two colour planes have half the rows,
                // and 128 in them means no colour.
                std::fill_n(film.frame->data[plane], film.frame->linesize[plane] * rows,
                            plane ? uint8_t{128} : brightness(static_cast<int>(film.next)));
            }
            film.frame->pts = film.next++;
            film.Write(file, film.frame);
            // Also clears the format and size, which is why they are set anew for each picture.
            av_frame_unref(film.frame);
            continue;
        }
        // Zero means that the encoder takes blocks of any length, as for PCM. The last block may
        // be shorter: 2500 frames go out as 1024, 1024 and 452.
        int count = voice.codec->frame_size ? voice.codec->frame_size : 1024;
        count = static_cast<int>(std::min<int64_t>(count, soundFrames - voice.next));
        std::vector<float> samples(static_cast<size_t>(count * channels));
        // Channels are interleaved: with two of them, samples 4 and 5 both belong to the block's
        // frame 2.
        for (int i = 0; i < count * channels; ++i) samples[static_cast<size_t>(i)] = sound(voice.next + i / channels);
        voice.frame->format = voice.codec->sample_fmt;
        voice.frame->nb_samples = count;
        voice.frame->sample_rate = SampleRate;
        av_channel_layout_copy(&voice.frame->ch_layout, &voice.codec->ch_layout);
        Checked(av_frame_get_buffer(voice.frame, 0));
        // The rate stays the same and only the sample format changes, so `count` frames go in and
        // `count` come out.
        SwrContext* convert = nullptr;
        Checked(swr_alloc_set_opts2(&convert, &voice.codec->ch_layout, voice.codec->sample_fmt, SampleRate,
                                    &voice.codec->ch_layout, AV_SAMPLE_FMT_FLT, SampleRate, 0, nullptr));
        Checked(swr_init(convert));
        const auto* in = reinterpret_cast<const uint8_t*>(samples.data());
        Checked(swr_convert(convert, voice.frame->extended_data, count, &in, count));
        swr_free(&convert);
        voice.frame->pts = voice.next;
        voice.next += count;
        voice.Write(file, voice.frame);
        av_frame_unref(voice.frame);
    }
    if (soundCodec) voice.Write(file, nullptr);
    if (pictureCodec) film.Write(file, nullptr);
    Checked(av_write_trailer(file));

    uint8_t* bytes = nullptr;
    // Closing hands the buffer over to the caller, so it is copied and then freed with FFmpeg's
    // own function.
    int size = avio_close_dyn_buf(file->pb, &bytes);
    auto made = std::make_shared<std::vector<unsigned char>>(bytes, bytes + size);
    av_free(bytes);
    avformat_free_context(file);
    return made;
}

}  // namespace engine
