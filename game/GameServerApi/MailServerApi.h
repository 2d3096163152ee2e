/*
 * Describes mails as the server sends them and the operations on them. Answers are read into the
 * models by field name, so those names must match the JSON keys. Reading, claiming and deleting
 * take lists of ids, which come from the rows of GetMailList.
 */
#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "ServerConnection/ServerApi.h"

namespace ReZazerove {

struct MailAttachmentModel {
    std::string itemCode;
    int32_t quantity = 0;
    DESCRIBE(MailAttachmentModel, Record, itemCode, quantity)
};

struct MailModel {
    // Needs 64 bits: an id such as 4294967296 is one more than 32 unsigned bits can hold.
    int64_t mailId = 0;
    int32_t mailType = 0;
    std::string title, content;  // plain, or a JSON object of texts by language: MailTextResolver
    std::string sender;
    int32_t status = 0;  // 0 unread, 1 read, 2 claimed
    std::vector<MailAttachmentModel> attachment;
    std::string typeIdentifier;                                             // "fashion_gift" …
    int64_t createTime = 0, expireTime = 0, readTime = 0, receiveTime = 0;  // Unix seconds
    DESCRIBE(MailModel, Record, mailId, mailType, title, content, sender, status, attachment, typeIdentifier,
             createTime, expireTime, readTime, receiveTime)
};

struct MailListModel {
    std::vector<MailModel> rows;
    int32_t total = 0;  // in all pages
    DESCRIBE(MailListModel, Record, rows, total)
};

struct MailUpdatedModel {
    int32_t updated = 0;
    DESCRIBE(MailUpdatedModel, Record, updated)
};

struct MailDeletedModel {
    int32_t deleted = 0;
    DESCRIBE(MailDeletedModel, Record, deleted)
};

// Each mail has its own outcome, so a claim of several can succeed for some and fail for others.
// Check success per entry, not only the answer as a whole.
struct MailClaimResultModel {
    int64_t mailId = 0;
    bool success = false;
    std::string message;  // why not
    DESCRIBE(MailClaimResultModel, Record, mailId, success, message)
};

// The player's mail.
class MailServerApi : public ServerApi {
public:
    using ServerApi::ServerApi;
    using Ids = std::vector<int64_t>;

    ServerTask<MailListModel> GetMailList(int32_t pageNum, int32_t pageSize) const;
    ServerTask<MailUpdatedModel> ReadMails(const Ids& mailIds) const;
    ServerTask<std::vector<MailClaimResultModel>> ClaimMails(const Ids& mailIds) const;
    // An empty list is refused with an error message before anything is sent.
    ServerTask<MailDeletedModel> DeleteMails(const Ids& mailIds) const;
};

}  // namespace ReZazerove
