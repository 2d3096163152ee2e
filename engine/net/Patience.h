#pragma once
#include <algorithm>
#include <optional>
#include <utility>

namespace engine {

// For how long `Fetch` waits for one answer. Asked once a frame:
//
//     Wait ─── nothing new for a while ───► Doubt, once ─── the limit ───► GiveUp
//
// The limit is in real time, but a phone that wakes up finds its answer, not a time-out: what has come in its sleep is
// still to be read.
class Patience {
public:
    enum class Next { Wait, Doubt, GiveUp };

    // `limit` 0 is for a download, which has none, and once begun goes on where it stops. `usual` is what answers take:
    // a slow server must not be asked everything twice.
    Patience(double limit, double usual) : limit(limit), longestSilence(std::max(4.0, 2 * usual)) {}

    // `seconds` since it was sent, and for how many of them the phone was `awake`.
    Next Look(double seconds, double awake, bool hasNews) {
        if (hasNews) heardAt = seconds;
        silence = seconds - heardAt.value_or(0);
        const bool isDownload = limit == 0, goesOn = isDownload && heardAt;
        if (silence >= longestSilence && !goesOn && !std::exchange(hasDoubted, true)) return Next::Doubt;
        if (isDownload || seconds < limit) return Next::Wait;
        const bool hasSlept = awake < limit - SecondsToWakeUp;
        if (!end) end = hasSlept ? awake + SecondsToWakeUp : awake;
        return awake < *end ? Next::Wait : Next::GiveUp;
    }

    // Whoever gives up then has not heard anything for so long that the connection is to blame.
    bool WasSilent() const { return silence >= std::min(longestSilence, limit); }

private:
    static constexpr double SecondsToWakeUp = 1;

    double limit, longestSilence, silence = 0;
    bool hasDoubted = false;
    std::optional<double> heardAt, end;  // the latter in seconds awake
};

}  // namespace engine
