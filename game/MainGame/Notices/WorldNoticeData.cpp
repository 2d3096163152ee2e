/*
 * Turns login announcements and system notices into one kind of record, words them as a single
 * banner line, and keeps them in a queue sorted by falling priority. The two From functions stamp
 * a record with the real time, from which its age and expiry are counted. The queue throws out
 * expired records whenever one is added or taken, so no timer is needed. The wording is made on
 * demand from the templates that the caller passes in.
 */
#include "MainGame/Notices/WorldNoticeData.h"

#include <fmt/ranges.h>

#include <algorithm>

#include "MainGame/Notices/LoginNoticeService.h"
#include "MainGame/Profile/RankLevelConfig.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Now.h"
#include "core/formats/Unicode.h"

namespace MainGame {
namespace {

using TemplateSet = WorldNoticeMarqueeConfigSO::TemplateSet;

// A text that the configuration leaves empty is the built-in one.
std::string Configured(const TemplateSet& templates, std::string TemplateSet::* key) {
    return GetText((templates.*key).empty() ? TemplateSet().*key : templates.*key);
}

// The server names ranks in one language; those that we know have a translation.
std::string RankOf(const WorldNoticeData& notice, const TemplateSet& templates) {
    // The display name wins over the rank code, and the code over the fallback text. A code
    // without a known title is shown as it came.
    if (!notice.RankName.empty()) return TableService::LocalizeDisplay(notice.RankName);
    if (notice.Rank.empty()) return Configured(templates, &TemplateSet::rankFallback);
    const std::string title =
        RankLevelConfig::Current().GetTitleText(notice.Rank, ServiceContainer::Find<ILocalizationModule>());
    return title.empty() ? notice.Rank : title;
}

std::string Line(const WorldNoticeData& notice, const TemplateSet& templates) {
    const std::string& type = notice.TypeKey;
    const bool isBoss = type == WorldNoticeTypes::BossLogin, isGod = type == WorldNoticeTypes::GodLogin;
    // Types other than the three login ones need no template: their content is the line. A system
    // notice with a title gets it in front, two spaces apart.
    if (!isBoss && !isGod && type != WorldNoticeTypes::VipLogin) {
        const std::string content = TableService::LocalizeDisplay(notice.Content);
        const bool hasTitle = type == WorldNoticeTypes::System && !notice.Title.empty();
        return hasTitle ? TableService::LocalizeDisplay(notice.Title) + "  " + content : content;
    }
    const std::string roles = fmt::to_string(fmt::join(notice.Roles, "、"));
    // An empty list of roles joins to an empty string, which selects the template without roles.
    // Two roles A and B become "A、B".
    const auto bossKey = roles.empty() ? &TemplateSet::bossTemplate : &TemplateSet::bossTemplateWithRoles;
    const auto key = isBoss ? bossKey : isGod ? &TemplateSet::godTemplate : &TemplateSet::vipTemplate;
    const std::string nickname =
        notice.Nickname.empty() ? Configured(templates, &TemplateSet::godNicknameFallback) : notice.Nickname;
    const std::string rank = isBoss ? "" : RankOf(notice, templates);
    // The banner reads no markup, so nothing is to be escaped.
    return Fill(Configured(templates, key), {{"nickname", FormatValue::Markup(nickname)},
                                             {"rank", FormatValue::Markup(rank)},
                                             {"roles", FormatValue::Markup(roles)}});
}

std::string Clean(std::string_view text) {
    std::string line;
    int width = 0;
    // Widths are added up before a character is written, so the line never holds more than 120
    // columns before the ellipsis. Sixty Chinese characters make exactly 120 and stay whole; a
    // sixty-first would make 122, so the line ends there with "…".
    for (const char32_t character : Characters(text)) {
        width += character < 128 ? 1 : 2;
        if (width > WorldNoticeData::MaxLineWidth) return line + "…";
        Append(line, character == '\n' || character == '\r' ? U' ' : character);
    }
    return line;
}

}  // namespace

// Priority stays 0 here, which tells the queue to put in the configured one. The key holds just
// the player, so a second login of the same player counts as a repeat even if its type differs.
WorldNoticeData WorldNoticeData::FromLoginNotice(const LoginNoticeModel& notice, double lifespan) {
    return {.TypeKey = std::string(notice.IsGodLogin()    ? WorldNoticeTypes::GodLogin
                                   : notice.IsBossLogin() ? WorldNoticeTypes::BossLogin
                                                          : WorldNoticeTypes::VipLogin),
            .EnqueueRealtime = Now(Clock::Real),
            .LifespanSeconds = lifespan,
            .Nickname = notice.Nickname,
            .RankName = notice.RankName,
            .Rank = notice.Rank,
            .Roles = notice.Roles,
            .DedupKey = "player:" + std::to_string(notice.PlayerId)};
}

// The key is made of the words and not of NoticeId, so the same text sent under two ids counts as
// a repeat.
WorldNoticeData WorldNoticeData::FromWorldNotice(const WorldNoticeFact& fact, double lifespan) {
    return {.TypeKey = std::string(WorldNoticeTypes::System),
            .EnqueueRealtime = Now(Clock::Real),
            .LifespanSeconds = lifespan,
            .Title = fact.title,
            .Content = fact.content,
            .NoticeId = fact.noticeId,
            .DedupKey = "sys:" + fact.title + "|" + fact.content};
}

double WorldNoticeData::Age() const {
    return Now(Clock::Real) - EnqueueRealtime;
}

std::string WorldNoticeData::FormatText(const TemplateSet& templates) const {
    return Clean(Line(*this, templates));
}

// ---- The queue

void WorldNoticeQueue::Enqueue(WorldNoticeData notice, const WorldNoticeMarqueeConfigSO& config) {
    if (notice.IsExpired()) return;
    // Expired notices go first, so that they neither count as twins nor use up places under the
    // limit.
    std::erase_if(notices, std::mem_fn(&WorldNoticeData::IsExpired));
    const double window = notice.TypeKey == WorldNoticeTypes::System ? SystemDedupWindow : PlayerDedupWindow;
    // A twin blocks only while it is younger than the window. A system notice that has waited 31
    // seconds no longer holds back the same text, as its window is 30.
    const auto twin = std::ranges::find_if(notices, [&](const WorldNoticeData& waiting) {
        return waiting.DedupKey == notice.DedupKey && waiting.Age() < window;
    });
    if (twin != notices.end()) {
        // A waiting twin of equal or higher priority stays and the newcomer is dropped; a lower
        // one makes room for it.
        if (twin->Priority >= notice.Priority) return;
        notices.erase(twin);
    }
    if (notice.Priority == 0) notice.Priority = config.DefaultPriority(notice.TypeKey);
    // The search runs over falling priorities and stops behind equals: with 80, 50, 50, 10
    // waiting, a new 50 goes in just before the 10. Every insertion must keep this order, since
    // both searches rely on it. Trimming then takes from the end, and at least one notice stays
    // even if the limit is 0 or less.
    const auto place = std::ranges::upper_bound(notices, notice.Priority, std::greater(), &WorldNoticeData::Priority);
    notices.insert(place, std::move(notice));
    while (std::ssize(notices) > std::max(config.queueLimit, 1)) notices.pop_back();
}

std::optional<WorldNoticeData> WorldNoticeQueue::TakeNext() {
    std::erase_if(notices, std::mem_fn(&WorldNoticeData::IsExpired));
    if (notices.empty()) return std::nullopt;
    WorldNoticeData next = std::move(notices.front());
    notices.erase(notices.begin());
    return next;
}

void WorldNoticeQueue::PutBack(WorldNoticeData notice) {
    // Unlike Enqueue this stops before equals: with 80, 50, 50 waiting, a returned 50 lands right
    // behind the 80 and is next of its priority. Neither the twins nor the limit are looked at, so
    // a notice that was already taken is not lost here.
    const auto place = std::ranges::lower_bound(notices, notice.Priority, std::greater(), &WorldNoticeData::Priority);
    notices.insert(place, std::move(notice));
}

}  // namespace MainGame
