#pragma once
#include <deque>
#include <string_view>

namespace ReZazerove {

// What one connection may say. The server counts offences and bans for them, so what it would refuse never leaves.
class SendGuard {
public:
    // Counts a frame that may be sent. For one that may not, the trace says why, and calls it `kind`.
    bool MaySend(std::string_view payload, std::string_view kind);
    void Suspend() { isSuspendedByServer = true; }

private:
    bool isSuspendedByServer = false;
    std::deque<double> recentSendTimes;  // real time
};

}  // namespace ReZazerove
