/*
 * Gathers frame and solver times in a ring of fixed capacity while sampling is on, and turns them
 * into percentiles and one line of JSON. OnUpdate fills the ring, Percentile ranks a copy of it,
 * and Report joins the figures with device data and content labels for Export to write. Starting
 * again keeps the earlier samples, so ClearSamples is needed for a run that should stand alone.
 */
#include "DadaZARA.Tools/Diagnostics/RopePerformanceMonitor.h"

#include "DadaZARA.Tools/Diagnostics/ToolFiles.h"
#include "core/Changes.h"
#include "core/Now.h"
#include "device/Device.h"
#include "device/Memory.h"
#include "graphics/Display.h"
#include "ui/Interface.h"

namespace DadaZARA {

using namespace engine;

REGISTER(RopePerformanceMonitor)

namespace {

// One line of JSON whose numbers have three decimals.
struct Fields {
    // Stays without its closing brace until Report adds it. While it is empty the next field opens
    // with a brace, and later ones with a comma.
    std::string text;

    Fields& Raw(std::string_view key, std::string_view value) {
        text += fmt::format("{}\"{}\":{}", text.empty() ? '{' : ',', key, value);
        return *this;
    }
    Fields& Whole(std::string_view key, int64_t value) { return Raw(key, std::to_string(value)); }
    Fields& Number(std::string_view key, double value) {
        // JSON has no NaN or infinity, so these are written as 0.000.
        return Raw(key, FormatNumber(std::isfinite(value) ? value : 0, "F3"));
    }
    Fields& Text(std::string_view key, std::string value) {
        // Compared as unsigned, since the bytes of UTF-8 text beyond ASCII could otherwise be
        // negative and be blanked as control characters.
        std::ranges::replace_if(value, [](unsigned char letter) { return letter < ' '; }, ' ');
        return Raw(key, Json(value).Print());
    }
};
}  // namespace

void RopePerformanceMonitor::StartSampling() {
    if (!First(sampling)) return;
    // Reserved up front, so that growing the list does not allocate during measured frames.
    samples.reserve(DefaultCapacity);
    startedAt = Now(Clock::Real);
    elapsed = 0;
}

void RopePerformanceMonitor::StopSampling() {
    // A second stop changes nothing, so the duration of the first one stands.
    if (std::exchange(sampling, false)) elapsed = Now(Clock::Real) - startedAt;
}

void RopePerformanceMonitor::ClearSamples() {
    samples.clear();
    // Must go back together with the list: while the ring grows, OnUpdate relies on `head` being
    // equal to its size.
    head = 0;
    peakHeap = 0;
    startedAt = Now(Clock::Real);
    elapsed = 0;
    LastExportPath = LastExportError = "";
}

void RopePerformanceMonitor::OnUpdate() {
    // Frames of a world that is not running are left out; with no world bound, whole frames are
    // still measured.
    if (!sampling || (world && !world->Running())) return;
    // While the ring grows, the new element is the one at `head`: after three samples the fourth
    // goes to index 3. Once it is full, the oldest is overwritten.
    if (samples.size() < DefaultCapacity) samples.emplace_back();
    const float seconds = FrameSeconds(Clock::Unscaled);
    samples[head] = {seconds * 1000, world ? world->stats.FrameMs : 0, world ? world->stats.SolveMs : 0};
    head = (head + 1) % DefaultCapacity;
    peakHeap = std::max(peakHeap, MemoryUse::Now().heapUsed);
}

float RopePerformanceMonitor::Percentile(float Sample::* field, float share) const {
    if (samples.empty()) return 0;
    std::vector<float> values;
    for (const Sample& sample : samples) values.push_back(sample.*field);
    // The nearest rank, counted from 1. With 10 samples a share of 0.95 gives 9.5, hence rank 10
    // and index 9; a share of 0 is raised to rank 1.
    const int rank =
        std::clamp(static_cast<int>(std::ceil(static_cast<float>(SampleCount()) * share)), 1, SampleCount());
    // Puts only the wanted rank in its place, which is cheaper than a full sort. It reorders the
    // copy, so the ring keeps its order.
    std::ranges::nth_element(values, values.begin() + rank - 1);
    return values[static_cast<size_t>(rank - 1)];
}

std::string RopePerformanceMonitor::Report() const {
    const DeviceInfo& device = Device::Current().Info();
    const glm::ivec2 screen = Application::Current().Service<Interface>().Screen();
    Fields fields;
    fields.Whole("schema", 1)
        .Text("deviceModel", device.model)
        .Text("deviceType", device.platform == "Android" ? "Handheld" : "Desktop")
        .Text("operatingSystem", device.system)
        .Text("processor", device.processor)
        .Whole("processorCount", device.processors)
        .Text("graphicsDevice", Display::GpuName())
        .Whole("graphicsMemoryMB", Display::GpuMegabytes())
        .Text("screen", Format("{0}x{1}", screen.x, screen.y))
        .Whole("sampleCount", SampleCount())
        .Whole("capacity", DefaultCapacity)
        .Number("durationSeconds", sampling ? Now(Clock::Real) - startedAt : elapsed)
        .Number("wholeFrameMsP50", PercentileWholeFrameMs(0.5f))
        .Number("wholeFrameMsP95", PercentileWholeFrameMs(0.95f))
        .Number("wholeFrameMsMax", MaxWholeFrameMs())
        .Number("worldFrameMsP50", PercentileWorldFrameMs(0.5f))
        .Number("worldFrameMsP95", PercentileWorldFrameMs(0.95f))
        .Number("solveMsP50", PercentileSolveMs(0.5f))
        .Number("solveMsP95", PercentileSolveMs(0.95f))
        .Number("solveMsMax", MaxSolveMs())
        .Whole("peakHeapBytes", peakHeap)
        .Whole("allocatedBytes", MemoryUse::Now().resident)
        .Text("seed", Seed)
        .Text("contentHash", ContentHash)
        .Text("rulesVersion", RulesVersion)
        .Text("generatorVersion", GeneratorVersion)
        .Text("boardId", BoardId)
        .Text("layoutId", LayoutId)
        .Whole("layoutRevision", LayoutRevision)
        .Text("contentSource", ContentSource)
        .Number("lastLoadWaitSeconds", LastLoadWaitSeconds)
        .Text("cacheSource", CacheSource);
    return fields.text + "}";
}

bool RopePerformanceMonitor::Export(std::string& path, std::string& error) {
    // The name is precise to the second, so two exports within one second share it.
    const std::string name = "DadaZARA/perf/perf-" + UtcNowAs("yyyyMMdd-HHmmss") + ".json";
    path = WriteToolFile(name, Report()).value_or("");
    error = LastExportError = path.empty() ? "无法写入 " + name : "";
    // After a failure the path of the last good export is kept, while `path` comes back empty.
    if (!path.empty()) LastExportPath = path;
    return !path.empty();
}

}  // namespace DadaZARA
