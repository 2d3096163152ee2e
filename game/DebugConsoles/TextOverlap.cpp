/*
 * Inspects the placed text of a label in each late update and can click through a story to bring
 * up text for it. The detector compares layout and string, then neighbouring glyphs, then the
 * fonts in use. The first two kinds of finding go through Report, which limits how often each is
 * logged, while the fonts are logged when their signature changes. The driver finds the story's
 * panel, sets a detector beside its text and runs ClickLoop, one action a frame.
 */
#include "DebugConsoles/TextOverlap.h"

#include "MainGame/Story/Playback/StoryDialogPanel.h"
#include "ReZazerove/Contracts/IStoryModule.h"
#include "core/Changes.h"
#include "core/Now.h"
#include "core/formats/Unicode.h"
#include "text/GlyphAtlas.h"

namespace DebugConsoles {

using namespace MainGame;

namespace {

std::string_view CharacterAt(const TextLayout& layout, std::string_view text, int index) {
    // Layout and string can be out of step, and substr throws on a start beyond the end. With the
    // offset clamped, such a character comes out empty. The result points into text, which must
    // outlive it.
    return FirstCharacters(text.substr(std::min(layout.ByteOffset(index), text.size())), 1);
}

StoryDialogPanel* FindDialogue() {
    World& world = Application::Current().world;
    auto* panel = world.Persistent().InSubtree<StoryDialogPanel>();
    if (!panel) panel = world.Scene().InSubtree<StoryDialogPanel>();
    if (!panel) Log::Warning("[帧点击器] 未找到 StoryDialogPanel");
    return panel;
}

Task ClickLoop() {
    constexpr int MostSteps = 500;
    // Looked up once, unlike the story. The Ref is tested at each step, which also ends the loop
    // if no panel was found.
    const Ref<StoryDialogPanel> panel = FindDialogue();
    for (int step = 1; step <= MostSteps; ++step) {
        IStoryModule* story = ServiceContainer::Find<IStoryModule>();  // it may go with its scene
        if (!panel || !story) co_return Log::Warning("[帧点击器] 依赖未就绪，退出");
        if (!story->IsStoryRunning()) co_return Log::Info("[帧点击器] 故事结束 共{}帧", step);
        // The order counts: a line still being typed takes the click first, a pending end gets one
        // last advance, and a choice is made only when the story cannot go on without it. The
        // first choice is always the one taken.
        if (panel->IsTyping()) {
            panel->HandleContinueClicked();
        } else if (story->IsEndPending()) {
            panel->AdvanceStory();
            co_return Log::Info("[帧点击器] 末次继续 第{}帧", step);
        } else if (story->CanContinue()) {
            panel->AdvanceStory();
        } else {
            story->ChooseChoiceIndex(0);
        }
        co_await NextFrame();
    }
    Log::Warning("[帧点击器] 达到500帧上限，异常退出");
}
}  // namespace

void TextOverlapDetector::OnCreated() {
    target = node.Get<Label>();
    if (!target) Log::Warning("[文本重叠检测] 未找到文本组件，检测不生效");
}

void TextOverlapDetector::OnLateUpdate() {
    if (!target || !target->Running()) return;
    const TextLayout& layout = target->Placed();
    const std::string text = target->ShownText();
    // Tags are no characters, so the two are compared by where they end.
    if (layout.ByteOffset(layout.CharacterCount()) != text.size())
        Report("失同步", Format("textLen={0} charCount={1}（网格与字符串失同步）", CharacterCount(text),
                                layout.CharacterCount()));
    // Runs even when the lengths disagree, and relies on CharacterAt to bear offsets past the end.
    CheckIntrusion(layout, text);
    if (logFallbackChanges) CheckFallbacks(layout, text);
}

void TextOverlapDetector::CheckIntrusion(const TextLayout& layout, const std::string& text) {
    const auto fontOf = [](const TextLayout::Drawn& drawn) { return drawn.font.empty() ? "无" : drawn.font; };
    for (int i = 0; i + 1 < layout.CharacterCount(); ++i) {
        const TextLayout::Drawn one = layout.LookAt(i), next = layout.LookAt(i + 1);
        const float intrusion = one.right - next.left;
        // A pair broken across lines is skipped, since the next line starts far to the left and
        // would look like a huge overlap. With a tolerance of 0.5, a right edge at 20.0 and a left
        // edge at 19.2 are reported, while 19.5 still passes.
        if (!one.visible || !next.visible || one.line != next.line || intrusion <= overlapTolerance) continue;
        // The first pair ends the search, so a frame counts at most one hit of this kind.
        return Report("字形重叠",
                      Format("第{0}字'{1}'与第{2}字'{3}'互相侵入 {4:F1} 单位 ", i, CharacterAt(layout, text, i), i + 1,
                             CharacterAt(layout, text, i + 1), intrusion) +
                          Format("（cur右缘={0:F1} next左缘={1:F1} 行号={2} ", one.right, next.left, one.line) +
                          Format("cur字体={0} next字体={1}）", fontOf(one), fontOf(next)));
    }
}

void TextOverlapDetector::CheckFallbacks(const TextLayout& layout, const std::string& text) {
    constexpr int MostCollected = 32;
    Theme& theme = Application::Current().Service<Theme>();
    const auto font = target->font.empty() ? theme.Text(target->textStyle).font : theme.FindFont(target->font);
    std::string characters, fallback;
    for (int i = 0, collected = 0; i < layout.CharacterCount() && collected < MostCollected; ++i) {
        const TextLayout::Drawn drawn = layout.LookAt(i);
        // Visible characters drawn in a font other than the label's own are collected, repeats
        // included, up to 32. Only the first one's font is named in the log.
        if (!drawn.visible || drawn.font == font->Name()) continue;
        if (collected++ == 0) fallback = drawn.font;
        characters += CharacterAt(layout, text, i);
    }
    const int side = GlyphAtlas::PageSize, glyphs = font->Atlas()->GlyphCount();
    // The glyph count is part of the signature only while there are fallbacks, so an atlas that
    // merely grows causes no line otherwise.
    const std::string signature =
        characters.empty() ? "无回退" : Format("{0}|{1}x{2}|{3}", characters, side, side, glyphs);
    if (!Changes(lastFallbackSignature, signature)) return;
    if (characters.empty()) return Log::Info("[文本重叠检测] frame={} 回退字集合变化 → 无回退字", FrameNumber());
    Log::Info("[文本重叠检测] frame={} 回退字集合变化 → 回退字=\"{}\" 图集={} {}x{} mode=Dynamic 已录字形={}",
              FrameNumber(), characters, fallback, side, side, glyphs);
}

void TextOverlapDetector::Report(const std::string& kind, const std::string& detail) {
    Finding& finding = findings[kind];
    const double now = Now(Clock::Unscaled);
    // The first hit is always logged, and held-back ones still count. With an interval of 1, hits
    // at 10.0, 10.5 and 11.0 seconds give lines at 10.0 and 11.0, the second with a total of 3.
    if (++finding.hits > 1 && now - finding.lastReportTime < reportIntervalSeconds) return;
    finding.lastReportTime = now;
    Log::Warning("[文本重叠检测] 命中[{}] frame={} 累计={} textLen={} maxVisible={} | {}", kind, FrameNumber(),
                 finding.hits, CharacterCount(target->ShownText()), target->visible, detail);
}

void TextOverlapFastClickDriver::Begin() {
    // Without this, a second Begin would leave two loops clicking in the same frame.
    StopTasks();
    Start(ClickLoop());
}

void TextOverlapFastClickDriver::WatchDialogue() {
    // Calling it again adds no second detector to the same node.
    if (StoryDialogPanel* panel = FindDialogue()) panel->DialogueText().node.GetOrAdd<TextOverlapDetector>();
}

REGISTER(TextOverlapDetector)
REGISTER(TextOverlapFastClickDriver)

}  // namespace DebugConsoles
