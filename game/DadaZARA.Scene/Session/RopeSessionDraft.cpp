/*
 * Keeps a board setup and an optional layout apart from the running session and turns them into an
 * apply request on demand. The setters only record values and raise the version; the session first
 * hears of them when RequestApplyDraft picks a layout and hands it over with the setup. Refusals
 * thrown by the checks come back to the caller as a false or empty result with the text in
 * `error`.
 */
#include "DadaZARA.Scene/Session/RopeSessionDraft.h"

#include "DadaZARA.Levels/Layout/Refusals.h"
#include "DadaZARA.Levels/Layout/RopeLayoutV2Json.h"
#include "DadaZARA.Scene/Session/RopeRuntimeSession.h"
#include "DadaZARA.Scene/Session/RopeWorldLayouts.h"
#include "crypto/Crypto.h"

namespace DadaZARA {
namespace {

RopeLayoutV2 EmptyLayout(const IBoard& board, std::string layoutId, int revision) {
    RopeLayoutV2 layout{.LayoutId = layoutId.empty() ? "draft-" + engine::crypto::NewId() : std::move(layoutId),
                        .Revision = revision,
                        .GeneratorVersion = std::string(RopeRuntimeSession::GeneratorVersion)};
    // Sealing also validates, so even a layout without ropes can be refused; "{0}" passes the bare
    // list of errors on.
    RopeWorldLayouts::Seal(layout, board, "{0}");
    return layout;
}

}  // namespace

void RopeSessionDraft::SetDraftBoard(RopeBoardSetup value, float height) {
    setup = std::move(value);
    handleHeight = height;
    exists = true;
    dirty = false;
    ++version;
}

void RopeSessionDraft::SetDraftSize(int columns, int rows, float height) {
    setup.columns = columns;
    setup.rows = rows;
    handleHeight = height;
    // Only a draft that exists can become dirty. Before that the size is remembered, but nothing
    // counts as changed.
    dirty = exists;
    ++version;
}

void RopeSessionDraft::SetDraftLayout(std::optional<RopeLayoutV2> value) {
    layout = std::move(value);
    // Taking the layout away leaves the flag as it was, though the version still grows.
    if (layout) dirty = exists;
    ++version;
}

void RopeSessionDraft::DiscardDraft() {
    // Cleared one by one, since a fresh setup would also lose the mode and the size.
    setup.board = nullptr;
    setup.prefab = nullptr;
    layout.reset();
    exists = dirty = false;
    ++version;
}

bool RopeSessionDraft::RequestApplyDraft(Ropes ropes, std::string& error) {
    return Passes(error, [&] {
        session.DemandEditing();
        // A layout from the caller can stand in for a draft, but the board must come from the
        // setup in either case.
        Demand(ropes.layout || exists, "没有待应用草稿");
        Demand(setup.board != nullptr, "草稿没有 Board");
        // Success here means that the request was accepted. Dropping the draft is left to the
        // session through clearDraftOnSuccess.
        const RopeApplyOptions options{.clearDraftOnSuccess = true, .edits = ropes.retainCurrentPlacement};
        Demand(session.RequestApply(setup, LayoutFor(std::move(ropes)), options), "{0}", session.LastError);
    });
}

RopeLayoutV2 RopeSessionDraft::LayoutFor(Ropes ropes) const {
    // The order of precedence: the placement on the screen, the caller's layout, the draft's own,
    // an empty one. A failed capture refuses and does not fall through to the next.
    if (ropes.retainCurrentPlacement) {
        std::string reason;
        const auto captured = session.TryCaptureLayout(reason);
        Demand(captured.has_value(), "无法保留当前摆法（当前场景与草稿保持原样）：{0}", reason);
        return RopeWorldLayouts::RetainOnBoard(*captured, session.CurrentBoard(), *setup.board);
    }
    if (ropes.layout) return std::move(*ropes.layout);
    return layout ? *layout : EmptyLayout(*setup.board, "", 1);
}

bool RopeSessionDraft::RequestResetBoard(bool applyDraftFirst, std::string& error) {
    const bool possible = Passes(error, [&] {
        Demand(session.CurrentWorld(), "当前没有 World 可重置");
        Demand(exists || !applyDraftFirst, "没有待应用草稿");
    });
    if (!possible) return false;
    if (applyDraftFirst) return RequestApplyDraft({}, error);
    // The draft is dropped only after the replay has been accepted, so a refusal leaves it whole.
    if (!session.RequestReplay(error)) return false;
    DiscardDraft();
    return true;
}

std::shared_ptr<const IBoard> RopeSessionDraft::TryCreateGridBoard(std::string_view boardId, int revision, int columns,
                                                                   int rows, float handleHeight, std::string& error) {
    return RopeMatrixBoard::TryCreate(boardId, revision, columns, rows, handleHeight, error);
}

std::optional<RopeLayoutV2> RopeSessionDraft::TryCreateEmptyLayout(const IBoard& board, std::string layoutId,
                                                                   int revision, std::string& error) {
    return TryMake(error, [&] { return EmptyLayout(board, std::move(layoutId), revision); });
}

std::optional<RopeLayoutV2> RopeSessionDraft::TryRetainLayoutOnBoard(const IBoard& board, const RopeLayoutV2& source,
                                                                     std::string& error) const {
    return TryMake(error, [&] { return RopeWorldLayouts::RetainOnBoard(source, session.CurrentBoard(), board); });
}

std::optional<RopeSessionDraft::Saved> RopeSessionDraft::TrySaveCurrentLayoutV2Json(std::string& error) const {
    auto captured = session.TryCaptureLayout(error);
    if (!captured) return std::nullopt;
    // Text and hash come from the same capture, so they describe one state.
    auto json = RopeLayoutV2Json::TrySerialize(*captured, RopeLayoutV2Json::Form::Pretty, error);
    if (!json) return std::nullopt;
    return Saved{std::move(*json), captured->ContentHash};
}

std::optional<std::string> RopeSessionDraft::TrySaveLayoutPrivate(std::string_view, std::string& error) {
    error = NoSaving;
    return std::nullopt;
}

}  // namespace DadaZARA
