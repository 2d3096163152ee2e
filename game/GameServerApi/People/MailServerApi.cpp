/*
 * Sends the four mail requests: a GET for a page of the list and a POST with mail ids for each
 * action.
 */
#include "GameServerApi/People/MailServerApi.h"

#include "GameServerApi/GameServerEndpoints.h"

namespace ReZazerove {

ServerTask<MailListModel> MailServerApi::GetMailList(int32_t pageNum, int32_t pageSize) const {
    return Get(endpoints->mailList, Query({{"page_num", pageNum}, {"page_size", pageSize}}));
}

ServerTask<MailUpdatedModel> MailServerApi::ReadMails(const Ids& mailIds) const {
    return Post(endpoints->mailRead, MailIdsRequest{mailIds}).Needs(!mailIds.empty(), "mailIds 不能为空");
}

ServerTask<std::vector<MailClaimResultModel>> MailServerApi::ClaimMails(const Ids& mailIds) const {
    // Unlike reading and deleting, claiming sets no condition on the ids, so an empty list is
    // accepted here.
    return Post(endpoints->mailClaim, MailIdsRequest{mailIds});
}

ServerTask<MailDeletedModel> MailServerApi::DeleteMails(const Ids& mailIds) const {
    return Post(endpoints->mailDelete, MailIdsRequest{mailIds}).Needs(!mailIds.empty(), "mailIds 不能为空");
}

}  // namespace ReZazerove
