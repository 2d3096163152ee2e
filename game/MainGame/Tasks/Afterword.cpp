/*
 * Gives the player something to do once the main line is over. Afterword::Find picks one
 * suggestion, a text with the anchor that leads to it, and AfterwordReminder points at that anchor
 * in town. The reminder checks the state of the tasks and the screen on each update, while the
 * mail service's change event tells it of the letter.
 */
#include "MainGame/Tasks/Afterword.h"

#include <algorithm>

#include "GameServerApi/People/MailTextResolver.h"
#include "MainGame/Guides/Chains/OnboardingProgressCache.h"
#include "MainGame/Guides/WayReminder.h"
#include "MainGame/Mail/MailService.h"
#include "MainGame/Story/FriendStoryPlayer.h"
#include "MainGame/Story/StoryTriggerConfigService.h"
#include "MainGame/Tasks/TaskManager.h"
#include "ReZazerove/Contracts/PanelType.h"
#include "ReZazerove/Guidance/GuideAnchorRegistry.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Changes.h"
#include "core/formats/Format.h"

namespace MainGame {

bool Afterword::IsThereALetter() {
    return std::ranges::any_of(MailService::Current().Mails(), [](const MailModel& mail) {
        return mail.typeIdentifier == "main_line_done" && mail.status == MailStatus::Unread;
    });
}

// The town says its thanks by mail. After that there are still people to meet.
Afterword Afterword::Find() {
    if (IsThereALetter()) return {GetText("小镇给你写了一封信，在邮件里"), "main.mail_button"};
    const auto meeting = FriendStoryPlayer::Current().TryGetNextFirstMeetScene();
    // Who is still to be met can't be told before the progress has come, so until then the player
    // gets the general text, which has no anchor.
    if (!meeting || !OnboardingProgressCache::Current().Progress) return {GetText("往后的午后，由你自己安排"), ""};
    return {Fill(GetText("{{place}}里还有没见过的人，去打个招呼吧"), {{"place", GetText(meeting->info->triggerScene)}}),
            "main.map_button"};
}

// Points at it once a day: at the letter as soon as it has come, and otherwise when the player does nothing for a
// while.
class AfterwordReminder : public WayReminder {
public:
    AfterwordReminder() { reminder.thresholdSeconds = 10; }
    DESCRIBE(AfterwordReminder, WayReminder)

protected:
    void OnStart() override {
        WayReminder::OnStart();
        // The letter may be there before this subscription, so LookForLetter is also called once
        // directly.
        MailService::Current().OnChanged.Add({this, &AfterwordReminder::LookForLetter});
        LookForLetter();
    }
    void OnUpdate() override {
        const TaskManager& tasks = TaskManager::Current();
        if (tasks.CurrentMainTask()) hadTask = true;
        // A missing task means the end of the main line only when the tasks have arrived; while
        // they are loading or late, the reminder rests.
        if (tasks.CurrentMainTask() || tasks.Where() != Arrival::There) return reminder.Rest();
        if (!Panels::IsPresent(PanelType::TownPanel) || UIManager::Instance()->HasAnyActive(UILayerType::Window) ||
            IsHeBusy())
            return reminder.Rest();
        Lead([] { return FriendStoryPlayer::HasPlayedToday(Name) ? Way() : FindWay(); });
        // The day is used up only when the pointer has really been seen. If the player was busy
        // until he left, it can still come later that day.
        if (reminder.IsSeen() && !FriendStoryPlayer::HasPlayedToday(Name)) FriendStoryPlayer::MarkPlayedToday(Name);
    }

private:
    static constexpr std::string_view Name = "afterword";

    void LookForLetter() {
        // Changes must stand first, so that hasLetter is kept up to date even while hadTask is
        // false. A letter that was waiting at the start thus isn't urgent and shows after 10 idle
        // seconds; one that comes after a task was seen here is. Once it has been read, the
        // urgency goes.
        if (Changes(hasLetter, Afterword::IsThereALetter()) && hadTask) reminder.isUrgent = hasLetter;
    }

    static Way FindWay() {
        const Afterword next = Afterword::Find();
        // The card names the place, and the map is right below it.
        const bool isToMap = next.anchorId == "main.map_button";
        return {GuideAnchorRegistry::TryGet(next.anchorId), isToMap ? GetText("guidance_hint_open_panel") : next.text};
    }

    bool hadTask = false, hasLetter = false;
};

REGISTER(AfterwordReminder)

}  // namespace MainGame
