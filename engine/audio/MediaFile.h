#pragma once
#include <atomic>
#include <functional>
#include <memory>
#include <string>
#include <vector>

struct AVFormatContext;
struct AVIOContext;
struct AVPacket;
struct AVStream;

namespace engine {

// Where a sound or a film lies: a file, an http(s) address, or bytes that are already here.
struct MediaSource {
    std::string address;  // beside bytes only a name for messages
    using Bytes = std::shared_ptr<const std::vector<unsigned char>>;
    Bytes bytes = {};
    // Gets the bytes when it is opened, on whichever thread does that. For a sound that is decoded while it plays: none
    // as long as they are still on their way.
    std::function<Bytes()> read = {};

    bool Remote() const;
};

// An open container. What goes wrong is thrown as a std::runtime_error with a readable reason.
class MediaFile {
public:
    // Raising `cancelled` ends a read that waits for the network.
    explicit MediaFile(MediaSource source, const std::atomic<bool>* cancelled = nullptr);
    MediaFile(const MediaFile&) = delete;
    ~MediaFile();

    // None when the file has no such stream. Packets of streams that nobody asked for are skipped.
    AVStream* Sound();
    AVStream* Picture();
    double Seconds() const;  // 0 when the file does not tell
    double Begin() const;    // the time stamp of its first moment

    // The next packet of the streams that are in use; false at the end.
    bool Read(AVPacket& packet);
    // Goes on at the last point at or before `seconds` from which everything can be decoded.
    void Seek(double seconds);

private:
    AVStream* Use(int kind);
    void Close();

    MediaSource source;
    size_t position = 0;  // in the bytes
    const std::atomic<bool>* cancelled;
    AVIOContext* input = nullptr;
    AVFormatContext* format = nullptr;
};

// "NAME: what `code` means".
std::string MediaError(const std::string& name, int code);

}  // namespace engine
