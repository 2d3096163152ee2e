/*
 * Gathers what decides how ropes look on the running device and, once per run, writes it down.
 * Capture fills in the facts that always exist, then replaces the record's defaults only for those
 * parts of the subject that are given. ReportOnce is the gated way in: it asks Available,
 * captures, stores the record as JSON and puts the main facts and any warnings in the log.
 */
#include "DadaZARA.Tools/Diagnostics/RopeRenderDiagnostics.h"

#include "DadaZARA.Scene/RopeDemoDebugGate.h"
#include "DadaZARA.Tools/Diagnostics/ToolFiles.h"
#include "DadaZARA.View/RopeRenderAssets.h"
#include "core/Changes.h"
#include "device/Device.h"
#include "graphics/Display.h"
#include "graphics/scenery/Scenery.h"

namespace DadaZARA::RopeRenderDiagnostics {

using namespace engine;

// Builds the remark sentence by sentence. Without a world root it stops before the renderer
// counts, so missing counts mean that nothing was searched, not that nothing was found.
static std::string Note(const Subject& subject) {
    std::string note = "仅在 Editor/开发包 + Debug Gate 下产出；用于记录事实，不构成根因结论。 项目没有渲染管线资产。";
    if (!subject.keyLight) note += " 场景没有方向光：画面完全由 shader 假光照支撑。";
    if (!subject.worldRoot) return note;
    int with = 0, without = 0;
    // The conditional yields the counter itself, so each renderer raises exactly one of the two.
    // Three with a material and one without give 4, 3 and 1 in the text.
    subject.worldRoot->EachInSubtree<MeshRenderer>([&](const MeshRenderer& one) { ++(one.material ? with : without); });
    return note + Format(" 渲染器 {0} 个，有材质 {1} 个，无材质 {2} 个。", with + without, with, without);
}

// Without a shader it returns early: the names stay empty and shaderSupported stays false, which
// later brings the warning about an unsupported shader.
static void DescribeMaterial(const Material& material, RopeRenderSnapshot& facts) {
    facts.materialSource = RopeRenderAssets::ResolvedSource().empty() ? "unknown" : RopeRenderAssets::ResolvedSource();
    facts.materialIsAsset = facts.materialSource != "missing";
    if (!material.GetShader()) return;
    facts.materialName = facts.shaderName = material.GetShader()->Name();  // materials have no names of their own
    facts.shaderSupported = !material.GetShader()->IsFallback();
    facts.shaderPassCount = 1;
}

bool Available() {
    return RopeDemoDebugGate::Current().Enabled();
}

// Does not ask the gate itself; ReportOnce does that before it calls.
RopeRenderSnapshot Capture(std::string reason, const Subject& subject) {
    Application& application = Application::Current();
    const DeviceInfo& device = Device::Current().Info();
    const Scenery::Ambient& ambient = application.Service<Scenery>().ambient;
    const Quality& quality = application.Service<Quality>();
    // Designated initializers must follow the order in which the record declares its fields.
    // Fields left out keep their defaults, such as "None" for the pipeline.
    RopeRenderSnapshot facts{
        .reason = std::move(reason),
        .capturedUtc = UtcNowAs("yyyy-MM-dd HH:mm:ss"),
        .isDebugBuild = ReZazerove::Development::Current().on,
        .platform = device.platform,
        .operatingSystem = device.system,
        .deviceModel = device.model,
        .graphicsDevice = Display::GpuName(),
        .graphicsVersion = Display::GpuVersion(),
        .qualityLevel = static_cast<int>(quality.level),
        .qualityName = std::string(EnumName(quality.level)),
        .qualityAntiAliasing = quality.samples.value_or(Display::Samples()),
        .ambientMode = ambient.sky == ambient.ground && ambient.sky == ambient.equator ? "Flat" : "Gradient",
        .note = Note(subject)};
    if (subject.material) DescribeMaterial(*subject.material, facts);
    if (subject.keyLight) {
        facts.keyLightPresent = facts.renderSettingsSun = true;
        facts.keyLightType = "Directional";
        if (subject.keyLight->castsShadows) facts.keyLightShadows = "Soft";
        facts.keyLightIntensity = subject.keyLight->intensity;
    }
    if (subject.camera) {
        // Rounded before the conversion to integers, which would cut 1079.6 down to 1079.
        const glm::ivec2 pixels = glm::round(subject.camera->Pixels().Size());
        facts.cameraName = subject.camera->node.Name();
        // Counts as allowed only while the camera draws to the screen and not into a target of its
        // own.
        facts.cameraAllowMsaa = !subject.camera->target;
        facts.cameraPixelWidth = pixels.x;
        facts.cameraPixelHeight = pixels.y;
    }
    return facts;
}

void ReportOnce(std::string reason, const Subject& subject) {
    struct Once {
        bool reported = false;
    };
    // First stands on the left so that the flag is spent even when the gate then refuses.
    if (!First(Application::Current().Service<Once>().reported) || !Available()) return;
    const RopeRenderSnapshot facts = Capture(std::move(reason), subject);
    // A failed write leaves the path empty; the facts still reach the log, with a note of the
    // failure in place of the path.
    const auto path = WriteToolFile(FileName, WriteJson(facts).PrintIndented());
    Log::Info(Format(
        "[DadaZARA] A1 渲染诊断（一次性）：shader={0} supported={1} pipeline={2} quality={3} msaa={4} 材质来源={5}{6}",
        facts.shaderName, facts.shaderSupported, facts.currentPipeline, facts.qualityName, facts.qualityAntiAliasing,
        facts.materialSource, path ? " -> " + *path : Format(" 写盘失败({0})", FileName)));
    if (facts.materialSource == "fallback")
        Log::Warning(
            "[DadaZARA] "
            "主材质不可用，当前用的是兜底材质（平色、无假光照）：{}。这属于构建/资产缺陷，先修资产再看观感。",
            facts.materialName);
    if (!facts.shaderSupported) Log::Warning("[DadaZARA] 当前设备不支持 {}，画面会走兜底材质。", facts.shaderName);
    // The warnings do not exclude each other. Without a material the defaults stay, so this one
    // and the one before both appear.
    if (!facts.materialIsAsset)
        Log::Warning(
            "[DadaZARA] 正在使用的材质不是随包资产（source={}），请检查远程组是否包含 RopeRenderAssets.asset。",
            facts.materialSource);
}

}  // namespace DadaZARA::RopeRenderDiagnostics
