/*
 * Places the parts of the open shell by arithmetic alone and draws nothing. The safe area is
 * shrunk to a panel, which is then filled from the top down, with rows starting below the ones
 * above them, while the footer hangs from the panel's bottom edge. The body gets the height left
 * between tabs and footer.
 */
#include "DadaZARA.Tools/Shell/ShellLayout.h"

namespace DadaZARA {

using engine::GuiRect;

GuiRect ShellPanelIn(const GuiRect& safeArea, float ppu) {
    const float margin = 16 * ppu, least = 240 * ppu;
    // The floor of 240 logical units wins over the margins, so in a small safe area the panel
    // reaches past its edge. At a ppu of 2, a width of 1000 gives 936, but 400 gives 480 instead
    // of 336.
    return {safeArea.x + margin, safeArea.y + margin, std::max(least, safeArea.width - 2 * margin),
            std::max(least, safeArea.height - 2 * margin)};
}

ShellLayoutSnapshot ComputeShellLayout(const GuiRect& panel, const ShellStyles& styles, std::string contextText,
                                       std::string footerText) {
    const float s = styles.ppu, pad = 16 * s, gap = 8 * s, touch = RopeContentFlow::TouchHeight * s;
    const float left = panel.x + pad, right = panel.Right() - pad, top = panel.y + 10 * s;
    const float width = std::max(80 * s, right - left), titleWidth = std::max(80 * s, width - touch - gap);
    const float titleHeight = std::max(30 * s, StyleTextHeight(styles.title, ShellTitleText, titleWidth));
    // Measured before contextText is moved into the layout below. Longer text gets no more than 36
    // units.
    const float contextHeight = std::clamp(StyleTextHeight(styles.context, contextText, width), 18 * s, 36 * s);
    const float hintHeight = std::clamp(StyleTextHeight(styles.small, ShellHintText, width), 16 * s, 32 * s);

    ShellLayoutSnapshot layout{.Panel = panel,
                               .TitleText = std::string(ShellTitleText),
                               .ContextText = std::move(contextText),
                               .HintText = std::string(ShellHintText),
                               .FooterText = TruncateOneLine(styles.small, std::move(footerText), width)};
    layout.Title = {left, top, titleWidth, titleHeight};
    layout.Close = {right - touch, top, touch, touch};
    layout.Context = {left, top + std::max(touch, titleHeight) + 4 * s, width, contextHeight};
    layout.AutoLabel = {left, layout.Context.Bottom() + gap, std::max(80 * s, width - 132 * s - gap), touch};
    layout.AutoButton = {right - 132 * s, layout.AutoLabel.y, 132 * s, touch};
    layout.Hint = {left, layout.AutoLabel.Bottom() + 6 * s, width, hintHeight};
    layout.HeaderBottom = layout.Hint.Bottom() + 10 * s;
    layout.Tabs = {left, layout.HeaderBottom, width, touch};
    layout.Footer = {left, panel.Bottom() - gap - 24 * s, width, 24 * s};
    const float bodyTop = layout.Tabs.Bottom() + gap;
    // Zero, not negative, when header and footer leave no room.
    layout.Body = {left, bodyTop, width, std::max(0.0f, layout.Footer.y - 6 * s - bodyTop)};
    return layout;
}

}  // namespace DadaZARA
