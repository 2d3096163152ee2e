/*
 * Settles the energy when the application resumes after a suspension, at most once in
 * MinResyncIntervalSeconds; the listening begins with the constructor.
 */
#include "MainGame/Energy/EnergyForegroundResync.h"

#include "ReZazerove/Contracts/Energy.h"
#include "core/Application.h"
#include "core/Log.h"

namespace MainGame {

EnergyForegroundResync& EnergyForegroundResync::EnsureCreated() {
    return Application::Current().Service<EnergyForegroundResync>();
}

EnergyForegroundResync::EnergyForegroundResync() {
    Application::Current().suspended.Add({this, [this] { wasBackgrounded = true; }});
    Application::Current().resumed.Add({this, &EnergyForegroundResync::OnResumed});
}

void EnergyForegroundResync::OnResumed() {
    // The exchange clears the mark, so a resume without a new suspension asks for nothing.
    if (std::exchange(wasBackgrounded, false)) Resync("回到前台");
}

void EnergyForegroundResync::Resync(std::string_view reason) {
    const double now = Application::Current().clocks.RealNow();
    if (now - lastResyncAt < MinResyncIntervalSeconds)
        return Log::Info("[EnergyForegroundResync] {}：距上次重同步不足 {} 秒，跳过。", reason,
                         MinResyncIntervalSeconds);
    // Stamped before the outcome is known, so a failed settle holds back the next one too.
    lastResyncAt = now;
    Log::Info("[EnergyForegroundResync] {}，重新同步体力（新同步 ID）。", reason);
    EnergyServiceAccessor::Settle();
}

}  // namespace MainGame
