#pragma once
#include "DadaZARA.Tools/Shell/RopeContentFlow.h"
#include "DadaZARA.Tools/Shell/ShellStyles.h"

namespace DadaZARA {

inline constexpr std::string_view ShellTitleText = "调试工具";
inline constexpr std::string_view ShellHintText = "只收起已解开的绳；关闭后不再开始新的，已开始的会继续。";

// Where the parts of the open shell lie. Pixels from the screen's upper left.
struct ShellLayoutSnapshot {
    engine::GuiRect Panel, Title, Close, Context, AutoLabel, AutoButton, Hint, Tabs, Body, Footer;
    float HeaderBottom = 0;
    std::string TitleText, ContextText, HintText, FooterText;

    // ---- Only from RopeDemoHud::MeasureShellForChecks: all pages, with every fold open
    std::vector<std::string> PageNames;
    std::vector<engine::GuiRect> PageRects;
    std::vector<float> PageContentHeights, PageMinControlHeights;
    std::vector<SliderMetrics> PageSliders;
    std::vector<std::string> SliderPages;  // the page of each slider
    float ScrollbarTrackWidth = 0, ScrollbarMinThumbHeight = 0, ScrollbarGap = 0;
};

engine::GuiRect ShellPanelIn(const engine::GuiRect& safeArea, float ppu);
ShellLayoutSnapshot ComputeShellLayout(const engine::GuiRect& panel, const ShellStyles& styles, std::string contextText,
                                       std::string footerText);

}  // namespace DadaZARA
