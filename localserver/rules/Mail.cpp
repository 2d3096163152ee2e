/*
 * Lists the player's letters, marks them read, deletes them and pays out what is attached, and
 * writes new ones for other rules. New letters go in through SendMail, either directly or from
 * DeliverMails, which walks the StoryMails table and sends what the player has become due.
 * SendMail appends, so the list runs from oldest to newest and is shown backwards. The handlers
 * share each letter's status: claiming sets it to Claimed, and that is what stops a second payout
 * and lets a letter with an attachment be deleted.
 */
#include <algorithm>

#include "localserver/rules/Rules.h"

// Letters and what is attached to them.
namespace localserver {

namespace {

// Thirty days in seconds, 2592000, added to the creation time in SendMail.
constexpr Time MailLasts = 30 * 24 * 3600;

json::value Mails(Call& call) {
    auto& mails = call.player.mails;
    // Lapsed letters leave the list when it is asked for. A letter whose expiresAt equals the
    // present moment is already lapsed, which agrees with the strict comparison in Find.
    std::erase_if(mails, [&](const Mail& mail) { return mail.expiresAt <= call.world.Now(); });
    json::array all;
    for (auto newest = mails.rbegin(); newest != mails.rend(); ++newest) {
        const Mail& mail = *newest;
        json::array attachment;
        for (const auto& [code, quantity] : mail.attachment)
            attachment.push_back({{"itemCode", code}, {"quantity", quantity}});
        all.push_back({{"mailId", mail.id},
                       {"mailType", mail.type},
                       {"title", mail.title},
                       {"content", mail.content},
                       {"sender", mail.sender},
                       {"status", mail.status},
                       {"attachment", std::move(attachment)},
                       {"typeIdentifier", mail.typeIdentifier},
                       {"createTime", mail.createdAt},
                       {"expireTime", mail.expiresAt},
                       {"readTime", mail.readAt},
                       {"receiveTime", mail.claimedAt}});
    }
    return Page(all, call.Integer("page_num"), call.Integer("page_size"));
}

std::vector<Count> AskedMails(const Call& call) {
    std::vector<Count> ids;
    FromJson(call.values.at("mailIds"), ids);
    return ids;
}

// Gives null for an unknown id and for a lapsed letter that Mails has not yet removed, so neither
// can be read or claimed. The pointer leads into the player's own list: use it before letters are
// added or erased.
Mail* Find(Call& call, Count id) {
    for (Mail& mail : call.player.mails)
        if (mail.id == id && mail.expiresAt > call.world.Now()) return &mail;
    return nullptr;
}

json::value ReadMails(Call& call) {
    int updated = 0;
    for (const Count id : AskedMails(call)) {
        Mail* mail = Find(call, id);
        // A claimed letter must not fall back to Read, or ClaimMails would pay its attachment
        // again.
        if (!mail || mail->status != Mail::Unread) continue;
        mail->status = Mail::Read;
        mail->readAt = call.world.Now();
        ++updated;
    }
    return {{"updated", updated}};
}

json::value DeleteMails(Call& call) {
    const auto asked = AskedMails(call);
    // A letter that still holds an unclaimed attachment stays, even when its id was asked for, so
    // nothing is lost by deleting too early. The count returned can therefore be smaller than the
    // number of ids.
    const auto deleted = std::erase_if(call.player.mails, [&](const Mail& mail) {
        return std::count(asked.begin(), asked.end(), mail.id) > 0 &&
               (mail.attachment.empty() || mail.status == Mail::Claimed);
    });
    return {{"deleted", deleted}};
}

json::value ClaimMails(Call& call) {
    json::array results;
    // Each id gets its own answer, and one failure does not stop the rest. An id sent twice is
    // paid once: the second pass finds the status Claimed.
    for (const Count id : AskedMails(call)) {
        Mail* mail = Find(call, id);
        const char* problem = !mail                           ? "邮件不存在"
                              : mail->status == Mail::Claimed ? "邮件已领取"
                              : mail->attachment.empty()      ? "邮件无可领附件"
                                                              : "";
        if (!*problem) {
            for (const auto& [code, quantity] : mail->attachment) Give(call.player, code, quantity);
            mail->status = Mail::Claimed;
            mail->claimedAt = call.world.Now();
        }
        results.push_back({{"mailId", id}, {"success", !*problem}, {"message", problem}});
    }
    return results;
}

}  // namespace

std::span<const Endpoint> MailEndpoints() {
    static constexpr Endpoint table[] = {
        {"GET", "/game/mail/list", "page_num i, page_size i", Mails},
        {"POST", "/game/mail/read", "mailIds l", ReadMails},
        {"POST", "/game/mail/delete", "mailIds l", DeleteMails},
        {"POST", "/game/mail/claim", "mailIds l", ClaimMails},
    };
    return table;
}

std::string InAllLanguages(const std::string& simplified, const std::string& traditional, const std::string& english) {
    return json::serialize(json::object{{"zh-CN", simplified}, {"zh-HK", traditional}, {"en-US", english}});
}

Count SendMail(World& world, Player& player, const Letter& letter) {
    Mail& mail = player.mails.emplace_back();
    mail.id = ++world.state.lastId;
    mail.title = letter.title;
    mail.content = letter.content;
    mail.typeIdentifier = letter.typeIdentifier;
    // The same item listed twice adds up: 3 and 2 of one code become a single entry of 5.
    for (const Amount& amount : letter.attachment) mail.attachment[amount.itemCode] += amount.quantity;
    mail.createdAt = world.Now();
    mail.expiresAt = mail.createdAt + MailLasts;
    world.Tell(player, "MAIL_NEW", {{"mailIds", json::array{mail.id}}});
    return mail.id;
}

void DeliverMails(World& world, Player& player) {
    for (const Row& row : world.tables.Rows("StoryMails")) {
        const std::string type = row.Text("TypeIdentifier"), story = row.Text("Story");
        const auto isOver = [&](const Chain& chain) { return chain.completed && chain.id == story; };
        // A row is passed over if it was sent before, if the world level or main task is not far
        // enough, or if it names a story the player has not completed. A row without a story skips
        // that last condition.
        if (std::ranges::count(player.mailsHad, type) > 0 || player.worldLevel < row.Integer("WorldLevel") ||
            MainTaskOrder(world, player) <
                (row.Integer("AfterMainLine") != 0 ? AfterMainLine : row.Integer("MainTask")) ||
            (!story.empty() && std::ranges::none_of(player.chains, isOver)))
            continue;
        // What was sent is remembered apart from the letters themselves, so deleting a letter or
        // letting it lapse does not bring it back.
        player.mailsHad.push_back(type);
        const auto words = [&](const std::string& column) {
            return InAllLanguages(row.Text(column), row.Text(column + "Traditional"), row.Text(column + "English"));
        };
        SendMail(world, player, {words("Title"), words("Content"), type, row.Amounts("Attachment")});
    }
}

}  // namespace localserver
