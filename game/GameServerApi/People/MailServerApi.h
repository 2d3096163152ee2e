/*
 * Declares the requests for listing, reading, claiming and deleting mails.
 */
#pragma once
#include "GameServerApi/People/MailModels.h"
#include "ServerConnection/Requests/ServerApi.h"

namespace ReZazerove {

// The player's mail.
class MailServerApi : public ServerApi {
public:
    using ServerApi::ServerApi;

    using Ids = std::vector<int64_t>;

    ServerTask<MailListModel> GetMailList(int32_t pageNum, int32_t pageSize) const;
    ServerTask<MailUpdatedModel> ReadMails(const Ids& mailIds) const;
    // Look at the single results: a successful request does not mean that each mail was claimed.
    ServerTask<std::vector<MailClaimResultModel>> ClaimMails(const Ids& mailIds) const;
    ServerTask<MailDeletedModel> DeleteMails(const Ids& mailIds) const;
};

}  // namespace ReZazerove
