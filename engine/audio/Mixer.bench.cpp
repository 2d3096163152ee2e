#include "audio/Mixer.h"

#include <memory>
#include <vector>

#include "audio/AudioClip.h"
#include "testing/Bench.h"

namespace engine {

// A block is 512 frames, 10 700 us of sound. Each third voice has a pitch of its own.
BENCH(audio) {
    const AudioClip clip("noise", std::vector<int16_t>(SampleRate * 2, 1000), 2);
    const auto source = clip.Open(0);
    const auto mixer = std::make_unique<Mixer>();
    for (int i = 0; i < 32; ++i)
        mixer->Send(i, {.source = source.get(),
                        .rate = i % 3 ? 1 : 1.1,
                        .end = int64_t{1} << 50,
                        .left = 0.01f,
                        .right = 0.01f,
                        .take = 1});
    std::vector<float> out(512 * 2);
    int64_t clock = 0;
    bench::Report("audio.mix_32_voices_us",
                  bench::MicrosecondsPer(1000, [&] { mixer->Mix(out.data(), 512, clock += 512); }), "us");
}

}  // namespace engine
