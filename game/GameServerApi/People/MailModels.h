/*
 * Describes mails, their attachments and the answers to reading, deleting and claiming them. A
 * page of `MailModel` rows supplies the ids, which go back in one `MailIdsRequest` shape for all
 * three actions. Reading and deleting answer with a count, claiming with a result for single
 * mails.
 */
#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "ReZazerove/Engine.h"
#include "core/reflection/Reflect.h"

namespace ReZazerove {

struct MailAttachmentModel {
    std::string itemCode;
    int32_t quantity = 0;
    DESCRIBE(MailAttachmentModel, Record, itemCode, quantity)
};

struct MailModel {
    int64_t mailId = 0;
    int32_t mailType = 0;
    std::string title;    // plain, or a JSON object of texts by language: MailTextResolver
    std::string content;  // likewise
    std::string sender;
    // `MailStateHelper::Classify` combines this with the attachments: status 1 alone does not tell
    // whether something is left to claim.
    int32_t status = 0;  // 0 unread, 1 read, 2 claimed
    std::vector<MailAttachmentModel> attachment;
    std::string typeIdentifier;  // "fashion_gift" …
    int64_t createTime = 0;      // Unix seconds, like the next three
    int64_t expireTime = 0, readTime = 0, receiveTime = 0;
    DESCRIBE(MailModel, Record, mailId, mailType, title, content, sender, status, attachment, typeIdentifier,
             createTime, expireTime, readTime, receiveTime)
};

struct MailListModel {
    // One page, so its size can be smaller than `total`.
    std::vector<MailModel> rows;
    int32_t total = 0;  // in all pages
    DESCRIBE(MailListModel, Record, rows, total)
};

struct MailIdsRequest {
    std::vector<int64_t> mailIds;
    DESCRIBE(MailIdsRequest, Record, mailIds)
};

struct MailUpdatedModel {
    int32_t updated = 0;
    DESCRIBE(MailUpdatedModel, Record, updated)
};

struct MailDeletedModel {
    int32_t deleted = 0;
    DESCRIBE(MailDeletedModel, Record, deleted)
};

// Carries its own `mailId` and success, so one mail in a batch can fail while another is claimed.
struct MailClaimResultModel {
    int64_t mailId = 0;
    bool success = false;
    std::string message;  // why not
    DESCRIBE(MailClaimResultModel, Record, mailId, success, message)
};

}  // namespace ReZazerove
