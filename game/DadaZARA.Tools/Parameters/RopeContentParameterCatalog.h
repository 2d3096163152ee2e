/*
 * Describes developer controls as plain rows and names the keys by which they are found. Code
 * takes a key constant, passes it to Find, and reads the range, default or reset rule from the row
 * that comes back. Rows hold views of text rather than copies, and the catalog hands out read-only
 * access to a single shared table. Numbers are tested with InRange or forced into range with Clamp
 * before a caller uses them.
 */
#pragma once
#include <cstdint>
#include <span>
#include <string_view>

namespace DadaZARA {

enum class RopeContentParamKind : uint8_t { Choice, Action, Color, Int, Float, ReadOnly };
// What a reset of the shell goes back to: the default, what was last applied to the world, or nothing.
enum class RopeContentParamReset : uint8_t { Default, Applied, None };

// One control with which a developer works on boards, layouts and looks. The panels read some of the ranges; the rest
// documents the control, and is shown nowhere.
struct RopeContentParam {
    // The rows are filled by position, so a field added or moved here must be matched in every row
    // of the table.
    std::string_view Name;
    RopeContentParamKind Kind;
    // Kept as text because it has to serve numbers, colours, choices and flags alike. For Int and
    // Float it must parse to a number within Min and Max, as ".13" does for the handle height in 0
    // to 2.
    std::string_view DefaultValue;
    // Both ends are inclusive, and both are 0 for kinds without a range. The cache limit in bytes
    // goes through float too: 67108864 is a power of two and is held exactly, but around it floats
    // lie several units apart, so not every byte count can be expressed.
    float Min, Max;
    std::string_view Unit, Effect, Tooltip;
    RopeContentParamReset Reset;

    bool HasRange() const { return Kind == RopeContentParamKind::Int || Kind == RopeContentParamKind::Float; }
    // A NaN fails both comparisons and so lies outside each real range, but a kind without a range
    // accepts even that.
    bool InRange(float value) const { return !HasRange() || (value >= Min && value <= Max); }
    float Clamp(float value) const;  // 0 for what is not finite
};

namespace RopeContentParameterCatalog {

std::span<const RopeContentParam> All();
const RopeContentParam* Find(std::string_view name);

// Each constant is used by its row in the table, so the key text is written once. Lookup compares
// the text, not the name of the constant.
inline constexpr std::string_view NameMode = "content.mode";
inline constexpr std::string_view NameBoard = "content.board";
inline constexpr std::string_view NameLayout = "content.layout";
inline constexpr std::string_view NameColumns = "content.columns";
inline constexpr std::string_view NameRows = "content.rows";
inline constexpr std::string_view NameHandleHeight = "content.handleHeight";
inline constexpr std::string_view NameApplyDraft = "content.applyDraft";
inline constexpr std::string_view NameReplay = "content.replay";
inline constexpr std::string_view NameReset = "content.resetBoard";
inline constexpr std::string_view NameUndo = "content.undo";
inline constexpr std::string_view NameRedo = "content.redo";
inline constexpr std::string_view NameAddStart = "content.add.startSocket";
inline constexpr std::string_view NameAddEnd = "content.add.endSocket";
inline constexpr std::string_view NameAddVia = "content.add.viaSocket";
inline constexpr std::string_view NameAddName = "content.add.name";
inline constexpr std::string_view NameAddSegments = "content.add.segments";
inline constexpr std::string_view NameAddRadius = "content.add.radius";
inline constexpr std::string_view NameAddMaterial = "content.add.materialLength";
inline constexpr std::string_view NameAddSkin = "content.add.skinId";
inline constexpr std::string_view NameAddTint = "content.add.tint";
inline constexpr std::string_view NameDeleteRope = "content.deleteRope";
inline constexpr std::string_view NamePauseRetract = "content.pauseAutoRetract";
inline constexpr std::string_view NameSave = "content.savePrivate";
inline constexpr std::string_view NamePublishedEnable = "content.published.enable";
inline constexpr std::string_view NamePublishedSeries = "content.published.series";
inline constexpr std::string_view NamePublishedBaseUrl = "content.published.baseUrl";
inline constexpr std::string_view NamePublishedStart = "content.published.startNumber";
inline constexpr std::string_view NamePublishedPrefetch = "content.published.prefetchAhead";
inline constexpr std::string_view NamePublishedLoad = "content.published.load";
inline constexpr std::string_view NamePublishedNext = "content.published.next";
inline constexpr std::string_view NamePublishedRetry = "content.published.retry";
inline constexpr std::string_view NamePublishedCancel = "content.published.cancel";
inline constexpr std::string_view NamePublishedMark = "content.published.markCompleted";
inline constexpr std::string_view NamePublishedCacheFiles = "content.published.cacheMaxFiles";
inline constexpr std::string_view NamePublishedCacheBytes = "content.published.cacheMaxBytes";
inline constexpr std::string_view NameSkinRope = "content.skin.rope";
inline constexpr std::string_view NameSkinChoice = "content.skin.choice";
inline constexpr std::string_view NameSkinTint = "content.skin.tint";
// The key text differs from the constant's name here, so a search for one does not turn up the
// other.
inline constexpr std::string_view NameSkinDensity = "content.skin.lengthTiling";
inline constexpr std::string_view NameSkinEmission = "content.skin.emission";
inline constexpr std::string_view NameFakeLightStrength = "content.look.fakeLight";
inline constexpr std::string_view NameShadowEnabled = "content.shadow.enabled";
inline constexpr std::string_view NameShadowOpacity = "content.shadow.opacity";
inline constexpr std::string_view NameShadowWidth = "content.shadow.width";
inline constexpr std::string_view NameShadowFade = "content.shadow.fadeHeight";
inline constexpr std::string_view NameShadowSpread = "content.shadow.spread";
inline constexpr std::string_view NameShadowQuality = "content.shadow.quality";
inline constexpr std::string_view NamePerfStart = "content.perf.start";
inline constexpr std::string_view NamePerfStop = "content.perf.stop";
inline constexpr std::string_view NamePerfClear = "content.perf.clear";
inline constexpr std::string_view NamePerfExport = "content.perf.export";

}  // namespace RopeContentParameterCatalog
}  // namespace DadaZARA
