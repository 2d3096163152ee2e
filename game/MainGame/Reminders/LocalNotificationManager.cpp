/*
 * Keeps two sets of reminders about the life timer: notifications booked on the device and tips
 * shown in the game. A session starts with the life known from the profile, and from then on
 * changes of user data and a regular evaluation keep both up to date. Nothing regular is booked
 * until the unlocking task is done and the permission granted, while tips need the task and the
 * focus. Logging out clears the session but keeps the answer about the permission, which belongs
 * to the process.
 */
#include "MainGame/Reminders/LocalNotificationManager.h"

#include <algorithm>

#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Reminders/ReminderPresenter.h"
#include "MainGame/Tasks/TaskDataService.h"
#include "ReZazeroveUI/Localization/LocalizationSignals.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ServerConnection/Requests/ServerClock.h"
#include "core/Application.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/Now.h"
#include "core/formats/Format.h"
#include "core/formats/Time.h"
#include "device/Device.h"

namespace MainGame {
namespace {

using Manager = LocalNotificationManager;
constexpr int64_t Second = 1000, Hour = 3600 * Second;

std::string DailyMessage() {
    return GetText("记得查看目前的生命剩余时间，别让生命值在不知不觉中归零.");
}
std::string Life2hWarning() {
    return GetText("【生命系统警告】生命值剩余 2 小时。生命维度即将进入危险状态，请立即补充红色胶囊。");
}
std::string Life1hWarning() {
    return GetText("【生命系统警告】生命值剩余 1 小时。生命维度即将进入危险状态，请立即补充红色胶囊。");
}

std::string OnTheWall(int64_t instant, std::string_view pattern) {
    return DateTime::At(instant, TimeZone::Local).Format(pattern);
}

// On the local day of that instant.
int64_t ReminderTimeOf(int64_t instant) {
    // Goes through the local calendar, so the result is 21:00 on the wall whatever the offset of
    // that day. It may lie before the instant: 22:30 gives 21:00 of the same day.
    const DateTime today = DateTime::At(instant, TimeZone::Local);
    return DateTime{today.year, today.month, today.day, Manager::DailyReminderHour}.UtcMilliseconds(TimeZone::Local);
}

// Callers give the id, the text and the time; what the notifications share is filled in here.
void Schedule(Notification notification) {
    notification.title = Manager::NotificationTitle;
    notification.channel = Manager::ChannelId;
    notification.channelName = GetText("生命提醒");
    notification.channelDescription = GetText("生命剩余时间与每日提醒");
    Device::Current().Schedule(notification);
}

// With 9000 s left, the two-hour warning is due in 1800 s and the one-hour warning in 5400 s. With
// 5000 s left the first is cancelled, as its moment has passed, and the second is due in 1400 s.
void ScheduleWarning(int id, std::string text, int threshold, int64_t remaining) {
    if (threshold >= remaining) return Device::Current().CancelNotification(id);
    const int64_t at = UtcNow() + (remaining - threshold) * Second;
    Schedule({.id = id, .text = std::move(text), .utcMilliseconds = at});
    Log::Info("[LocalNotificationManager] 已重置生命告警预约（阈值 {}s）：剩余 {}s → {}", threshold, remaining,
              OnTheWall(at, "yyyy-MM-dd HH:mm:ss"));
}

// Without a task list the answer is no, and the regular evaluation asks again. The task's own
// status decides if it is in the list; the sort order serves when it is not. Comparing with
// InProgress relies on the order of the enum.
bool IsUnlockTaskDone() {
    const TaskDataService& tasks = TaskDataService::Current();
    const GameTaskListResultModel* list = tasks.TryGetSnapshot();
    if (!list) return false;
    const auto found = std::ranges::find(list->mainTasks, Manager::UnlockTaskCode, &GameTaskItemModel::taskCode);
    return found != list->mainTasks.end() ? found->status > TaskStatus::InProgress
                                          : tasks.IsMainTaskCompletedBySortOrder(Manager::UnlockTaskSortOrder);
}

}  // namespace

LocalNotificationManager& LocalNotificationManager::Current() {
    return Application::Current().Service<LocalNotificationManager>();
}

LocalNotificationManager::LocalNotificationManager() {
    Application& application = Application::Current();
    SignalBus::Subscribe(this, &LocalNotificationManager::OnUserDataChanged);
    SignalBus::Subscribe<LocalizationLanguageChangedSignal>({this, [this](const auto&) { Translate(); }});
    application.focusChanged.Add({this, [this](bool value) { hasFocus = value; }});
    application.suspended.Add({this, [this] { lastEvaluatedAt = UtcNow(); }});
    application.resumed.Add({this, &LocalNotificationManager::OnResumed});
}

// ---- The session

void LocalNotificationManager::InitializeForSession() {
    // A second call must stop here, or it would start the evaluation over. Logging out clears the
    // flag with the rest of the session.
    if (!First(session.initialized)) return Log::Info("[LocalNotificationManager] 会话已初始化，本次调用跳过（幂等）");
    // Counting from now means that a login at 21:30 does not bring up the tip of 21:00.
    lastEvaluatedAt = UtcNow();
    if (const UserData* profile = UserDataService::Current().Profile())
        RefreshLifeSnapshot({profile->LifeRemainingSeconds, UtcNow()});
    // Comes after the life is set, so that an unlock found here can book the life warnings at
    // once.
    TryEvaluateUnlock();
    evaluating = Application::Current().Start(EvaluateRegularly());
    Log::Info(Format("[LocalNotificationManager] 会话初始化完成：unlocked={0}, hasLife={1}, 设备通知可用={2}",
                     session.unlocked, session.life.has_value(),
                     Device::Current().NotificationPermission() != Permission::Denied));
}

// The debug watcher holds a reference into the session, which stays valid because the session is
// assigned in place.
void LocalNotificationManager::ResetForLogout() {
    for (int id : {DailyNotificationId, Life2hNotificationId, Life1hNotificationId, DebugNotificationId})
        Device::Current().CancelNotification(id);
    evaluating.Stop();
    watchingDebugPush.Stop();
    session = {};
    Log::Info("[LocalNotificationManager] 登出重置完成（设备预约已撤销，会话态已清空）");
}

// Tells whether reminders are unlocked; the steps below run once in a session, on the change from
// locked to unlocked.
bool LocalNotificationManager::TryEvaluateUnlock() {
    if (session.unlocked || !IsUnlockTaskDone()) return session.unlocked;
    session.unlocked = true;
    Log::Info("[LocalNotificationManager] 功能已开启：主线任务 {}（sortOrder={}）已完成", UnlockTaskCode,
              UnlockTaskSortOrder);
    // Asks whether there is an answer, not whether it was yes. After a refusal SyncSchedules is
    // called too, but MaySchedule stops it.
    permissionGranted ? SyncSchedules() : EnsurePermission();
    return true;
}

// ---- On the device

void LocalNotificationManager::EnsurePermission() {
    if (!permissionGranted && !askingPermission.Running())
        askingPermission = Application::Current().Start(RequestPermission());
}

// The unlock usually precedes the answer, so what could not be booked then is booked here. The
// same goes for a debug push that was registered while the question was open.
Task LocalNotificationManager::RequestPermission() {
    Device::Current().AskForNotifications();
    co_await Until([] { return Device::Current().NotificationPermission() != Permission::Asking; });
    permissionGranted = Device::Current().NotificationPermission() == Permission::Granted;
    Log::Info("[LocalNotificationManager] 设备通知权限: {}", *permissionGranted ? "已授予" : "未授予");
    SyncSchedules();
    if (const auto& debug = session.debugPush; debug && *permissionGranted)
        Schedule({.id = DebugNotificationId, .text = debug->message, .utcMilliseconds = debug->fireTime});
}

void LocalNotificationManager::SyncSchedules() const {
    EnsureDailyNotification();
    RefreshLifeNotifications();
}

void LocalNotificationManager::EnsureDailyNotification() const {
    // One already booked is left alone, since it repeats daily by itself.
    if (!MaySchedule() || Device::Current().Scheduled(DailyNotificationId)) return;
    // At 22:00 today's 21:00 is past. Twelve hours after it is 9:00 tomorrow, and the reminder
    // time of that day is 21:00 tomorrow.
    int64_t next = ReminderTimeOf(UtcNow());
    if (next <= UtcNow()) next = ReminderTimeOf(next + 12 * Hour);  // not every day has 24 of them
    Schedule({.id = DailyNotificationId, .text = DailyMessage(), .utcMilliseconds = next, .daily = true});
    Log::Info("[LocalNotificationManager] 已设置每日 21:00 设备通知（下次 {}）", OnTheWall(next, "yyyy-MM-dd HH:mm"));
}

// While the life is unknown, the warnings on the device stay as they are.
void LocalNotificationManager::RefreshLifeNotifications() const {
    const std::optional<int64_t> remaining = TryGetCurrentRemainingSeconds();
    if (!MaySchedule() || !remaining) return;
    ScheduleWarning(Life2hNotificationId, Life2hWarning(), Life2hThresholdSeconds, *remaining);
    ScheduleWarning(Life1hNotificationId, Life1hWarning(), Life1hThresholdSeconds, *remaining);
}

// The device keeps the words that it was given, the evening's for ever.
void LocalNotificationManager::Translate() {
    if (!MaySchedule()) return;
    // Without this, EnsureDailyNotification would find the old one still booked and leave its old
    // words in place.
    Device::Current().CancelNotification(DailyNotificationId);
    SyncSchedules();
}

// ---- The life that is left

void LocalNotificationManager::OnUserDataChanged(const UserDataChangedSignal& signal) {
    // A Life change marks the profile's expiry date as outdated. The next Full change makes a
    // snapshot without that mark, so the date counts again.
    if (signal.Snapshot && (signal.Kind == UserDataChangeKind::Full || signal.Kind == UserDataChangeKind::Life))
        RefreshLifeSnapshot({signal.Snapshot->LifeRemainingSeconds, UtcNow(), signal.Kind == UserDataChangeKind::Life});
}

// The snapshot must be stored first, as both calls below work out the remaining time from it.
void LocalNotificationManager::RefreshLifeSnapshot(LifeSnapshot life) {
    session.life = life;
    RefreshLifeNotifications();
    EvaluateLifeWarnings();
}

// Prefers the profile's expiry date, measured by the server's clock. If it is missing, unreadable
// or outdated, the seconds of the last snapshot are counted down instead. The date is rounded up,
// so 500 ms left are still 1 s; 100 s noted 2500 ms ago are 98 s.
std::optional<int64_t> LocalNotificationManager::TryGetCurrentRemainingSeconds() const {
    const UserData* profile = UserDataService::Current().Profile();
    const bool hasDate = profile && !(session.life && session.life->outdatesProfile);
    if (const auto end = hasDate ? ParseInstant(profile->LifeExpireAt, TimeZone::Utc) : std::nullopt)
        return (ServerClock::Current().MillisecondsUntil(*end) + Second - 1) / Second;
    if (!session.life) return std::nullopt;
    return std::max<int64_t>(session.life->remainingSeconds - (UtcNow() - session.life->takenAt) / Second, 0);
}

// ---- In the game

Task LocalNotificationManager::EvaluateRegularly() {
    for (;;) {
        co_await Seconds(EvaluateIntervalSeconds, Clock::Unscaled);
        Evaluate();
    }
}

void LocalNotificationManager::Evaluate() {
    // The mark moves on even while locked, so an unlock at 21:10 does not bring up the tip of
    // 21:00.
    const int64_t now = UtcNow(), before = std::exchange(lastEvaluatedAt, now);
    if (!TryEvaluateUnlock()) return;
    const int64_t reminderTime = ReminderTimeOf(now);
    std::optional<int64_t>& due = session.dailyTipDueAt;
    // Due if 21:00 lies after the last evaluation and not after this one, as between 20:59:50 and
    // 21:00:20.
    if (hasFocus && before < reminderTime && reminderTime <= now) due = reminderTime;
    // A tip that cannot be shown stays due and is tried again at the next evaluation. On another
    // day the reminder time differs, and the old tip is dropped without being shown.
    if (due && (due != reminderTime || (hasFocus && ShowOnlineTip(DailyMessage())))) due.reset();
    EvaluateLifeWarnings();
}

// A flag is set once its tip has been shown, so a failed attempt is repeated later. At 7000 s the
// two-hour tip comes, at 3500 s the other. Back from 3000 s to 5000 s, the one-hour tip can come
// again but not the two-hour tip, which needs more than 7200 s in between. Unknown life counts as
// 0 and ends here.
void LocalNotificationManager::EvaluateLifeWarnings() {
    const int64_t remaining = TryGetCurrentRemainingSeconds().value_or(0);
    if (!session.unlocked || !hasFocus || remaining < 1) return;
    if (remaining > Life1hThresholdSeconds) {
        session.warned1hOnline = false;
        session.warned2hOnline =
            remaining <= Life2hThresholdSeconds && (session.warned2hOnline || ShowOnlineTip(Life2hWarning()));
    } else {
        session.warned1hOnline = session.warned1hOnline || ShowOnlineTip(Life1hWarning());
        session.warned2hOnline = true;  // it is too late for that one
    }
}

// What fell due while the game was away has been the device's business.
void LocalNotificationManager::OnResumed() {
    // Away from 20:50 to 21:10, the mark becomes 21:10, so the next evaluation does not see 21:00
    // being crossed.
    lastEvaluatedAt = UtcNow();
    EnsureDailyNotification();
    // Without the permission the push is kept, and the watcher shows it in the game.
    if (!session.debugPush || UtcNow() < session.debugPush->fireTime || permissionGranted != true) return;
    session.debugPush.reset();
    Log::Info("[LocalNotificationManager] 调试推送已到点且不在前台，交由设备本地通知送达（回前台不补弹）");
}

// ---- For developers

void LocalNotificationManager::DebugSchedulePush(double seconds, std::string message) {
    const int64_t at = UtcNow() + std::llround(seconds * Second);
    session.debugPush = {at, message};
    // Booked even before the permission is known; RequestPermission books it again once it is
    // granted.
    Schedule({.id = DebugNotificationId, .text = message, .utcMilliseconds = at});
    EnsurePermission();
    Log::Info("[LocalNotificationManager] 调试推送已注册：{}s 后（{}）'{}'", seconds, OnTheWall(at, "HH:mm:ss"),
              message);
    // A running watcher reads the session's push anew each frame, so it also takes up one that
    // replaces another.
    if (!watchingDebugPush.Running()) watchingDebugPush = Application::Current().Start(WatchDebugPush());
}

Task LocalNotificationManager::WatchDebugPush() {
    std::optional<DebugPush>& push = session.debugPush;
    while (push) {
        co_await NextFrame();
        // A logout or OnResumed may have emptied the push during the wait, so it is checked again
        // before use.
        if (!push || UtcNow() < push->fireTime) continue;
        // If the tip cannot be shown, or the game has neither focus nor permission, the push stays
        // and is tried again in the next frame.
        if (hasFocus && ShowOnlineTip(push->message)) {
            push.reset();
            Device::Current().CancelNotification(DebugNotificationId);
            Log::Info("[LocalNotificationManager] 调试推送已在前台弹出通用提示面板（设备预约已撤销）");
        } else if (!hasFocus && permissionGranted == true) {
            push.reset();
            Log::Info("[LocalNotificationManager] 调试推送已到点且不在前台，交由设备本地通知送达");
        }
    }
}

}  // namespace MainGame
