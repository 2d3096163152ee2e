/*
 * Lists what the game's caches believe beside what the server's account holds, and reports each
 * entry where the two texts differ. Building Books fills both columns from one copy of the
 * account; the derived values are added while the server lends its world and player, and only then
 * are the differences read. A part whose cache was never loaded is left out, since its emptiness
 * would look like a loss. Stale caches are refreshed by a separate call, which belongs before the
 * comparison.
 */
#include <cmath>
#include <map>

#include "DessertShop/DessertShopDataService.h"
#include "MainGame/Achievements/AchievementDataService.h"
#include "MainGame/Archive/ArchivesDataService.h"
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Chat/DailyChatService.h"
#include "MainGame/Draw/GateOfOpportunityDataService.h"
#include "MainGame/Equipment/EquipDataCache.h"
#include "MainGame/Fashion/FashionDataCache.h"
#include "MainGame/Friends/FriendDataService.h"
#include "MainGame/Guides/Chains/OnboardingProgressCache.h"
#include "MainGame/Mail/MailService.h"
#include "MainGame/Map/SceneDataService.h"
#include "MainGame/Map/StageDataService.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Shop/ShopDataService.h"
#include "MainGame/Signin/SigninDataService.h"
#include "MainGame/Tasks/TaskDataCache.h"
#include "MainGame/Team/DispatchDataService.h"
#include "MainGame/Training/TrainingDataService.h"
#include "Town/Monkey/Monkey.road.h"
#include "core/formats/Time.h"
#include "localserver/rules/Bonuses.h"
#include "localserver/rules/Rules.h"

// The caches are held against the server's own record of the account, not against what it would answer.
namespace Town::Monkeys {

using namespace MainGame;
using DessertShop::DessertShopDataCache;

namespace {

// What is missing or no number becomes 0, the same as an entry that one column never names.
int64_t Whole(const Json& value) {
    return value.To<int64_t>().value_or(0);
}
std::string Text(const Json& value) {
    return value.To<std::string>().value_or("");
}

// Two columns of entries by name. One that is missing is 0.
class Books {
public:
    // Somebody must be logged in, as the profile is read without a test. The parts without a
    // condition here ask their caches themselves, because they cover several that load separately.
    explicit Books(Json account) : account(std::move(account)) {
        Profile();
        if (BagDataCache::Current().IsLoaded()) Bag();
        if (TaskDataCache::Current().Snapshot()) Tasks();
        if (OnboardingProgressCache::Current().Progress) Stories();
        if (FriendDataCache::Current().IsLoaded()) People();
        if (DispatchDataCache::Current().IsLoaded()) Dispatches();
        if (MailService::Current().HasLoadedOnce()) Mails();
        if (AchievementDataCache::Current().IsLoaded()) Achievements();
        Trainings();
        Belongings();
        Places();
        if (!DailyChatService::Current().GetConversations().empty()) Questions();
        if (GateOfOpportunityDataCache::Current().Status()) Draws();
        if (DessertShopDataCache::Current().IsLoaded()) Shop();
    }

    // What the server does not keep, but works out from equipment and outfit.
    void Derived(const UserData& user, const localserver::World& world, const localserver::Player& player) {
        // Kept apart from the constructor because it needs the server's live world and player, not
        // only the account's record.
        const auto [iq, eq, aq] = QuotientsOf(world, player);
        // The value is narrowed to float before it is rounded, and in the default rounding mode
        // lrint takes halves to the even side: 2.5 becomes 2 and 3.5 becomes 4. Another way of
        // rounding here would report differences of 1.
        const auto whole = [](double value) { return std::lrint(static_cast<float>(value)); };
        Believed("IQ, EQ and AQ", fmt::format("{} {} {}", user.IQ, user.EQ, user.AQ));
        Known("IQ, EQ and AQ", fmt::format("{} {} {}", whole(iq), whole(eq), whole(aq)));
        Believed("the longest life", user.LifeMax), Known("the longest life", LongestLife(world, player));
        Believed("full energy", user.EnergyBarMax()), Known("full energy", FullEnergy(world, player));
    }

    // Entries come in the order of their names, so the same state gives the same text. Wealth of 5
    // against 7 reads " wealth is 5, not 7;".
    std::string Differences() const {
        std::string found;
        for (const auto& [what, entry] : entries)
            if (entry.believed != entry.known)
                found += fmt::format(" {} is {}, not {};", what, entry.believed, entry.known);
        return found;
    }

private:
    // Both sides start at "0", so an entry named by one side only differs unless its value is 0.
    // An item with quantity 0 in the game and none on the server is therefore in agreement.
    struct Entry {
        std::string believed = "0", known = "0";
    };
    // Values are compared as text, so both columns must be written in the same form. A bool would
    // become "true" and never equal "1", which is why flags are turned into integers before they
    // get here. A second value under the same name replaces the first.
    void Believed(const std::string& what, const auto& value) { entries[what].believed = fmt::to_string(value); }
    void Known(const std::string& what, const auto& value) { entries[what].known = fmt::to_string(value); }
    // The int64_t parameter also turns flags into 0 or 1, to match what Whole makes of the record.
    void Both(const std::string& what, int64_t believed, const Json& known) {
        Believed(what, believed), Known(what, Whole(known));
    }
    static std::string Name(std::string_view kind, const auto& id) { return fmt::format("{} {}", kind, id); }
    // The result refers into the account, which stays unchanged as long as the books exist. The
    // name must belong to a list, as the pointer is not tested.
    const Json::List& All(std::string_view name) const { return *account[name].AsList(); }

    void Profile() {
        const UserData& user = *UserDataService::Current().Profile();
        // Texts are set directly and not through Both, which would turn them into numbers. Here a
        // missing value is empty and not "0".
        entries["the nickname"] = {user.Nickname, Text(account["nickname"])};
        entries["the character"] = {user.IdentityCode, Text(account["identityCode"])};
        Both("wealth", user.Gold, account["bag"]["03301"]);
        Both("coins", std::llround(user.Coin), account["bag"]["03302"]);
        Both("energy", user.Energy, account["energy"]["value"]);
        Both("the star", user.StarLevel, account["starLevel"]);
        Both("the world level", user.WorldLevel(), account["worldLevel"]);
        Both("the end of the tutorial", user.TutorialCompleted, account["tutorialCompleted"]);
        entries["the rank"] = {user.Rank, Text(account["rank"])};
        // The end of life is compared only once the tutorial is completed. The parsed instant is
        // divided by 1000 to fit the record, and the rest is dropped: 5999 becomes 5. A text that
        // cannot be parsed counts as 0.
        if (user.TutorialCompleted == 1)
            Both("the end of life", ParseInstant(user.LifeExpireAt, TimeZone::Utc).value_or(0) / 1000,
                 account["lifeExpiresAt"]);
        Both("deaths", user.DeadNum, account["deaths"]);
        // Sets are compared by membership: each side writes 1 for the ids it has, so an id that
        // only one side has stands as 1 against 0.
        for (const std::string& id : user.GuideIds()) Believed(Name("guide", id), 1);
        for (const Json& id : All("guideIds")) Known(Name("guide", Text(id)), 1);
    }

    void Bag() {
        for (const auto& row : BagDataCache::Current().GetAll()) Believed(Name("item", row.itemCode), row.quantity);
        for (const auto& [code, count] : *account["bag"].AsObject())
            if (code != "03301" && code != "03302") Known(Name("item", code), Whole(count));
    }

    // At midnight the tasks of the day change without a word. No screen shows them; the way into the town fetches them.
    void Tasks() {
        const Json::List& tasks = All("tasks");
        const auto& daily = TaskDataCache::Current().Snapshot()->dailyTasks;
        // The day has changed if the first daily task of the game is no longer in the server's
        // list. Then only main tasks are compared: the game's side picks them by category, the
        // server's by a place other than 0.
        const bool isNextDay = !daily.empty() && std::ranges::none_of(tasks, [&](const Json& task) {
            return Whole(task["id"]) == daily.front().taskId;
        });
        // Status and progress share one text, such as "1 at 3", so a change in either is reported
        // with both. Tasks the game knows as claimed are not entered at all.
        for (const GameTaskItemModel* task : TaskDataCache::Current().AllTasks())
            if (task->status != TaskStatus::Claimed && (!isNextDay || task->taskCategory == "main"))
                Believed(Name("task", task->taskId), fmt::format("{} at {}", task->status, task->currentProgress));
        for (const Json& task : tasks)
            if (!isNextDay || Whole(task["place"]) != 0)
                Known(Name("task", Whole(task["id"])),
                      fmt::format("{} at {}", Whole(task["status"]), Whole(task["progress"])));
    }

    void Stories() {
        for (const std::string& id : OnboardingProgressCache::Current().Progress->completedChains)
            Believed(Name("story", id), 1);
        for (const Json& chain : All("chains")) Known(Name("story", Text(chain["id"])), Whole(chain["completed"]));
        // The first is not played twice in a session, even if its report is refused.
        if (Entry& first = entries["story test1"]; first.believed == "1") first.known = "1";
    }

    void People() {
        // One text for each friend, written by the same form on both sides, so the report shows
        // the whole state when a single number is off. A friend that only one side knows stands
        // against "0".
        constexpr const char* Form = "status {} in area {} at {} with {} D";
        for (const FriendViewData& one : FriendDataCache::Current().GetAll())
            Believed(one.friendId,
                     fmt::format(Form, one.status, one.zone, one.CurrentMetricValue(), one.pendingDCount));
        for (const Json& one : All("relations"))
            Known(Text(one["friendCode"]), fmt::format(Form, Whole(one["status"]), Whole(one["zone"]),
                                                       Whole(one["metric"]), Whole(one["pendingD"])));
    }

    void Dispatches() {
        // The entry is named by the relation and holds the dispatch's id, so a dispatch that was
        // replaced by another for the same friend is noticed too.
        for (const ActiveDispatchModel& one : DispatchDataCache::Current().ActiveDispatches())
            Believed(Name("the dispatch of", one.relationId), one.dispatchId);
        for (const Json& one : All("dispatches"))
            Known(Name("the dispatch of", Whole(one["relationId"])), Text(one["id"]));
    }

    void Mails() {
        // The word in front of the number matters: a mail of status 0 reads "status 0" and so
        // still differs from a mail that one side lacks, which reads "0".
        for (const MailModel& mail : MailService::Current().Mails())
            Believed(Name("mail", mail.mailId), Name("status", mail.status));
        for (const Json& mail : All("mails"))
            Known(Name("mail", Whole(mail["id"])), Name("status", Whole(mail["status"])));
    }

    void Achievements() {
        // Achievements that are not claimed are entered as 0, which equals their absence from the
        // server's list of claimed ones.
        for (const AchievementItemModel* one : AchievementDataCache::Current().AllItems())
            Believed(Name("claimed achievement", one->code), int{one->status == AchievementStatus::Claimed});
        for (const Json& code : All("achievements")) Known(Name("claimed achievement", Text(code)), 1);
    }

    void Trainings() {
        const TrainingDataCache& cache = TrainingDataCache::Current();
        // The game's own training and those with friends load separately, so either half may be
        // known without the other.
        if (cache.SelfLoaded() && cache.SelfCurrent()) Believed(Name("training", cache.SelfCurrent()->trainingId), 1);
        if (cache.FriendLoaded())
            for (const auto& slot : cache.FriendSlots()) Believed(Name("training", slot.trainingId), 1);
        // The server's trainings are entered only for the half that the game has loaded. Otherwise
        // each training of the other half would be reported as missing.
        for (const Json& one : All("trainings"))
            if (Whole(one["type"]) == TrainingType::Own ? cache.SelfLoaded() : cache.FriendLoaded())
                Known(Name("training", Whole(one["id"])), 1);

        // Only the watched videos follow, so this return leaves out nothing else. Anything added
        // below it would depend on the archives as well.
        if (!ArchivesDataCache::Current().IsLoaded()) return;
        for (const ArchivesTopicEntry& topic : ArchivesDataCache::Current().Topics())
            for (const auto& video : topic.Videos) Believed(Name("watched video", video.videoId), int{video.watched});
        for (const Json& id : All("watchedVideos")) Known(Name("watched video", Whole(id)), 1);
    }

    void Belongings() {
        // The loop's condition asks for the loaded cache before each slot, so no level is read
        // from an empty one.
        for (int32_t slot = 1; slot <= 6 && EquipDataCache::Current().IsLoaded(); ++slot)
            Both(Name("equipment", slot), *EquipDataCache::Current().GetSlotLevel(slot),
                 account["equipment"][std::to_string(slot)]);
        if (const auto& worn = FashionDataCache::Current().Worn()) Both("fashion", worn->fashionId, account["fashion"]);
        // The report names the offer by its shop id, while the server counts purchases by item
        // code. Offers that the game has not listed are not compared.
        for (const ShopItemModel& offer : ShopDataCache::Current().Items())
            Both(Name("purchases of offer", offer.shopId), offer.totalPurchasedCount,
                 account["purchases"][offer.itemCode]["total"]);
        if (const auto* status = SigninDataCache::Current().Status())
            Both("days signed", status->totalSigninDays, account["signIn"]["total"]);
    }

    void Places() {
        // Walks over the venues the game knows; the flag becomes 1 or 0 and is held against the
        // record of the same scene id.
        for (const SceneDataEntry& venue : SceneDataService::Current().Entries())
            Both(Name("open venue", venue.sceneId), venue.isUnlocked,
                 account["venues"][std::to_string(venue.sceneId)]["unlocked"]);
        if (const auto& stage = StageDataCache::Current().Progress()) {
            Both("the stage's level", stage->currentLevel, account["stage"]["level"]);
            Both("the stage's tables", stage->unlockedTables, account["stage"]["tables"]);
            Both("the stage's people", stage->recruitedPeople, account["stage"]["people"]);
        }
    }

    void Questions() {
        // Starts from the server's relations, so a friend without a conversation in the game is
        // compared too, with 0 for no open question.
        for (const Json& one : All("relations")) {
            const ConversationViewData* chat =
                DailyChatService::Current().GetConversation(static_cast<int32_t>(Whole(one["id"])));
            const int32_t asked = chat && chat->HasOpenQuestion() ? chat->pendingChat->topicId : 0;
            // On the server a topic counts as open only at position 0; at any other position 0 is
            // expected. With topic 12 at position 0 the game must show 12, at position 1 it must
            // show none.
            Both(Name("the open question of", Text(one["friendCode"])), asked,
                 Whole(one["position"]) == 0 ? one["topicId"] : Json(0));
        }
    }

    void Draws() {
        const ActivityStatusModel& status = *GateOfOpportunityDataCache::Current().Status();
        Both("videos for tickets", status.todayViewCount, account["draws"]["views"]);
        Both("adverts for tickets", status.todayAdCount, account["draws"]["adverts"]);
        // Each pool keeps its own count, looked up on the server by the pool's code.
        for (const ActivityPoolModel& pool : status.pools)
            Both(Name("draws without luck from", pool.poolCode), pool.pityCount,
                 account["draws"]["pity"][pool.poolCode]);
    }

    void Shop() {
        const DessertShop::ManagementStatusModel& status = DessertShopDataCache::Current().Status();
        const Json& shop = account["shop"];
        Both("the open dessert shop", status.unlocked, shop["unlocked"]);
        // The basic data can be absent even when the status is loaded, and the level is then left
        // out.
        if (status.basic) Both("the dessert shop's level", status.basic->shopLevel, shop["level"]);
        Both("the dessert shop's size", status.ExpansionLevel(), shop["expansion"]);
        for (const auto& [tool, stock] : status.toolProductQuantities)
            Both(Name("desserts of", tool), stock, shop["stock"][tool]);
        // The category also forms the key, basicClaimed or expansionClaimed. The loop follows the
        // server's list, asks the game about each level in it and expects 1.
        for (const char* category : {"basic", "expansion"})
            for (const Json& level : *shop[std::string(category) + "Claimed"].AsList())
                Believed(fmt::format("the {} reward of level {}", category, Whole(level)),
                         int{status.IsClaimed(category, static_cast<int32_t>(Whole(level)))}),
                    Known(fmt::format("the {} reward of level {}", category, Whole(level)), 1);
    }

    const Json account;
    // A map keeps references to its entries valid while others are added, and it is what puts the
    // report in order.
    std::map<std::string, Entry> entries;
};

// A cache that was never loaded is left alone, so the check does not fetch what the game itself
// has not asked for.
template <class Service, class Cache>
void FetchIfDirty() {
    if (Cache::Current().IsLoaded() && Cache::Current().IsDirty()) Service::Current().RefreshFromServer();
}

}  // namespace

// Empty when nobody is logged in. The number is also the key under which the server is asked for
// the account.
std::string LoggedIn() {
    const UserData* user = UserDataService::Current().Profile();
    return user ? user->Phone : "";
}

// Nothing here waits for the results, so a caller should leave the game time to take them in
// before it compares.
void FetchWhatIsKnownToBeOld() {
    FetchIfDirty<AchievementDataService, AchievementDataCache>();
    FetchIfDirty<ArchivesDataService, ArchivesDataCache>();
    FetchIfDirty<BagDataService, BagDataCache>();
    FetchIfDirty<DessertShop::DessertShopDataService, DessertShopDataCache>();
    FetchIfDirty<DispatchDataService, DispatchDataCache>();
    FetchIfDirty<FriendDataService, FriendDataCache>();
    FetchIfDirty<GateOfOpportunityDataService, GateOfOpportunityDataCache>();
    FetchIfDirty<ShopDataService, ShopDataCache>();
    FetchIfDirty<SigninDataService, SigninDataCache>();
    FetchIfDirty<StageDataService, StageDataCache>();
    // Energy comes back without a word: the game knows only that its countdown is over.
    const UserData* user = UserDataService::Current().Profile();
    // A full bar has nothing to recover, so it is passed over. Below full, the settling is asked
    // for only once the countdown has reached 0.
    if (user && user->Energy < user->EnergyBarMax() && UserDataService::RemainingRecoverSecondsNow(user) <= 0)
        EnergyServiceAccessor::Settle();
}

std::string Differences(Tour::Player& player) {
    // Without a login there is no account to hold the caches against, and the answer is the same
    // as for agreement.
    if (LoggedIn().empty()) return "";
    std::string error;
    Books books(ParseJson(player.server.Account(LoggedIn()), error).value());
    const UserData& user = *UserDataService::Current().Profile();
    // The function captures the books by reference and fills in the last entries, so this has to
    // happen before the differences are read below.
    player.server.Edit(LoggedIn(), [&](localserver::World& world, localserver::Player& account) {
        books.Derived(user, world, account);
    });
    const std::string found = books.Differences();
    // A closed push channel counts as a difference of its own, so the result is not empty then
    // even if all entries agree.
    return player.server.Connected(LoggedIn()) ? found : found + " the push channel is closed;";
}

}  // namespace Town::Monkeys
