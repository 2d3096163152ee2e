/*
 * Picks the text of a mail to show and decides how the mail counts in the list. Plain text passes
 * through unchanged, while a JSON object of texts is searched by language.
 */
#include "GameServerApi/MailTextResolver.h"

#include "GameServerApi/ServerApiHooks.h"
#include "GameServerApi/ServerLanguageMapper.h"
#include "core/Json.h"

namespace ReZazerove {

std::string MailTextResolver::Resolve(const std::string& raw) {
    const auto& language = ServerApiHooks::Current().clientLanguageCode;
    return Resolve(raw, language ? language() : "");
}

// Empty texts are skipped like missing ones: {"en":"","zh":"你好"} gives 你好 for "en". Text that is
// not such an object, and an empty object, come back as they are.
std::string MailTextResolver::Resolve(const std::string& raw, std::string_view clientLanguageCode) {
    OrderedMap<std::string> texts;
    std::string error;
    if (!ReadJsonText(raw, texts, error) || texts.empty()) return raw;
    for (std::string_view language :
         {clientLanguageCode, ServerLanguageMapper::MapToServerLanguageCode(clientLanguageCode),
          std::string_view("zh-CN"), std::string_view("zh")}) {
        const std::string* text = language.empty() ? nullptr : texts.Find(language);
        if (text && !text->empty()) return *text;
    }
    // None of the preferred languages has a text, so any non-empty one is better than nothing.
    for (const auto& [language, text] : texts)
        if (!text.empty()) return text;
    return "";
}

bool MailStateHelper::HasAttachment(const MailModel& mail) {
    return !mail.attachment.empty();
}

// Unread wins even when there is an attachment. Status 1 without one is Done, as is 2.
MailDisplayState MailStateHelper::Classify(const MailModel& mail) {
    if (mail.status == 0) return MailDisplayState::Unread;
    return mail.status == 1 && HasAttachment(mail) ? MailDisplayState::ReadUnclaimed : MailDisplayState::Done;
}

bool MailStateHelper::NeedsAttention(const MailModel& mail) {
    return Classify(mail) != MailDisplayState::Done;
}

}  // namespace ReZazerove
