/*
 * Puts the story of the connection into log text. Warnings and errors go to the platform debug log
 * under one shared category, a close code becomes a single line with its name and reading, and a
 * control action is looked up in a fixed table. Nothing here keeps state, so calls may come in any
 * order.
 */
#include "ServerConnection/Pushes/LongConnectionTrace.h"

#include <algorithm>

#include "ReZazerove/Tools/DebugLogger.h"
#include "core/formats/Format.h"

namespace ReZazerove::LongConnectionTrace {

namespace {
// The flag is true just for the two rows whose advice says that the heartbeat pauses until a
// reconnect. CLIENT_MESSAGE_WARNING stays false although its text also speaks of a violation, so
// set the flag by hand for a new row.
constexpr ControlFrame ControlFrames[] = {
    {"AUTH_ERROR", false, "鉴权失败",
     "｜随后会被断链（close 1008）并触发重连；若持续出现请检查握手 Authorization 头（是否缺 Bearer 前缀 / token "
     "是否过期）"},
    {"CLIENT_MESSAGE_REJECTED", true, "上行被拒",
     "（data.code 可能是 WS_UNSUPPORTED_MESSAGE / WS_PAYLOAD_TOO_LARGE / WS_RATE_LIMITED / WS_CLIENT_BANNED）→ "
     "已暂停心跳直到重连；请对照上一条 WS ↑ 帧内容"},
    {"MESSAGE_VIOLATION", true, "违规计数 +1，累计 3 次将封禁 60 秒", "→ 已暂停心跳直到重连"},
    {"CLIENT_MESSAGE_WARNING", false, "上行违规警告", "｜对照上一条 WS ↑ 帧内容，即为服务端认为不合法的那一帧"},
};
}  // namespace

// Matches the exact spelling, case included. The result points into the static table: it stays
// valid for the whole run and must not be deleted.
const ControlFrame* ControlFrame::Find(std::string_view action) {
    const auto found = std::ranges::find(ControlFrames, action, &ControlFrame::action);
    return found == std::end(ControlFrames) ? nullptr : found;
}

void Warn(const std::string& text) {
    NewPlatformDebugLog::Warn(NewPlatformDebugLog::CatWs, text);
}
void Error(const std::string& text) {
    NewPlatformDebugLog::Error(NewPlatformDebugLog::CatWs, text);
}

std::string DescribeClose(int code, std::string_view reason) {
    struct Meaning {
        int code;
        const char *name, *interpretation;
    };
    static constexpr Meaning Meanings[] = {
        {1000, "NormalClosure", "1000 正常关闭"},
        {1001, "EndpointUnavailable", "1001 端点离开（服务端重启/关服）"},
        {1002, "ProtocolError", "1002 协议错误（上行帧格式不被接受）"},
        {1003, "InvalidMessageType", "1003 消息类型不被接受"},
        {1005, "Empty", "1005 未提供状态码"},
        {1006, "1006", "1006 异常断开（无关闭握手）"},
        {1007, "InvalidPayloadData", "1007 载荷格式非法"},
        {1008, "PolicyViolation", "1008 策略违规（鉴权失败/消息违规常落此类）"},
        {1009, "MessageTooBig", "1009 消息过大"},
        {1010, "MandatoryExtension", "1010 需要扩展协商"},
        {1011, "InternalServerError", "1011 服务端内部错误"},
    };
    const auto known = std::ranges::find(Meanings, code, &Meaning::code);
    const bool isKnown = known != std::end(Meanings);
    // `known` may be the end of the table, so it is read behind `isKnown` alone. Code 4000, which
    // has no row, is named by its own digits and gives "code=4000(4000) … interpretation=4000
    // 未知关闭码".
    return Format("code={0}({1}) reason={2} interpretation={3}", code, isKnown ? known->name : std::to_string(code),
                  NewPlatformDebugLog::Or(reason, "<null>"),
                  isKnown ? known->interpretation : Format("{0} 未知关闭码", code));
}

}  // namespace ReZazerove::LongConnectionTrace
