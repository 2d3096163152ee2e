/*
 * Opens a container from a file, a web address or bytes in memory through libavformat and hands
 * out its packets. The constructor settles where the data comes from and which protocols may be
 * used, then leaves every stream switched off. A caller picks streams with Sound or Picture and
 * then calls Read until it gives false; Seek moves the place from which Read goes on. Opening,
 * reading and seeking throw when they fail, with the address in the message.
 */
#include "audio/MediaFile.h"

#include <cstring>
#include <mutex>
#include <stdexcept>
#include <string_view>

#include "audio/MediaNetwork.h"

extern "C" {
#include <libavformat/avformat.h>
#include <libavutil/opt.h>
}

namespace engine {

bool MediaSource::Remote() const {
    return !bytes && !read && (address.starts_with("http://") || address.starts_with("https://"));
}

std::string MediaError(const std::string& name, int code) {
    char text[AV_ERROR_MAX_STRING_SIZE] = {};
    av_strerror(code, text, sizeof(text));
    return name + ": " + text;
}

namespace {

std::mutex networkLock;
MediaNetwork network;

// Foreign bytes reach the decoders, so they come from a server that has shown who it is, or from this machine.
const char* AllowedFor(const MediaSource& source) {
    if (source.bytes) return "none";
    if (!source.Remote()) return "file";
    constexpr std::string_view Secure = "https://", Plain = "http://";
    if (source.address.starts_with(Secure)) return "https,tls,tcp,httpproxy,crypto";
    const std::string_view place = std::string_view(source.address).substr(Plain.size());
    const std::string_view host = place.substr(0, place.find_first_of(":/?#"));
    // The host was cut at the first colon, but in localhost:x@elsewhere that colon belongs to a
    // user name and the real host follows the @. So an @ anywhere rules the address out.
    const bool isThisMachine = (host == "127.0.0.1" || host == "localhost") && place.find('@') == place.npos;
    return isThisMachine ? "http,tcp" : "none";
}

}  // namespace

void SetMediaNetwork(MediaNetwork options) {
    const std::lock_guard hold(networkLock);
    network = std::move(options);
}

MediaFile::MediaFile(MediaSource from, const std::atomic<bool>* cancelled)
    : source(std::move(from)), cancelled(cancelled) {
    // Must come before AllowedFor and the choice of input below, which both go by whether there
    // are bytes.
    if (source.read) source.bytes = source.read();
    av_log_set_level(AV_LOG_QUIET);  // reasons come as errors
    format = avformat_alloc_context();
    // The library asks this while it waits, and anything but 0 makes it give up. It keeps `this`,
    // so the object has to stay where it is, and the flag has to outlive it.
    format->interrupt_callback = {[](void* self) -> int {
                                      auto* cancelled = static_cast<MediaFile*>(self)->cancelled;
                                      return cancelled && *cancelled;
                                  },
                                  this};

    // What a file refers to may come from where the file came from, never from the device.
    AVDictionary* options = nullptr;
    av_dict_set(&options, "protocol_whitelist", AllowedFor(source), 0);
    if (source.Remote()) {
        av_dict_set(&options, "tls_verify", "1", 0);
        const std::lock_guard hold(networkLock);
        for (const auto& [name, value] : network) av_dict_set(&options, name.c_str(), value.c_str(), 0);
    }
    std::string url = source.address;
    if (source.bytes) {
        constexpr int BufferSize = 16 * 1024;
        input = avio_alloc_context(
            static_cast<unsigned char*>(av_malloc(BufferSize)), BufferSize, 0, this,
            [](void* self, uint8_t* buffer, int size) -> int {
                auto& file = *static_cast<MediaFile*>(self);
                size_t count = std::min<size_t>(size, file.source.bytes->size() - file.position);
                // The end has a code of its own. 40 000 bytes asked for in pieces of 16 384 come
                // as 16 384, 16 384 and 7 232, then this.
                if (count == 0) return AVERROR_EOF;
                std::memcpy(buffer, file.source.bytes->data() + file.position, count);
                file.position += count;
                return static_cast<int>(count);
            },
            nullptr,
            [](void* self, int64_t offset, int from) -> int64_t {
                auto& file = *static_cast<MediaFile*>(self);
                auto size = static_cast<int64_t>(file.source.bytes->size());
                if (from == AVSEEK_SIZE) return size;
                if (from == SEEK_CUR) offset += static_cast<int64_t>(file.position);
                if (from == SEEK_END) offset += size;
                // The very end is a valid place: the next read there reports the end.
                if (offset < 0 || offset > size) return AVERROR(EINVAL);
                file.position = static_cast<size_t>(offset);
                return offset;
            });
        format->pb = input;
        url.clear();
    } else if (!source.Remote()) {
        url = "file:" + source.address;  // a name with a colon is still a file
    }

    int result = avformat_open_input(&format, url.c_str(), nullptr, &options);  // frees the context when it fails
    av_dict_free(&options);
    if (result >= 0) result = avformat_find_stream_info(format, nullptr);
    if (result < 0) {
        // The destructor does not run when a constructor throws, so what is open is freed here.
        Close();
        throw std::runtime_error(MediaError(source.address, result));
    }
    for (unsigned i = 0; i < format->nb_streams; ++i) format->streams[i]->discard = AVDISCARD_ALL;
}

MediaFile::~MediaFile() {
    Close();
}

void MediaFile::Close() {
    avformat_close_input(&format);
    // The library may have put another buffer in place of the first, so the one to free is the
    // context's own. The container is closed before, because it reads through this input.
    if (input) av_freep(&input->buffer);
    avio_context_free(&input);
}

AVStream* MediaFile::Use(int kind) {
    int index = av_find_best_stream(format, static_cast<AVMediaType>(kind), -1, -1, nullptr, 0);
    if (index < 0) return nullptr;
    format->streams[index]->discard = AVDISCARD_DEFAULT;
    return format->streams[index];
}
AVStream* MediaFile::Sound() {
    return Use(AVMEDIA_TYPE_AUDIO);
}
AVStream* MediaFile::Picture() {
    return Use(AVMEDIA_TYPE_VIDEO);
}

double MediaFile::Seconds() const {
    return format->duration == AV_NOPTS_VALUE ? 0 : static_cast<double>(format->duration) / AV_TIME_BASE;
}
double MediaFile::Begin() const {
    return format->start_time == AV_NOPTS_VALUE ? 0 : static_cast<double>(format->start_time) / AV_TIME_BASE;
}

bool MediaFile::Read(AVPacket& packet) {
    int result = av_read_frame(format, &packet);
    if (result == AVERROR_EOF) return false;
    if (result < 0) throw std::runtime_error(MediaError(source.address, result));
    return true;
}

void MediaFile::Seek(double seconds) {
    auto time = static_cast<int64_t>((seconds + Begin()) * AV_TIME_BASE);
    // With stream -1 times count in microseconds. The wanted time is also the upper bound, so it
    // cannot land later: with a Begin of 1.4, Seek(2) looks at or before 3 400 000.
    int result = avformat_seek_file(format, -1, INT64_MIN, time, time, 0);
    if (result < 0) throw std::runtime_error(MediaError(source.address, result));
}

}  // namespace engine
