/*
 * Decides whether a task's own way would lead nowhere yet, and which guidance to follow first.
 * Each finder looks at the team, the bag or the mail as they are now and returns nothing if the
 * task can go its own way. The scene of a task is worked out here as well, apart from the detours.
 */
#include "MainGame/Guides/Hand/Detours.h"

#include "GameServerApi/Career/TaskModels.h"
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Friends/FriendDataCache.h"
#include "MainGame/Guides/Chains/ItemGuideControllers.h"
#include "MainGame/Guides/Hand/Guidance.h"
#include "MainGame/Map/SceneDataService.h"
#include "MainGame/Story/FriendStoryPlayer.h"
#include "MainGame/Story/StoryTriggerConfigService.h"
#include "MainGame/Team/TeamPanel.h"

namespace MainGame {
namespace {

using Request = GuidanceRunner::Request;

Request By(const std::string& guidance) {
    return {.task = ConfigRegistry::Get<GuidanceTaskSO>("TaskGuide/" + guidance)};
}

bool Counts(const GameTaskItemModel& task, std::string_view event) {
    return std::ranges::count(task.triggerEventTypes, event) > 0;
}

// He is not in the team until he has an area, and a way that leads to him there would end at nobody.
std::optional<Request> ToCustomerWithoutArea(const GameTaskItemModel& task) {
    // Without a friend's code any customer will do, and then one whom TeamPanel can pick is enough
    // to need no detour.
    const bool isForAnybody = task.triggerFriendCode.empty();
    const bool endsAtCustomer = Counts(task, "evt.metric.customer_trust") || Counts(task, "evt.downline.made");
    if (!endsAtCustomer || (isForAnybody && TeamPanel::TryPickTrustUnfilledCustomer())) return std::nullopt;
    for (const FriendViewData& one : FriendDataCache::Current().GetAll()) {
        if (!isForAnybody && one.friendId != task.triggerFriendCode) continue;
        if (one.status != RelationStatus::Customer || one.zone != RelationZone::None) continue;
        Request request = By("customer");
        // The friend found is named in the request, so that even a task for anybody leads to this
        // one.
        request.eventData = Json::Of({{"triggerFriendCode", one.friendId}});
        return request;
    }
    return std::nullopt;
}

std::optional<Request> ToCapsule(const GameTaskItemModel& task) {
    using Capsule = CapsuleGuideChainController;
    const BagDataService& bag = BagDataService::Current();
    // With a capsule in the bag the task can be done at once.
    if (!Counts(task, "evt.capsule.used") || bag.HasItem(Capsule::CapsuleItemCode)) return std::nullopt;
    // From the nearest remedy to the farthest: a ticket in hand is exchanged, one in the mail is
    // fetched, and failing both the shop is left.
    if (bag.HasItem(Capsule::TicketItemCode)) return By("capsule_exchange");
    const auto mail = MailboxErrand::ResolveTargetMailState(Capsule::TicketMailType);
    return By(mail == MailboxErrand::TargetMailState::Claimable ? "capsule_ticket" : "capsule_shop");
}

}  // namespace

std::optional<Request> FindDetour(const GameTaskItemModel& task) {
    // The first finder with an answer wins; the others are not asked.
    for (const auto find : {ToCustomerWithoutArea, ToCapsule})
        if (const std::optional<Request> detour = find(task)) return detour;
    return std::nullopt;
}

std::string SceneOf(const GameTaskItemModel& task) {
    // Comes before the task's own scene code, which is not looked at for such a task, even if no
    // meeting is left.
    if (Counts(task, "evt.friend.made")) {
        const auto meeting = FriendStoryPlayer::Current().TryGetNextFirstMeetScene();
        return meeting ? meeting->info->triggerScene : "";
    }
    const SceneDataEntry* scene =
        task.triggerSceneCode.empty() ? nullptr : SceneDataService::Current().TryGetBySceneCode(task.triggerSceneCode);
    return scene ? scene->sceneName : "";
}

}  // namespace MainGame
