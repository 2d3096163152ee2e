/*
 * Draws the level page of the shell: which level is loaded, which board comes next and what to do
 * with both. Most buttons name a ShellAction and leave the work to the page, but the size buttons
 * write to the session's draft at once. The draft is kept apart from the current board until it is
 * applied, so the page shows both side by side. Where published levels are present, they replace
 * the local level navigation and the reload section.
 */
#include <filesystem>

#include "DadaZARA.Tools/Shell/ShellPage.h"

namespace DadaZARA {

using engine::Format;
using enum ShellAction;

namespace {

// ---- Which level

std::string PublishedNumberText(const RopePublishedLevels& levels) {
    // A number or a count below 1 means that it is not known yet, and its part is left out. Level
    // 2 of 100, unsolved, reads 第 2 关 / 共 100 关 · 未完成, a text that the rope-tools road looks for.
    const int number = levels.CurrentPublishedNumber(), most = levels.PublishedMaxNumber();
    if (number < 1) return most < 1 ? "尚未载入正式关" : Format("尚未载入正式关 · 共 {0} 关", most);
    return Format("第 {0} 关{1} · {2}", number, most < 1 ? "" : Format(" / 共 {0} 关", most),
                  levels.IsPublishedCompleted(number) ? "已完成" : "未完成");
}

void DrawShellPublishedNav(ShellPage& page, const RopePublishedLevels& levels) {
    page.Heading(4, "已发布关卡");
    page.Body(PublishedNumberText(levels));
    page.Small(levels.PublishedStatus());
    // Returns early, so during a load neither the arrows nor an earlier error with its retry
    // button can be seen.
    if (levels.IsPublishedLoading()) {
        page.Context("加载中：上一关 / 下一关暂不可用。");
        return page.Action("取消加载", PublishedCancel);
    }

    page.Actions({{"上一关", CycleLayoutPrev, levels.PublishedHasPrevious()},
                  {"下一关", CycleLayoutNext, levels.PublishedHasNext()}});
    // Tells a list that has not come from a list that has ended. With no next level, having a
    // previous one means the last level; having neither means the list's edge. When there is a
    // next level, no note is drawn.
    if (levels.PublishedMaxNumber() < 1 && levels.CurrentPublishedNumber() < 1)
        page.Context("正式列表尚未就绪；可在诊断页技术详情重试。");
    else if (!levels.PublishedHasNext())
        page.Context(levels.PublishedHasPrevious() ? "已是已发布列表最后一关；检查更新在诊断页技术详情。"
                                                   : "已到已发布列表边界；低频操作在诊断页技术详情。");
    if (levels.PublishedError().empty()) return;
    page.flow.Space(4);
    page.Warn("加载失败：" + levels.PublishedError());
    page.Action("重试当前关", PublishedRetry);
}

void DrawCurrentLevel(ShellPage& page, const RopeRuntimeSession& session) {
    const RopeLayoutV2* layout = session.CurrentLayout();
    page.Small("当前关卡");
    page.Body(page.names.LevelNameText());
    // A press on the board's card can only open the settings below, not close them. The |= calls
    // the button even when they are open, so the card is drawn either way.
    page.view.draftFold |= page.flow.Button(page.styles.card, page.names.BoardDisplayName(session.CurrentBoard()), 62);
    page.Context(Format("{0}  ·  {1}  ·  {2} 根绳{3}", page.names.LayoutDisplayName(layout),
                        ShellNames::DifficultyText(layout), layout ? layout->Ropes.size() : 0,
                        page.names.DraftSuffix()));
    if (const std::string path = page.host ? page.host->sources.CurrentLevelPath() : ""; !path.empty())
        page.Context("schema1 文件：" + std::filesystem::path(path).filename().string());

    if (page.published) return DrawShellPublishedNav(page, *page.published);
    page.Actions({{"上一关", CycleLayoutPrev}, {"下一关", CycleLayoutNext}});
    page.Context(session.Catalog && !session.Catalog->Layouts.empty()
                     ? "关卡来源：内容目录摆法（上一关/下一关）"
                     : "关卡来源：Levels 目录 schema1 关卡（上一关/下一关，F9 下一关）");
}

// ---- Which board

std::string TextOf(GridSize size) {
    return Format("列 {0} · 行 {1} · 高度 {2:F2} m", size.columns, size.rows, size.height);
}

// The first change starts a draft from the current board, so that there is something to resize.
// The limits hold here and not in the buttons: 65 columns become 64, and a height of 0.02 becomes
// 0.03.
void SetDraftSize(RopeRuntimeSession& session, GridSize size) {
    RopeSessionDraft& draft = session.draft;
    if (!draft.HasDraft()) draft.SetDraftBoard(session.CurrentSetup(), draft.DraftHandleHeight());
    draft.SetDraftSize(std::clamp(size.columns, 1, 64), std::clamp(size.rows, 1, 64),
                       std::clamp(size.height, 0.03f, 0.5f));
}

void DrawGridSettings(ShellPage& page, RopeRuntimeSession& session) {
    GridSize size = GridSize::Shown(session);
    page.Body(TextOf(size));
    if (session.draft.DraftBoard())
        page.Context(Format("待应用棋盘：{0} · 待应用摆法：{1}", page.names.DraftBoardDisplayName(),
                            page.names.DraftLayoutDisplayName()));
    const int count = page.flow.ButtonRow(page.styles.button, {{"列 -"}, {"列 +"}, {"行 -"}, {"行 +"}});
    // The index picks both axis and sign: below 2 means columns, from 2 on rows, and odd ones add.
    // Button 2 thus takes one row away. A negative index means that nothing was pressed.
    if (count >= 0) (count < 2 ? size.columns : size.rows) += count % 2 ? +1 : -1;
    const int height = page.flow.ButtonRow(page.styles.button, {{"高度 -"}, {"高度 +"}});
    if (height >= 0) size.height += height ? +0.01f : -0.01f;
    // Both button rows change the same copy of the size, and it goes to the draft once. The text
    // above was drawn before the press, so the new size appears at the next drawing.
    if (count >= 0 || height >= 0) SetDraftSize(session, size);
    page.Action("应用棋盘尺寸", CreateGridDraft);
}

// Offers no size buttons, as rows and columns do not apply to a prefab board. The draft may still
// be a grid board, and then its size is shown.
void DrawAuthoredBoardSettings(ShellPage& page, const RopeSessionDraft& draft) {
    constexpr const char* Elsewhere = "此棋盘的点位可在棋盘制作工具中编辑。";
    if (!draft.DraftBoard()) return page.Context(Elsewhere);
    page.Body("待应用棋盘：" + page.names.DraftBoardDisplayName());
    page.Context(draft.DraftMode() == RopeRuntimeMode::Grid ? "草稿为网格棋盘 · " + TextOf(GridSize::Of(draft))
                                                            : Elsewhere);
    page.Context("待应用摆法：" + page.names.DraftLayoutDisplayName());
}

void DrawBoardSettings(ShellPage& page, RopeRuntimeSession& session) {
    // The current board decides which settings are drawn, not the draft, so choosing a grid draft
    // on a prefab board does not bring the size buttons.
    const bool authored = session.CurrentMode() == RopeRuntimeMode::Prefab;
    page.flow.Space(12);
    // Toggles the fold with ^=, unlike the card above. The state is tested after the press, so the
    // settings open or close in the same drawing.
    page.view.draftFold ^=
        page.flow.Button(page.styles.card, Format("棋盘设置  {0}", authored ? "预制体棋盘，行列不适用" : "行列与高度"));
    if (!page.view.draftFold) return;

    page.flow.BeginIndent();
    page.Small(Format("模式：{0}", ShellNames::ModeText(session.CurrentMode())));
    if (authored)
        DrawAuthoredBoardSettings(page, session.draft);
    else
        DrawGridSettings(page, session);
    page.Action("选择目录下一棋盘", CycleBoardNext);
    page.flow.EndIndent();
}

// ---- What to do with them

void DrawApplying(ShellPage& page, const RopeSessionDraft& draft) {
    page.flow.Space(4);
    page.Actions({{"重玩当前摆法", Replay},
                  {"重置棋盘", ResetBoard},
                  {"应用并保留当前摆法", ApplyRetain},
                  {"应用并清空绳", ApplyGenerate}});
    page.Context(draft.HasDraft()
                     ? "“应用并清空绳”沿用原应用语义：草稿有摆法则应用所选，没有摆法则生成空编辑摆法，仍可撤销。"
                     : "“应用并清空绳”需先选好棋盘草稿；它不会丢弃未保存草稿，仍走保存/放弃/取消确认。");
    // Applying here sends the same action as the button that applies and keeps the layout; this
    // block adds the choice to discard, and shows up while the draft has unsaved changes.
    if (!draft.DraftDirty()) return;
    page.flow.Space(12);
    page.Body("待应用草稿有未保存修改");
    page.Actions({{"应用并切换", ApplyRetain}, {"放弃草稿", DiscardDraft}});
}

}  // namespace

void DrawShellLevel(ShellPage& page) {
    // Without a session nothing below can be drawn, since the session is passed on by reference.
    if (!page.session) return page.Body("尚未载入棋盘，请稍候。");
    RopeRuntimeSession& session = *page.session;
    DrawCurrentLevel(page, session);
    DrawBoardSettings(page, session);
    DrawApplying(page, session.draft);
    if (!page.published) {
        page.Heading(12, "保存 / 读取");
        page.Action("重载磁盘关卡", ReloadLevelSource);
        page.Context("Player 构建不含保存：重载优先读取上次保存的摆法，未保存时回退 Levels 的 schema1（只读）。");
    }
    page.Small(session.StatusNote);
    if (!session.LastError.empty()) page.Warn("错误：" + session.LastError);
}

}  // namespace DadaZARA
