#pragma once
#include "DadaZARA/World/RopeWorld.h"

namespace DadaZARA {

// While it samples, notes each frame's times and memory in a ring; tells percentiles, and exports a report.
class RopePerformanceMonitor : public engine::Component {
public:
    static constexpr size_t DefaultCapacity = 2048;
    static RopePerformanceMonitor& Ensure(engine::Node& host) { return host.GetOrAdd<RopePerformanceMonitor>(); }

    void Bind(RopeWorld* value) { world = value; }  // while that one does not run, nothing is noted
    RopeWorld* World() const { return world.Get(); }

    void StartSampling();  // earlier samples stay
    void StopSampling();
    void ClearSamples();
    bool IsSampling() const { return sampling; }
    int SampleCount() const { return static_cast<int>(samples.size()); }
    int64_t PeakHeapBytes() const { return peakHeap; }

    // By nearest rank, `share` from 0 to 1; 0 without samples. Each call sorts.
    float PercentileWholeFrameMs(float share) const { return Percentile(&Sample::WholeFrameMs, share); }
    float PercentileWorldFrameMs(float share) const { return Percentile(&Sample::WorldFrameMs, share); }
    float PercentileSolveMs(float share) const { return Percentile(&Sample::SolveMs, share); }
    float MaxWholeFrameMs() const { return PercentileWholeFrameMs(1); }
    float MaxSolveMs() const { return PercentileSolveMs(1); }

    // Into "DadaZARA/perf/" of the game's files.
    bool Export(std::string& path, std::string& error);
    std::string Report() const;
    std::string LastExportPath, LastExportError;

    // What was tried, for the report.
    std::string Seed, ContentHash, RulesVersion = "xpbd-rules-1", GeneratorVersion, BoardId, LayoutId;
    int LayoutRevision = 0;
    std::string ContentSource, CacheSource;
    float LastLoadWaitSeconds = 0;

    DESCRIBE(RopePerformanceMonitor, Component, Seed, ContentHash, RulesVersion, GeneratorVersion, BoardId, LayoutId,
             LayoutRevision, ContentSource, LastLoadWaitSeconds, CacheSource)

protected:
    void OnUpdate() override;

private:
    struct Sample {
        float WholeFrameMs, WorldFrameMs, SolveMs;
    };
    float Percentile(float Sample::* field, float share) const;

    engine::Ref<RopeWorld> world;
    std::vector<Sample> samples;
    size_t head = 0;
    int64_t peakHeap = 0;
    double startedAt = 0, elapsed = 0;
    bool sampling = false;
};

}  // namespace DadaZARA
