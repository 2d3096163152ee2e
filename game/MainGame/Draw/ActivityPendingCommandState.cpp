/*
 * Books each draw and advert under an event id until it is settled, so that a retry can carry the
 * id of the first try. Draws are kept by activity code: TryBeginDraw books one or takes up the
 * booked one, and CompleteDraw frees it for a retry or erases it. An advert goes from the single
 * place in flight to the list of completed ones, and a new one begins only when both are empty.
 */
#include "MainGame/Draw/ActivityPendingCommandState.h"

#include <algorithm>
#include <cctype>

#include "core/Changes.h"
#include "core/formats/Time.h"
#include "crypto/Crypto.h"

namespace MainGame {

// ---- Ids

std::string ActivityClientEventIds::NewToken() {
    std::string token = engine::crypto::NewUuid();
    std::erase(token, '-');
    return token;
}

// The same activity on the same UTC day gives the same id, so a repeated claim can be recognised.
// Only the activity code is sanitised; the day is digits alone.
std::string ActivityClientEventIds::FreeClaimEventId(std::string_view activityCode, int64_t utcMilliseconds) {
    const std::string day = engine::DateTime::At(utcMilliseconds, engine::TimeZone::Utc).Format("yyyyMMdd");
    return FreePrefix + day + "_" + Sanitize(activityCode);
}

// One "_" for each UTF-16 unit that is not kept.
std::string ActivityClientEventIds::Sanitize(std::string_view raw) {
    if (raw.empty()) return "unknown";
    std::string clean;
    // Bytes 0x80 to 0xBF continue a character and add nothing; its first byte has already given
    // the "_". A first byte from 0xF0 on gives two, since such a character takes two UTF-16 units.
    // "a 春&" becomes "a___".
    for (const unsigned char byte : raw) {
        if (byte < 0x80)
            clean += std::isalnum(byte) || byte == '-' ? static_cast<char>(byte) : '_';
        else if (byte >= 0xC0)
            clean.append(byte >= 0xF0 ? 2 : 1, '_');
    }
    return clean;
}

// ---- Draws

std::optional<std::string> ActivityPendingCommandState::TryBeginDraw(int64_t poolId, int32_t count,
                                                                     const std::string& activityCode,
                                                                     std::string& rejection) {
    const auto refuse = [&](const char* why) {
        rejection = why;
        return std::nullopt;
    };
    if (activityCode.empty()) return refuse("未设置当前活动");
    const PendingDraw fresh{ActivityClientEventIds::NewDrawEventId(), poolId, count};
    // An activity that already has a booked draw keeps it, old id included, and the fresh id is
    // dropped. That is what makes a retry the same command.
    PendingDraw& draw = draws.try_emplace(activityCode, fresh).first->second;
    // Asked before the flag, so another pool or count is refused even while the booked draw merely
    // waits for its retry.
    if (draw.poolId != poolId || draw.count != count) return refuse("有未确认的抽奖命令，请稍后重试");
    if (!engine::First(draw.inFlight)) return refuse("抽奖处理中，请稍候");
    return draw.eventId;
}

void ActivityPendingCommandState::CompleteDraw(const std::string& eventId, bool resolved) {
    const auto booked = std::ranges::find_if(draws, [&](const auto& each) { return each.second.eventId == eventId; });
    if (booked == draws.end()) return;
    // Unresolved, the entry stays with its id, pool and count, and only the same draw can be taken
    // up again.
    booked->second.inFlight = false;
    if (resolved) draws.erase(booked);
}

// ---- Adverts

std::optional<std::string> ActivityPendingCommandState::BeginAd(const std::string& activityCode) {
    if (!CanBeginAd()) return std::nullopt;
    inflightAd = {ActivityClientEventIds::NewAdEventId(), activityCode};
    return inflightAd->eventId;
}

bool ActivityPendingCommandState::MarkAdCompleted(const std::string& eventId) {
    if (!inflightAd || inflightAd->eventId != eventId) return false;
    // The place in flight is emptied before the advert joins the list, so it is not in both.
    EnqueueCompletedAd(*std::exchange(inflightAd, std::nullopt));
    return true;
}

void ActivityPendingCommandState::EnqueueCompletedAd(const Watched& ad) {
    // An empty id or one already listed is passed over, so queueing twice does not report twice.
    if (!ad.eventId.empty() && !TryGetCompletedAd(ad.eventId)) completedAds.push_back(ad);
}

auto ActivityPendingCommandState::TryGetCompletedAd(const std::string& eventId) const -> std::optional<Watched> {
    const auto found = std::ranges::find(completedAds, eventId, &Watched::eventId);
    return found == completedAds.end() ? std::nullopt : std::optional(*found);
}

bool ActivityPendingCommandState::RemoveCompletedAd(const std::string& eventId) {
    return std::erase_if(completedAds, [&](const Watched& ad) { return ad.eventId == eventId; }) > 0;
}

void ActivityPendingCommandState::DiscardAd(const std::string& eventId) {
    if (inflightAd && inflightAd->eventId == eventId) inflightAd.reset();
    RemoveCompletedAd(eventId);
}

void ActivityPendingCommandState::ClearAds() {
    inflightAd.reset();
    completedAds.clear();
}

}  // namespace MainGame
