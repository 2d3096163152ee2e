#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "MainGame/Notices/LoginNoticeService.h"
#include "MainGame/Notices/WorldNoticeMarqueeConfigSO.h"

namespace ReZazerove {
struct WorldNoticeFact;
}

namespace MainGame {

struct WorldNoticeTypes : LoginNoticeTypes {
    static constexpr std::string_view System = "system";
};

// One notice for the marquee.
struct WorldNoticeData {
    static constexpr int MaxLineWidth = 120;  // ASCII characters count 1, all others 2

    std::string TypeKey;
    int32_t Priority = 0;        // 0: its type's
    double EnqueueRealtime = 0;  // when it was made
    double LifespanSeconds = 0;  // 0: it never expires
    std::string Title, Content;
    std::string Nickname, RankName, Rank;
    std::vector<std::string> Roles;
    std::optional<int32_t> NoticeId;
    std::string DedupKey;

    static WorldNoticeData FromLoginNotice(const LoginNoticeModel& notice, double lifespan);
    static WorldNoticeData FromWorldNotice(const WorldNoticeFact& fact, double lifespan);

    double Age() const;
    bool IsExpired() const { return LifespanSeconds > 0 && Age() > LifespanSeconds; }
    // One line in the player's language, without markup.
    std::string FormatText(const WorldNoticeMarqueeConfigSO::TemplateSet& templates) const;
};

// Notices that wait: the highest priority first, then by arrival.
class WorldNoticeQueue {
public:
    static constexpr double SystemDedupWindow = 30, PlayerDedupWindow = 60;  // seconds

    // Not while the same one waits. Beyond the configuration's limit the last is dropped, which may be this one.
    void Enqueue(WorldNoticeData notice, const WorldNoticeMarqueeConfigSO& config);
    std::optional<WorldNoticeData> TakeNext();  // that has not expired
    void PutBack(WorldNoticeData notice);       // before all of its priority
    bool IsEmpty() const { return notices.empty(); }
    void Clear() { notices.clear(); }

private:
    std::vector<WorldNoticeData> notices;
};

}  // namespace MainGame
