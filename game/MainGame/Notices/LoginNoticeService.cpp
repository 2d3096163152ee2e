/*
 * Turns login facts from the signal bus into models, keeps a short history of them and hands each
 * on through OnNotice. Facts flow only between Initialize, which subscribes once however often it
 * is called, and Dispose, which also empties the history.
 */
#include "MainGame/Notices/LoginNoticeService.h"

#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Application.h"
#include "core/Changes.h"
#include "core/Log.h"

namespace MainGame {

std::optional<LoginNoticeModel> LoginNoticeModel::FromFact(const LoginNoticeFact& fact) {
    // The model is filled by position, so this list must keep the order of its fields; Roles stays
    // empty.
    LoginNoticeModel model{fact.noticeType, fact.playerId, fact.nickname, fact.rank, fact.rankName, {}};
    if (!model.IsGodLogin() && !model.IsBossLogin() && !model.IsVipLogin()) return std::nullopt;
    return model;
}

LoginNoticeService& LoginNoticeService::Current() {
    return Application::Current().Service<LoginNoticeService>();
}

void LoginNoticeService::Initialize() {
    if (!First(subscribed)) return;
    SignalBus::Subscribe(this, &LoginNoticeService::OnLoginNotice);
    Log::Info("[LoginNoticeService] 已订阅 LOGIN_ANNOUNCEMENT（上线通告）Fact");
}

void LoginNoticeService::Dispose() {
    SignalBus::Unsubscribe(this, &LoginNoticeService::OnLoginNotice);
    subscribed = false;
    recentNotices.clear();
}

void LoginNoticeService::OnLoginNotice(const LoginNoticeFact& fact) {
    const std::optional<LoginNoticeModel> notice = LoginNoticeModel::FromFact(fact);
    if (!notice) return;
    // Stored before the event is raised, so a listener that reads RecentNotices finds this notice
    // last.
    recentNotices.push_back(*notice);
    if (recentNotices.size() > RecentCapacity) recentNotices.pop_front();
    Log::Info("[LoginNoticeService] 收到上线通告: type={}, nickname={}, rank={}/{}, playerId={}", notice->NoticeType,
              notice->Nickname, notice->Rank, notice->RankName, notice->PlayerId);
    OnNotice(*notice);
}

}  // namespace MainGame
