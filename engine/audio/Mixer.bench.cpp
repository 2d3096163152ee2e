#include "audio/Mixer.h"

#include <benchmark/benchmark.h>

#include <vector>

#include "audio/AudioClip.h"

namespace engine {
namespace {

// One block of 512 frames (10.7 ms of sound) with that many voices; each third one at a pitch of its own.
void MixBlock(benchmark::State& run) {
    AudioClip clip("noise", std::vector<int16_t>(SampleRate * 2, 1000), 2);
    auto source = clip.Open(0);
    auto mixer = std::make_unique<Mixer>();
    for (int i = 0; i < run.range(0); ++i) {
        mixer->Send(i, {.source = source.get(), .rate = i % 3 ? 1 : 1.1, .end = int64_t{1} << 50, .left = 0.01f, .right = 0.01f, .take = 1});
    }
    std::vector<float> out(512 * 2);
    int64_t clock = 0;
    for (auto _ : run) {
        mixer->Mix(out.data(), 512, clock);
        benchmark::DoNotOptimize(out.data());
        clock += 512;
    }
}
BENCHMARK(MixBlock)->Name("Mixer/block of 512 frames")->Arg(1)->Arg(32)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace engine
