/*
 * Builds the JSON envelope of texts for the game and decides how to answer a text that came in.
 * AnswerFrame checks size, then rate, then content, and leaves the wording to Frame. Frame
 * advances the push counter in the world's state, so a refusal uses up a number just as a pong
 * does.
 */
#include "localserver/wire/Pushes.h"

namespace localserver {

namespace {

constexpr std::size_t LargestText = 1024;
constexpr int MostTexts = 20;

// Broken JSON, a value that is no object and an object without a type all leave the pointer null
// and count as no heartbeat.
bool IsHeartbeat(std::string_view text) {
    boost::system::error_code failure;
    const json::value frame = json::parse(json::string_view(text.data(), text.size()), failure);
    const auto* type = !failure && frame.is_object() ? frame.get_object().if_contains("type") : nullptr;
    return type && *type == "heartbeat";
}

}  // namespace

std::string Frame(World& world, std::string_view action, json::object data, std::string_view messageCode) {
    json::value message = "";
    // Boost.JSON makes an object of this list because each inner pair begins with a string.
    if (!messageCode.empty()) message = {{"messageCode", messageCode}, {"messageArgs", json::array()}};
    const std::string id = Secret();
    return json::serialize(json::object{{"action", action},
                                        {"success", messageCode.empty()},
                                        {"message", std::move(message)},
                                        {"correlationId", id},
                                        {"headers", {{"eventId", id}, {"serverSeq", ++world.state.lastPush}}},
                                        {"data", std::move(data)},
                                        {"timestamp", world.Now() * 1000}});
}

std::string AnswerFrame(World& world, std::string_view text, int recently) {
    const auto reject = [&](const char* code, const char* message) {
        return Frame(world, "CLIENT_MESSAGE_REJECTED", {{"code", code}}, message);
    };
    // Size is checked before any parsing: 1024 bytes pass, 1025 do not.
    if (text.size() > LargestText) return reject("WS_PAYLOAD_TOO_LARGE", "PushMessages.TOO_LARGE");
    // The 20th recent text is still examined, the 21st is refused.
    if (recently > MostTexts) return reject("WS_RATE_LIMITED", "PushMessages.TOO_MANY");
    if (!IsHeartbeat(text)) return reject("WS_UNSUPPORTED_MESSAGE", "PushMessages.UNSUPPORTED");
    return Frame(world, "HEARTBEAT_PONG", {});
}

}  // namespace localserver
