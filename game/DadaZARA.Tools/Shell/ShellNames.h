#pragma once
#include "DadaZARA.Scene/Session/RopeBoardSetup.h"

namespace DadaZARA {

class RopeDemoBootstrap;
class RopeDemoHud;
class RopeRuntimeSession;

// What the shell calls boards, layouts and ropes. Make one where it is needed; it keeps nothing alive.
class ShellNames {
public:
    explicit ShellNames(const RopeDemoHud& hud);
    const std::shared_ptr<RopeContentCatalog> catalog;  // the session's, else the host's, else none

    std::string BoardDisplayName(const IBoard* board) const;
    std::string LayoutDisplayName(const RopeLayoutV2* layout) const;
    std::string DraftBoardDisplayName() const;
    std::string DraftLayoutDisplayName() const;
    std::string DraftSuffix() const;
    std::string LevelNameText() const;

    static std::string CatalogBoardEntryName(const RopeBoardCatalogEntry& entry);
    static std::string_view ModeText(RopeRuntimeMode mode);
    static std::string DifficultyText(const RopeLayoutV2* layout);
    static std::string RopeHumanLabel(const RopeRuntimeSession& session, int index);
    static std::string_view HumanColor(glm::vec4 color);

private:
    std::string CatalogBoardName(const IBoard& board) const;
    std::string LayoutFallbackName(const RopeLayoutV2& layout) const;

    const RopeRuntimeSession* session;
    const RopeDemoBootstrap* host;
};

}  // namespace DadaZARA
