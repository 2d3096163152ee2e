#pragma once
#include "GameServerApi/People/MailModels.h"
#include "MainGame/Core/AuthorityFetch.h"

namespace ReZazerove {
struct MailArrivedFact;
}

namespace MainGame {

// The player's mail box, and its badge.
class MailService : public DataService {
    DataCache cache;

public:
    static constexpr int32_t ListPageSize = 20;
    using Ids = std::vector<int64_t>;

    static MailService& Current();
    MailService();

    void Initialize();  // fetches the list, once in a login
    void Dispose() { ResetForLogout(); }

    const std::vector<MailModel>& Mails() const { return mails; }  // in the server's order
    bool HasLoadedOnce() const { return cache.IsLoaded(); }
    bool IsUpToDate() const { return isUpToDate; }  // off while a list is on its way, and after one that did not come
    int32_t PendingCount() const;                   // unread, or with something to claim
    Event<>& OnChanged = cache.CacheUpdated;

    // Any number of calls during one fetch cause one more.
    Answer<bool> RefreshList();
    Arriving& List() { return fetch; }
    TaskOf<bool> Reconcile() { return fetch.Reconcile(); }

    Command<MailUpdatedModel> MarkRead(const Ids& mailIds);
    Command<MailUpdatedModel> MarkAllRead();
    // Each mail has a result of its own.
    Command<std::vector<MailClaimResultModel>> Claim(const Ids& mailIds);
    Command<MailDeletedModel> Delete(const Ids& mailIds);

    // ---- What is under way, for the buttons (Common/WaitsFor.h)
    CommandSlots reads{*this};    // "all", or by mails: the next one may be opened while one is being marked
    CommandSlots changes{*this};  // "claim" and "delete"

private:
    void Forget() override;
    void OnMailArrived(const MailArrivedFact& fact);
    TaskOf<bool> RefreshListCore();
    CommandTask<MailUpdatedModel> SendRead(Ids mailIds);
    CommandTask<std::vector<MailClaimResultModel>> SendClaim(Ids mailIds);
    CommandTask<MailDeletedModel> SendDelete(Ids mailIds);
    void AnnouncePatch();
    void UpdateRedDot() const;

    std::vector<MailModel> mails;
    bool initialized = false, isUpToDate = false;
    AuthorityFetch fetch;
};

}  // namespace MainGame
