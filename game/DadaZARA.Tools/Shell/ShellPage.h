/*
 * Gives the shell's pages a shared context and a small set of styled controls over one
 * RopeContentFlow. A page function receives a ShellPage and calls its helpers in the order in
 * which things should appear. Buttons made through Actions only note a ShellAction in the view,
 * whereas folds, switches and sliders hand their result straight back to the page.
 */
#pragma once
#include "DadaZARA.Scene/Host/RopeDemoBootstrap.h"
#include "DadaZARA.Tools/Parameters/RopeParamCatalog.h"
#include "DadaZARA.Tools/Shell/RopeDemoHud.h"
#include "DadaZARA.Tools/Shell/ShellNames.h"
#include "core/formats/Format.h"

namespace DadaZARA {

// One run through a page of the shell, from top to bottom: what the page shows, and the controls that all pages use.
class ShellPage {
public:
    ShellPage(RopeDemoHud& hud, const ShellStyles& styles, float widthPixels, engine::Gui* gui)
        : hud(hud), styles(styles), flow(widthPixels, styles.ppu, gui) {}

    // Members are initialised in the order of declaration, and the initialisers below read hud, so
    // it has to stay first; likewise host must stay before published. Both references must outlive
    // the page.
    RopeDemoHud& hud;
    const ShellStyles& styles;
    RopeContentFlow flow;
    ShellView& view = hud.view;
    const ShellNames names{hud};
    // Each may be none.
    RopeRuntimeSession* const session = hud.Session();
    RopeDemoBootstrap* const host = hud.Host();
    // Set only if the host uses published content, so this one pointer answers both questions.
    const RopePublishedLevels* const published = host && host->UsePublishedContent ? &host->published : nullptr;

    void Body(std::string_view text) { flow.Text(styles.body, text); }
    void Small(std::string_view text) { flow.Text(styles.small, text); }
    void Context(std::string_view text) { flow.Text(styles.context, text); }
    void Warn(std::string_view text) { flow.Text(styles.warn, text); }
    void Heading(float spaceAbove, std::string_view text) { flow.Space(spaceAbove), Small(text); }

    struct Offer {
        std::string_view label;
        ShellAction action;
        bool enabled = true;
    };
    void Actions(std::initializer_list<Offer> offers) { Actions(styles.button, offers); }
    void Actions(const engine::GuiStyle& style, std::initializer_list<Offer> offers) {
        std::vector<RopeContentFlow::RowButton> buttons;
        // Built in the order of the offers, so that the index of a pressed button also finds its
        // action.
        for (const Offer& offer : offers) buttons.push_back({offer.label, offer.enabled});
        // A negative index means that nothing was pressed; view.action then keeps what an earlier
        // row may have put there.
        if (const int pressed = flow.ButtonRow(style, buttons); pressed >= 0)
            view.action = offers.begin()[pressed].action;
    }
    void Action(std::string_view label, ShellAction action) { Actions({{label, action}}); }

    bool FoldPressed(std::string_view title, bool open) {
        return flow.Button(styles.card, std::string(title).append(open ? styles.foldOpen : styles.foldClosed));
    }
    // A press flips the flag and the new state is returned, so the contents can follow in the same
    // pass. The mark in the title was chosen before the flip and still shows the old state in that
    // pass.
    bool Fold(std::string_view title, bool& open) { return open ^= FoldPressed(title, open); }
    bool Switch(std::string_view label, bool on) {
        return flow.Toggle(styles.button, engine::Format("{0}：{1}", label, on ? "开启" : "关闭"), on);
    }
    std::optional<float> Slider(std::string_view label, std::string_view format, float value, float min, float max) {
        // The formatted text is for display only; the slider itself gets the unrounded value.
        return flow.Slider({styles.body, styles.bodyMono, &styles.sliderTrack, &styles.sliderThumb}, label,
                           engine::FormatNumber(value, format), value, min, max);
    }
};

void DrawShellLevel(ShellPage& page);
void DrawShellBoard(ShellPage& page);
void DrawShellLook(ShellPage& page);
void DrawShellDiagnostics(ShellPage& page);

inline constexpr RopeParamGroup DiagnosticGroups[] = {
    RopeParamGroup::Field,   RopeParamGroup::Camera,  RopeParamGroup::Simulation, RopeParamGroup::Interaction,
    RopeParamGroup::Drag,    RopeParamGroup::Tighten, RopeParamGroup::Retract,    RopeParamGroup::Rope,
    RopeParamGroup::Startup, RopeParamGroup::Test};

// "#" and 3, 4, 6 or 8 hexadecimal digits, or a colour's English name.
std::optional<glm::vec4> TryParseHtmlColor(std::string_view text);

}  // namespace DadaZARA
