/*
 * Turns ids, revisions and runtime state into the Chinese words that the shell shows. Boards and
 * layouts are looked up in the catalog first, and a general phrase stands in when no named entry
 * matches. The draft functions read the session's draft and pass what they find to the same
 * lookups, so a draft and an applied board are named alike.
 */
#include "DadaZARA.Tools/Shell/ShellNames.h"

#include "DadaZARA.Content/RopeLevelStore.h"
#include "DadaZARA.Scene/Host/RopeDemoBootstrap.h"
#include "DadaZARA.Tools/Shell/RopeDemoHud.h"
#include "DadaZARA.View/RopeHudLayout.h"
#include "DadaZARA.View/RopeTubeRenderer.h"
#include "core/formats/Format.h"

namespace DadaZARA {

using engine::Format;

namespace {

constexpr const char* CustomBoard = "自定义棋盘";

// A session's own catalog wins, so names match the content it runs with; the host is asked only
// when there is no session or its catalog is empty.
std::shared_ptr<RopeContentCatalog> CatalogOf(const RopeDemoHud& hud) {
    if (hud.Session() && hud.Session()->Catalog) return hud.Session()->Catalog;
    return hud.Host() ? hud.Host()->ResolveCatalog() : nullptr;
}

// The example boards have names of their own. Empty for an entry without any.
std::string NameOf(const RopeBoardCatalogEntry& entry) {
    if (entry.BoardId == "full-prefab-1") return "交叉棋盘";
    if (entry.BoardId == "full-prefab-2") return "自由点位棋盘";
    // Other ids show the entry's DisplayName, which may be empty, so callers have to supply a
    // fallback. A "full-grid-" entry with 6 columns and 8 rows becomes "矩阵棋盘6×8"; without a valid
    // size the numbers are left out.
    if (!entry.BoardId.starts_with("full-grid-")) return entry.DisplayName;
    return entry.Columns < 1 || entry.Rows < 1 ? "矩阵棋盘" : Format("矩阵棋盘{0}×{1}", entry.Columns, entry.Rows);
}

}  // namespace

// Session and host are kept as plain pointers, so this object must not outlive them.
ShellNames::ShellNames(const RopeDemoHud& hud) : catalog(CatalogOf(hud)), session(hud.Session()), host(hud.Host()) {}

// ---- Boards

std::string ShellNames::CatalogBoardEntryName(const RopeBoardCatalogEntry& entry) {
    const std::string name = NameOf(entry);
    return name.empty() ? CustomBoard : name;
}

// Id and revision must both match, so a board of another revision is not given this entry's name.
// A matching entry without a name is passed over and the search goes on.
std::string ShellNames::CatalogBoardName(const IBoard& board) const {
    if (catalog)
        for (const RopeBoardCatalogEntry& entry : catalog->Boards)
            if (entry.BoardId == board.BoardId() && entry.Revision == board.Revision() && !NameOf(entry).empty())
                return NameOf(entry);
    return CustomBoard;
}

std::string ShellNames::BoardDisplayName(const IBoard* board) const {
    return board ? CatalogBoardName(*board) : "正在构造…";
}

std::string ShellNames::DraftBoardDisplayName() const {
    const IBoard* board = session ? session->draft.DraftBoard() : nullptr;
    return board ? CatalogBoardName(*board) : "无棋盘";
}

std::string_view ShellNames::ModeText(RopeRuntimeMode mode) {
    return mode == RopeRuntimeMode::Prefab ? "预制体" : mode == RopeRuntimeMode::Grid ? "网格" : "—";
}

// ---- Layouts

std::string ShellNames::LayoutDisplayName(const RopeLayoutV2* layout) const {
    if (!layout) return "无摆法";
    if (catalog)
        for (const RopeLayoutCatalogEntry& entry : catalog->Layouts)
            if (entry.LayoutId == layout->LayoutId && entry.Revision == layout->Revision && !entry.DisplayName.empty())
                return entry.DisplayName;
    return LayoutFallbackName(*layout);
}

// The "draft" prefix is tested first, so an edited layout does not take the number of the
// published level. A number of 0 means that there is none to show.
std::string ShellNames::LayoutFallbackName(const RopeLayoutV2& layout) const {
    if (layout.LayoutId.starts_with("draft")) return "当前编辑摆法";
    const int number = host && host->UsePublishedContent ? host->published.CurrentPublishedNumber() : 0;
    return number > 0 ? Format("第{0}关摆法", number) : "当前摆法";
}

std::string ShellNames::DraftLayoutDisplayName() const {
    if (!session) return LayoutDisplayName(nullptr);
    // An empty draft layout reads "空摆法", unlike the "无摆法" of a missing session.
    const auto& layout = session->draft.DraftLayout();
    return layout ? LayoutDisplayName(&*layout) : "空摆法";
}

// Begins with its own separator, so it can be appended to a line as it is; empty unless the draft
// has a board.
std::string ShellNames::DraftSuffix() const {
    if (!session || !session->draft.HasDraft() || !session->draft.DraftBoard()) return {};
    return Format("  ·  待应用：{0}/{1}", DraftBoardDisplayName(), DraftLayoutDisplayName());
}

// The file path is preferred to the name stored in the level. A level with neither falls through
// to the session's layout.
std::string ShellNames::LevelNameText() const {
    if (const RopeLevel* level = host ? host->sources.CurrentLevel() : nullptr) {
        const std::string path = host->sources.CurrentLevelPath();
        if (!path.empty()) return "关卡 " + RopeLevelStore::DisplayName(path);
        if (!level->name.empty()) return "关卡 " + level->name;
    }
    return session && session->CurrentLayout() ? LayoutDisplayName(session->CurrentLayout()) : "尚未载入关卡";
}

std::string ShellNames::DifficultyText(const RopeLayoutV2* layout) {
    if (!layout || layout->DifficultyBand.empty()) return "难度未标注";
    const std::string& band = layout->DifficultyBand;
    // An unknown band is shown as it is written.
    return band == "easy" ? "简单" : band == "medium" ? "中等" : band == "hard" ? "困难" : band;
}

// ---- Ropes

std::string ShellNames::RopeHumanLabel(const RopeRuntimeSession& session, int index) {
    const RopeWorld* world = session.CurrentWorld();
    // Must come before Ropes is indexed below.
    if (!world || !world->HasRope(index)) return "—";
    const std::string name =
        RopeHudLayout::HumanRopeName(world->Ropes[index].Name, session.looks.GetRopeId(index), index);
    const RopeTubeRenderer* tube = session.looks.Tube(index);
    return tube ? Format("{0}（{1}）", name, HumanColor(tube->Tint())) : name;
}

// The order of the tests matters. (0.9, 0.5, 0.2) is orange, as red > green > blue. Purple is
// reached only when blue does not exceed red: (0.8, 0.3, 0.7) is purple, but (0.6, 0.3, 0.8) has
// already been called blue.
std::string_view ShellNames::HumanColor(glm::vec4 color) {
    const float red = color.r, green = color.g, blue = color.b;
    if (std::min({red, green, blue}) > 0.72f) return "白色";
    if (red > green && green > blue) return "橙色";
    if (green > red && green > blue) return "绿色";
    if (blue > red && blue > green) return "蓝色";
    return red > 0.55f && blue > 0.55f && green < 0.55f ? "紫色" : "彩色";
}

}  // namespace DadaZARA
