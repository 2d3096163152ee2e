/*
 * Encodes sound and pictures with FFmpeg and writes them into one file. A Track joins an encoder
 * to its stream in the container; MediaFile holds one for the sound and, for films, another for
 * the pictures. The constructor sets up the encoders and writes the header, AddSound and AddFrame
 * push raw frames through Encode, and Close drains the encoders and finishes the file. Until then
 * the output has a provisional name, and the destructor of Parts removes it if Close was not
 * reached or failed.
 */
#include "contentbuild/MediaFile.h"

#include <fmt/format.h>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/channel_layout.h>
#include <libavutil/opt.h>
#include <libswscale/swscale.h>
}

#include <algorithm>

namespace content {
namespace {

// FFmpeg reports failure by negative numbers. Anything else is passed through, as some calls
// return a useful value.
int Check(int result, const char* what) {
    if (result >= 0) return result;
    char reason[AV_ERROR_MAX_STRING_SIZE];
    av_strerror(result, reason, sizeof reason);
    throw std::runtime_error(fmt::format("{}: {}", what, reason));
}

// A codec and its stream in the file.
class Track {
public:
    Track(AVFormatContext* container, const char* encoder) : container(container) {
        const AVCodec* codec = avcodec_find_encoder_by_name(encoder);
        // Thrown before anything is allocated, because the destructor does not run for an object
        // whose constructor fails.
        if (!codec) throw std::runtime_error(fmt::format("the encoder {} is missing", encoder));
        context = avcodec_alloc_context3(codec);
        stream = avformat_new_stream(container, nullptr);
        packet = av_packet_alloc();
        frame = av_frame_alloc();
        // Containers such as MP4 keep the codec's setup in their own header rather than in the
        // packets. The encoder has to know this before it is opened.
        if (container->oformat->flags & AVFMT_GLOBALHEADER) context->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
        context->flags |= AV_CODEC_FLAG_BITEXACT;
    }
    ~Track() {
        av_frame_free(&frame);
        av_packet_free(&packet);
        avcodec_free_context(&context);
    }

    // Settings on the context must be complete before this call. avcodec_open2 leaves the options
    // it did not use in the dictionary, so that is freed before Check can throw. The stream is
    // described afterwards, since opening fills in part of the description.
    void Open(AVDictionary* options = nullptr) {
        const int result = avcodec_open2(context, nullptr, &options);
        av_dict_free(&options);
        Check(result, "opening the encoder");
        Check(avcodec_parameters_from_context(stream->codecpar, context), "describing the stream");
        stream->time_base = context->time_base;
    }

    // None ends the stream.
    void Encode(const AVFrame* next) {
        Check(avcodec_send_frame(context, next), "encoding");
        // One frame may yield no packet or several, so the encoder is emptied before it gets the
        // next.
        while (avcodec_receive_packet(context, packet) == 0) {
            packet->stream_index = stream->index;
            // Writing the header may change the stream's time base. Time 24 in steps of 1/24
            // second is one second, and would become 90000 in steps of 1/90000.
            av_packet_rescale_ts(packet, context->time_base, stream->time_base);
            // Takes over the packet's data and leaves it blank for the next round. It also holds
            // packets back to put the streams in order of time, which is why the sound can be
            // given before the pictures.
            Check(av_interleaved_write_frame(container, packet), "writing");
        }
    }

    AVFormatContext* container;
    AVCodecContext* context;
    // Belongs to the container, which frees it; the context, the packet and the frame belong to
    // the Track.
    AVStream* stream;
    AVPacket* packet;
    AVFrame* frame;
};

}  // namespace

struct MediaFile::Parts {
    std::filesystem::path file, unfinished;
    AVFormatContext* container = nullptr;
    std::unique_ptr<Track> sound, picture;
    SwsContext* colours = nullptr;

    // Tracks hold a bare pointer to the container and so go before it. After a successful Close
    // the file has its final name, and the removal finds nothing and ignores that.
    ~Parts() {
        sws_freeContext(colours);
        sound.reset();
        picture.reset();
        if (container) avio_closep(&container->pb);
        avformat_free_context(container);
        std::error_code gone;
        std::filesystem::remove(unfinished, gone);
    }
};

MediaFile::MediaFile(const std::filesystem::path& file, const Picture* size) : parts(std::make_unique<Parts>()) {
    av_log_set_level(AV_LOG_ERROR);
    std::filesystem::create_directories(file.parent_path());
    parts->file = file;
    // The prefix leaves the extension as it is, because FFmpeg guesses the container from the
    // name.
    parts->unfinished = file.parent_path() / ("unfinished-" + file.filename().string());
    Check(avformat_alloc_output_context2(&parts->container, nullptr, nullptr, parts->unfinished.c_str()),
          "the file's kind");
    parts->container->flags |= AVFMT_FLAG_BITEXACT;

    if (size) {
        parts->picture = std::make_unique<Track>(parts->container, "libx264");
        AVCodecContext& video = *parts->picture->context;
        video.width = size->width;
        video.height = size->height;
        video.pix_fmt = AV_PIX_FMT_YUV420P;
        // One unit of time is one frame, so AddFrame can simply count.
        video.time_base = {1, size->framesPerSecond};
        video.framerate = {size->framesPerSecond, 1};
        // A key frame at least every two seconds: 48 frames apart at 24 a second.
        video.gop_size = size->framesPerSecond * 2;
        video.thread_count = 1;  // films are made side by side
        video.color_range = AVCOL_RANGE_MPEG;
        video.colorspace = AVCOL_SPC_BT709;
        video.color_primaries = AVCOL_PRI_BT709;
        video.color_trc = AVCOL_TRC_BT709;
        AVDictionary* options = nullptr;
        // Flat drawings gain nothing from a longer search: "medium" at 23 takes half as long again for the same look.
        av_dict_set(&options, "preset", "veryfast", 0);
        av_dict_set(&options, "tune", "animation", 0);
        av_dict_set(&options, "crf", "21", 0);
        av_dict_set(&options, "profile", "main", 0);
        parts->picture->Open(options);
    }
    parts->sound = std::make_unique<Track>(parts->container, size ? "aac" : "libvorbis");
    AVCodecContext& audio = *parts->sound->context;
    audio.sample_rate = SampleRate;
    audio.sample_fmt = AV_SAMPLE_FMT_FLTP;
    audio.time_base = {1, SampleRate};
    av_channel_layout_default(&audio.ch_layout, 2);
    if (size) {
        audio.bit_rate = 128000;
    } else {
        audio.flags |= AV_CODEC_FLAG_QSCALE;
        // Means quality 2.5. The product comes first, since 5 / 2 in whole numbers would be 2.
        audio.global_quality = 5 * FF_QP2LAMBDA / 2;  // about 90 kbit a second
    }
    parts->sound->Open();

    Check(avio_open(&parts->container->pb, parts->unfinished.c_str(), AVIO_FLAG_WRITE), "opening the file");
    AVDictionary* options = nullptr;
    // Moves the index of the film to the front of the file, so that playing can begin before the
    // whole of it is read.
    if (size) av_dict_set(&options, "movflags", "+faststart", 0);
    const int result = avformat_write_header(parts->container, &options);
    av_dict_free(&options);
    Check(result, "writing the header");
}

// Stands here because the unique_ptr can destroy Parts only where that type is complete.
MediaFile::~MediaFile() = default;

// Both channels must be equally long. With steps of 1024, 2500 samples go out as 1024, 1024 and
// 452, at the times 0, 1024 and 2048. The time starts at 0 on each call, so the whole sound
// belongs in one.
void MediaFile::AddSound(const Sound& sound) {
    Track& track = *parts->sound;
    const size_t step = track.context->frame_size > 0 ? track.context->frame_size : 1024;
    for (size_t at = 0; at < sound.left.size(); at += step) {
        const size_t count = std::min(step, sound.left.size() - at);
        AVFrame& frame = *track.frame;
        // The encoder may still hold the last buffer, so each round lets go of it and asks for a
        // new one. Format, count and channels must be set before av_frame_get_buffer, which works
        // out the size from them.
        av_frame_unref(&frame);
        frame.nb_samples = int(count);
        frame.format = AV_SAMPLE_FMT_FLTP;
        frame.sample_rate = SampleRate;
        av_channel_layout_copy(&frame.ch_layout, &track.context->ch_layout);
        Check(av_frame_get_buffer(&frame, 0), "a frame of sound");
        std::copy_n(&sound.left[at], count, reinterpret_cast<float*>(frame.data[0]));
        std::copy_n(&sound.right[at], count, reinterpret_cast<float*>(frame.data[1]));
        frame.pts = int64_t(at);
        track.Encode(&frame);
    }
}

void MediaFile::AddFrame(const Image& image) {
    Track& track = *parts->picture;
    AVFrame& frame = *track.frame;
    // Read before the unref, which wipes the time. Only the first frame finds no buffer here, and
    // gets 0.
    const int64_t next = frame.buf[0] ? frame.pts + 1 : 0;
    av_frame_unref(&frame);
    frame.format = AV_PIX_FMT_YUV420P;
    frame.width = track.context->width;
    frame.height = track.context->height;
    Check(av_frame_get_buffer(&frame, 0), "a picture");
    // Made for the size of the first image, so the images after it must have the same size.
    if (!parts->colours) {
        parts->colours = sws_getContext(image.width, image.height, AV_PIX_FMT_BGRA, frame.width, frame.height,
                                        AV_PIX_FMT_YUV420P, SWS_AREA | SWS_ACCURATE_RND, nullptr, nullptr, nullptr);
        const int* table = sws_getCoefficients(SWS_CS_ITU709);
        // From the full range of the drawing to the limited range of video, both by BT.709, to
        // agree with what the constructor tells the encoder. The last three numbers leave
        // brightness, contrast and saturation as they are; 1 << 16 stands for 1.0.
        sws_setColorspaceDetails(parts->colours, table, 1, table, 0, 0, 1 << 16, 1 << 16);
    }
    const auto* pixels = reinterpret_cast<const uint8_t*>(image.pixels.data());
    const int stride = image.width * 4;
    sws_scale(parts->colours, &pixels, &stride, 0, image.height, frame.data, frame.linesize);
    frame.pts = next;
    track.Encode(&frame);
}

// The order is fixed: drain the encoders, write the trailer, close, and rename last, so that a
// file with the final name is a complete one.
void MediaFile::Close() {
    if (parts->picture) parts->picture->Encode(nullptr);
    parts->sound->Encode(nullptr);
    Check(av_write_trailer(parts->container), "finishing the file");
    Check(avio_closep(&parts->container->pb), "closing the file");
    std::filesystem::rename(parts->unfinished, parts->file);
}

}  // namespace content
