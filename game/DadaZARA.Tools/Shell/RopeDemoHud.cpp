/*
 * Runs a movable button and the debug panel it opens, as one immediate-mode pass over a bound
 * session. Each pass handles the button first, then draws the panel, runs the actions its pages
 * asked for, and puts the confirmation on top. A page is laid out once to learn its height and
 * again to draw it inside the scroll view. Open state and button position are mirrored to the host
 * when there is one, and the update reads the open state back. The same rectangles also decide
 * which pointers are kept from the board.
 */
#include "DadaZARA.Tools/Shell/RopeDemoHud.h"

#include "DadaZARA.Tools/Editor/RopeBoardEditController.h"
#include "DadaZARA.Tools/Shell/ShellPage.h"
#include "DadaZARA.View/RopeHudLayout.h"
#include "DadaZARA/Gestures/RopeInputGate.h"
#include "ui/Interface.h"

namespace DadaZARA {

using namespace engine;
using RopeHudLayout::SafeGui;

REGISTER(RopeDemoHud)

namespace {

// Both are measured on the real clock. The second is how old a press must be before it may be
// dropped for having no pointer held.
constexpr double StatusSeconds = 6, LostPressSeconds = 0.5;

// Indexed by the value of ShellTab, so the order here must follow the enum. The captions label the
// tabs; the names go into the layout checks.
constexpr struct {
    std::string_view name, caption;
    void (*draw)(ShellPage&);
} Pages[] = {{"Level", "关卡", DrawShellLevel},
             {"Board", "棋盘编辑", DrawShellBoard},
             {"Look", "外观", DrawShellLook},
             {"Diagnostics", "诊断", DrawShellDiagnostics}};

const Clocks& Time() {
    return Application::Current().clocks;
}

float PageWidth(const GuiRect& body, const ShellStyles& styles) {
    const float bar = RopeContentFlow::ScrollbarWidthLogical + RopeContentFlow::ScrollbarGapLogical;
    // Keeps 24 + 6 = 30 logical units free for the scrollbar and its gap, whether or not the bar
    // is shown, so a page does not change width when it starts to scroll. At ppu 1 a body of 400
    // leaves 370.
    return std::max(styles.Px(80), body.width - styles.Px(bar));
}

// Without a Gui it only measures.
RopeContentFlow DrawShellPage(RopeDemoHud& hud, const ShellStyles& styles, const GuiRect& body, Gui* gui) {
    ShellPage page(hud, styles, PageWidth(body, styles), gui);
    Pages[static_cast<size_t>(hud.view.tab)].draw(page);
    // A member of a local is not moved implicitly; without the move the recorded rectangles would
    // be copied.
    return std::move(page.flow);
}

}  // namespace

// ---- Binding

void RopeDemoHud::Bind(RopeWorld* newWorld, RopeDemoBootstrap* host) {
    world = newWorld;
    bootstrap = host;
    // Without a host the panel keeps its own open state and button position.
    if (!host) return;
    open = host->DebugPanelOpen;
    btnPos = ClampButtonToSafeArea(host->DebugButtonPos);
}

void RopeDemoHud::BindSession(RopeRuntimeSession* value) {
    session = value;
    view.tab = ShellTab::Level;
}

void RopeDemoHud::BindBoardEdit(RopeBoardEditController* controller) {
    boardEdit = controller;
}

void RopeDemoHud::RebindWorld(RopeWorld* value) {
    world = value;
    // An empty key makes the look fields fill themselves again, since they were read from a rope
    // of the previous world.
    view.look.appliedKey.clear();
    confirmation.DropIfWorldHasChanged();
}

RopeRuntimeSession* RopeDemoHud::Session() const {
    return session.Get();
}

RopeDemoBootstrap* RopeDemoHud::Host() const {
    return bootstrap.Get();
}

RopeBoardEditController* RopeDemoHud::BoardEdit() const {
    return boardEdit.Get();
}

RopeWorld* RopeDemoHud::World() const {
    // A world bound directly takes precedence over the session's current one.
    return world ? world.Get() : session ? session->CurrentWorld() : nullptr;
}

const ShellStyles& RopeDemoHud::Styles() const {
    const float scale = ShellStyles::UiScale();
    // Built on first use and again when the interface scale changes. Rebuilding replaces the
    // object in place, so callers should fetch the styles for each drawing and not keep the
    // reference.
    if (!styles || styles->ppu != scale) styles.emplace(scale);
    return *styles;
}

// ---- Its life

void RopeDemoHud::OnBuilt() {
    // OnGui runs as a pass of the node's GuiView, which is created here if the node has none.
    node.GetOrAdd<GuiView>().passes.Add({this, &RopeDemoHud::OnGui});
}

void RopeDemoHud::OnEnabled() {
    RopeInputGate::Register(RopeInputGate::Blocker::Of<&RopeDemoHud::BlocksPointer>(this));
}

void RopeDemoHud::OnDisabled() {
    // Must name the same method and object as the registration in OnEnabled, or the gate would
    // keep asking this component.
    RopeInputGate::Unregister(RopeInputGate::Blocker::Of<&RopeDemoHud::BlocksPointer>(this));
    btnPress.reset();
    // OnUpdate may have left this set, and the board would then go on ignoring pointers.
    if (World()) World()->gestures.PointerBlocked = false;
}

void RopeDemoHud::OnUpdate() {
    if (!session) return;
    ContentHandleShortcuts(*this);
    // The host's flag wins on each update. SetPanelOpen therefore writes it as well; a change made
    // to the local flag alone would be undone here.
    if (bootstrap) open = bootstrap->DebugPanelOpen;
    const auto pointers = Application::Current().Service<Interface>().pointers.All();
    // Only the first pointer is tested. With no pointers the block is lifted.
    if (World()) World()->gestures.PointerBlocked = !pointers.empty() && BlocksPointer(pointers.front().position);
}

void RopeDemoHud::OnGui(Gui& gui) {
    if (!session || !Enabled()) return;
    // Input comes before drawing, so a tap that opens the panel shows it in the same pass.
    // Availability is asked again below because both the button and the panel may have changed it.
    if (ButtonAvailable())
        HandleButtonInput(gui);
    else
        btnPress.reset();
    if (open) DrawContentShell(gui);
    if (ButtonAvailable()) DrawButton(gui);
}

// ---- Open and closed

void RopeDemoHud::SetPanelOpen(bool value) {
    // Remembers only a real change from open to closed. BlocksPointer compares this frame with the
    // current one; closing a closed panel must not extend the block.
    if (open && !value) panelClosedFrame = Time().Frame();
    open = value;
    if (bootstrap) bootstrap->DebugPanelOpen = value;
}

void RopeDemoHud::CollapseForBoardEdit() {
    SetPanelOpen(false);
    if (session) confirmation.CloseOverlay();
}

void RopeDemoHud::Reopen(ShellTab tab) {
    SetPanelOpen(true);
    // Opening a tab also scrolls it back to the top.
    view.Open(tab);
}

GuiRect RopeDemoHud::PanelRect() const {
    return ShellPanelIn(SafeGui(), ShellStyles::UiScale());
}

// The panel still blocks in the frame in which it closes, so that the closing tap does not reach the board.
bool RopeDemoHud::BlocksPointer(glm::vec2 screenPoint) const {
    if (!session) return false;
    // Pointer positions count upwards from the bottom of the screen and GUI rectangles downwards
    // from the top. On a screen 1000 high, 900 becomes 100.
    const glm::vec2 point{screenPoint.x, Application::Current().Service<Interface>().Screen().y - screenPoint.y};
    // While the button is pressed the whole screen blocks, so a drag that outruns the button does
    // not reach the board.
    if (btnPress || (ButtonAvailable() && BtnRect().Contains(point))) return true;
    // A panel that was never closed has no frame recorded, which compares unequal to any frame and
    // so does not block.
    if (!open && panelClosedFrame != Time().Frame()) return false;
    return PanelRect().Contains(point) || confirmation.ContentOverlayContains(point);
}

// ---- The status line

void RopeDemoHud::SetContentStatus(std::string text) {
    status = std::move(text);
    statusUntil = Time().Now(Clock::Real) + StatusSeconds;
}

void RopeDemoHud::ShowBoardEditStatus(std::string text) {
    if (!text.empty()) SetContentStatus(std::move(text));
}

std::string RopeDemoHud::ContentStatusText() const {
    // Expiry only hides the text. It stays stored, and LastFullStatus still returns it.
    return Time().Now(Clock::Real) < statusUntil ? status : "";
}

std::string RopeDemoHud::ShellStatusLine() const {
    // A recent message comes first, then the ready text when nothing is being built, and last the
    // session's progress.
    if (std::string text = ContentStatusText(); !text.empty()) return text;
    if (!session || !session->IsBusy()) return "就绪";
    return "构造中：" + (session->ProgressText.empty() ? "…" : session->ProgressText);
}

std::string RopeDemoHud::ShellContextLine() const {
    const RopeLayoutV2* layout = session ? session->CurrentLayout() : nullptr;
    // Without a layout the line tells a world under construction from one that has not been
    // loaded.
    if (!layout) return session && session->IsBusy() ? "正在构造世界…" : "尚未载入世界（原因见关卡页错误）";
    const ShellNames names(*this);
    return Format("{0} · {1} · {2} 根绳", names.BoardDisplayName(session->CurrentBoard()),
                  names.LayoutDisplayName(layout), layout->Ropes.size());
}

// ---- The button

bool RopeDemoHud::ButtonAvailable() const {
    // Hidden while the panel is open over a session, and for as long as the host's board editing
    // is active.
    return !(session && open) && !(bootstrap && bootstrap->BoardEditActive());
}

GuiRect RopeDemoHud::BtnRect() const {
    const glm::vec2 corner = ClampButtonToSafeArea(btnPos);  // the screen may have shrunk
    return {corner.x, corner.y, BtnWidth * ShellStyles::UiScale(), BtnHeight * ShellStyles::UiScale()};
}

glm::vec2 RopeDemoHud::ClampButtonToSafeArea(glm::vec2 corner) const {
    const GuiRect safe = SafeGui();
    const glm::vec2 last =
        glm::vec2(safe.Right(), safe.Bottom()) - glm::vec2(BtnWidth, BtnHeight) * ShellStyles::UiScale();
    // The top left limit is applied last, so it wins if the safe area is smaller than the button.
    // At scale 1, in an area 400 wide starting at 0, a corner at 300 moves to 400 - 140 = 260.
    return glm::max(glm::min(corner, last), glm::vec2(safe.x, safe.y));
}

void RopeDemoHud::SetButtonPosition(glm::vec2 corner) {
    corner = ClampButtonToSafeArea(corner);
    // Changes below a tenth of a pixel are ignored, which spares the host needless writes.
    if (glm::distance(corner, btnPos) < 0.1f) return;
    btnPos = corner;
    if (bootstrap) bootstrap->DebugButtonPos = corner;
}

void RopeDemoHud::HandleButtonInput(Gui& gui) {
    using enum GuiEvent::Kind;
    const GuiRect rect = BtnRect();
    // The grab is the finger's offset from the button's corner. Until a drag begins the button
    // stands still, so the change of this offset since the press equals the finger's travel.
    const glm::vec2 finger = gui.event.position, grab = finger - glm::vec2(rect.x, rect.y);
    const double now = Time().Now(Clock::Real);
    if (gui.event.kind == Down && rect.Contains(finger)) {
        btnPress = {now, grab};
        return gui.event.Use();
    }
    if (!btnPress) return;

    if (gui.event.kind == Drag) {
        // Becomes a drag after 0.22 seconds or 6 logical units of travel, whichever comes first.
        // The flag latches because the button then follows the finger, which brings the offset
        // back to its starting value.
        btnPress->dragging |=
            now - btnPress->time >= LongPressSeconds || glm::distance(grab, btnPress->grab) > Styles().Px(DragSlop);
        if (!btnPress->dragging) return;
        // Subtracting the first grab keeps the point that was pressed under the finger.
        SetButtonPosition(finger - btnPress->grab);
        gui.event.Use();
    } else if (gui.event.kind == Up) {
        // Time alone does not make a drag; a drag event is needed. A long press without one still
        // toggles the panel on release, provided the finger is over the button.
        if (!btnPress->dragging && rect.Contains(finger)) SetPanelOpen(!open);
        btnPress.reset();
        gui.event.Use();
    } else if (!gui.PointerHeld() && now - btnPress->time > LostPressSeconds) {
        // Covers a release that never arrived here. Otherwise the press would stay, and
        // BlocksPointer would block the whole screen.
        btnPress.reset();
    }
}

void RopeDemoHud::DrawButton(Gui& gui) const {
    const GuiRect rect = BtnRect();
    const Color color = btnPress && btnPress->dragging ? Rgb(0.99f, 0.82f, 0.38f) : Rgb(0.58f, 0.64f, 0.74f);
    gui.Fill(rect, color.WithAlpha(242));
    // One pixel smaller on each side, so the first fill remains visible as a border.
    gui.Fill({rect.x + 1, rect.y + 1, rect.width - 2, rect.height - 2}, Rgb(0.05f, 0.07f, 0.1f, 0.96f));
    const Color before = std::exchange(gui.color, color);
    gui.Label(rect, Styles().T("≡ 调试面板", "≡ Debug panel"), Styles().toggleCaption);
    gui.color = before;
}

// ---- The panel

// A press belongs to the first control under it, and a confirmation is drawn last. So nothing that may lie below one
// takes presses while it is pending.
void RopeDemoHud::DrawContentShell(Gui& gui) {
    const ShellStyles& look = Styles();
    const ShellLayoutSnapshot layout = ComputeShellLayout(PanelRect(), look, ShellContextLine(), ShellStatusLine());
    gui.Fill(layout.Panel, Rgb(0.09f, 0.137f, 0.184f));
    gui.Label(layout.Title, layout.TitleText, look.title);
    // The close button stays usable under a pending confirmation if the overlay starts at or below
    // its bottom edge, since the two then cannot share a press.
    gui.enabled = !confirmation.Pending() || confirmation.ContentOverlayRect().y >= layout.Close.Bottom();
    // Closing does not cut this pass short; the rest of the panel is still drawn once.
    if (gui.Button(layout.Close, "×", look.button)) SetPanelOpen(false);

    gui.enabled = !confirmation.Pending();
    DrawHeader(gui, layout);
    DrawTabs(gui, layout.Tabs);
    DrawShellBody(gui, layout.Body);
    // The confirmation needs its own buttons to work, so the Gui is enabled again before it is
    // drawn.
    gui.enabled = true;

    gui.Fill({layout.Footer.x, layout.Footer.y - look.Px(5), layout.Footer.width, 1}, Rgb(1, 1, 1, 0.08f));
    gui.Label(layout.Footer, layout.FooterText, look.small);
    // Runs after the header, tabs and page are finished, so an action does not change things in
    // the middle of their drawing.
    ExecuteShellActions(*this);
    confirmation.DrawContentOverlay(gui);
}

void RopeDemoHud::DrawHeader(Gui& gui, const ShellLayoutSnapshot& layout) {
    const ShellStyles& look = Styles();
    gui.Label(layout.Context, layout.ContextText, look.context);
    // A copy, so that the changed alignment does not reach the shared style.
    GuiStyle beside = look.body;
    beside.align = GuiAlign::MiddleLeft;
    gui.Label(layout.AutoLabel, "自动收绳", beside);
    // The session is used unchecked here because OnGui returns early without one.
    const bool on = session->AutoRetractUserEnabled();
    const std::string caption =
        Format("{0}{1}", on ? "已开启" : "已关闭", session->AutoRetractEditHold() ? " · 编辑中暂停" : "");
    if (gui.Button(layout.AutoButton, caption, look.button)) session->SetUserAutoRetract(!on);
    gui.Label(layout.Hint, layout.HintText, look.context);
}

void RopeDemoHud::DrawTabs(Gui& gui, const GuiRect& bar) {
    const ShellStyles& look = Styles();
    // With four tabs, a bar of 402 and a gap of 6 give a step of 102 and tabs 96 wide; the last
    // ends at 306 + 96 = 402.
    const float gap = look.Px(6), step = (bar.width + gap) / std::size(Pages);
    for (size_t i = 0; i < std::size(Pages); ++i) {
        const auto tab = static_cast<ShellTab>(i);
        const GuiRect rect{bar.x + static_cast<float>(i) * step, bar.y, step - gap, bar.height};
        if (gui.Button(rect, Pages[i].caption, tab == view.tab ? look.activeTab : look.tab)) view.Open(tab);
    }
}

void RopeDemoHud::DrawShellBody(Gui& gui, const GuiRect& body) {
    if (body.height <= 0) return;
    const ShellStyles& look = Styles();
    // The first pass has no Gui and only yields the height, to which a margin of 8 is added.
    // Taking at least the body's height keeps the upper scroll limit from going negative: a page
    // of 900 in a body of 500 scrolls from 0 to 408, a short one not at all.
    const float contentHeight = std::max(body.height, DrawShellPage(*this, look, body, nullptr).Y + look.Px(8));
    // A disabled panel leaves the wheel alone, so the page stays put behind a pending
    // confirmation.
    if (gui.enabled && gui.event.kind == GuiEvent::Kind::Wheel && body.Contains(gui.event.position)) {
        view.scroll += gui.event.wheel.y * look.Px(40);
        gui.event.Use();
    }
    // Needed even without wheel input, because a page that has become shorter may leave the old
    // offset beyond its end.
    view.scroll = std::clamp(view.scroll, 0.0f, contentHeight - body.height);

    gui.BeginScrollView(body, {0, view.scroll});
    DrawShellPage(*this, look, body, &gui);
    gui.EndScrollView();
    DrawScrollbar(gui, body, contentHeight);
}

void RopeDemoHud::DrawScrollbar(Gui& gui, const GuiRect& body, float contentHeight) {
    const float most = contentHeight - body.height;
    // Half a pixel or less is treated as rounding and gets no bar.
    if (most <= 0.5f) return;
    const ShellStyles& look = Styles();
    GuiStyle thumb = look.scrollThumb;
    // The thumb takes the share of the track that the body takes of the content: 500 of 1000 gives
    // 250. The style's own height is the minimum and the body's height the maximum, rounded to
    // whole pixels.
    thumb.fixedHeight =
        std::nearbyint(Min(Max(body.height * body.height / contentHeight, thumb.fixedHeight), body.height));
    const float width = look.Px(RopeContentFlow::ScrollbarWidthLogical);
    // Comes after the page has been drawn, so a drag of the bar shows in the next pass.
    view.scroll = gui.VerticalSlider({body.Right() - width, body.y, width, body.height}, view.scroll, 0, most,
                                     look.scrollTrack, thumb);
}

// ---- Checks of the layout

ShellLayoutSnapshot RopeDemoHud::MeasureShellChromeForChecks(float ppu, glm::vec2 logicalSize, std::string contextText,
                                                             std::string footerText) {
    const ShellStyles look(ppu);
    // Needs no component or real screen: the logical size is turned into pixels and stands in for
    // the safe area.
    const GuiRect panel = ShellPanelIn({0, 0, look.Px(logicalSize.x), look.Px(logicalSize.y)}, look.ppu);
    return ComputeShellLayout(panel, look, std::move(contextText), std::move(footerText));
}

ShellLayoutSnapshot RopeDemoHud::MeasureShellForChecks(float ppu, glm::vec2 logicalSize) {
    const ShellStyles look(ppu);
    ShellLayoutSnapshot layout = MeasureShellChromeForChecks(ppu, logicalSize, ShellContextLine(), ShellStatusLine());
    layout.ScrollbarTrackWidth = look.scrollTrack.fixedWidth;
    layout.ScrollbarMinThumbHeight = look.scrollThumb.fixedHeight;
    layout.ScrollbarGap = look.Px(RopeContentFlow::ScrollbarGapLogical);

    // Saves the view before anything below changes it. The destructor puts it back on every way
    // out, including an exception from a page.
    struct Restore {
        RopeDemoHud& hud;
        ShellView saved;
        ~Restore() { hud.view = std::move(saved), hud.measuringShell = false; }
    } restore{*this, view};
    // Folds and diagnostic groups are all opened, so controls that are normally hidden get
    // measured too.
    measuringShell = view.draftFold = view.shadowFold = view.lookAdvanced = view.techFold = true;
    view.diagOpenGroups.insert(std::begin(DiagnosticGroups), std::end(DiagnosticGroups));

    // A flow counts from the top left of its page, so its rectangles are shifted by the body's
    // corner to match the rest of the snapshot.
    const glm::vec2 origin{layout.Body.x, layout.Body.y};
    for (size_t i = 0; i < std::size(Pages); ++i) {
        view.tab = static_cast<ShellTab>(i);
        const RopeContentFlow flow = DrawShellPage(*this, look, layout.Body, nullptr);
        // Names, heights and minimum control heights grow together, one entry a page, and are
        // matched by index.
        layout.PageNames.emplace_back(Pages[i].name);
        layout.PageContentHeights.push_back(flow.Y);
        layout.PageMinControlHeights.push_back(flow.MinControlHeight);
        for (const GuiRect& rect : flow.Rects) layout.PageRects.push_back(rect.Moved(origin));
        // Taken by value, since its three rectangles are shifted while the flow is const.
        for (SliderMetrics slider : flow.Sliders) {
            for (GuiRect* part : {&slider.Label, &slider.Value, &slider.Slider}) *part = part->Moved(origin);
            layout.PageSliders.push_back(slider);
            // Runs parallel to PageSliders and tells which page each slider came from.
            layout.SliderPages.emplace_back(Pages[i].name);
        }
    }
    return layout;
}

}  // namespace DadaZARA
