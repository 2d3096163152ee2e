/*
 * Decides before each send whether a frame may leave, and logs the reason when it may not. The
 * checks run in a fixed order: suspension, size, then the rate within a sliding window. There is
 * no way to lift a suspension, so a new connection needs a new guard.
 */
#include "ServerConnection/Pushes/SendGuard.h"

#include "ReZazerove/Engine.h"
#include "ServerConnection/Pushes/LongConnectionTrace.h"
#include "core/Application.h"
#include "core/formats/Format.h"

namespace ReZazerove {

using namespace LongConnectionTrace;

constexpr size_t MaxTextFrameBytes = 1024;
constexpr double RateLimitWindowSeconds = 10;
constexpr size_t RateLimitMaxFramesPerWindow = 20;

bool SendGuard::MaySend(std::string_view payload, std::string_view kind) {
    if (isSuspendedByServer) {
        Warn(Format("WS ↑ {0}已跳过：服务端判定上行违规，暂停发送直到重连（避免继续累计违规导致封禁 60 秒）", kind));
        return false;
    }
    // Counts bytes, not characters, so Chinese text in UTF-8 fills it sooner. Exactly 1024 bytes
    // still pass.
    if (payload.size() > MaxTextFrameBytes) {
        Error(Format("WS ↑ {0}已丢弃：帧 {1} 字节 > 服务端上限 {2} 字节（会被判 WS_PAYLOAD_TOO_LARGE 并计违规）", kind,
                     payload.size(), MaxTextFrameBytes));
        return false;
    }
    const double now = Application::Current().clocks.RealNow();
    // Times are added in order, so the oldest is in front. A frame sent exactly 10 seconds ago
    // still counts.
    while (!recentSendTimes.empty() && now - recentSendTimes.front() > RateLimitWindowSeconds)
        recentSendTimes.pop_front();
    if (recentSendTimes.size() >= RateLimitMaxFramesPerWindow) {
        Error(Format(
            "WS ↑ {0}已丢弃：{1:F0} 秒内已发送 {2} 条，达到服务端限流上限 {3} 条（继续发送会被判 WS_RATE_LIMITED）",
            kind, RateLimitWindowSeconds, recentSendTimes.size(), RateLimitMaxFramesPerWindow));
        return false;
    }
    // Reached by permitted frames alone; refused ones take no place in the window. With 20 in it,
    // the next is refused until the oldest expires.
    recentSendTimes.push_back(now);
    return true;
}

}  // namespace ReZazerove
