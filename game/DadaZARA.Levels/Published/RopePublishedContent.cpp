/*
 * Turns the JSON of a published series into checked records, writes manifest and pointer back as
 * text, and tests an entry against the files it names. The data leads from pointer to manifest to
 * entries, and from an entry to its layout and solution; each step carries the file name and
 * SHA-256 of the next. The checks are calls to Demand, and TryMake or Passes turns the first
 * refusal into an empty result or false, with the reason in error. Nothing is kept between calls,
 * and file bytes come in only through the reader that the caller hands over.
 */
#include "DadaZARA.Levels/Published/RopePublishedContent.h"

#include <algorithm>
#include <tuple>

#include "DadaZARA.Levels/Layout/RopeContentCatalog.h"
#include "DadaZARA.Levels/Layout/RopeLayoutV2Json.h"
#include "DadaZARA.Levels/Layout/RopeRules.h"
#include "DadaZARA.Levels/Layout/StrictJson.h"
#include "DadaZARA/Board/RopeBoardHash.h"
#include "core/formats/Json.h"

namespace DadaZARA {

using engine::Format;
using namespace RopePublishedContract;

namespace {

constexpr JsonDialect Dialect = JsonDialect::Published;

constexpr std::string_view ManifestKeys[] = {"schema", "seriesId", "revision", "entries"};
constexpr std::string_view SolutionKeys[] = {"solutionId", "difficulty", "templateId", "steps"};
constexpr std::string_view StepKeys[] = {"ropeId", "isStart", "targetSocketId", "waypoints"};
constexpr std::string_view WaypointKeys[] = {"x", "z"};
// The order is shared with EachField, which pairs the nth key with the nth field, and it is also
// the order in which ToJson writes. A key added here needs its field at the same place there, or
// the fields behind it get the wrong keys.
constexpr std::string_view EntryKeys[] = {"number",           "boardId",          "boardRevision", "gameplayHash",
                                          "layoutId",         "layoutRevision",   "contentHash",   "layoutFile",
                                          "layoutFileSha256", "solutionRef",      "solutionFile",  "solutionFileSha256",
                                          "rulesVersion",     "physicsProfileId", "difficulty",    "displayName"};

// With their keys, in that order.
void EachField(auto& entry, const auto& visit) {
    // A fold over the comma operator runs from left to right, so the counter keeps step with the
    // fields: 0 pairs number with Number, 15 pairs displayName with DisplayName. One list thus
    // serves ReadEntry and ToJson, and the int and string overloads of Read and Text pick the
    // conversion.
    size_t next = 0;
    const auto all = [&](auto&... fields) { (visit(EntryKeys[next++], fields), ...); };
    all(entry.Number, entry.BoardId, entry.BoardRevision, entry.GameplayHash, entry.LayoutId, entry.LayoutRevision,
        entry.ContentHash, entry.LayoutFile, entry.LayoutFileSha256, entry.SolutionRef, entry.SolutionFile,
        entry.SolutionFileSha256, entry.RulesVersion, entry.PhysicsProfileId, entry.Difficulty, entry.DisplayName);
}

// One shape for both directions: PointerJson fills it to write, TryParsePointer reads into it. The
// seriesId must be there when read, but is not handed on in RopePublishedPointer.
struct PointerFile {
    int schema = 0;
    std::string seriesId;
    int revision = 0;
    std::string manifest, manifestSha256;
    DESCRIBE(PointerFile, engine::Record, schema, seriesId, revision, manifest, manifestSha256)
};

void Read(const JsonValue& object, std::string_view key, int& value) {
    value = object.ReadInt(key, Dialect);
}

void Read(const JsonValue& object, std::string_view key, std::string& value) {
    value = object.ReadString(key);
}

std::string Text(int value) {
    return std::to_string(value);
}

// Control characters without a short escape become blanks.
std::string Text(std::string_view value) {
    std::string plain(value), text;
    // The test is on unsigned char because plain char may be negative from 0x80 up; such bytes
    // would count as below 0x20, and UTF-8 text would turn into blanks. Tab, line feed and
    // carriage return are left for AppendQuoted.
    std::ranges::replace_if(
        plain, [](unsigned char byte) { return byte < 0x20 && byte != '\t' && byte != '\n' && byte != '\r'; }, ' ');
    RopeBoardHash::AppendQuoted(text, plain);
    return text;
}

// The exact set of keys is demanded first, so the lookups below can count on every key being
// there. A refusal discards the half-checked entry, and tag, such as entries[3], leads the
// message.
RopePublishedEntry ReadEntry(const JsonValue& object, const std::string& tag) {
    object.RequireExactKeys(tag, EntryKeys, Dialect);
    RopePublishedEntry entry;
    EachField(entry, [&](std::string_view key, auto& field) { Read(object, key, field); });

    std::string reason;
    for (const char* key : {"layoutFile", "solutionFile"})
        Demand(IsSafeRelativePath(object[key].String, reason), "{0} {1} 非法：{2}", tag, key, reason);
    for (const char* key : {"gameplayHash", "contentHash", "layoutFileSha256", "solutionFileSha256"})
        Demand(IsHex64(object[key].String), "{0} {1} 不是 64 位小写 hex", tag, key);
    for (const char* key : {"number", "boardRevision", "layoutRevision"})
        Demand(object[key].Number >= 1, "{0} {1} 必须 >= 1", tag, key);
    // An empty rulesVersion, physicsProfileId or displayName gets through here. The first two are
    // held to the supported lists in CheckLayoutOfEntry; the display name is free.
    for (const char* key : {"boardId", "layoutId", "solutionRef", "difficulty"})
        Demand(!object[key].String.empty(), "{0} {1} 为空", tag, key);
    return entry;
}

// Serves parsed manifests and those built in memory, so the revision is tested here although
// TryParseManifest has done so already. An empty list of entries passes here, while the parser
// refuses it.
void CheckShape(const RopePublishedManifest& manifest) {
    Demand(manifest.Revision >= 1, "manifest revision 必须 >= 1");
    std::map<std::tuple<std::string, int, std::string, std::string, int>, std::string> contents;
    int expected = 0;
    for (const RopePublishedEntry& entry : manifest.Entries) {
        ++expected;
        // Place and number must agree: 1, 2, 4 fails at the third entry, with 3 expected and 4
        // found. This rules out duplicates too, and lets ValidateAppendOnly compare entries by
        // index.
        Demand(entry.Number == expected, "编号必须从 1 连续：期望 {0}，实际 {1}", expected, entry.Number);
        const std::tuple identity(entry.BoardId, entry.BoardRevision, entry.GameplayHash, entry.LayoutId,
                                  entry.LayoutRevision);
        // When the identity is already a key, emplace changes nothing and returns the old element,
        // so this compares with the hash seen first. Two numbers may share one layout as long as
        // both state the same contentHash.
        Demand(contents.emplace(identity, entry.ContentHash).first->second == entry.ContentHash,
               "同一 layout 身份出现不同 contentHash：编号 {0}", entry.Number);
    }
}

float ReadCoordinate(const JsonValue& waypoint, std::string_view key, const std::string& tag) {
    Demand(waypoint[key].Kind == JsonKind::Number, "{0}：{1} 必须是数字", tag, key);
    // The limit holds for both signs and includes its ends: -1000000 passes, 1000001 does not. It
    // is tested before the cast to float.
    Demand(std::abs(waypoint[key].Number) <= 1000000, "{0}：{1} 超出合理范围", tag, key);
    return static_cast<float>(waypoint[key].Number);
}

// A step may have no waypoints, but the array itself must be there. The tag grows with the depth,
// so a bad coordinate is reported under a name such as steps[2].waypoints[0].
RopeSolutionStep ReadStep(const JsonValue& object, const std::string& tag) {
    object.RequireExactKeys(tag, StepKeys, Dialect);
    RopeSolutionStep step{object.ReadString("ropeId"), object.ReadBool("isStart"), object.ReadString("targetSocketId")};
    Demand(!step.RopeId.empty(), "{0} ropeId 为空", tag);
    Demand(!step.TargetSocketId.empty(), "{0} targetSocketId 为空", tag);
    Demand(object["waypoints"].Kind == JsonKind::Array, "{0} 缺少 waypoints 数组", tag);
    for (const JsonValue& waypoint : object["waypoints"].Items) {
        const std::string inner = tag + Format(".waypoints[{0}]", step.WaypointsXZ.size());
        waypoint.RequireExactKeys(inner, WaypointKeys, Dialect);
        step.WaypointsXZ.push_back({ReadCoordinate(waypoint, "x", inner), ReadCoordinate(waypoint, "z", inner)});
    }
    return step;
}

// `what` is 布局 or 解法.
std::string ReadPinnedFile(const RopePublishedContent::ReadFile& readFile, std::string_view what,
                           const std::string& path, std::string_view sha256, int maxBytes) {
    // Emptiness is tested before the hash, so that an empty file is reported as empty and not as a
    // mismatch. The hash covers the raw bytes, so even a changed line ending is refused. Only then
    // come size and encoding, and the parsers get text that has passed them all.
    std::string reason;
    const auto bytes = readFile(path, reason);
    Demand(bytes.has_value(), "{0}", reason);
    Demand(!bytes->empty(), "{0}文件为空：{1}", what, path);
    Demand(Sha256Hex(*bytes) == sha256, "{0}文件实际 SHA 与 manifest 不一致：{1}", what, path);
    Demand(TryReadUtf8Strict(*bytes, maxBytes, reason), "{0}", reason);
    return *bytes;
}

void CheckLayoutOfEntry(const RopeLayoutV2& layout, const RopePublishedEntry& entry,
                        const RopeContentCatalog& catalog) {
    Demand(layout.ContentHash == entry.ContentHash, "布局 canonical contentHash 与 manifest 不一致");
    Demand(layout.LayoutId == entry.LayoutId && layout.Revision == entry.LayoutRevision,
           "布局 layoutId/revision 与 manifest 不一致");
    // The contentHash, layoutId and revision are already known to agree here, so a difference can
    // only lie in the board's id, revision or gameplayHash. That is why the message speaks of the
    // board.
    Demand(RopePublishedIdentity::FromLayout(layout) == RopePublishedIdentity::FromEntry(entry),
           "布局 board 绑定与 manifest 不一致");
    Demand(layout.RulesVersion == entry.RulesVersion && layout.PhysicsProfileId == entry.PhysicsProfileId,
           "布局 rules/physics 与 manifest 不一致");
    Demand(layout.DifficultyBand == entry.Difficulty, "布局 difficulty 与 manifest 不一致");
    Demand(layout.SolutionRef == entry.SolutionRef, "布局 solutionRef 与 manifest 不一致");
    Demand(!layout.Ropes.empty(), "布局没有非空 ropes");
    // Agreement between layout and entry is not enough, since both could name rules that this
    // build does not know. Hence the message asks for a content update.
    Demand(ContainsOrdinal(RopeRules::SupportedRules(), entry.RulesVersion), "未知 rulesVersion：{0}（需要内容更新）",
           entry.RulesVersion);
    Demand(ContainsOrdinal(RopeRules::SupportedPhysics(), entry.PhysicsProfileId),
           "未知 physicsProfileId：{0}（需要内容更新）", entry.PhysicsProfileId);

    std::string reason;
    const auto board = catalog.TryGetBoard(entry.BoardId, entry.BoardRevision, reason);
    Demand(board != nullptr, "无法读取随包 board 目录：{0}", reason);
    // The full validation needs the board itself, so it comes last, after the plain comparisons.
    // It can find several faults, which JoinedErrors puts into one message.
    const auto report =
        layout.Validate(RopeLayoutValidationContext::ForGame(*board, RopeLayoutValidationMode::Published));
    Demand(report.Ok(), "发布布局严格校验失败：{0}", report.JoinedErrors());
}

}  // namespace

// ---- Records

const RopePublishedEntry* RopePublishedManifest::Find(int number) const {
    // The search compares numbers and does not rely on their order, so it also works on a manifest
    // that has not been checked. The pointer leads into Entries and is lost when that vector
    // reallocates.
    const auto found = std::ranges::find(Entries, number, &RopePublishedEntry::Number);
    return found == Entries.end() ? nullptr : &*found;
}

// Writes no blanks and keeps the order of EntryKeys, so equal manifests give equal bytes.
// PointerJson hashes this very text, so the manifest has to be stored exactly as returned here.
std::string RopePublishedManifest::ToJson() const {
    std::string text =
        Format(R"({{"schema":{0},"seriesId":{1},"revision":{2},"entries":[)", Schema, Text(SeriesId), Revision);
    for (const RopePublishedEntry& entry : Entries) {
        // The first entry opens with a brace, later ones with a comma and a brace. The exchange
        // gives that opening to the first key and leaves a plain comma for the others, so no
        // trailing comma ever has to be removed.
        const char* before = &entry == Entries.data() ? "{" : ",{";
        EachField(entry, [&](std::string_view key, const auto& field) {
            text += std::exchange(before, ",") + Text(key) + ":" + Text(field);
        });
        text += '}';
    }
    return text + "]}";
}

std::string RopePublishedManifest::PointerJson() const {
    // Needs a Revision of at least 1, since ManifestFileName throws below that. Entries added
    // afterwards change the hash, so the pointer must be made anew together with the manifest
    // file.
    return engine::WriteJson(
               PointerFile{ManifestSchema, SeriesId, Revision, ManifestFileName(Revision), Sha256Hex(ToJson())})
        .Print();
}

// Keeps the number of steps but not the steps, so two solutions that differ only in their moves
// give the same values.
RopePublishedSolutionIdentity RopePublishedSolutionIdentity::Of(const RopeSolution& solution) {
    return {solution.SolutionId, solution.Difficulty, solution.TemplateId, static_cast<int>(solution.Steps.size())};
}

// FromEntry and FromLayout must fill the members in the same order, because CheckLayoutOfEntry
// compares their results. Several neighbours are strings, so the compiler would not notice a swap.
RopePublishedIdentity RopePublishedIdentity::FromEntry(const RopePublishedEntry& entry) {
    return {entry.BoardId,  entry.BoardRevision,  entry.GameplayHash,
            entry.LayoutId, entry.LayoutRevision, entry.ContentHash};
}

RopePublishedIdentity RopePublishedIdentity::FromLayout(const RopeLayoutV2& layout) {
    return {layout.BoardId,  layout.BoardRevision, layout.GameplayHash,
            layout.LayoutId, layout.Revision,      layout.ContentHash};
}

// ---- Reading

namespace RopePublishedContent {

std::optional<RopePublishedPointer> TryParsePointer(std::string_view json, std::string& error) {
    return TryMake(error, [&] {
        PointerFile file;
        std::string reason;
        Demand(engine::ReadJsonText(json, file, reason), "latest.json 解析失败：{0}", reason);
        Demand(file.schema == ManifestSchema, "latest.json schema 不受支持");
        Demand(!file.seriesId.empty(), "latest.json 缺少 seriesId");
        Demand(file.revision >= 1, "latest.json revision 非法");
        // The name must follow from the revision: with revision 2 only manifest-r000002.json is
        // accepted. A pointer therefore cannot lead to another folder, and its path needs no
        // further check.
        Demand(file.manifest == ManifestFileName(file.revision), "latest.json 指向的不是规范不可变 manifest 文件");
        Demand(IsHex64(file.manifestSha256), "latest.json manifestSha256 非法");
        return RopePublishedPointer{file.revision, file.manifest, file.manifestSha256};
    });
}

std::optional<RopePublishedManifest> TryParseManifest(std::string_view json, std::string& error) {
    return TryMake(error, [&] {
        Demand(!json.empty(), "manifest 为空");
        const JsonValue root = JsonValue::Parse(json, Dialect, "manifest JSON 失败：{0}");
        Demand(root.Kind == JsonKind::Object, "manifest 根必须是对象");
        root.RequireExactKeys("manifest", ManifestKeys, Dialect);
        RopePublishedManifest manifest{root.ReadInt("schema", Dialect), root.ReadString("seriesId"),
                                       root.ReadInt("revision", Dialect)};
        // The head is judged before the entries, so a manifest of another schema is refused for
        // that and not for some key in an entry.
        Demand(manifest.Schema == ManifestSchema, "manifest schema 不受支持：{0}", manifest.Schema);
        Demand(!manifest.SeriesId.empty(), "seriesId 为空");
        Demand(manifest.Revision >= 1, "manifest revision 必须 >= 1");
        Demand(root["entries"].Kind == JsonKind::Array, "entries 必须是数组");
        Demand(!root["entries"].Items.empty(), "manifest 不能没有 entry");
        // The index in the tag counts from 0 while the numbers count from 1, so entries[0] is
        // level 1.
        for (const JsonValue& entry : root["entries"].Items)
            manifest.Entries.push_back(ReadEntry(entry, Format("entries[{0}]", manifest.Entries.size())));
        CheckShape(manifest);
        return manifest;
    });
}

std::optional<RopeSolution> TryParseSolution(std::string_view json, std::string& error) {
    return TryMake(error, [&] {
        Demand(!json.empty(), "解法为空");
        const JsonValue root = JsonValue::Parse(json, Dialect, "解法 JSON 失败：{0}");
        Demand(root.Kind == JsonKind::Object, "解法根必须是对象");
        root.RequireExactKeys("解法", SolutionKeys, Dialect);
        RopeSolution solution{root.ReadString("solutionId"), root.ReadString("difficulty"),
                              root.ReadString("templateId")};
        for (const char* key : {"solutionId", "difficulty", "templateId"})
            Demand(!root[key].String.empty(), "{0} 为空", key);
        // An empty array is accepted and gives a solution without steps.
        Demand(root["steps"].Kind == JsonKind::Array, "解法缺少 steps 数组");
        for (const JsonValue& step : root["steps"].Items)
            solution.Steps.push_back(ReadStep(step, Format("steps[{0}]", solution.Steps.size())));
        return solution;
    });
}

// Parses the whole solution, so a fault in a single waypoint also costs the identity.
std::optional<RopePublishedSolutionIdentity> TryParseSolutionIdentity(std::string_view json, std::string& error) {
    const auto solution = TryParseSolution(json, error);
    return solution ? std::optional(RopePublishedSolutionIdentity::Of(*solution)) : std::nullopt;
}

bool ValidateManifestShape(const RopePublishedManifest& manifest, std::string& error) {
    return Passes(error, [&] { CheckShape(manifest); });
}

bool ValidateAppendOnly(const RopePublishedManifest* previous, const RopePublishedManifest& next, std::string& error) {
    return Passes(error, [&] {
        CheckShape(next);
        // For the first manifest there is nothing to compare with, so its shape alone decides.
        if (!previous) return;
        Demand(next.SeriesId == previous->SeriesId, "seriesId 不允许改变");
        // The revision must grow, but not by exactly one: 3 may be followed by 5.
        Demand(next.Revision > previous->Revision, "manifest revision 必须前进：旧 {0}，新 {1}", previous->Revision,
               next.Revision);
        // Also keeps the index into next.Entries within range in the loop below. New entries can
        // therefore stand only behind the old ones.
        Demand(next.Entries.size() >= previous->Entries.size(), "新版删除了已编号 entry：旧 {0}，新 {1}",
               previous->Entries.size(), next.Entries.size());
        for (size_t i = 0; i < previous->Entries.size(); ++i)
            Demand(next.Entries[i] == previous->Entries[i],
                   "旧编号 {0} 的契约字段被改写（禁止删除/改号/同号换 hash/降级目录/纯显示名更新改旧 entry）", i + 1);
    });
}

bool ValidatedBoardPin(const RopePublishedEntry& entry, const RopeContentCatalog* catalog, std::string& error) {
    return Passes(error, [&] {
        Demand(catalog, "缺少随包内容目录，无法绑定 board pin");
        std::string reason;
        // The request for a content update is kept for a catalog that validates but lacks this
        // board. If the catalog does not validate, TryGetBoard decides and gives its own reason.
        Demand(!catalog->Validate(reason) || catalog->TryGetBoardEntry(entry.BoardId, entry.BoardRevision),
               "未知 board {0} R{1}：需要内容更新", entry.BoardId, entry.BoardRevision);
        const auto board = catalog->TryGetBoard(entry.BoardId, entry.BoardRevision, reason);
        Demand(board != nullptr, "{0}", reason);
        Demand(board->GameplayHash() == entry.GameplayHash, "随包 board pin 与 manifest gameplayHash 不一致");
    });
}

std::optional<RopePublishedLevel> ValidateEntryFiles(const RopePublishedEntry& entry, const RopeContentCatalog* catalog,
                                                     const ReadFile& readFile, std::string& error) {
    return TryMake(error, [&] {
        std::string reason;
        // Calling an empty std::function would throw std::bad_function_call, so it is refused here
        // with a reason.
        Demand(readFile != nullptr, "缺少文件读取器");
        // Must come before the layout is checked: it also makes sure that catalog is not null, and
        // the call of CheckLayoutOfEntry dereferences it.
        Demand(ValidatedBoardPin(entry, catalog, reason), "{0}", reason);

        const auto layout = RopeLayoutV2Json::TryDeserialize(
            ReadPinnedFile(readFile, "布局", entry.LayoutFile, entry.LayoutFileSha256, MaxLayoutBytes), reason);
        Demand(layout.has_value(), "布局解析失败：{0}", reason);
        CheckLayoutOfEntry(*layout, entry, *catalog);

        const auto solution = TryParseSolutionIdentity(
            ReadPinnedFile(readFile, "解法", entry.SolutionFile, entry.SolutionFileSha256, MaxSolutionBytes), reason);
        Demand(solution.has_value(), "解法解析失败：{0}", reason);
        // The layout has already been matched with the entry on solutionRef and difficulty, so
        // these two lines tie the solution to the layout as well.
        Demand(solution->SolutionId == entry.SolutionRef, "解法 solutionId 与 solutionRef 不一致");
        Demand(solution->Difficulty == entry.Difficulty, "解法 difficulty 与 manifest 不一致");
        return RopePublishedLevel{*layout, *solution};
    });
}

}  // namespace RopePublishedContent

}  // namespace DadaZARA
