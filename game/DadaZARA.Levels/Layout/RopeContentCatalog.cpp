/*
 * Checks a catalog of boards and layouts against its pins, and hands out entries only if that
 * check has found no error. CatalogCheck goes through the boards first and keeps the snapshots it
 * could build, since the layouts are then measured against them. Its joined text is cached beside
 * a hash of the entries; Validate and ValidateAhead share that cache. The lookups ask Validate
 * before they search. The two TryPin methods do not, but a changed pin changes the hash, so the
 * next lookup checks again. Inside, a failed Demand throws, and TryMake turns that into the error
 * text.
 */
#include "DadaZARA.Levels/Layout/RopeContentCatalog.h"

#include <algorithm>
#include <map>

#include "DadaZARA.Levels/Layout/Refusals.h"
#include "DadaZARA.Levels/Layout/RopeLayoutV2Json.h"
#include "core/Application.h"
#include "core/formats/Unicode.h"
#include "core/reflection/DataClass.h"

namespace DadaZARA {

REGISTER_DATA(RopeContentCatalog)

using engine::Format;

namespace {

using Identity = std::pair<std::string, int>;

constexpr std::string_view NoSuchBoard = "目录中没有棋盘 {0} R{1}", NoSuchLayout = "目录中没有摆法 {0} R{1}";

// Takes a const or a mutable list: the lookups get a const entry out of it, TryPinBoard one that
// it can write to. Where an identity occurs twice, the first entry wins.
auto& DemandBoard(auto& boards, std::string_view id, int revision) {
    const auto found =
        std::ranges::find_if(boards, [&](auto& entry) { return entry.BoardId == id && entry.Revision == revision; });
    // This must come before the dereference, as found may be the end of the list. An empty id is
    // refused even if some entry has one.
    Demand(found != boards.end() && !id.empty(), NoSuchBoard, id, revision);
    return *found;
}

auto& DemandLayout(auto& layouts, std::string_view id, int revision) {
    const auto found =
        std::ranges::find_if(layouts, [&](auto& entry) { return entry.LayoutId == id && entry.Revision == revision; });
    Demand(found != layouts.end() && !id.empty(), NoSuchLayout, id, revision);
    return *found;
}

// The template is built out of sight, asked, and taken away again.
std::shared_ptr<BoardSnapshot> TemplateBoard(const engine::Template& board, std::string& error) {
    engine::Node& workshop = engine::Application::Current().world.Scene().AddChild("workshop");
    // Done before anything is put into it, so that the template's nodes come up under an inactive
    // parent.
    workshop.SetActive(false);
    std::shared_ptr<BoardSnapshot> snapshot;
    try {
        engine::Node& root = board.Instantiate(workshop);
        if (auto* source = root.Get<IRopeBoardSource>(); !source)
            error = Format("模板 {0} 没有 RopeBoardAuthoring 组件", root.Name());
        else if (!(snapshot = source->TryCreateSnapshot(error)))
            error = "模板无法生成快照：" + error;
    } catch (const engine::ContentError& mistake) {
        // TryMake catches Refusal alone, so a content error has to become plain text here. The
        // snapshot is still null then.
        error = mistake.what();
    }
    // Reached after success and after a content error alike, and not before the snapshot is taken,
    // since its source sits on a node below the workshop.
    engine::Destroy(workshop);
    return snapshot;
}

// Null means failure, and error then says why. After a success error may still hold the text set
// below, so callers go by the pointer. A mode other than Template is built as a grid, which is why
// CheckBoard turns back at unknown modes first.
std::shared_ptr<BoardSnapshot> BuildBoard(const RopeBoardCatalogEntry& entry, std::string& error) {
    if (entry.Mode == RopeBoardMode::Template) {
        error = "Template 模式缺少 BoardTemplate 引用";
        return entry.BoardTemplate ? TemplateBoard(*entry.BoardTemplate, error) : nullptr;
    }
    auto board = RopeMatrixBoard::TryCreate(entry.BoardId, entry.Revision, entry.Columns, entry.Rows,
                                            entry.HandleRestHeight, error);
    if (!board) error = Format("Grid 棋盘参数无效：{0}", error);
    return board;
}

// One pass over a catalog. The constructor deals with the boards; the layouts follow in portions,
// and next remembers the place. The layout list is held by reference, so the catalog must outlive
// the check.
class CatalogCheck : Findings {
public:
    explicit CatalogCheck(const RopeContentCatalog& catalog) : layouts(catalog.Layouts) {
        for (size_t i = 0; i < catalog.Boards.size(); ++i) CheckBoard(catalog.Boards[i], i);
    }
    // False when none is left.
    bool CheckLayouts(size_t most) {
        // With 10 layouts and portions of 4, next stops at 4, 8 and 10, and the calls return true,
        // true and false.
        for (; most > 0 && next < layouts.size(); --most, ++next) CheckLayout(layouts[next], next);
        return next < layouts.size();
    }
    // Reads the layouts still left before it joins the errors, so the text covers the catalog
    // however many portions came before. Empty text means no error.
    std::string Text() {
        CheckLayouts(layouts.size());
        return report.JoinedErrors("\n");
    }

private:
    void CheckHash(std::string_view field, std::string_view hash) {
        Require(IsHex64(hash), "{0} 不是 64 位小写 hex（未 pin 或格式错误）", field);
    }
    void CheckRevision(std::string_view field, int revision) {
        Require(revision >= 1, "{0} 必须 >= 1（当前 {1}）", field, revision);
    }
    void CheckUnique(std::map<Identity, size_t>& seen, const Identity& identity, size_t index,
                     std::string_view otherwise) {
        // An incomplete identity has been reported by the checks before this one, and two empty
        // ids do not count as duplicates.
        if (identity.first.empty() || identity.second < 1) return;
        // emplace leaves an existing pair alone and returns it. If entries 0, 3 and 5 share an
        // identity, both 3 and 5 are reported as repeating 0.
        const size_t first = seen.emplace(identity, index).first->second;
        Require(first == index, otherwise, first, identity.first, identity.second);
    }

    void CheckBoard(const RopeBoardCatalogEntry& entry, size_t index) {
        prefix = Format("棋盘[{0}]：", index);
        Require(!engine::IsBlank(entry.BoardId), "BoardId 为空");
        CheckRevision("Revision", entry.Revision);
        // Kept for later instead of returning at once, so that hash and duplicate faults of an
        // entry with an unknown mode are reported too.
        const bool known =
            Require(RopeContentCatalog::IsKnownMode(entry.Mode), "Mode 未知（{0}）", static_cast<int>(entry.Mode));
        CheckHash("GameplayHash", entry.GameplayHash);
        CheckUnique(seenBoards, {entry.BoardId, entry.Revision}, index, "与棋盘[{0}]的完整身份重复（{1} R{2}）");
        if (!known) return;

        const bool isGrid = entry.Mode == RopeBoardMode::Grid;
        Require(!isGrid || !entry.BoardTemplate, "Grid 模式不得绑定 BoardTemplate（模式必须显式声明，不从引用推断）");
        std::string error;
        const auto board = BuildBoard(entry, error);
        // The error goes in as a value and not as the format, so braces in it stay plain text.
        if (!Require(board != nullptr, "{0}", error)) return;
        Require(board->BoardId() == entry.BoardId, "BoardId 与模板不一致：pin={0}，模板={1}", entry.BoardId,
                board->BoardId());
        Require(board->Revision() == entry.Revision, "Revision 与模板不一致：pin={0}，模板={1}", entry.Revision,
                board->Revision());
        Require(board->GameplayHash() == entry.GameplayHash,
                isGrid ? "GameplayHash 与 Grid 实际快照不一致（不自动改写 pin）"
                       : "GameplayHash 与模板实际快照不一致（不自动改写 pin）");
        // Filed under the identity the snapshot itself reports, even if the hash pin above is
        // wrong. Layouts are thus compared with the board as built. Of two boards with one
        // identity the first stays.
        boards.emplace(Identity(board->BoardId(), board->Revision()), board);
    }

    void CheckLayout(const RopeLayoutCatalogEntry& entry, size_t index) {
        prefix = Format("摆法[{0}]：", index);
        Require(!engine::IsBlank(entry.LayoutId), "LayoutId 为空");
        CheckRevision("Revision", entry.Revision);
        Require(!entry.BoardId.empty(), "BoardId 为空");
        CheckRevision("BoardRevision", entry.BoardRevision);
        CheckHash("GameplayHash", entry.GameplayHash);
        CheckHash("ContentHash", entry.ContentHash);
        Require(!entry.Json.empty(), "缺少 Json 引用");
        CheckUnique(seenLayouts, {entry.LayoutId, entry.Revision}, index, "与摆法[{0}]的完整身份重复（{1} R{2}）");
        if (entry.Json.empty()) return;

        std::string error;
        const auto layout = RopeLayoutV2Json::TryDeserialize(entry.Json, error);
        if (!Require(layout.has_value(), "JSON 无效：{0}", error)) return;
        CheckPins(entry, *layout);

        const auto board = boards.find({entry.BoardId, entry.BoardRevision});
        // The second Require dereferences the iterator, so it may run only once the first has
        // held. Joints are not measured against a board with another hash.
        if (!Require(board != boards.end(), "引用的棋盘版本不在目录中（{0} R{1}）", entry.BoardId,
                     entry.BoardRevision) ||
            !Require(board->second->GameplayHash() == entry.GameplayHash, "引用的棋盘 hash 与摆法 pin 不一致"))
            return;
        // Draft rules apply here, so the limits on rope and particle numbers for published layouts
        // are not tested.
        for (const std::string& problem : layout->ValidateAsDraft(*board->second).Errors)
            Require(false, "摆法校验失败：{0}", problem);
    }

    void CheckPins(const RopeLayoutCatalogEntry& entry, const RopeLayoutV2& layout) {
        const auto same = [&](std::string_view field, const auto& pin, const auto& json) {
            Require(pin == json, "{0} 与 JSON 不一致：pin={1}，json={2}", field, pin, json);
        };
        Require(layout.Schema == RopeLayoutV2::CurrentSchema, "JSON schema 为 {0}，目录只接受 schema {1}",
                layout.Schema, RopeLayoutV2::CurrentSchema);
        same("LayoutId", entry.LayoutId, layout.LayoutId);
        same("Revision", entry.Revision, layout.Revision);
        same("BoardId", entry.BoardId, layout.BoardId);
        same("BoardRevision", entry.BoardRevision, layout.BoardRevision);
        Require(entry.GameplayHash == layout.GameplayHash, "GameplayHash 与 JSON 不一致（不自动改写 pin）");
        Require(entry.ContentHash == layout.ContentHash, "ContentHash 与 JSON 规范 hash 不一致（不自动改写 pin）");
        Require(entry.DifficultyBand == layout.DifficultyBand, "DifficultyBand 与 JSON 不一致");
        Require(entry.SolutionRef == layout.SolutionRef, "SolutionRef 与 JSON 不一致");
    }

    const std::vector<RopeLayoutCatalogEntry>& layouts;
    size_t next = 0;
    std::map<Identity, size_t> seenBoards, seenLayouts;
    std::map<Identity, std::shared_ptr<BoardSnapshot>> boards;
};

}  // namespace

// Must take in each field that CatalogCheck reads, or an edit to that field would leave an
// outdated result in the cache. DisplayName and Thumbnail are left out, as no check looks at them.
size_t RopeContentCatalog::Signature() const {
    size_t signature = 17;
    // Order counts, because each step multiplies what came before: from 17, a value with hash 5
    // gives 17 * 31 + 5 = 532, and the next starts from there. Overflow simply wraps.
    const auto add = [&]<class... Values>(const Values&... values) {
        ((signature = signature * 31 + std::hash<Values>()(values)), ...);
    };
    add(Boards.size(), Layouts.size());
    for (const RopeBoardCatalogEntry& entry : Boards)
        add(entry.BoardId, entry.Revision, entry.GameplayHash, entry.Mode, entry.Columns, entry.Rows,
            entry.HandleRestHeight, entry.BoardTemplate);
    for (const RopeLayoutCatalogEntry& entry : Layouts)
        add(entry.Json, entry.LayoutId, entry.Revision, entry.BoardId, entry.BoardRevision, entry.GameplayHash,
            entry.ContentHash, entry.DifficultyBand, entry.SolutionRef);
    return signature;
}

bool RopeContentCatalog::Validate(std::string& error) const {
    // The optional is empty before the first check and so differs from any signature. A failure is
    // cached as well, and its text returned until the entries change.
    if (const size_t signature = Signature(); signature != validationSignature) {
        validationError = CatalogCheck(*this).Text();
        validationSignature = signature;
    }
    error = validationError;
    return error.empty();
}

engine::Task RopeContentCatalog::ValidateAhead() const {
    constexpr size_t LayoutsPerFrame = 4;
    // Taken before the first wait. If entries change between frames, the signature stored at the
    // end no longer matches theirs, and Validate reads everything again.
    const size_t signature = Signature();
    if (signature == validationSignature) co_return;
    CatalogCheck check(*this);
    while (check.CheckLayouts(LayoutsPerFrame)) co_await engine::NextFrame();
    validationError = check.Text();
    validationSignature = signature;
}

// What has passed validation is as pinned, so the lookups need not compare again.

std::shared_ptr<BoardSnapshot> RopeContentCatalog::TryGetBoard(std::string_view boardId, int revision,
                                                               std::string& error) const {
    const auto get = [&] {
        std::string reason;
        // Demand takes reason by reference and reads it only after Validate has filled it, in
        // whatever order the arguments are evaluated.
        Demand(Validate(reason), "目录校验未通过，拒绝读取棋盘：\n{0}", reason);
        auto board = BuildBoard(DemandBoard(Boards, boardId, revision), reason);
        Demand(board != nullptr, "{0}", reason);
        return board;
    };
    // A refusal gives an empty optional, which becomes the null pointer callers test for.
    return TryMake(error, get).value_or(nullptr);
}

std::optional<RopeBoardCatalogEntry> RopeContentCatalog::TryGetBoardEntry(std::string_view boardId,
                                                                          int revision) const {
    std::string error;
    if (!Validate(error)) return std::nullopt;
    // The lambda returns by value, so the caller gets a copy of the entry and not a reference into
    // Boards.
    return TryMake(error, [&] { return DemandBoard(Boards, boardId, revision); });
}

std::optional<RopeLayoutV2> RopeContentCatalog::TryGetLayout(std::string_view layoutId, int revision,
                                                             std::string& error) const {
    return TryMake(error, [&] {
        std::string reason;
        Demand(Validate(reason), "目录校验未通过，拒绝读取摆法：\n{0}", reason);
        auto layout = RopeLayoutV2Json::TryDeserialize(DemandLayout(Layouts, layoutId, revision).Json, reason);
        Demand(layout.has_value(), "摆法 JSON 无效：{0}", reason);
        // The layout sits inside an optional, so a return without the move would copy all its
        // ropes.
        return std::move(*layout);
    });
}

// An empty result can mean that nothing fits or that the catalog has failed validation; the reason
// is not passed on.
std::vector<RopeLayoutCatalogEntry> RopeContentCatalog::ListCompatibleLayouts(const IBoard& board) const {
    std::vector<RopeLayoutCatalogEntry> fitting;
    if (std::string error; !Validate(error)) return fitting;
    for (const RopeLayoutCatalogEntry& entry : Layouts)
        if (entry.BoardId == board.BoardId() && entry.BoardRevision == board.Revision() &&
            entry.GameplayHash == board.GameplayHash())
            fitting.push_back(entry);
    // By id first, then by revision: b R1, a R2, a R1 come out as a R1, a R2, b R1.
    std::ranges::sort(fitting, [](const auto& a, const auto& b) {
        return a.LayoutId == b.LayoutId ? a.Revision < b.Revision : OrdinalLess(a.LayoutId, b.LayoutId);
    });
    return fitting;
}

// Does not ask Validate: a catalog with a missing pin fails there, and the pin could then not be
// set.
bool RopeContentCatalog::TryPinBoard(std::string_view boardId, int revision, std::string_view gameplayHash,
                                     std::string& error) {
    return Passes(error, [&] {
        Demand(IsHex64(gameplayHash), "GameplayHash 必须是 64 位小写 hex");
        DemandBoard(Boards, boardId, revision).GameplayHash = gameplayHash;
    });
}

bool RopeContentCatalog::TryPinLayout(std::string_view layoutId, int revision, std::string_view boardId,
                                      int boardRevision, std::string_view gameplayHash, std::string_view contentHash,
                                      std::string& error) {
    return Passes(error, [&] {
        Demand(IsHex64(gameplayHash) && IsHex64(contentHash), "GameplayHash / ContentHash 必须是 64 位小写 hex");
        // Both demands are met before the first write, so a refusal leaves the entry as it was.
        // The board's id and revision are taken unchecked; the next Validate tests them.
        RopeLayoutCatalogEntry& entry = DemandLayout(Layouts, layoutId, revision);
        entry.BoardId = boardId;
        entry.BoardRevision = boardRevision;
        entry.GameplayHash = gameplayHash;
        entry.ContentHash = contentHash;
    });
}

}  // namespace DadaZARA
