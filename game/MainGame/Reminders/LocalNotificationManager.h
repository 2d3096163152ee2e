#pragma once
#include <cstdint>
#include <optional>
#include <string>

#include "MainGame/MainGame.h"
#include "core/OwnTask.h"

namespace MainGame {

struct UserDataChangedSignal;

// Reminds the player of the life timer: every evening, and when two hours and one hour are left. Outside the game the
// device does it, inside a tip does. It begins once the main line has explained capsules.
class LocalNotificationManager : public Object {
public:
    static constexpr int DailyReminderHour = 21;
    static constexpr int Life2hThresholdSeconds = 7200, Life1hThresholdSeconds = 3600;
    static constexpr int DailyNotificationId = 2001, Life2hNotificationId = 2002, Life1hNotificationId = 2003,
                         DebugNotificationId = 2999;
    static constexpr const char *ChannelId = "life_reminder", *NotificationTitle = "QUARN";
    static constexpr const char* UnlockTaskCode = "main_0016";
    static constexpr int UnlockTaskSortOrder = 16;
    static constexpr double EvaluateIntervalSeconds = 30;

    static LocalNotificationManager& Current();
    LocalNotificationManager();

    void InitializeForSession();
    void ResetForLogout();  // takes back all that is scheduled
    void DebugSchedulePush(double seconds, std::string message);

private:
    // Instants are UTC milliseconds.
    struct LifeSnapshot {
        int64_t remainingSeconds, takenAt;
        bool outdatesProfile = false;  // a capsule tells the seconds, but not the new date
    };
    struct DebugPush {
        int64_t fireTime;
        std::string message;
    };
    struct Session {
        bool initialized = false, unlocked = false;
        std::optional<LifeSnapshot> life;
        bool warned1hOnline = false, warned2hOnline = false;
        std::optional<int64_t> dailyTipDueAt;
        std::optional<DebugPush> debugPush;
    };

    bool TryEvaluateUnlock();
    bool MaySchedule() const { return session.unlocked && permissionGranted == true; }
    void EnsurePermission();
    Task RequestPermission();
    void SyncSchedules() const;
    void EnsureDailyNotification() const;
    void RefreshLifeNotifications() const;
    void Translate();

    void OnUserDataChanged(const UserDataChangedSignal& signal);
    void RefreshLifeSnapshot(LifeSnapshot life);
    std::optional<int64_t> TryGetCurrentRemainingSeconds() const;

    Task EvaluateRegularly();
    void Evaluate();
    void EvaluateLifeWarnings();
    void OnResumed();
    Task WatchDebugPush();

    Session session;
    std::optional<bool> permissionGranted;  // asked once in a process
    bool hasFocus = true;
    int64_t lastEvaluatedAt = 0;
    OwnTask evaluating, askingPermission, watchingDebugPush;
};

}  // namespace MainGame
