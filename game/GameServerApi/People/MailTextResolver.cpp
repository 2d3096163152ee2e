/*
 * Picks the text of a mail to show and sorts mails by what is left to do. `Resolve` looks up the
 * client's language and tries the candidates in order, while `MailStateHelper` derives display
 * state and badge from status and attachments.
 */
#include "GameServerApi/People/MailTextResolver.h"

#include <algorithm>

#include "GameServerApi/Account/ServerLanguageMapper.h"
#include "GameServerApi/ServerApiHooks.h"
#include "core/formats/Json.h"

namespace ReZazerove {

std::string MailTextResolver::Resolve(const std::string& raw) {
    const auto& language = ServerApiHooks::Current().clientLanguageCode;
    // Without the hook the language is empty, and the search starts at Chinese.
    return Resolve(raw, language ? language() : "");
}

std::string MailTextResolver::Resolve(const std::string& raw, std::string_view clientLanguageCode) {
    std::string error;
    std::optional<Json> json = ParseJson(raw, error, {.depth = 2});
    const Json::Object* texts = json ? json->AsObject() : nullptr;
    auto isText = [](const auto& member) { return member.second.AsText() || !member.second.HasValue(); };
    // Anything but a filled object of texts and nulls is taken for plain text, so a mail reading
    // "{}" or "123" appears unchanged.
    if (!texts || texts->empty() || !std::ranges::all_of(*texts, isText)) return raw;
    auto textOf = [](const Json& member) { return member.To<std::string>().value_or(""); };
    for (std::string_view language :
         {clientLanguageCode, ServerLanguageMapper::MapToServerLanguageCode(clientLanguageCode),
          std::string_view("zh-CN"), std::string_view("zh")}) {
        // An empty text counts as missing: {"en":"Hi","zh-CN":""} gives "Hi" for a client in
        // French.
        std::string text = language.empty() ? "" : textOf((*json)[language]);
        if (!text.empty()) return text;
    }
    for (const auto& [language, member] : *texts)
        if (std::string text = textOf(member); !text.empty()) return text;
    // Texts were there but all empty, so the raw JSON is not shown.
    return "";
}

bool MailStateHelper::HasAttachment(const MailModel& mail) {
    return !mail.attachment.empty();
}

// Unread wins even without an attachment. A read mail with one is unclaimed; a claimed mail is
// done although its attachments are still listed.
MailDisplayState MailStateHelper::Classify(const MailModel& mail) {
    if (mail.status == MailStatus::Unread) return MailDisplayState::Unread;
    return mail.status == MailStatus::Read && HasAttachment(mail) ? MailDisplayState::ReadUnclaimed
                                                                  : MailDisplayState::Done;
}

bool MailStateHelper::NeedsAttention(const MailModel& mail) {
    return Classify(mail) != MailDisplayState::Done;
}

}  // namespace ReZazerove
