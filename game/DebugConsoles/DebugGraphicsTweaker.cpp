/*
 * Applies the graphics choices of the debug tools to the running game and logs each change.
 * Rendering options go into the application's Quality, window and frame rate settings to the
 * display and the application, and effects to the scene's first Volume. That Volume is looked up
 * when an effect is first set and then kept, so the effect setters need no preparation by the
 * caller.
 */
#include "DebugConsoles/DebugGraphicsTweaker.h"

#include "graphics/Display.h"
#include "graphics/Window.h"
#include "graphics/scenery/Scenery.h"

namespace DebugConsoles {

using namespace engine;

// A reference to the application's one Quality, so what the setters write is what others read from
// the service.
static Quality& Settings() {
    return Application::Current().Service<Quality>();
}

namespace DebugGraphicsTweaker {

std::string GetCurrentPipelineName() {
    return "Forward (OpenGL ES 3)";
}

std::string GetColorSpace() {
    return "Gamma";
}

void SetMSAA(int level) {
    // Rounds to a sample count on offer: 1 or less is off, 3 gives 2, 6 gives 4, and 7 or more
    // gives 8.
    const int samples = level <= 1 ? 0 : level <= 3 ? 2 : level <= 6 ? 4 : 8;
    Settings().samples = samples;
    Log::Info("[画质设置] MSAA 抗锯齿设置为: {}", samples ? std::to_string(samples) + "x" : "关闭");
}

int GetCurrentMSAA() {
    // The display answers until a level has been chosen. Off is stored as 0, which is a choice too
    // and does not fall back.
    return Settings().samples.value_or(Display::Samples());
}

void SetAnisotropicFiltering(bool enable) {
    Settings().anisotropic = enable;
    Log::Info("[画质设置] 各向异性过滤: {}", enable ? "启用" : "禁用");
}

void SetTextureQuality(int level) {
    Settings().mipmapLimit = std::clamp(level, 0, 3);
    Log::Info("[画质设置] 纹理质量设置为: 档位 {}", Settings().mipmapLimit);
}

// The local struct serves as a service, so the list is read once for each application. An index
// picked from it keeps its meaning until SetResolution uses it.
const std::vector<glm::ivec2>& GetResolutions() {
    struct Known {
        std::vector<glm::ivec2> resolutions = Display::Resolutions();
    };
    return Application::Current().Service<Known>().resolutions;
}

void SetResolution(int index, bool fullscreen) {
    // An index outside the list is ignored, without a line in the log.
    if (index < 0 || index >= std::ssize(GetResolutions())) return;
    const glm::ivec2 size = GetResolutions()[static_cast<size_t>(index)];
    // True when the wish and the present mode disagree: full screen is wanted in a window, or a
    // window while in another mode. Any mode but Windowed counts as full screen, so asking for
    // full screen does not replace the kind already in use.
    if (fullscreen == (Display::Mode() == DisplayMode::Windowed))
        Display::SetMode(fullscreen ? DisplayMode::FullScreenWindow : DisplayMode::Windowed);
    Display::SetResolution(size);
    Log::Info("[画质设置] 分辨率设置为: {}x{} {}", size.x, size.y, fullscreen ? "全屏" : "窗口");
}

void SetDisplayMode(int mode) {
    // Clamped before the cast, so that an index out of range still gives one of the modes.
    const auto chosen = static_cast<DisplayMode>(std::clamp(mode, 0, 2));
    Display::SetMode(chosen);
    Log::Info("[画质设置] 显示模式设置为: {}", EnumName(chosen));
}

void SetVSync(int count) {
    Window::SetSwapInterval(std::clamp(count, 0, 2));
    // Reads the interval back, so the log shows the value in force and not the one asked for.
    Log::Info("[画质设置] 垂直同步设置为: {}", Window::SwapInterval());
}

void SetTargetFrameRate(int fps) {
    Application::Current().targetFrameRate = fps;
    Log::Info("[画质设置] 目标帧率设置为: {}", fps < 0 ? "无限制" : std::to_string(fps) + " FPS");
}

int GetTargetFrameRate() {
    return Application::Current().targetFrameRate;
}

void SetCameraHDR(bool enable) {
    Camera* camera = Application::Current().Service<Scenery>().MainCamera();
    if (!camera) return Log::Warning("[画质设置] 未找到主相机(Main Camera not found)");
    camera->allowsHdr = enable;
    Log::Info("[画质设置] 相机 HDR: {}", enable ? "启用" : "禁用");
}

bool GetCameraHDR() {
    // Without a main camera the answer is false, the same as for a camera with HDR off.
    const Camera* camera = Application::Current().Service<Scenery>().MainCamera();
    return camera && camera->allowsHdr;
}

}  // namespace DebugGraphicsTweaker

namespace DebugGraphicsTweakerPipeline {

static Ref<Volume>& GlobalVolume() {
    struct Found {
        Ref<Volume> volume;
    };
    return Application::Current().Service<Found>().volume;
}

// Describes an effect by the Volume member that holds its strength, so that one Set can serve them
// all. An empty optional means that the Volume has no such effect.
struct Effect {
    std::optional<float> Volume::* intensity;
    std::string_view name, whenMissing;
};

static void Set(const Effect& effect, bool enable, float intensity) {
    InitializeVolume();
    Volume* volume = GlobalVolume().Get();
    if (!volume || !(volume->*effect.intensity)) return Log::Warning("[画质设置] {}", effect.whenMissing);
    // Off is written as 0 and not as an empty optional. Emptied, the effect would look missing to
    // the check above and could not be switched on again.
    volume->*effect.intensity = enable ? intensity : 0;
    Log::Info("[画质设置] {}: {}", effect.name, enable ? fmt::format("启用, 强度: {:.2f}", intensity) : "禁用");
}

void SetRenderScale(float scale) {
    // Limited to between 0.1 and 2 and rounded to hundredths: 0.333 becomes 0.33, and 5 becomes 2.
    Settings().renderScale = std::nearbyint(std::clamp(scale, 0.1f, 2.0f) * 100) / 100;
    Log::Info("[画质设置] 渲染缩放设置为: {:.2f}x", GetRenderScale());
}

float GetRenderScale() {
    return Settings().renderScale;
}

void SetPipelineHdr(bool enable) {
    Settings().hdr = enable;
    Log::Info("[画质设置] 渲染管线 HDR 支持: {}", enable ? "启用" : "禁用");
}

void InitializeVolume() {
    // A search that found nothing leaves the reference empty, so the next effect tries again, for
    // instance after a scene with a Volume has loaded.
    if (GlobalVolume()) return;
    GlobalVolume() = Application::Current().Service<Scenery>().FirstVolume();
    if (!GlobalVolume()) return Log::Warning("[画质设置] 未找到全局 Volume，请在场景中添加 Volume 组件并分配 Profile");
    Log::Info("[画质设置] Volume 初始化完成: {}", GlobalVolume()->node.Name());
}

void SetBloom(bool enable, float intensity) {
    Set({&Volume::bloom, "泛光(Bloom)", "未找到泛光覆盖(Bloom Override not found in Volume Profile)"}, enable,
        intensity);
}

void SetMotionBlur(bool enable, float intensity) {
    Set({&Volume::motionBlur, "动态模糊(Motion Blur)", "未找到动态模糊覆盖(Motion Blur Override not found)"}, enable,
        intensity);
}

void SetChromaticAberration(bool enable, float intensity) {
    Set({&Volume::chromaticAberration, "色差(Chromatic Aberration)",
         "未找到色差覆盖(Chromatic Aberration Override not found)"},
        enable, intensity);
}

void SetVignette(bool enable, float intensity) {
    Set({&Volume::vignette, "暗角(Vignette)", "未找到暗角覆盖(Vignette Override not found)"}, enable, intensity);
}

// Goes through the setters, so each step is logged, and a missing effect gives its warning here
// too. The strengths passed along with false are not applied, as Set writes 0 for an effect that
// is off.
void ResetPipelineDefaults() {
    SetRenderScale(1);
    SetPipelineHdr(true);
    SetBloom(false, 1);
    SetMotionBlur(false, 0.5f);
    SetChromaticAberration(false, 0.2f);
    SetVignette(false, 0.4f);
    Log::Info("[画质设置] 渲染管线设置已重置");
}

}  // namespace DebugGraphicsTweakerPipeline
}  // namespace DebugConsoles
