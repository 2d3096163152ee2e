/*
 * Chooses what the host shows and brings it into the session: a level asset, a stored level, a
 * layout from the catalog, a layout saved before, or a built-in tangle of four ropes. Each source
 * is read and checked in full, then handed to RequestApply with a board that fits it, and
 * NoteContent sets the status once that has worked. A refusal on the way is caught by Attempt or
 * Passes and reported. Two things are remembered between calls: levels holds the old-format levels
 * by origin, and saved the last saved layout, which a reload prefers.
 */
#include "DadaZARA.Scene/Host/RopeContentSources.h"

#include <filesystem>

#include "DadaZARA.Content/RopeLevelStore.h"
#include "DadaZARA.Levels/Layout/Refusals.h"
#include "DadaZARA.Levels/Layout/RopeLayoutV2Json.h"
#include "DadaZARA.Levels/Layout/RopeRules.h"
#include "DadaZARA.Scene/Host/RopeDemoBootstrap.h"
#include "DadaZARA.Scene/Session/RopeWorldLayouts.h"
#include "ServerConnection/Session/Installation.h"
#include "assets/Assets.h"
#include "core/Log.h"
#include "core/Now.h"
#include "core/formats/Time.h"
#include "core/maths/Maths.h"

namespace DadaZARA {

using namespace engine;

namespace {

// Two ropes run along x and two along z, so each crosses two others, one cell from the middle on
// both axes. The board must have a socket at each of the eight ends.
constexpr struct {
    Vec2 start, end;  // cells from the middle
    glm::vec4 tint;
} Tangle[] = {{{-2, -1}, {2, -1}, {0.92f, 0.30f, 0.32f, 1}},
              {{-2, 1}, {2, 1}, {0.30f, 0.56f, 0.92f, 1}},
              {{-1, -2}, {-1, 2}, {0.35f, 0.80f, 0.45f, 1}},
              {{1, -2}, {1, 2}, {0.95f, 0.72f, 0.24f, 1}}};

const std::string& TangleSocket(const IBoard& board, Vec2 place) {
    const auto sockets = board.Sockets();
    // The places are products of floats, so each axis may be off by 0.001 instead of having to
    // match exactly. The y of the Vec2 holds the board's Z.
    const auto found = std::ranges::find_if(sockets, [&](const BoardSocket& socket) {
        return Max(std::abs(socket.X - place.x), std::abs(socket.Z - place.y)) <= 0.001f;
    });
    Demand(found != sockets.end(), "初始矩阵棋盘缺少默认四绳所需格点（需要与 9×9 默认行列对齐的中心格点）");
    return found->Id;
}

// The level files of this installation. They keep their one preference apart from the player's.
struct StoredLevels {
    // The order of these members matters: preferences and store are built from *files, and members
    // are made in the order of declaration. It also means that files is destroyed last.
    std::shared_ptr<Files> files = Installed();
    Preferences preferences{*files, "rope-preferences"};
    RopeLevelStore store{*files, preferences};

    static std::shared_ptr<Files> Installed() {
        const auto& installed = ReZazerove::Installation::Current().files;
        // This refusal comes out of the making of a StoredLevels, so one may be made only inside
        // Attempt or Passes.
        Demand(installed != nullptr, "Levels 目录里还没有关卡文件");
        return installed;
    }
};

}  // namespace

template <class Apply>
void RopeContentSources::Attempt(const Apply& apply) {
    // Without a session nothing is tried and nothing is reported. With one, a refusal goes to
    // FailContent and not to the caller, who cannot tell from Attempt whether the content has
    // changed.
    if (std::string error; host.Session() && !Passes(error, apply)) host.FailContent(error);
}

// The first source that is set wins. A LevelAsset that fails is reported, and nothing else is
// tried in its place. A last level that cannot be read gives way to the catalog, and without a
// catalog, or with neither a layout nor a board named, the default tangle is built.
void RopeContentSources::ApplyInitialContent(const RopeContentCatalog* catalog) {
    host.LastLevelError.clear();
    if (!host.LevelAsset.empty()) return Attempt([&] { ApplyLevelAsset(); });
    if (host.LoadLevelOnStart && ApplyLastLevel()) return;
    if (!catalog || (host.InitialLayoutId.empty() && host.InitialBoardId.empty())) return UseProcedural();
    Attempt([&] { ApplyCatalogInitialLayout(*catalog); });
}

void RopeContentSources::RebuildDemo() {
    if (!host.Session()) return Log::Warning("[DadaZARA] Content 尚未初始化");
    if (std::string error; !host.Session()->RequestReplay(error)) host.Session()->ReportExternalError(error);
}

void RopeContentSources::ReloadFromSource() {
    Attempt([&] {
        host.LastLevelError.clear();
        std::string reason;
        // A saved layout goes before the current level file, and with neither of them the choice
        // made at the start is made again. ApplyInitialContent reports the failures of its sources
        // through their own Attempt.
        if (HasSavedPrivateLayout())
            return Demand(TryReloadLastSavedPrivate(reason), "重新载入上次保存的摆法失败：{0}", reason);
        if (CurrentLevelPath().empty()) return ApplyInitialContent(host.ResolveCatalog().get());
        const auto level = StoredLevels().store.TryLoad(CurrentLevelPath(), reason);
        Demand(level.has_value(), "重新载入关卡失败：{0}", reason);
        LoadLevel(*level, CurrentLevelPath());
    });
}

// Needs a session. It is called after RequestApply has succeeded, so an old error disappears only
// when new content is in.
void RopeContentSources::NoteContent(std::string status) {
    host.LastLevelError.clear();
    host.Session()->SetStatusNote(std::move(status));
}

// ---- Levels of schema 1

const RopeContentSources::Level* RopeContentSources::Shown() const {
    // The key is the origin that ApplyLegacyLevel gave to the session. Without a session, or for
    // an origin that is not in levels, the answer is null.
    const auto found = host.Session() ? levels.find(host.Session()->CurrentOrigin()) : levels.end();
    return found != levels.end() ? &found->second : nullptr;
}

void RopeContentSources::ApplyLevelAsset() {
    const auto text = Application::Current().Service<Assets>().Load<std::string>(host.LevelAsset);
    std::string reason;
    const auto level = RopeLevel::TryParse(text ? *text : "", reason);
    Demand(level.has_value(), "关卡资产解析失败（{0}）：{1}", host.LevelAsset, reason);
    ApplyLegacyLevel(*level, "", "显式关卡资产");
}

// The result says whether a level could be read, not whether it was applied: ApplyLegacyLevel
// reports a failed conversion through its own Attempt, and ApplyInitialContent then looks no
// further.
bool RopeContentSources::ApplyLastLevel() {
    std::string error;
    const bool found = Passes(error, [&] {
        StoredLevels stored;
        const auto level = stored.store.TryLoadLast(error);
        Demand(level.has_value(), "{0}", error);
        ApplyLegacyLevel(*level, stored.store.LastSavedPath(), "上次保存的关卡");
    });
    if (!found) Log::Warning("[DadaZARA] {}", error);
    return found;
}

bool RopeContentSources::CycleLevel(int delta, std::string& error) {
    return Passes(error, [&] {
        StoredLevels stored;
        // The step is counted from the level now shown. If the file it leads to cannot be read,
        // the current content stays as it is.
        const auto path = stored.store.CycleLevelFile(CurrentLevelPath(), delta);
        Demand(path.has_value(), "Levels 目录里还没有关卡文件");
        const auto level = stored.store.TryLoad(*path, error);
        Demand(level.has_value(), "{0}", error);
        LoadLevel(*level, *path);
    });
}

void RopeContentSources::ApplyLegacyLevel(const RopeLevel& level, const std::string& path, std::string_view source) {
    // Board and layout are both converted before the session is touched, so a level that cannot be
    // converted leaves the current world standing.
    Attempt([&] {
        std::string reason;
        const auto board = RopeLegacyBoardConversion::TryCreateGridBoard(level, reason);
        Demand(board != nullptr, "旧关卡无法转换（保持当前世界）：{0}", reason);
        // The id comes from the file name, else from the level, else it is "legacy". Without a
        // path it becomes the origin too: an asset level named knot is kept under knot, a stored
        // one under its path.
        const std::string id = path.empty() ? level.name : RopeLevelStore::DisplayName(path);
        const LegacyLayoutConversionContext context{.LayoutId = id.empty() ? "legacy" : id,
                                                    .Revision = 1,
                                                    .RulesVersion = std::string(RopeRules::Version),
                                                    .PhysicsProfileId = std::string(RopeRules::PhysicsProfile)};
        auto layout = RopeLegacyBoardConversion::TryCreateLayoutV2(level, *board, context, reason);
        Demand(layout.has_value(), "旧关卡转换失败（保持当前世界）：{0}", reason);

        RopeRuntimeSession& session = *host.Session();
        const std::string origin = path.empty() ? context.LayoutId : path;
        Demand(session.RequestApply({board}, std::move(layout), {.origin = origin}),
               "关卡应用失败（保持当前世界）：{0}", session.LastError);
        // Recorded only after the session has accepted the level, and under the very origin passed
        // to RequestApply, since Shown looks it up by that string.
        levels[origin] = {level, path};
        NoteContent(Format("{0}：{1}", source, RopeLevelStore::DisplayName(path)));
    });
}

// ---- The catalog

void RopeContentSources::ApplyCatalogInitialLayout(const RopeContentCatalog& catalog) {
    std::string reason;
    Demand(catalog.Validate(reason), "内容目录校验未通过：{0}", reason);
    // When no board is named, the first one is taken and dereferenced below, so an empty list has
    // to be refused before that.
    Demand(!catalog.Boards.empty(), "初始摆法 {0} 需要内容目录里的棋盘", host.InitialLayoutId);
    const auto named = host.InitialBoardId.empty()
                           ? catalog.Boards.begin()
                           : std::ranges::find(catalog.Boards, host.InitialBoardId, &RopeBoardCatalogEntry::BoardId);
    Demand(named != catalog.Boards.end(), "内容列表中没有棋盘 {0}", host.InitialBoardId);
    // A board revision below 1 stands for the one in the entry found: set to 0 with an entry at 3,
    // it loads 3. A layout revision below 1 counts as 1 instead.
    const int revision = host.InitialBoardRevision >= 1 ? host.InitialBoardRevision : named->Revision;
    const auto board = catalog.TryGetBoard(named->BoardId, revision, reason);
    Demand(board != nullptr, "读取初始棋盘失败：{0}", reason);
    auto layout = catalog.TryGetLayout(host.InitialLayoutId, std::max(1, host.InitialLayoutRevision), reason);
    Demand(layout.has_value(), "读取初始摆法失败：{0}", reason);
    // Board and layout come from separate settings and need not belong together, so the pin is
    // compared before anything is applied.
    Demand(layout->IsPinnedTo(*board), "初始摆法与初始棋盘身份不匹配");

    const RopeBoardSetup setup = RopeBoardSetup::Of(board, *catalog.TryGetBoardEntry(named->BoardId, revision));
    Demand(host.Session()->RequestApply(setup, std::move(layout)), "{0}", host.Session()->LastError);
    NoteContent("");
}

// ---- The default tangle

void RopeContentSources::UseProcedural() {
    Attempt([&] {
        // Sizes below 1 are raised to 1. A board without the places the ropes need is refused
        // later, in TangleSocket.
        const int columns = std::max(1, host.InitialColumns), rows = std::max(1, host.InitialRows);
        std::string reason;
        const auto board =
            RopeMatrixBoard::TryCreate("matrix-default", 1, columns, rows, host.InitialHandleRestHeight, reason);
        Demand(board != nullptr, "默认棋盘无法创建：{0}", reason);
        auto layout = TryBuildDefaultTangle(*board, reason);
        Demand(layout.has_value(), "默认四绳摆法无法创建：{0}", reason);

        const RopeApplyOptions warmed{.warmStartSteps = host.WarmStartSteps, .warmStartStep = host.WarmStartStep};
        Demand(host.Session()->RequestApply({.board = board, .columns = columns, .rows = rows}, layout, warmed), "{0}",
               host.Session()->LastError);
        NoteContent(Format("默认示例：4 根绳 · {0}×{1}", columns, rows));
    });
}

std::optional<RopeLayoutV2> RopeContentSources::TryBuildDefaultTangle(const IBoard& board, std::string& error) const {
    return TryMake(error, [&] {
        // The ends are multiples of the spacing, so a spacing of zero would put all of them on one
        // spot.
        Demand(board.ReferenceSpacing() > 0, "棋盘格距非法");
        RopeLayoutV2 layout{.LayoutId = "default-tangle-4", .Revision = 1, .GeneratorVersion = "rope-default-tangle-1"};
        for (int i = 0; i < std::ssize(Tangle); ++i) layout.Ropes.push_back(TangleStrand(board, i));
        // Comes after the last rope, so that Seal sees the whole layout.
        RopeWorldLayouts::Seal(layout, board, "{0}");
        return layout;
    });
}

RopeLayoutStrandV2 RopeContentSources::TangleStrand(const IBoard& board, int index) const {
    const Vec2 start = Tangle[index].start * board.ReferenceSpacing(),
               end = Tangle[index].end * board.ReferenceSpacing();
    RopeLayoutStrandV2 strand{.RopeId = Format("default-rope-{0}", index),
                              .Name = Format("Rope{0}", index),
                              .StartSocketId = TangleSocket(board, start),
                              .EndSocketId = TangleSocket(board, end),
                              .Segments = std::clamp(host.Segments, 2, RopeLayoutV2::MaxSegments),
                              .SegLen = host.SegLen,
                              .Radius = host.Radius,
                              .BendCompliance = host.BendCompliance,
                              .Tint = Tangle[index].tint};
    // Each rope arches higher than the one before: 0, 1.6, 3.2 and 4.8 radii in the middle. The
    // crossings lie at a quarter or three quarters of the length, where the sine is about 0.71, so
    // the heights there are about 0, 1.1, 2.3 and 3.4 radii. No two ropes cross at the same
    // height.
    const float arch = 1.6f * host.Radius * static_cast<float>(index);
    // A rope of n segments has n + 1 points, hence the <=. The sine is zero at both ends, so the
    // ends rest at the handle height whatever the arch.
    for (int k = 0; k <= strand.Segments; ++k) {
        const float along = static_cast<float>(k) / static_cast<float>(strand.Segments);
        const Vec2 place = start + (end - start) * along;
        const float rise = arch * static_cast<float>(Maths::Sin(Maths::Pi * along));
        strand.Points.emplace_back(place.x, board.HandleRestHeight() + rise, place.y);
    }
    return strand;
}

// ---- A saved layout

void RopeContentSources::RememberSavedLayout(std::string path) {
    // The key of the board in play is kept with the path, so that a reload can tell whether the
    // board has changed since.
    saved = {std::move(path), RopeEditing::PreviewBoardKey(host.World() ? host.World()->Board() : nullptr)};
}

bool RopeContentSources::TryReloadLastSavedPrivate(std::string& error) {
    return Passes(error, [&] {
        RopeRuntimeSession* session = host.Session();
        Demand(session, "Content 尚未初始化");
        Demand(HasSavedPrivateLayout(), "还没有保存过摆法");
        const std::string name = std::filesystem::path(saved.path).filename();
        const auto disk = SystemDisk();
        // Asked before reading, so that a missing file, or a folder of that name, gets its own
        // message.
        Demand(disk->Look(saved.path).kind == Disk::Kind::File, "上次保存的摆法文件不存在：{0}", name);
        const auto text = disk->Read(saved.path);
        // The arguments are evaluated even when the test passes, so LastError is asked only after
        // a failed read.
        Demand(text.has_value(), "读取上次保存失败：{0}", text ? "" : disk->LastError());
        std::string reason;
        auto layout = RopeLayoutV2Json::TryDeserialize(*text, reason);
        Demand(layout.has_value(), "上次保存的摆法无法解析：{0}", reason);

        const IBoard* board = session->CurrentBoard();
        Demand(board, "当前没有可应用的棋盘");
        // First the file is held against the current board, then the current board against the key
        // noted at the time of saving. An empty key skips the second test.
        Demand(layout->IsPinnedTo(*board), "上次保存的摆法与当前棋盘身份不匹配（board/revision/gameplayHash）");
        Demand(saved.boardKey.empty() || saved.boardKey == RopeEditing::PreviewBoardKey(board),
               "上次保存记录与文件中的棋盘身份不一致");
        // The current setup is passed on, so the board stays and only the layout is replaced.
        Demand(session->RequestApply(session->CurrentSetup(), std::move(layout)), "应用上次保存的摆法失败：{0}",
               session->LastError);
        NoteContent("上次保存的摆法：" + name);
    });
}

std::optional<std::string> RopeContentSources::SaveCurrentLevel(std::string_view name, std::string& error) {
    return RopeSessionDraft::TrySaveLayoutPrivate(name, error);
}

std::string RopeContentSources::SuggestedSaveName() const {
    // Relies on there being a session whenever there is a world. Without a layout id the name is
    // made from the local time, down to the second, so two suggestions within one second are the
    // same.
    const RopeLayoutV2* layout = host.World() ? host.Session()->CurrentLayout() : nullptr;
    if (layout && !layout->LayoutId.empty()) return layout->LayoutId;
    const DateTime now = DateTime::At(UtcNow(), TimeZone::Local);
    return "layout_" + now.Format("yyyyMMdd_HHmmss");
}

}  // namespace DadaZARA
