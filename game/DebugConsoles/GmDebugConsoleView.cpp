/*
 * Two components make up the console's screen. One binds named controls to the graphics settings:
 * it shows the present values first, then passes each change on, and follows the render scale
 * every frame. The other feeds the performance tracker every frame, drains the log collector into
 * its own bounded queue and refreshes counters, rows and statistics from there. Log rows are
 * redrawn only when a flag says they have changed and the list is running, so the work of drawing
 * is put off while it is hidden.
 */
#include "DebugConsoles/ConsoleLog.h"
#include "DebugConsoles/DebugGraphicsTweaker.h"
#include "DebugConsoles/DebugPerformanceTracker.h"
#include "ReZazerove/Tools/NumberFormat.h"
#include "ReZazeroveUI/Panels/WindowHandlers.h"
#include "core/Now.h"
#include "device/Device.h"
#include "graphics/Display.h"
#include "graphics/Window.h"
#include "ui/Interface.h"
#include "ui/widgets/Dropdown.h"

namespace DebugConsoles {

using namespace engine;
namespace Tweaker = DebugGraphicsTweaker;
namespace Pipeline = DebugGraphicsTweakerPipeline;

namespace {
const Color White, Yellow = Color::From({1, 0.9f, 0.4f, 1}), Red = Color::From({1, 0.4f, 0.4f, 1});

// The type's value is the index, so the colours must keep the order of ConsoleLogType, and a new
// type needs a colour here.
Color ColorOf(ConsoleLogType type) {
    const Color colors[] = {White, Yellow, Red, Color::From({1, 0.3f, 0.3f, 1})};
    return colors[static_cast<size_t>(type)];
}

// The controls of the consoles' screen are known by their names.
template <class T>
T& Named(Node& root, std::string_view name) {
    // A missing node and a node without the wanted component both throw, naming the control, so
    // the callers can use the reference without a check.
    Node* found = root.FindDeep(name);
    if (!found || !found->Get<T>()) throw std::logic_error(fmt::format("[GmDebugConsole] {} is missing", name));
    return *found->Get<T>();
}
}  // namespace

// The console's view of the graphics settings.
class GmGraphicsView : public Component {
public:
    DESCRIBE(GmGraphicsView, Component)

protected:
    // Every control named here must exist in the scene, or Named throws and the bindings after it
    // are not made.
    void OnCreated() override {
        const Quality& quality = Application::Current().Service<Quality>();
        BindValues("MSAA_Dropdown", {"关闭(Off)", "2x", "4x", "8x"}, {0, 2, 4, 8}, Tweaker::GetCurrentMSAA(),
                   Tweaker::SetMSAA);
        BindToggle("Aniso_Toggle", quality.anisotropic, Tweaker::SetAnisotropicFiltering);
        BindRows("TextureQuality_Dropdown", {"完整(Full)", "半(Half)", "1/4", "1/8"}, quality.mipmapLimit,
                 Tweaker::SetTextureQuality);
        BindScreen();

        BindToggle("CameraHDR_Toggle", Tweaker::GetCameraHDR(), Tweaker::SetCameraHDR);
        BindButton("PipelineHDR_On", [] { Pipeline::SetPipelineHdr(true); });
        BindButton("PipelineHDR_Off", [] { Pipeline::SetPipelineHdr(false); });

        BindButton("InitVolume_Button", Pipeline::InitializeVolume);
        BindButton("Reset_Button", Pipeline::ResetPipelineDefaults);
        BindEffect("Bloom", Pipeline::SetBloom);
        BindEffect("MotionBlur", Pipeline::SetMotionBlur);
        BindEffect("Chromatic", Pipeline::SetChromaticAberration);
        BindEffect("Vignette", Pipeline::SetVignette);
    }

    void OnUpdate() override { RefreshGraphicsRealtime(); }

private:
    void BindScreen() {
        std::vector<std::string> sizes;
        for (const glm::ivec2 size : Tweaker::GetResolutions()) sizes.push_back(Format("{0}x{1}", size.x, size.y));
        // The row is passed on as an index into GetResolutions, so the list must be filled in that
        // order without skipping sizes. Whether the game is windowed is asked when a row is
        // chosen, not when it is bound, so a later change of display mode is respected.
        BindRows("Resolution_Dropdown", sizes, 0,
                 [](int row) { Tweaker::SetResolution(row, Display::Mode() != DisplayMode::Windowed); });
        // Here the row number itself is the DisplayMode, so the options must stay in the order of
        // that enum. The same holds for the swap intervals 0, 1 and 2 below.
        BindRows("DisplayMode_Dropdown", {"独占全屏(Exclusive)", "全屏窗口(Fullscreen Window)", "窗口化(Windowed)"},
                 static_cast<int>(Display::Mode()), Tweaker::SetDisplayMode);
        BindRows("VSync_Dropdown", {"关闭(Off)", "每帧(60Hz)", "每2帧(30Hz)"}, Window::SwapInterval(),
                 Tweaker::SetVSync);
        BindValues("TargetFPS_Dropdown", {"无限制(Unlimited)", "30", "60", "120", "144", "240"},
                   {-1, 30, 60, 120, 144, 240}, Tweaker::GetTargetFrameRate(), Tweaker::SetTargetFrameRate);
        renderScaleSlider = &Named<Slider>(node, "RenderScale_Slider");
        renderScaleText = &Named<Label>(node, "RenderScale_Text");
        renderScaleSlider->changed.Add({this, [](float scale) { Pipeline::SetRenderScale(scale); }});
    }

    void RefreshGraphicsRealtime() {
        const float scale = Pipeline::GetRenderScale();
        // The slider follows a scale that was set elsewhere, such as by a reset. It is moved
        // silently, as its listener would otherwise set the scale again. The tolerance leaves it
        // alone while the two differ only by the rounding to hundredths.
        if (std::abs(renderScaleSlider->Value() - scale) > 0.01f) renderScaleSlider->SetValueSilently(scale);
        renderScaleText->SetText(Format("{0:F2}x", scale));
    }

    void BindRows(std::string_view name, std::vector<std::string> options, int row, std::function<void(int)> set) {
        Dropdown& dropdown = Named<Dropdown>(node, name);
        dropdown.SetOptions(std::move(options), row);
        // The listener is added after the options and the starting row are in place, so filling
        // the dropdown does not change the setting.
        dropdown.changed.Add({this, std::move(set)});
    }

    // For settings whose values are not their row numbers. With MSAA at 4, the values 0, 2, 4, 8
    // put the dropdown on row 2, and choosing row 3 sets 8. Options and values must be equally
    // long and in the same order.
    void BindValues(std::string_view name, std::vector<std::string> options, std::vector<int> values, int present,
                    void (*set)(int)) {
        const auto found = std::ranges::find(values, present);
        // A present value that is not among the choices shows row 0; the setting itself stays as
        // it is until a row is chosen. The lambda keeps its own copy of the values, since it
        // outlives this call.
        BindRows(name, std::move(options), found == values.end() ? 0 : static_cast<int>(found - values.begin()),
                 [values, set](int row) { set(values[static_cast<size_t>(row)]); });
    }

    void BindToggle(std::string_view name, bool on, std::function<void(bool)> set) {
        Toggle& toggle = Named<Toggle>(node, name);
        toggle.SetOnSilently(on);
        toggle.changed.Add({this, std::move(set)});
    }

    void BindButton(std::string_view name, std::function<void()> act) {
        Named<Button>(node, name).clicked.Add({this, std::move(act)});
    }

    // Joins two controls into one effect: "Bloom" stands for Bloom_Toggle and Bloom_Slider.
    // Switching the toggle sends the slider's present value along. Moving the slider has an effect
    // only while the toggle is on, so an effect is not switched on by its slider. Both lambdas
    // hold references to controls, which must live as long as the bindings.
    void BindEffect(const std::string& effect, void (*set)(bool, float)) {
        Slider& slider = Named<Slider>(node, effect + "_Slider");
        BindToggle(effect + "_Toggle", false, [&slider, set](bool on) { set(on, slider.Value()); });
        slider.changed.Add({this, [&toggle = Named<Toggle>(node, effect + "_Toggle"), set](float intensity) {
                                if (toggle.On()) set(true, intensity);
                            }});
    }

    Ref<Slider> renderScaleSlider;
    Ref<Label> renderScaleText;
};

// The log, statistics and graphics settings on the phone's own screen. It listens also while its root is folded away.
class GmDebugConsoleView : public Component {
public:
    static constexpr bool HasRectangle = true;

    // Empties the rows at once without waiting for the next update, and starts the frame
    // statistics afresh as well. Entries still waiting in the collector are not touched.
    void ClearLogs() {
        logs.clear();
        logItems.clear();
        ShowRows();
        UpdateCounter();
        DebugPerformanceTracker::Current().Reset();
    }

    void CopyLogs() {
        std::string all;
        // Takes the entries that are held, not the rows, so repeats merged on the screen are
        // copied one by one.
        for (const ConsoleLogEntry& entry : logs)
            all += Format("[{0}] {1}\n", EnumName(entry.LogType), entry.Message) + entry.StackTrace;
        Device::Current().SetClipboard(all);
        Log::Info("[GmDebugConsole] 已复制 {} 条日志", logs.size());
    }

    void ResetPosition() { consoleRoot->SetAnchoredPosition({0, 0}); }

    DESCRIBE(GmDebugConsoleView, Component, maxLogs, collapseRepeated, consoleRoot, logsContent, statsText, errorText,
             warningText, totalText, logsTabBtn, collapseToggle, ClearLogs, CopyLogs, ResetPosition)

protected:
    void OnCreated() override { consoleRoot->Add<ReZazerove::WindowDragHandler>().SetTarget(*consoleRoot); }
    void OnEnabled() override { GmConsoleLogCollector::Current().EnsureSubscribed(maxLogs); }

    void OnFirstFrame() override {
        collapseToggle->SetOnSilently(collapseRepeated);
        collapseToggle->changed.Add({this, [this](bool on) { collapseRepeated = on, RebuildLogs(); }});
        UpdateCounter();
    }

    // The order matters: the tracker gets this frame before the statistics read it, and new
    // entries are drained before the rows are drawn, so both show in the same frame. Unscaled time
    // keeps the frame rate true when the game's time is slowed or stopped.
    void OnUpdate() override {
        const float seconds = FrameSeconds(Clock::Unscaled);
        DebugPerformanceTracker::Current().Update(seconds);
        ProcessPendingLogs();
        // While the list is not running the flag stays set, and the rows are drawn once it runs
        // again.
        if (rowsChanged && logsContent->Running()) ShowRows();
        if (statsText->Running()) RefreshStats();
    }

private:
    // Appends the drained entries and then drops the oldest beyond the limit: with 498 held, 5 new
    // ones and a limit of 500, the first 3 go.
    void Keep(std::deque<ConsoleLogEntry>& in) const {
        in.insert(in.end(), drainBuffer.begin(), drainBuffer.end());
        while (std::ssize(in) > maxLogs) in.pop_front();
    }

    void ProcessPendingLogs() {
        if (GmConsoleLogCollector::Current().Drain(drainBuffer) == 0) return;
        Keep(logs);
        // Entries are kept and counted before the list's state is looked at, so the counters stay
        // right while it is hidden.
        UpdateCounter();
        if (!logsContent->node.Active()) return;
        // Merged rows are made anew from all that is held, as a new entry may repeat an earlier
        // one. Otherwise the same drained entries are simply appended, which is why the buffer
        // must stay untouched between the two calls of Keep.
        if (collapseRepeated) return RebuildLogs();
        Keep(logItems);
        rowsChanged = true;
    }

    void RebuildLogs() {
        logItems = MergeRepeats(logs);
        rowsChanged = true;
    }

    void ShowRows() {
        rowsChanged = false;
        // The callback reads logItems as it is when a row is filled, not as it was at this call,
        // so an index past a shortened list is passed over.
        logsContent->Fill(static_cast<int>(logItems.size()), [this](Node& row, int index) {
            if (index < std::ssize(logItems)) ShowRow(row, logItems[static_cast<size_t>(index)]);
        });
        logsContent->SetVertical(0);
    }

    // Writes every part of the row, colours included, so nothing of an entry shown there earlier
    // remains. The time is cut to whole seconds: 75.8 counts as 75.
    static void ShowRow(Node& row, const ConsoleLogEntry& entry) {
        const Color color = ColorOf(entry.LogType);
        const int seconds = static_cast<int>(entry.Timestamp);
        Named<Label>(row, "TimeText").SetText("[" + ReZazerove::MinutesAndSeconds(seconds) + "]");
        Named<Image>(row, "TypeIcon").SetColor(color);
        Label& message = Named<Label>(row, "MessageText");
        message.SetText(entry.Message);
        message.SetColor(color);
    }

    // Counts all held entries again instead of keeping totals, because old entries also drop out
    // at the limit. Exceptions count as errors, and a count of 0 is shown in white.
    void UpdateCounter() {
        const auto held = [this](ConsoleLogType type) {
            return std::ranges::count(logs, type, &ConsoleLogEntry::LogType);
        };
        const auto show = [](Label& label, std::string_view format, ptrdiff_t count, Color color) {
            label.SetText(Format(format, count));
            label.SetColor(count > 0 ? color : White);
        };
        show(*errorText, "错误: {0}", held(ConsoleLogType::Error) + held(ConsoleLogType::Exception), Red);
        show(*warningText, "警告: {0}", held(ConsoleLogType::Warning), Yellow);
        totalText->SetText(Format("总计: {0}", logs.size()));
        logsTabBtn->SetText(Format("日志 ({0})", logs.size()));
    }

    // Builds the whole text anew on each call, so it is called only while its label is running.
    void RefreshStats() {
        const DeviceInfo& device = Device::Current().Info();
        const glm::ivec2 screen = Application::Current().Service<Interface>().Screen();
        std::string text = DebugPerformanceTracker::Current().GetPerformanceSummary() + "\n";
        text += DebugPerformanceTracker::GetMemoryInfo();
        text += Fill("\n<b>系统信息(System)</b>\n设备(Device): {0}\n系统(OS): {1}\n显卡(GPU): {2}\n", device.model,
                     device.system, Display::GpuName());
        text += Format("分辨率(Resolution): {0}x{1}\n", screen.x, screen.y);
        text += Format("\n<b>渲染管线(Pipeline)</b>\n管线(Pipeline): {0}\n色彩空间(Color Space): {1}",
                       Tweaker::GetCurrentPipelineName(), Tweaker::GetColorSpace());
        statsText->SetText(text);
    }

    int maxLogs = 500;
    bool collapseRepeated = false;
    Ref<Node> consoleRoot;
    Ref<List> logsContent;
    Ref<Label> statsText, errorText, warningText, totalText;
    Ref<Toggle> logsTabBtn, collapseToggle;

    std::deque<ConsoleLogEntry> logs, logItems;  // all that is held, and what has a row
    std::vector<ConsoleLogEntry> drainBuffer;
    bool rowsChanged = false;
};

REGISTER(GmGraphicsView)
REGISTER(GmDebugConsoleView)

}  // namespace DebugConsoles
