#pragma once
#include "MainGame/Core/Tables/TableService.h"

namespace MainGame {

// A walk of life that a player can choose. Its texts are Chinese; the service translates them.
struct IdentitySkillConfig {
    int32_t identityId = 0;
    std::string code, name;
    int32_t gender = 0;  // 1 is male
    std::string occupation, skillName, skillEffect, skillPosition, description;
    int32_t iq = 0, eq = 0, aq = 0;
    bool active = false;
    int32_t sortOrder = 0;
};

// The identities with their skills, by identity code.
class IdentityConfigService final : public Table<IdentityConfigService> {
public:
    IdentityConfigService();

    const std::vector<IdentitySkillConfig>& All() const { return ordered; }  // the active ones, in their order
    const IdentitySkillConfig* TryGet(std::string_view identityCode) const;  // inactive ones too

    // In the player's language; empty for none.
    static std::string ResolveName(const IdentitySkillConfig* entry);
    static std::string ResolveSkillName(const IdentitySkillConfig* entry);
    static std::string ResolveSkillEffect(const IdentitySkillConfig* entry);
    static std::string ResolveSkillPosition(const IdentitySkillConfig* entry);
    static std::string ResolveDescription(const IdentitySkillConfig* entry);

private:
    bool Apply(const Roots& roots) override;

    RowsBy<std::string, IdentitySkillConfig> byCode;
    std::vector<IdentitySkillConfig> ordered;
};

}  // namespace MainGame
