#pragma once
#include <optional>

#include "DadaZARA.Scene/Session/RopeBoardSetup.h"

namespace DadaZARA {

class RopeRuntimeSession;

// The board that an editor prepares, perhaps with a layout, before it becomes a request of its session. It stays until
// that request has been promoted.
class RopeSessionDraft {
public:
    static constexpr std::string_view NoSaving = "保存功能未编译进 Player（仅编辑器可用）";

    explicit RopeSessionDraft(RopeRuntimeSession& session) : session(session) {}

    void SetDraftBoard(RopeBoardSetup value, float height);  // a clean draft; its layout stays
    void SetDraftSize(int columns, int rows, float height);
    void SetDraftLayout(std::optional<RopeLayoutV2> value);
    void DiscardDraft();  // mode and size stay

    bool HasDraft() const { return exists; }
    bool DraftDirty() const { return dirty; }
    int DraftVersion() const { return version; }  // grows with each of the calls above
    const IBoard* DraftBoard() const { return setup.board.get(); }
    RopeRuntimeMode DraftMode() const { return setup.mode; }
    engine::TemplateRef DraftPrefab() const { return setup.prefab; }
    int DraftColumns() const { return setup.columns; }
    int DraftRows() const { return setup.rows; }
    float DraftHandleHeight() const { return handleHeight; }
    const std::optional<RopeLayoutV2>& DraftLayout() const { return layout; }

    struct Ropes {
        std::optional<RopeLayoutV2> layout;   // none: the draft's own, or else an empty one
        bool retainCurrentPlacement = false;  // those on the screen instead, if they fit as they lie
    };
    bool RequestApplyDraft(Ropes ropes, std::string& error);
    // The draft; or else, without it, the current world from its start.
    bool RequestResetBoard(bool applyDraftFirst, std::string& error);

    // ---- Makings
    static std::shared_ptr<const IBoard> TryCreateGridBoard(std::string_view boardId, int revision, int columns,
                                                            int rows, float handleHeight, std::string& error);
    // An empty id gets a new one.
    static std::optional<RopeLayoutV2> TryCreateEmptyLayout(const IBoard& board, std::string layoutId, int revision,
                                                            std::string& error);
    std::optional<RopeLayoutV2> TryRetainLayoutOnBoard(const IBoard& board, const RopeLayoutV2& source,
                                                       std::string& error) const;

    // ---- Saving. The game only gives the text; files are written by the content tools
    struct Saved {
        std::string json, contentHash;
    };
    std::optional<Saved> TrySaveCurrentLayoutV2Json(std::string& error) const;
    static bool CanWritePrivate() { return false; }
    static std::optional<std::string> TrySaveLayoutPrivate(std::string_view name, std::string& error);
    static std::optional<std::string> TrySaveDraftPrivate(std::string_view name, std::string& error) {
        return TrySaveLayoutPrivate(name, error);
    }

private:
    RopeLayoutV2 LayoutFor(Ropes ropes) const;

    RopeRuntimeSession& session;
    RopeBoardSetup setup{.columns = 9, .rows = 9};
    float handleHeight = 0.13f;
    std::optional<RopeLayoutV2> layout;
    bool exists = false, dirty = false;
    int version = 0;
};

}  // namespace DadaZARA
