/*
 * Turns the rows of the identity table into records and keeps them twice: by code for single
 * lookups, and as a sorted list of those that are active. Apply fills both from the file's root
 * and tells whether the table can be used. The Resolve methods translate one text of a record that
 * TryGet or All has given out.
 */
#include "MainGame/Profile/IdentityConfigService.h"

#include <algorithm>

#include "MainGame/Core/Tables/TableRow.h"
#include "core/formats/Unicode.h"

namespace MainGame {

static IdentitySkillConfig ReadIdentity(const TableRow& row) {
    return {.identityId = row.Int("Identity_id"),
            .code = row.Trimmed("Identity_code"),
            .name = row.Trimmed("Identity_name"),
            .gender = row.Int("Gender"),
            .occupation = row.Trimmed("Occupation"),
            .skillName = row.Trimmed("Skill_name"),
            .skillEffect = row.Trimmed("Skill_effect"),
            .skillPosition = row.Trimmed("Skill_position"),
            .description = row.Trimmed("Description"),
            .iq = row.Int("Iq"),
            .eq = row.Int("Eq"),
            .aq = row.Int("Aq"),
            .active = row.Int("Is_active") != 0,
            .sortOrder = row.Int("Sort_order")};
}

IdentityConfigService::IdentityConfigService()
    : Table({.name = "IdentityConfigService",
             .configNames = {DataConfig::IdentityConfigs},
             .required = 0,
             .prefersFile = true}) {}

bool IdentityConfigService::Apply(const Roots& roots) {
    // The constructor names a single config, so its root is the first one.
    const pugi::xml_node section = roots.front().child("game_identity_config");
    if (!section) {
        Error(Format("{0} 缺少 game_identity_config 节点，身份技能表不可用", DataConfig::IdentityConfigs));
        return false;
    }
    for (const TableRow& row : RowsOf(section)) {
        const IdentitySkillConfig entry = ReadIdentity(row);
        // The code is already trimmed here, so one of blanks alone is skipped as well.
        if (entry.code.empty()) {
            Warn("存在 Identity_code 为空的条目，已忽略");
            continue;
        }
        // insert_or_assign returns false when the code was there already; the map then holds the
        // later row.
        if (!byCode.insert_or_assign(entry.code, entry).second)
            Warn(Format("Identity_code='{0}' 重复（后者覆盖前者），请核对表", entry.code));
        // Inactive identities are left out of the list but can still be found by code.
        if (entry.active) ordered.push_back(entry);
    }
    // By sort order, then by id: (1, 7) comes before (2, 3). Rows equal in both keep the order of
    // the file.
    std::ranges::stable_sort(ordered, {},
                             [](const auto& entry) { return std::pair(entry.sortOrder, entry.identityId); });
    Info(Format("身份技能表就绪: {0} 条（启用 {1} 条）", byCode.size(), ordered.size()));
    // Fails when no row had a code. A table of inactive rows alone still succeeds.
    return !byCode.empty();
}

const IdentitySkillConfig* IdentityConfigService::TryGet(std::string_view identityCode) const {
    // The codes were stored trimmed, so " 2002 " has to find "2002".
    return FindRow(byCode, Trim(identityCode));
}

std::string IdentityConfigService::ResolveName(const IdentitySkillConfig* entry) {
    // Takes null, so the result of TryGet can be passed on unchecked.
    return entry ? LocalizeDisplay(entry->name) : "";
}
std::string IdentityConfigService::ResolveSkillName(const IdentitySkillConfig* entry) {
    return entry ? LocalizeDisplay(entry->skillName) : "";
}
std::string IdentityConfigService::ResolveSkillEffect(const IdentitySkillConfig* entry) {
    return entry ? LocalizeDisplay(entry->skillEffect) : "";
}
std::string IdentityConfigService::ResolveSkillPosition(const IdentitySkillConfig* entry) {
    return entry ? LocalizeDisplay(entry->skillPosition) : "";
}
std::string IdentityConfigService::ResolveDescription(const IdentitySkillConfig* entry) {
    return entry ? LocalizeDisplay(entry->description) : "";
}

}  // namespace MainGame
