#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

// The ids by which the server knows a command that is said again.
namespace MainGame {

namespace ActivityClientEventIds {
constexpr const char *AdPrefix = "ad_", *ViewPrefix = "view_", *DrawPrefix = "draw_", *FreePrefix = "free_";
std::string NewToken();  // 32 hexadecimal digits
inline std::string NewAdEventId() {
    return AdPrefix + NewToken();
}
inline std::string NewWatchEventId() {
    return ViewPrefix + NewToken();
}
inline std::string NewDrawEventId() {
    return DrawPrefix + NewToken();
}
std::string FreeClaimEventId(std::string_view activityCode, int64_t utcMilliseconds);  // one for each UTC day
std::string Sanitize(std::string_view raw);
}  // namespace ActivityClientEventIds

// The book of the draws and adverts of which the server's word is still to come.
class ActivityPendingCommandState {
public:
    struct Watched {
        std::string eventId, activityCode;
    };

    // ---- One draw an activity. It gives the id to send, or none and the key of a text that says why.
    std::optional<std::string> TryBeginDraw(int64_t poolId, int32_t count, const std::string& activityCode,
                                            std::string& rejection);
    void CompleteDraw(const std::string& eventId, bool resolved);  // unresolved: its next try has the same id

    // ---- One advert at a time, and it is reported before the next begins.
    bool CanBeginAd() const { return !inflightAd && completedAds.empty(); }
    std::optional<std::string> BeginAd(const std::string& activityCode);
    const std::optional<Watched>& InflightAd() const { return inflightAd; }
    bool MarkAdCompleted(const std::string& eventId);
    void EnqueueCompletedAd(const Watched& ad);
    const std::vector<Watched>& CompletedAds() const { return completedAds; }  // the oldest first
    std::optional<Watched> TryGetCompletedAd(const std::string& eventId) const;
    bool RemoveCompletedAd(const std::string& eventId);
    void DiscardAd(const std::string& eventId);
    void ClearAds();

    void Reset() { *this = {}; }

private:
    struct PendingDraw {
        std::string eventId;
        int64_t poolId;
        int32_t count;
        bool inFlight = false;
    };
    std::map<std::string, PendingDraw> draws;
    std::optional<Watched> inflightAd;
    std::vector<Watched> completedAds;
};

}  // namespace MainGame
