#pragma once
#include <functional>
#include <memory>
#include <vector>

namespace engine {

// Where the mix goes.
class AudioOutput {
public:
    // Fills interleaved stereo at 48 kHz; `latency` is how many seconds later it will be heard.
    using Mix = std::function<void(float* out, int frames, double latency)>;

    virtual ~AudioOutput() = default;
    // Begins to ask for sound, on a thread of its own and not held; also again after a loss. False when there is no
    // device.
    virtual bool Start(Mix mix) = 0;
    // While held it does not ask: when this returns, no call is under way.
    virtual void Hold(bool held) = 0;
    virtual bool Lost() const { return false; }
    // Whether somebody asks for each block by hand: then everything else keeps in step, too.
    virtual bool ByHand() const { return false; }
    // Whether it asks for small blocks from the next start on: see Audio::SetPrompt.
    bool prompt = false;
    bool isOpen = false;  // the last start has worked, so somebody asks for sound
};

// The device that the player listens to.
std::unique_ptr<AudioOutput> SystemAudioOutput();

// For tests: hands out the mix when asked. The clock of the audio runs with the TimeSource, so move that on by
// frames / 48000 seconds after each call.
class OfflineOutput : public AudioOutput {
public:
    bool Start(Mix wanted) override {
        mix = std::move(wanted);
        held = false;
        return true;
    }
    void Hold(bool value) override { held = value; }
    bool ByHand() const override { return true; }

    // Interleaved stereo; silence while held.
    std::vector<float> Render(int frames) {
        std::vector<float> out(static_cast<size_t>(frames) * 2);
        if (mix && !held) mix(out.data(), frames, 0);
        return out;
    }

private:
    Mix mix;
    bool held = false;
};

}  // namespace engine
