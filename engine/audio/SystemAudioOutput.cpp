/*
 * Plays the mix through SDL's default sound device. Start opens the device, and SDL then calls the
 * callback on a thread of its own, which has `mix` write stereo floats straight into SDL's buffer.
 */
#include <SDL.h>

#include "audio/AudioOutput.h"
#include "audio/Samples.h"
#include "core/Log.h"

namespace engine {

namespace {
class SdlOutput : public AudioOutput {
public:
    ~SdlOutput() override {
        Close();
        if (ready) SDL_QuitSubSystem(SDL_INIT_AUDIO);
    }

    bool Start(Mix wanted) override {
        // The callback uses `mix`, so the old device must be closed before it is replaced.
        Close();
        mix = std::move(wanted);
        if (!ready) ready = SDL_InitSubSystem(SDL_INIT_AUDIO) == 0;
        SDL_AudioSpec want = {}, have = {};
        want.freq = SampleRate;
        want.format = AUDIO_F32SYS;
        want.channels = 2;
        want.samples = prompt ? 512 : 1024;
        want.userdata = this;
        want.callback = [](void* self, Uint8* bytes, int size) {
            auto& output = *static_cast<SdlOutput*>(self);
            // SDL counts bytes, the mix counts frames: 4096 bytes are 512 frames of two floats.
            output.mix(reinterpret_cast<float*>(bytes), size / static_cast<int>(2 * sizeof(float)), output.latency);
        };
        // SDL may choose another block size, hence the latency comes from `have`.
        if (ready) device = SDL_OpenAudioDevice(nullptr, 0, &want, &have, SDL_AUDIO_ALLOW_SAMPLES_CHANGE);
        if (!device) {
            Log::Info("[Audio] no sound device: {}", SDL_GetError());
            return false;
        }
        // One block sounds while the next one waits behind it.
        latency = 2.0 * have.samples / SampleRate;
        // A device opens paused, so the first callback already finds the latency set.
        SDL_PauseAudioDevice(device, 0);
        return true;
    }

    void Hold(bool held) override {
        if (device) SDL_PauseAudioDevice(device, held);
    }
    bool Lost() const override { return !device || SDL_GetAudioDeviceStatus(device) == SDL_AUDIO_STOPPED; }

private:
    void Close() {
        if (device) SDL_CloseAudioDevice(device);
        device = 0;
    }

    Mix mix;
    double latency = 0;
    SDL_AudioDeviceID device = 0;
    bool ready = false;
};
}  // namespace

std::unique_ptr<AudioOutput> SystemAudioOutput() {
    return std::make_unique<SdlOutput>();
}

}  // namespace engine
