#pragma once
#include <map>

#include "DadaZARA.Levels/Legacy/RopeLevel.h"

namespace DadaZARA {

class RopeContentCatalog;
class RopeDemoBootstrap;

// Where a host's content comes from when it is no published level. Each source ends in one request to the session,
// and does nothing while there is none; what fails goes to the host's FailContent, unless there is an `error`.
class RopeContentSources {
public:
    explicit RopeContentSources(RopeDemoBootstrap& host) : host(host) {}

    void ApplyInitialContent(const RopeContentCatalog* catalog);
    void UseProcedural();  // the default tangle
    void RebuildDemo();    // the current world, from its start
    // The remembered layout, else the current level's file, else the first content; never a published level.
    void ReloadFromSource();

    // Four ropes in a # around the board's middle, each arching over those before it.
    std::optional<RopeLayoutV2> TryBuildDefaultTangle(const IBoard& board, std::string& error) const;

    // ---- Levels of schema 1
    void LoadLevel(const RopeLevel& level, const std::string& path) { ApplyLegacyLevel(level, path, "schema1"); }
    bool CycleLevel(int delta, std::string& error);  // true when a stored file has been read
    // The one that stands on the board, edited or not. An undo or a draft may have put something else there.
    const RopeLevel* CurrentLevel() const { return Shown() ? &Shown()->level : nullptr; }
    std::string CurrentLevelPath() const { return Shown() ? Shown()->path : ""; }
    bool LegacyFloorY() const { return CurrentLevel() && CurrentLevel()->UsesLegacyFloorY(); }

    // ---- A layout that a tool has saved for the current board
    void RememberSavedLayout(std::string path);
    bool TryReloadLastSavedPrivate(std::string& error);
    bool HasSavedPrivateLayout() const { return !saved.path.empty(); }
    const std::string& LastSavedPrivatePath() const { return saved.path; }
    static std::optional<std::string> SaveCurrentLevel(std::string_view name, std::string& error);  // not in the game
    std::string SuggestedSaveName() const;

private:
    struct Level {
        RopeLevel level;
        std::string path;
    };

    template <class Apply>
    void Attempt(const Apply& apply);
    void ApplyLevelAsset();
    bool ApplyLastLevel();
    void ApplyLegacyLevel(const RopeLevel& level, const std::string& path, std::string_view source);
    void ApplyCatalogInitialLayout(const RopeContentCatalog& catalog);
    RopeLayoutStrandV2 TangleStrand(const IBoard& board, int index) const;
    void NoteContent(std::string status);
    const Level* Shown() const;

    RopeDemoBootstrap& host;
    std::map<std::string, Level, std::less<>> levels;  // that were applied, by the origin of their layouts
    struct {
        std::string path, boardKey;
    } saved;
};

}  // namespace DadaZARA
