#pragma once
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "MainGame/MainGame.h"
#include "assets/AssetType.h"

namespace engine {
class Template;
}

namespace MainGame {

// The world-notice marquee: what each kind of notice looks like, the words of the login announcements, and how the
// notices move. An authored data asset.
struct WorldNoticeMarqueeConfigSO {
    static constexpr const char* ResourcesPath = "Config/WorldNoticeMarqueeConfig";

    struct Entry {
        std::string typeKey;  // "system", "god_login", "boss_login", "vip_login"
        int32_t priority = 50;
        AssetReference<Template> prefabRef;
        float lifespanSeconds = 60;  // a notice that has waited longer is dropped; 0: none is
        bool IsValid() const;
        DESCRIBE(Entry, Record, typeKey, priority, prefabRef, lifespanSeconds)
    };
    // Keys of translations; {{name}} is filled from the notice.
    struct TemplateSet {
        std::string godTemplate = "{{rank}} {{nickname}}，强势登场！";
        std::string bossTemplateWithRoles = "BOSS {{nickname}}，震撼上线！";
        std::string bossTemplate = "BOSS {{nickname}}，震撼上线！";
        std::string vipTemplate = "{{rank}} {{nickname}}，闪耀登场！";
        std::string godNicknameFallback = "神秘玩家", rankFallback = "神秘高手";
        DESCRIBE(TemplateSet, Record, godTemplate, bossTemplateWithRoles, bossTemplate, vipTemplate,
                 godNicknameFallback, rankFallback)
    };

    std::vector<Entry> entries;
    TemplateSet templates;
    float scrollSpeedPxPerSec = 120;  // of texts that are wider than the marquee
    float shortDwellSeconds = 4, longTextDwellSeconds = 4;
    float enterOffsetPx = 120, crossFadeSeconds = 0.35f, layerFadeSeconds = 0.18f;
    float suppressDelaySeconds = 0.2f, resumeDelaySeconds = 0.3f;
    float topSafeMarginPx = 12;
    int32_t queueLimit = 30;

    // None for a kind without a valid entry. The later of two entries for the same kind counts.
    const Entry* GetEntry(std::string_view typeKey) const;
    int32_t DefaultPriority(std::string_view typeKey) const;
    float Lifespan(std::string_view typeKey) const;
    void OnLoaded();

    DESCRIBE(WorldNoticeMarqueeConfigSO, Record, entries, templates, scrollSpeedPxPerSec, shortDwellSeconds,
             longTextDwellSeconds, enterOffsetPx, crossFadeSeconds, layerFadeSeconds, suppressDelaySeconds,
             resumeDelaySeconds, topSafeMarginPx, queueLimit)

private:
    std::map<std::string, size_t, std::less<>> lookup;
};

}  // namespace MainGame
