#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "GameServerApi/People/MailModels.h"

namespace ReZazerove {

// The text of a mail in the player's language. The server sends it plain or as a JSON object by language codes; where
// the player's is missing, Chinese comes next and then whatever there is.
namespace MailTextResolver {
std::string Resolve(const std::string& raw);
std::string Resolve(const std::string& raw, std::string_view clientLanguageCode);
}  // namespace MailTextResolver

enum class MailDisplayState : int32_t { Unread = 1, ReadUnclaimed = 2, Done = 3 };
DESCRIBE_ENUM(MailDisplayState, Unread, ReadUnclaimed, Done)

// What a MailModel's status means.
namespace MailStatus {
constexpr int32_t Unread = 0, Read = 1, Claimed = 2;
}

namespace MailStateHelper {
bool HasAttachment(const MailModel& mail);
MailDisplayState Classify(const MailModel& mail);
bool NeedsAttention(const MailModel& mail);  // counts for the badge
}  // namespace MailStateHelper

}  // namespace ReZazerove
