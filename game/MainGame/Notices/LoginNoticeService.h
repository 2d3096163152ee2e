#pragma once
#include <cstdint>
#include <deque>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "MainGame/MainGame.h"
#include "core/Event.h"

namespace ReZazerove {
struct LoginNoticeFact;
}

namespace MainGame {

struct LoginNoticeTypes {
    static constexpr std::string_view GodLogin = "god_login", BossLogin = "boss_login", VipLogin = "vip_login";
};

// Somebody notable has come online.
struct LoginNoticeModel {
    std::string NoticeType;
    int64_t PlayerId = 0;
    std::string Nickname, Rank, RankName;
    std::vector<std::string> Roles;

    static std::optional<LoginNoticeModel> FromFact(const LoginNoticeFact& fact);  // none for an unknown kind
    bool IsGodLogin() const { return NoticeType == LoginNoticeTypes::GodLogin; }
    bool IsBossLogin() const { return NoticeType == LoginNoticeTypes::BossLogin; }
    bool IsVipLogin() const { return NoticeType == LoginNoticeTypes::VipLogin; }
};

// Passes on the server's login announcements from Initialize until Dispose, and remembers the latest.
class LoginNoticeService : public Object {
public:
    static constexpr size_t RecentCapacity = 20;

    static LoginNoticeService& Current();
    void Initialize();
    void Dispose();

    const std::deque<LoginNoticeModel>& RecentNotices() const { return recentNotices; }  // oldest first
    Event<const LoginNoticeModel&> OnNotice;

private:
    void OnLoginNotice(const LoginNoticeFact& fact);

    bool subscribed = false;
    std::deque<LoginNoticeModel> recentNotices;
};

}  // namespace MainGame
