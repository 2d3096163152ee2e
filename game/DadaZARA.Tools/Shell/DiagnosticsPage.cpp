/*
 * Draws the diagnostics page of the shell and acts on its buttons in the same pass: a control
 * returns its press or new value from the call that draws it. From top to bottom come the
 * performance samples, the technical details, the last full status and the parameters in their
 * groups. What must outlast a drawing, such as open folds, is kept in the page's view, while the
 * monitor hangs on the hud's node. Session, host, world and published levels may each be absent,
 * and the page then shows less.
 */
#include "DadaZARA.Levels/Layout/RopeRules.h"
#include "DadaZARA.Tools/Diagnostics/RopePerformanceMonitor.h"
#include "DadaZARA.Tools/Shell/ShellPage.h"
#include "device/Device.h"

namespace DadaZARA {

using namespace engine;

namespace {

constexpr const char* Nothing = "—";

// The text copied is the very text drawn in this pass, so the two cannot differ.
void DrawCopyable(ShellPage& page, const std::string& text, std::string_view buttonLabel) {
    page.flow.Text(page.styles.tech, text);
    if (page.flow.Button(page.styles.button, buttonLabel)) Device::Current().SetClipboard(text);
}

// ---- Performance

void Export(RopeDemoHud& hud, RopePerformanceMonitor& monitor) {
    std::string path, error;
    hud.SetContentStatus(monitor.Export(path, error) ? "性能报告：" + path : "导出失败：" + error);
}

void DrawPerformance(ShellPage& page) {
    Node& node = page.hud.node;
    // While the shell is being measured, an existing monitor is looked up but none is created, so
    // the pointer may be null. Otherwise Ensure provides one.
    auto* monitor =
        page.hud.MeasuringShell() ? node.Get<RopePerformanceMonitor>() : &RopePerformanceMonitor::Ensure(node);
    page.Small("性能");
    if (!monitor) return page.Small("性能监控未创建（测量模式）");
    // Bound anew at each drawing, so the monitor follows when the session changes its world.
    if (page.session && page.session->CurrentWorld()) monitor->Bind(page.session->CurrentWorld());

    // Read once before the buttons, so that the label drawn and the action taken on a press agree.
    const bool sampling = monitor->IsSampling();
    const int pressed =
        page.flow.ButtonRow(page.styles.button, {{sampling ? "停止采样" : "开始采样"}, {"清除"}, {"导出 JSON"}});
    if (pressed == 0) sampling ? monitor->StopSampling() : monitor->StartSampling();
    if (pressed == 1) monitor->ClearSamples();
    if (pressed == 2) Export(page.hud, *monitor);
    page.Small(monitor->SampleCount() == 0
                   ? "尚未采样"
                   : Format("样本 {0} · P95 {1:F1} ms · solve95 {2:F1} ms", monitor->SampleCount(),
                            monitor->PercentileWholeFrameMs(0.95f), monitor->PercentileSolveMs(0.95f)));
}

// ---- What exactly is on the board

std::string ShortHash(const std::string& hash) {
    // Keeps at most 12 characters; a shorter hash is shown whole.
    return hash.empty() ? Nothing : hash.substr(0, 12);
}

// A null board or layout gives dashes in its line instead of shifting the others. The rope-tools
// road compares the first two lines, so their wording and order are relied on.
std::string TechnicalDetails(const ShellPage& page) {
    const IBoard* board = page.session ? page.session->CurrentBoard() : nullptr;
    const RopeLayoutV2* layout = page.session ? page.session->CurrentLayout() : nullptr;
    const bool cached = page.host && page.host->published.LastPublishedResult();
    const std::string cacheKey = cached ? page.host->published.LastPublishedResult()->CacheKey : "";
    return Format(
        "board {0}\nlayout {1}\ngameplayHash {2}\ncontentHash {3}\nskin[0] {4}\ncache {5}\nprofile {6} · rules {7}",
        board ? Format("{0} R{1}", board->BoardId(), board->Revision()) : "— R—",
        layout ? Format("{0} R{1}", layout->LayoutId, layout->Revision) : "— R—",
        ShortHash(board ? board->GameplayHash() : ""), ShortHash(layout ? layout->ContentHash : ""),
        page.session ? page.session->looks.GetRopeSkinId(0) : "", cacheKey.empty() ? Nothing : cacheKey,
        RopeRules::PhysicsProfile, RopeRules::Version);
}

std::string ShortIdentity(const RopePublishedEntry& entry) {
    return Format("{0}@R{1} #{2}", entry.LayoutId, entry.LayoutRevision, entry.Number);
}

// Expects page.host to be set, unlike the session and host in TechnicalDetails, which are tested.
void DrawPublishedDiagnostics(ShellPage& page, const RopePublishedLevels& levels) {
    using enum ShellAction;
    const auto& last = levels.LastPublishedResult();
    page.Small(Format("发布身份 {0} · 当前 #{1} · 来源 {2}", page.host->ContentSeries, levels.CurrentPublishedNumber(),
                      last ? RopePublishedLevels::SourceName(last) + " · " + ShortIdentity(last->Entry) : Nothing));
    page.Warn(levels.PublishedTuningNotice());

    page.Heading(6, "正式内容低频操作（完成状态只写本机私有缓存）");
    // During a load the page offers its cancelling alone; retry, update check, request and marking
    // come back when it is over.
    if (levels.IsPublishedLoading()) {
        page.Action("取消正式内容加载", PublishedCancel);
    } else {
        page.Actions({{"重试当前关", PublishedRetry}, {"检查更新", PublishedCheckUpdates}});
        page.Action("请求下一关（远端）", PublishedLoadAhead);
        // Numbers count from 1, so 0 means that there is no current level to mark.
        if (levels.CurrentPublishedNumber() > 0) page.Action("标记当前关完成", PublishedMarkCompleted);
    }
    page.flow.Text(page.styles.tech,
                   Format("已完成 {0} 关 · 列表上限 {1} · 预取 {2}", levels.PublishedCompletedNumbers().size(),
                          levels.PublishedMaxNumber(), page.host->PublishedPrefetchAhead));
    if (!levels.PublishedError().empty()) page.Warn("最近错误：" + levels.PublishedError());
}

// Joins status and error into one text for copying, with a line break between them just when both
// exist. With neither, the heading is left out too.
void DrawFullStatus(ShellPage& page) {
    std::string text = page.hud.LastFullStatus().empty() ? "" : "状态：" + page.hud.LastFullStatus();
    if (page.session && !page.session->LastError.empty())
        text += Format("{0}错误：{1}", text.empty() ? "" : "\n", page.session->LastError);
    if (text.empty()) return;
    page.Heading(8, "最近完整状态 / 错误（底栏只显示截断提示）");
    DrawCopyable(page, text, "复制完整状态 / 错误");
}

// ---- Parameters

void DrawParamFlow(ShellPage& page, const RopeParam& param) {
    RopeWorld* world = page.hud.World();
    // A locked parameter is still drawn during a gesture, with a note in its label, but a change
    // made to it is dropped at the end.
    const bool locked = param.LockDuringGesture && world && world->IsGestureActive();
    const std::string label =
        Format("{0}{1}", page.styles.T(param.Label, param.LabelEn), locked ? " [待手势结束]" : "");
    const float value = param.Get(page.host, world);
    // Stays empty unless the user changed something, so that Set is not called at every drawing
    // with the value just read.
    std::optional<float> wanted;
    if (param.Kind == RopeParamKind::ReadOnly) {
        page.Body(label);
        page.Context(param.GetText(page.host, world));
    } else if (param.Kind == RopeParamKind::Toggle) {
        // The switch returns its new state. A value of 1 counts as on; a press returns off, which
        // differs, and so 0 is wanted.
        if (const bool on = value >= 0.5f; page.Switch(label, on) != on) wanted = on ? 0 : 1;
    } else {
        wanted = page.Slider(label, param.Format, value, param.Min, param.Max);
        page.flow.Space(2);
    }
    if (wanted && !locked) param.Set(page.host, world, *wanted);
}

void DrawParamGroup(ShellPage& page, RopeParamGroup group) {
    auto& openGroups = page.view.diagOpenGroups;
    const bool open = openGroups.contains(group);
    // A press on an open group erases it. On a closed one erase returns 0, and the group is
    // inserted. As open was read before the press, the change shows at the next drawing.
    if (page.FoldPressed(RopeParamCatalog::GroupName(group, page.styles.asciiOnly), open) && !openGroups.erase(group))
        openGroups.insert(group);
    if (!open) return;
    page.flow.BeginIndent();
    for (const RopeParam& param : RopeParamCatalog::All())
        if (param.Group == group) DrawParamFlow(page, param);
    page.flow.EndIndent();
}

}  // namespace

void DrawShellDiagnostics(ShellPage& page) {
    DrawPerformance(page);
    page.flow.Space(12);
    if (page.Fold("技术详情", page.view.techFold)) {
        DrawCopyable(page, TechnicalDetails(page), "复制技术详情");
        if (page.published) DrawPublishedDiagnostics(page, *page.published);
    }
    DrawFullStatus(page);

    page.Heading(12, "原高级参数（按分类折叠；不删除任何既有参数）");
    // Parameters need a world to act on; the sections above are drawn without one.
    if (!page.session || !page.session->CurrentWorld()) return page.Context("世界尚未发布：参数在世界构造完成后可调。");
    for (const RopeParamGroup group : DiagnosticGroups) DrawParamGroup(page, group);
}

}  // namespace DadaZARA
