#pragma once
#include <memory>

#include "DadaZARA.Levels/Layout/RopeLayoutV2.h"
#include "DadaZARA/Board/BoardSnapshot.h"
#include "core/Task.h"
#include "core/reflection/Template.h"

namespace DadaZARA {

// The component at the root of a board's template that says where its sockets are: RopeBoardAuthoring.
class IRopeBoardSource {
public:
    virtual ~IRopeBoardSource() = default;
    virtual std::shared_ptr<BoardSnapshot> TryCreateSnapshot(std::string& error) = 0;
};

enum class RopeBoardMode { Grid, Template };
DESCRIBE_ENUM(RopeBoardMode, Grid, Template)

struct RopeBoardCatalogEntry {
    engine::TemplateRef BoardTemplate;
    std::string BoardId;
    int Revision = 1;
    std::string GameplayHash, DisplayName;
    std::string Thumbnail;  // a sprite
    RopeBoardMode Mode = RopeBoardMode::Template;
    int Columns = 9, Rows = 9;  // these three make the board of mode Grid
    float HandleRestHeight = 0.13f;

    DESCRIBE(RopeBoardCatalogEntry, engine::Record, BoardTemplate, BoardId, Revision, GameplayHash, DisplayName,
             Thumbnail, Mode, Columns, Rows, HandleRestHeight)
};

struct RopeLayoutCatalogEntry {
    std::string Json;  // the document itself
    std::string LayoutId;
    int Revision = 1;
    std::string BoardId;
    int BoardRevision = 1;
    std::string GameplayHash, ContentHash, DisplayName, DifficultyBand, SolutionRef;

    DESCRIBE(RopeLayoutCatalogEntry, engine::Record, Json, LayoutId, Revision, BoardId, BoardRevision, GameplayHash,
             ContentHash, DisplayName, DifficultyBand, SolutionRef)
};

// The boards and layouts that come with the game, each pinned to what its author has seen. Nothing is handed out
// unless all of it is as pinned, and a pin is never rewritten to fit.
class RopeContentCatalog {
public:
    static constexpr std::string_view Address = "DadaZARA/RopeGameCatalog";

    std::vector<RopeBoardCatalogEntry> Boards;
    std::vector<RopeLayoutCatalogEntry> Layouts;

    // Every problem, one a line. It reads all documents, but only once for as long as nothing changes.
    bool Validate(std::string& error) const;
    // Has that reading done, a few documents a frame. Whoever awaits it holds the catalog meanwhile.
    engine::Task ValidateAhead() const;

    // A new board or layout for each call. A board's template is in its entry.
    std::shared_ptr<BoardSnapshot> TryGetBoard(std::string_view boardId, int revision, std::string& error) const;
    std::optional<RopeBoardCatalogEntry> TryGetBoardEntry(std::string_view boardId, int revision) const;
    std::optional<RopeLayoutV2> TryGetLayout(std::string_view layoutId, int revision, std::string& error) const;
    std::vector<RopeLayoutCatalogEntry> ListCompatibleLayouts(const IBoard& board) const;  // by id
    static bool IsKnownMode(RopeBoardMode mode) {
        return mode == RopeBoardMode::Grid || mode == RopeBoardMode::Template;
    }

    // ---- For authors
    bool TryPinBoard(std::string_view boardId, int revision, std::string_view gameplayHash, std::string& error);
    bool TryPinLayout(std::string_view layoutId, int revision, std::string_view boardId, int boardRevision,
                      std::string_view gameplayHash, std::string_view contentHash, std::string& error);

    DESCRIBE(RopeContentCatalog, engine::Record, Boards, Layouts)

private:
    size_t Signature() const;

    mutable std::optional<size_t> validationSignature;
    mutable std::string validationError;
};

}  // namespace DadaZARA
