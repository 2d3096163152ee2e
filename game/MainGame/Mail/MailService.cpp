/*
 * Holds the player's mails in one vector, pulls it from the server page by page and sends the
 * commands that read, claim and delete. Pulls go through `fetch`, which runs RefreshListCore; the
 * first Initialize of a session, a push and an invalidated mail domain ask for one. A command
 * first waits for the server's answer, then patches the same vector and ends in AnnouncePatch,
 * which writes the badge and tells the listeners. Claims and deletions share the slots in
 * `changes`, while marking as read has its own in `reads`.
 */
#include "MainGame/Mail/MailService.h"

#include <fmt/ranges.h>

#include <algorithm>

#include "GameServerApi/GameServerApiHub.h"
#include "GameServerApi/People/MailTextResolver.h"
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Core/ECGlobal.h"
#include "MainGame/Friends/FriendDataService.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Reminders/RedDotNodeKeys.h"
#include "ReZazerove/Guidance/RedDotModule.h"
#include "ReZazerove/ServiceContainer.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Changes.h"
#include "core/Log.h"

namespace MainGame {
namespace {

constexpr std::string_view NoHubLine = "API Hub 不可用: ";

// One matching attachment is enough, whatever its quantity. SendClaim asks this to know whether
// the friends' data has to follow a claim.
bool BringsD(const MailModel& mail) {
    return std::ranges::count(mail.attachment, ECGlobal::DItemCode, &MailAttachmentModel::itemCode) > 0;
}

bool IsAmong(const MailModel& mail, const MailService::Ids& ids) {
    return std::ranges::count(ids, mail.mailId) > 0;
}

}  // namespace

MailService& MailService::Current() {
    return Application::Current().Service<MailService>();
}

// `fetch` is declared last in the class, so the cache, the vector and the flags it works on exist
// before it does.
MailService::MailService() : DataService("MailService"), fetch(*this, cache, {}, [this] { return RefreshListCore(); }) {
    On(&MailService::OnMailArrived);
    OnInvalidated(DomainId::Mail, "邮件域", "触发权威重拉", [this] { RefreshList(); });
    Log::Info("{}已订阅 MAIL_NEW（MailArrivedFact）", LogPrefix);
}

// Forget clears `initialized`, so the first call after it fetches again, while repeated calls in
// between do not.
void MailService::Initialize() {
    InitializeForSession();
    if (First(initialized)) RefreshList();
}

// The badge is set to 0 directly and not through UpdateRedDot, so that a module that is not
// registered draws no warning here.
void MailService::Forget() {
    initialized = isUpToDate = false;
    mails.clear();
    cache.ClearSilently();
    if (auto* redDot = ServiceContainer::Find<IRedDotModule>()) redDot->SetCount(RedDotNodeKeys::Mail, 0);
}

// ---- The list

int32_t MailService::PendingCount() const {
    return static_cast<int32_t>(std::ranges::count_if(mails, MailStateHelper::NeedsAttention));
}

Answer<bool> MailService::RefreshList() {
    // Being busy changes nothing but the log: the request is passed on to `fetch` in both cases.
    if (fetch.IsBusy()) Log::Info("{}列表刷新进行中，本次请求挂起（当前轮结束后补拉）", LogPrefix);
    return fetch.RefreshFromServer();
}

// All pages: a gift on a later one could be neither seen nor claimed.
TaskOf<bool> MailService::RefreshListCore() {
    // Goes off before the first wait, so the early return below leaves it off. `mails` keeps the
    // former list until then, because the pages gather in `all`.
    isUpToDate = false;
    std::vector<MailModel> all;
    int32_t total = 0;
    bool isNew = true;  // a page that brings nothing new is the last, whatever the total says
    // Page 1 is asked for although `total` is still 0. With 45 mails and 20 to a page the loop
    // holds 20, 40 and 45, and 45 < 45 ends it after page 3.
    for (int32_t pageNum = 1; pageNum == 1 || (isNew && std::ssize(all) < total); ++pageNum) {
        auto page = co_await Ask("API Hub 不可用，列表拉取跳过: ",
                                 [=](auto& hub) { return hub.mail.GetMailList(pageNum, ListPageSize); });
        if (!page) {
            Log::Warning("{}邮件列表拉取失败: {}", LogPrefix, page.errorMessage);
            co_return false;
        }
        // This end counts as success: if page 1 is already empty, the former mails are replaced by
        // an empty list.
        if (!page.data || page.data->rows.empty()) break;
        total = page.data->total;
        // Say 41 mails, and a new one arrives after page 1. Page 2 then begins with the last mail
        // of page 1, which is dropped, so 39 are held. Page 3 brings two more, 41 of a total of
        // 42, and the empty page 4 ends the loop.
        const size_t known = all.size();
        for (MailModel& mail : page.data->rows)  // a mail that arrives meanwhile moves the others to the next page
            if (std::ranges::count(all, mail.mailId, &MailModel::mailId) == 0) all.push_back(std::move(mail));
        isNew = all.size() > known;
    }
    mails = std::move(all);
    isUpToDate = true;
    UpdateRedDot();
    Log::Info("{}列表拉取完成: {} 封（待处理 {}，total={}）", LogPrefix, mails.size(), PendingCount(), total);
    co_return true;
}

void MailService::OnMailArrived(const MailArrivedFact& fact) {
    // Ids of 0 and below do not count as mails; a push with no others is logged and starts no
    // fetch.
    const auto count = std::ranges::count_if(fact.mailIds, [](int64_t id) { return id > 0; });
    Log::Info("{}收到 MAIL_NEW 推送: {} 封新邮件", LogPrefix, count);
    if (count == 0) return;
    auto* redDot = ServiceContainer::Find<IRedDotModule>();
    // With mails pending the badge is lit already. Otherwise 1 stands in until RefreshListCore
    // writes the real count.
    if (redDot && PendingCount() == 0) redDot->SetCount(RedDotNodeKeys::Mail, 1);  // ahead of the list
    fetch.RefreshFromServer();
}

// A list that is on its way would undo what a command has just changed.
void MailService::AnnouncePatch() {
    // The caller has to patch `mails` before it comes here, since the badge is counted from it.
    fetch.Supersede();
    UpdateRedDot();
    cache.NotifyChanged();
}

void MailService::UpdateRedDot() const {
    if (auto* redDot = ServiceContainer::Find<IRedDotModule>())
        return redDot->SetCount(RedDotNodeKeys::Mail, PendingCount());
    Log::Warning("{}IRedDotModule 未注册，邮件红点本次未写入", LogPrefix);
}

// ---- Commands

Command<MailUpdatedModel> MailService::MarkRead(const Ids& mailIds) {
    // The slot is named by the ids: {7, 9} runs as "7 9" and {9} as "9".
    return reads.Run(SendRead(mailIds), fmt::format("{}", fmt::join(mailIds, " ")));
}

Command<MailUpdatedModel> MailService::MarkAllRead() {
    // The ids are gathered before sending, so a mail that comes in later stays unread.
    // MailPanel::ReadAll turns back beforehand when there is nothing to mark.
    Ids unread;
    for (const MailModel& mail : mails)
        if (mail.status == MailStatus::Unread) unread.push_back(mail.mailId);
    return reads.Run(SendRead(std::move(unread)), "all");
}

// The ids come by value because the coroutine still needs them after the caller's vector may be
// gone. SendClaim and SendDelete do the same.
CommandTask<MailUpdatedModel> MailService::SendRead(Ids mailIds) {
    auto read = co_await AskUntilKnown(NoHubLine, [=](auto& hub) { return hub.mail.ReadMails(mailIds); },
                                       {.twice = Twice::IsAnswered, .refetch = [this] { return Reconcile(); }});
    if (!read) co_return read;
    // The test for Unread keeps a claimed mail from falling back to Read, which would let
    // MailPanel offer its gift again.
    for (MailModel& mail : mails)
        if (mail.status == MailStatus::Unread && IsAmong(mail, mailIds)) mail.status = MailStatus::Read;
    AnnouncePatch();
    co_return read;
}

// A letter has to be there when a claim in doubt is asked for again: it waits for a deletion, and the other way round.
Command<std::vector<MailClaimResultModel>> MailService::Claim(const Ids& mailIds) {
    // The waiting is done by name: during a deletion the claim runs as "delete" too, and so takes
    // its turn behind it.
    return changes.Run(SendClaim(mailIds), changes.IsBusy("delete") ? "delete" : "claim");
}

CommandTask<std::vector<MailClaimResultModel>> MailService::SendClaim(Ids mailIds) {
    // Looks into `mails` at the moment of the call, so after a refetch it answers by the new list.
    // A mail that is no longer there counts as not paid.
    const auto isPaid = [this](int64_t id) {
        const auto mail = std::ranges::find(mails, id, &MailModel::mailId);
        return mail != mails.end() && mail->status == MailStatus::Claimed;
    };
    int tries = 0;
    // Counts the sendings, which tells below whether a refusal may come from a repeated try.
    // Capturing by reference works because the coroutine's frame lives on while it waits.
    const auto request = [&](auto& hub) {
        ++tries;
        return hub.mail.ClaimMails(mailIds);
    };
    auto claim = co_await AskUntilKnown(NoHubLine, request,
                                        {.twice = Twice::IsRefused,
                                         .refetch = [this] { return ReconcileBelongingsAnd(fetch); },
                                         .hasHappened = [&] { return std::ranges::any_of(mailIds, isPaid); }});
    if (!claim) co_return claim;
    // A second try finds claimed what a late first one has paid: the list tells.
    if (!claim.data || (tries > 1 && co_await ReconcileBelongingsAnd(fetch))) {
        // Example: the first try paid 7 and 9 but its answer was lost, and the second calls both
        // failed. The refetched list has them as Claimed, so both become successes here. If that
        // refetch fails, the server's own rows stand.
        claim.data.emplace();
        for (const int64_t id : mailIds) claim.data->push_back({.mailId = id, .success = isPaid(id)});
    }
    Ids paid;
    for (const MailClaimResultModel& result : *claim.data)
        if (result.success) paid.push_back(result.mailId);
    for (MailModel& mail : mails) {
        // After a refetch these mails may be Claimed already. They still pass through here,
        // because the friends' data has to follow in that case too.
        if (!IsAmong(mail, paid)) continue;
        mail.status = MailStatus::Claimed;
        if (BringsD(mail)) FriendDataService::Current().RefreshFromServer();  // to the two areas
    }
    // Told once for the whole claim, however many mails were paid, and not at all when none was.
    if (!paid.empty()) {
        PublishFact(InventoryChangedFact());
        UserProfileRefresher::Refresh();  // for the purse, and D may have raised the rank
    }
    AnnouncePatch();
    co_return claim;
}

Command<MailDeletedModel> MailService::Delete(const Ids& mailIds) {
    // The mirror of Claim: during a claim the deletion runs under that name and waits behind it.
    return changes.Run(SendDelete(mailIds), changes.IsBusy("claim") ? "claim" : "delete");
}

CommandTask<MailDeletedModel> MailService::SendDelete(Ids mailIds) {
    auto deleted = co_await AskUntilKnown(NoHubLine, [=](auto& hub) { return hub.mail.DeleteMails(mailIds); },
                                          {.twice = Twice::IsAnswered, .refetch = [this] { return Reconcile(); }});
    if (!deleted) co_return deleted;
    // The server has kept some, or a first try had deleted them already.
    if ((!deleted.data || deleted.data->deleted < std::ssize(mailIds)) && co_await Reconcile()) co_return deleted;
    // With 3 of 3 deleted the vector is patched here. With 2 of 3 the refetched list has already
    // taken its place, and the return above leaves it as the server has it.
    std::erase_if(mails, [&](const MailModel& mail) { return IsAmong(mail, mailIds); });
    AnnouncePatch();
    co_return deleted;
}

}  // namespace MainGame
