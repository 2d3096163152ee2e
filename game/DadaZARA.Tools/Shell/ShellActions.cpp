/*
 * Carries out what the shell's buttons and keys ask for, and puts a confirmation before a reset
 * that would cost a draft. A press leaves one action in the view; ExecuteShellActions takes it out
 * and hands it to an Operations object made for that call, which sends a request to the session,
 * the draft or the level sources and turns the answer into a status line. A changed size or board
 * stays in the draft until it is applied. The confirmation remembers the world and the draft it
 * was asked about, and is withdrawn if either changes before the answer.
 */
#include "DadaZARA.Tools/Shell/ShellActions.h"

#include "DadaZARA.Levels/Layout/Refusals.h"
#include "DadaZARA.Scene/Host/RopeDemoBootstrap.h"
#include "DadaZARA.Tools/Editor/RopeBoardEditController.h"
#include "DadaZARA.Tools/Shell/RopeDemoHud.h"
#include "DadaZARA.Tools/Shell/ShellNames.h"
#include "DadaZARA.View/RopeHudLayout.h"
#include "core/formats/Format.h"
#include "device/Device.h"
#include "ui/Interface.h"

namespace DadaZARA {

using namespace engine;

namespace {

constexpr const char* NoHost = "Bootstrap 未绑定";
constexpr const char* DirtyBeforeLevel = "草稿未保存：请先保存或放弃草稿再切关";

// The shell's operations. Each gives its status line; an empty one leaves the last.
class Operations {
public:
    // The HUD must have a session, because a reference is bound to it here; the functions further
    // down test for one before they build this object.
    explicit Operations(RopeDemoHud& hud) : hud(hud) {}

    std::string Run(ShellAction action);
    std::string Replay(std::string_view done, std::string_view failed) {
        return Outcome(session.RequestReplay(error), done, failed);
    }
    std::string ResetBoard(std::string_view done) {
        return Outcome(draft.RequestResetBoard(false, error), done, "重置失败：");
    }
    // The board is made first, and && stops there if that fails, so no reset is requested and
    // error holds the reason.
    std::string ApplyAndReset() {
        return Outcome(MakeChosenBoard() && draft.RequestResetBoard(true, error), "已请求：应用草稿并重置",
                       "应用并重置失败：");
    }
    std::string ApplyRetaining() {
        return Outcome(draft.RequestApplyDraft({.retainCurrentPlacement = true}, error), "已请求应用草稿",
                       "应用失败：");
    }
    // Without a host the result is empty, and the status stays as it was.
    std::string NextLevelByKey() {
        return published ? "正式编号内容请在“关卡”页前后切换" : host ? CycleLevelFile(+1) : "";
    }

private:
    // Reads error in its body. By then the request that was passed as the first argument has run
    // and filled it.
    std::string Outcome(bool accepted, std::string_view done, std::string_view failed) const {
        return accepted ? std::string(done) : std::string(failed) + error;
    }
    // The same order counts here: the request has run before PublishedError is read. Needs
    // published to be set.
    std::string PublishedOutcome(bool accepted, std::string_view done, std::string_view failed) {
        error = published->PublishedError();
        return Outcome(accepted, done, failed);
    }
    std::string BeginEdit(RopeBoardEditMode mode);
    bool MakeGridBoard();
    // A size that was only chosen has no board yet.
    bool MakeChosenBoard() { return !draft.DraftDirty() || MakeGridBoard(); }
    std::string CycleCompatibleLayout(int delta);
    // Needs a host, which the callers check first. A refusal has no prefix and shows error alone.
    std::string CycleLevelFile(int delta) {
        return Outcome(host->sources.CycleLevel(delta, error), "正在切换关卡", "");
    }
    std::string CycleCatalogBoard();
    std::string NavigatePublished(int delta);
    std::string RetryPublishedFromShell();
    std::string LoadAheadPublishedFromShell();
    std::string MarkCompleted();

    RopeDemoHud& hud;
    RopeRuntimeSession& session = *hud.Session();
    RopeSessionDraft& draft = session.draft;
    RopeDemoBootstrap* host = hud.Host();
    // Null means that published content is off. NavigatePublished relies on its caller having
    // checked this; cancelling, checking for updates and marking as completed go by host instead.
    RopePublishedLevels* published = host && host->UsePublishedContent ? &host->published : nullptr;
    std::string error;
};

std::string Operations::Run(ShellAction action) {
    using enum ShellAction;
    switch (action) {
        case None:
            return {};
        case Replay:
            // The using enum above brings in an enumerator of the same name, which hides the
            // method; this-> reaches it.
            return this->Replay("已请求重玩当前摆法", "重玩失败：");
        case ResetBoard:
            // Without a draft nothing can be lost, so the reset goes ahead. Otherwise it waits for
            // the confirmation, and the empty return leaves the status alone.
            if (!draft.HasDraft()) return this->ResetBoard("已请求重置当前棋盘");
            hud.confirmation.OpenOverlay(ContentOverlay::ResetWithDraft,
                                         "有未应用草稿：应用并重置 / 放弃并重置 / 取消");
            return {};
        case Undo:
            return Outcome(session.RequestUndo(error), "已撤销", "撤销失败：");
        case Redo:
            return Outcome(session.RequestRedo(error), "已重做", "重做失败：");
        case Save:
        case SaveLevel:
            return std::string(RopeSessionDraft::NoSaving);
        case DiscardDraft:
            draft.DiscardDraft();
            return "已放弃待应用草稿";
        case ApplyRetain:
            return draft.DraftDirty() ? "Player 构建不含保存：请先放弃草稿，或直接“应用并清空绳”" : ApplyRetaining();
        case ApplyGenerate:
            // A size that was changed to 8 by 9 is first made into a board of that size; a draft
            // that is not dirty goes as it is.
            return Outcome(MakeChosenBoard() && draft.RequestApplyDraft({}, error), "已请求生成空摆法", "应用失败：");
        case CreateGridDraft:
            return MakeGridBoard() ? "已建立网格草稿；应用后才会切换世界" : "棋盘参数无效：" + error;
        case CycleLayoutPrev:
            return CycleCompatibleLayout(-1);
        case CycleLayoutNext:
            return CycleCompatibleLayout(+1);
        case CycleBoardNext:
            return CycleCatalogBoard();
        case ReloadLevelSource:
            if (!host) return NoHost;
            host->sources.ReloadFromSource();
            return "已请求重新载入关卡来源";
        case BeginPlace:
            return BeginEdit(RopeBoardEditMode::Place);
        case BeginDelete:
            return BeginEdit(RopeBoardEditMode::Delete);
        case BeginLookSelect:
            return BeginEdit(RopeBoardEditMode::LookSelect);
        case PublishedCancel:
            if (host) host->published.CancelPublished();
            return "已取消正式内容加载";
        case PublishedRetry:
            return RetryPublishedFromShell();
        case PublishedCheckUpdates:
            return host && host->published.CheckPublishedUpdates() ? "已请求后台检查更新（不打断当前关）"
                                                                   : "检查更新不可用：未配置远端或正式内容未启用";
        case PublishedLoadAhead:
            return LoadAheadPublishedFromShell();
        case PublishedMarkCompleted:
            return MarkCompleted();
    }
    return {};
}

std::string Operations::BeginEdit(RopeBoardEditMode mode) {
    if (!hud.BoardEdit()) return "棋盘编辑控制器未绑定";
    // Success gives an empty line, so the status that stands after Begin is not overwritten.
    return hud.BoardEdit()->Begin(mode) ? "" : "无法进入棋盘编辑";
}

// ---- Boards and layouts

// Of the size that is shown, as a draft without ropes.
bool Operations::MakeGridBoard() {
    // All three come from one source: the draft if there is one, and the world otherwise.
    const auto [columns, rows, height] = GridSize::Shown(session);
    const auto board =
        RopeSessionDraft::TryCreateGridBoard(Format("matrix-{0}x{1}", columns, rows), 1, columns, rows, height, error);
    // Returns before the draft is touched, so parameters that give no board leave the earlier
    // draft in place.
    if (!board) return false;
    draft.SetDraftBoard({.board = board, .columns = columns, .rows = rows}, height);
    // An earlier draft may still carry a layout, which does not belong to the new board.
    draft.SetDraftLayout(std::nullopt);
    return true;
}

std::string Operations::CycleCompatibleLayout(int delta) {
    // Published levels come before all else; level files are used where there is a host but no
    // catalogue.
    if (published) return NavigatePublished(delta);
    if (draft.DraftDirty()) return DirtyBeforeLevel;
    const ShellNames names(hud);
    if (!names.catalog) return host ? CycleLevelFile(delta) : NoHost;
    if (!session.CurrentBoard()) return "当前没有棋盘";
    const auto entries = names.catalog->ListCompatibleLayouts(*session.CurrentBoard());
    if (entries.empty()) return "当前棋盘没有其它摆法";

    const RopeLayoutV2& current = *session.CurrentLayout();
    // Id and revision must both match, as another revision of the same layout is an entry of its
    // own.
    const auto found = std::ranges::find_if(entries, [&](const RopeLayoutCatalogEntry& entry) {
        return entry.LayoutId == current.LayoutId && entry.Revision == current.Revision;
    });
    // The values are signed and count is added before the remainder, which keeps the index in
    // range both ways: of three entries, (2 + 1 + 3) % 3 = 0 and (0 - 1 + 3) % 3 = 2. A current
    // layout that is not listed counts as index 0, so a step forward from it leads past the first
    // entry.
    const auto count = std::ssize(entries), index = found == entries.end() ? 0 : found - entries.begin();
    const RopeLayoutCatalogEntry& target = entries[(index + delta + count) % count];
    const auto layout = names.catalog->TryGetLayout(target.LayoutId, target.Revision, error);
    if (!layout) return "读取摆法失败：" + error;

    // Not by way of a draft: it would stay behind when the request is refused, and stand in the way of the next.
    const bool accepted = Passes(error, [&] {
        // Stands before the request, so that none is made while editing is refused.
        session.DemandEditing();
        Demand(session.RequestApply(session.CurrentSetup(), layout, {.clearDraftOnSuccess = true}), "{0}",
               session.LastError);
    });
    return Outcome(accepted, "正在切换：" + names.LayoutDisplayName(&*layout), "切换失败：");
}

// Puts a board into the draft and leaves the world alone until that draft is applied.
std::string Operations::CycleCatalogBoard() {
    if (draft.DraftDirty()) return "草稿未保存：请先保存或放弃草稿再换棋盘";
    const auto catalog = ShellNames(hud).catalog;
    if (!catalog) return "没有内容目录；仍可使用网格草稿";
    if (!catalog->Validate(error)) return "目录无效：" + error;
    const auto& entries = catalog->Boards;
    if (entries.empty()) return "目录没有棋盘";

    const IBoard* current = session.CurrentBoard();
    const auto found = std::ranges::find_if(entries, [&](const RopeBoardCatalogEntry& entry) {
        return current && entry.BoardId == current->BoardId() && entry.Revision == current->Revision();
    });
    // The distance to the end is 1 for the last entry and 0 for a board that is not listed, and
    // both lead to the front. At index 1 of three it is 2, so index 2 follows.
    const RopeBoardCatalogEntry& entry = entries.end() - found > 1 ? found[1] : entries.front();
    const auto board = catalog->TryGetBoard(entry.BoardId, entry.Revision, error);
    if (!board) return "读取棋盘失败：" + error;
    // A board set this way does not make the draft dirty. If it did, MakeChosenBoard would put a
    // plain grid in its place on applying.
    draft.SetDraftBoard(RopeBoardSetup::Of(board, entry), entry.HandleRestHeight);
    draft.SetDraftLayout(std::nullopt);
    return "已选棋盘草稿：" + ShellNames::CatalogBoardEntryName(entry);
}

// ---- Published levels

std::string Operations::NavigatePublished(int delta) {
    if (draft.DraftDirty()) return DirtyBeforeLevel;
    if (published->IsPublishedLoading()) return "正式内容正在加载，请稍后再切换";
    // A number below 1 means that there is no neighbour on that side.
    const int number = delta < 0 ? published->PublishedPreviousNumber() : published->PublishedNextNumber();
    if (number < 1) return delta < 0 ? "已到已发布列表第一关" : "已到已发布列表最后一关";
    return PublishedOutcome(published->LoadPublished(number), Format("正在加载第 {0} 关", number), "切换失败：");
}

std::string Operations::RetryPublishedFromShell() {
    // Empty while published content is off, which leaves the status unchanged.
    if (!published) return {};
    if (draft.DraftDirty()) return "草稿未保存：请先保存或放弃草稿再重试";
    return PublishedOutcome(published->RetryPublished(), "正在重试正式内容", "重试失败：");
}

std::string Operations::LoadAheadPublishedFromShell() {
    if (!published) return {};
    if (draft.DraftDirty()) return "草稿未保存：请先保存或放弃草稿再请求下一关";
    return PublishedOutcome(published->LoadAheadPublished(), "已请求加载远端下一关", "远端下一关不可用：");
}

std::string Operations::MarkCompleted() {
    // A missing host and a refusal both end here, so the reason is chosen by host.
    if (!host || !host->published.MarkPublishedCompleted())
        return "无法标记完成：" + (host ? host->published.PublishedError() : "未绑定");
    return Format("已记录第 {0} 关完成（本机私有缓存）", host->published.CurrentPublishedNumber());
}

}  // namespace

GridSize GridSize::Of(const RopeSessionDraft& draft) {
    return {draft.DraftColumns(), draft.DraftRows(), draft.DraftHandleHeight()};
}

GridSize GridSize::Shown(const RopeRuntimeSession& session) {
    const RopeWorld* world = session.CurrentWorld();
    // The draft's size wins as long as there is one, so a further step on the page counts on from
    // the last step and not from the board in the world.
    if (session.draft.HasDraft() || !world) return Of(session.draft);
    // A level of schema 1 brings a square grid, and no columns or rows.
    const int side = world->binding.Grid() ? 2 * world->GridHalf() + 1 : 0;
    // A half of 4 gives a side of 2 * 4 + 1 = 9. A side of 0 stands for a world without such a
    // grid, and then the session's columns and rows are used.
    return {side ? side : session.CurrentColumns(), side ? side : session.CurrentRows(), world->HandleHeight()};
}

void ExecuteShellActions(RopeDemoHud& hud) {
    // Taken out before it runs, so one press runs once; without a session the action is dropped as
    // well.
    const ShellAction action = std::exchange(hud.view.action, ShellAction::None);
    if (hud.Session()) hud.ShowBoardEditStatus(Operations(hud).Run(action));
}

void ContentHandleShortcuts(RopeDemoHud& hud) {
    // Focus in any text field turns both keys off, or an R typed into it would replay the world.
    const bool typing = Application::Current().Service<Interface>().keyboard.Focus() != nullptr;
    if (!hud.Session() || typing) return;
    const Keys& keys = Device::Current().keys;
    if (keys.Pressed("R")) hud.SetContentStatus(Operations(hud).Replay("已请求回放当前基线", "回放失败："));
    // Built anew for each key, so an error left by the replay cannot show up in this line.
    if (keys.Pressed("F9")) hud.ShowBoardEditStatus(Operations(hud).NextLevelByKey());
}

void ContentRouteRebuild(RopeDemoHud& hud) {
    // The same replay that the R key asks for, with a wording of its own.
    if (hud.Session()) hud.SetContentStatus(Operations(hud).Replay("已请求重建当前已应用基线", "重建失败："));
}

void ApplyDraftRetainCurrent(RopeDemoHud& hud) {
    if (hud.Session()) hud.SetContentStatus(Operations(hud).ApplyRetaining());
}

// ---- The confirmation

void ShellConfirmation::OpenOverlay(ContentOverlay kind, std::string message) {
    // Keeps what the answer will depend on: the draft's key, the world and its generation. Without
    // a session they are a fixed text, null and -1.
    const RopeRuntimeSession* session = hud.Session();
    question = {kind, std::move(message), DraftContextKey(), session ? session->CurrentWorld() : nullptr,
                session ? session->Generation() : -1};
}

void ShellConfirmation::CloseOverlay() {
    // The highlight belongs to the session and would not go away with the question.
    if (hud.Session()) hud.Session()->looks.ClearHighlight();
    question = {};
}

void ShellConfirmation::DropIfWorldHasChanged() {
    // Looks at the world alone; a changed draft is found by OverlayTokenValid when the question is
    // drawn. Without a session the question stays here, and drawing closes it.
    if (!Pending() || !hud.Session() || hud.Session()->IsWorldCurrent(question.world.Get())) return;
    question = {};
    hud.SetContentStatus("世界已切换，旧确认已失效");
}

std::string ShellConfirmation::DraftContextKey() const {
    if (!hud.Session()) return "no-session";
    const RopeSessionDraft& draft = hud.Session()->draft;
    // The version stands beside the values, so a draft that has the same size again under another
    // version does not match an old question.
    return Format("{0}|{1}|{2}|{3}|{4}x{5}|{6}", draft.HasDraft() ? "draft" : "clean", draft.DraftVersion(),
                  RopeEditing::PreviewBoardKey(draft.DraftBoard()), static_cast<int>(draft.DraftMode()),
                  draft.DraftColumns(), draft.DraftRows(), Shortest(draft.DraftHandleHeight()));
}

bool ShellConfirmation::OverlayTokenValid() const {
    const RopeRuntimeSession* session = hud.Session();
    // World, generation and draft must all be those the question was asked about; one difference
    // is enough to void it.
    return session && session->IsWorldCurrent(question.world.Get()) && session->Generation() == question.generation &&
           DraftContextKey() == question.draftKey;
}

std::string_view ShellConfirmation::Title() const {
    return hud.Styles().T("请确认（默认取消）", "Confirm (cancel is default)");
}

struct ShellConfirmation::Geometry {
    GuiRect whole, title, message;
    GuiRect slots[3];
};

ShellConfirmation::Geometry ShellConfirmation::Measure() const {
    const ShellStyles& styles = hud.Styles();
    const GuiRect safe = RopeHudLayout::SafeGui();
    const float s = styles.ppu, pad = 16 * s, gap = 6 * s;
    // In units, a safe area 280 wide gives a box of 280 - 32 = 248 with 216 inside; one of 360
    // gives 328 with 296 inside.
    const float width = std::clamp(safe.width - 2 * pad, 240 * s, 620 * s), inner = width - 2 * pad;
    const float titleHeight = StyleTextHeight(styles.title, Title(), inner);
    // A long message may take 45% of the safe height, and a short one still gets 30 units.
    const float messageHeight =
        Max(30 * s, Min(StyleTextHeight(styles.body, question.message, inner), 0.45f * safe.height));
    // 228 units less two gaps of 6 leave three buttons of 72. The 216 inside a narrow box fall
    // short of that, so there the buttons are stacked.
    const bool abreast = inner >= 228 * s;
    const glm::vec2 button{abreast ? (inner - 2 * gap) / 3 : inner, RopeContentFlow::TouchHeight * s};
    // For buttons side by side the step has no y part, so the next line gives the height of one
    // row; for a stack it gives three buttons and two gaps.
    const glm::vec2 step = abreast ? glm::vec2(button.x + gap, 0) : glm::vec2(0, button.y + gap);
    const float buttons = button.y + 2 * step.y;
    const float height =
        Min(2 * pad + titleHeight + 8 * s + messageHeight + 12 * s + buttons, Max(160 * s, safe.height - 2 * pad));

    Geometry parts{.whole = {safe.Centre().x - width / 2, safe.Centre().y - height / 2, width, height}};
    parts.title = {parts.whole.x + pad, parts.whole.y + pad, inner, titleHeight};
    // The buttons are set from the bottom edge and the message takes what remains above them,
    // because the height may have been cut down to fit the screen.
    const GuiRect first{parts.title.x, parts.whole.Bottom() - pad - buttons, button.x, button.y};
    const float messageTop = parts.title.Bottom() + 8 * s;
    parts.message = {parts.title.x, messageTop, inner, Max(24 * s, first.y - 12 * s - messageTop)};
    for (int i = 0; i < 3; ++i) parts.slots[i] = first.Moved(step * static_cast<float>(i));
    return parts;
}

GuiRect ShellConfirmation::ContentOverlayRect() const {
    return Measure().whole;
}

void ShellConfirmation::DrawContentOverlay(Gui& gui) {
    if (!Pending()) return;
    // The status is worked out before the call, so an operation passed in has already run when the
    // question is closed.
    const auto close = [&](std::string status) {
        CloseOverlay();
        hud.SetContentStatus(std::move(status));
    };
    // Checked before any button is drawn, so that an outdated question cannot be answered.
    if (!OverlayTokenValid()) return close("世界或草稿已变化，旧确认失效");

    const ShellStyles& styles = hud.Styles();
    const Geometry parts = Measure();
    gui.Fill(parts.whole, Rgb(0.03f, 0.04f, 0.06f, 0.97f));
    gui.Label(parts.title, Title(), styles.title);
    gui.Label(parts.message, question.message, styles.body);

    // Both kinds use slot 1 for discarding and slot 2 for cancelling; slot 0 stays empty unless
    // the question is about a reset.
    const bool reset = question.kind == ContentOverlay::ResetWithDraft;
    // An answer returns at once, since closing has emptied the question to which the later buttons
    // belong.
    if (reset && gui.Button(parts.slots[0], styles.T("应用并重置", "Apply+Reset"), styles.accent))
        return close(Operations(hud).ApplyAndReset());
    if (reset && gui.Button(parts.slots[1], styles.T("放弃并重置", "Discard+Reset"), styles.danger))
        return close(Operations(hud).ResetBoard("已请求：放弃草稿并重置"));
    if (!reset && gui.Button(parts.slots[1], styles.T("放弃修改", "Discard"), styles.danger)) {
        hud.Session()->draft.DiscardDraft();
        return close("已放弃未保存草稿");
    }
    // Closes the question and touches neither the draft nor the world.
    if (gui.Button(parts.slots[2], styles.T("取消", "Cancel"), styles.button))
        close(reset ? "已取消" : "已取消应用，world 与原草稿保留");
}

}  // namespace DadaZARA
