/*
 * Enters the dessert shop into the shared Commands tests. Each row of the table says how to send
 * one command through the data service, which endpoint it uses, which number in the account shows
 * its effect and what the player is told. Two mirrors describe what the client believes about the
 * shop and the purse, so that the tests can hold this against the server.
 */
#include "DessertShop/DessertShopDataService.h"
#include "DessertShop/DessertShopServerApi.h"
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Core/Commands.test.h"
#include "MainGame/Profile/UserDataService.h"

// The dessert shop under the troubles of Commands.test.h.
namespace DessertShop {
namespace {
using Api = DessertShopServerApi;

// A purse that is not known yet reads as 0.
std::string DescribePurse() {
    return fmt::format("{}", UserDataService::Current().TryGetCoin().value_or(0));
}

// The mirrors are added as this constant is initialised, before a test runs. Nobody reads the
// value itself, hence the attribute.
[[maybe_unused]] const bool mirrored = AddMirrors({
    MirrorOf<DessertShopDataService>("dessert shop",
                                     [](auto&) { return WriteJson(DessertShopDataCache::Current().Status()).Print(); }),
    {"purse", ReconcileBelongings, DescribePurse},
});

// Rewards 6 and 8 are left unclaimed for the two claims in the table, and the first two trays hold
// enough for a sale of 2 each.
constexpr const char *Open = R"({"bag":{"03302":50000,"02302":30},"shop":{"unlocked":true,"level":8,"expansion":0,
    "basicClaimed":[1,2,4],"expansionClaimed":[],"stock":{"1":5,"2":5,"3":0,"4":0}}})",
                     *Locked = R"({"shop":{"unlocked":false,"level":1,"basicClaimed":[]}})";

// Adds up all four trays, so one function shows the effect of a sale and of a bake, whichever tool
// was used. From the 10 in Open, a sale of 2 leaves 8.
int64_t DessertsInStock(const PlayerStage& stage) {
    int64_t all = 0;
    for (const char* tool : {"1", "2", "3", "4"}) all += InAccount({"shop", "stock", tool})(stage);
    return all;
}

DessertShopDataService& Shop() {
    return DessertShopDataService::Current();
}

// A second target is given where the command takes one: another tool or another reward. Levels,
// expansions and the unlocking have none. An empty refusal text means that the service itself says
// nothing.
const CommandCase ShopCommands[] = {
    {.name = "TryServeCustomer",
     .path = Api::EndpointSell,
     .like = Rich,
     .changes = Open,
     .send = [] { return Succeeded(Shop().Sell("1", 2)); },
     .effect = DessertsInStock,
     .sendToAnother = [] { return Succeeded(Shop().Sell("2", 2)); },
     .told =
         Told{.refused = "", .unsent = std::string(NoLine)}},  // a window says it, as of the next one and of a claim
    {.name = "StartProduce",
     .path = Api::EndpointToolGenerate,
     .like = Rich,
     .changes = Open,
     .send = [] { return Succeeded(Shop().Generate("1")); },
     .effect = DessertsInStock,
     .sendToAnother = [] { return Succeeded(Shop().Generate("2")); },
     .told = Told{.refused = "", .unsent = std::string(NoLine)}},
    {.name = "LevelUp",
     .path = Api::EndpointUpgradeLevel,
     .like = Rich,
     .changes = Open,
     .send = [] { return Succeeded(Shop().LevelUp()); },
     .effect = InAccount({"shop", "level"}),
     .told = Told{.refused = "升级失败: 道具数量不足"}},
    {.name = "Expand",
     .path = Api::EndpointExpand,
     .like = Rich,
     .changes = Open,
     .send = [] { return Succeeded(Shop().Expand()); },
     .effect = InAccount({"shop", "expansion"}),
     .told = Told{.refused = "拓展失败: 道具数量不足"}},
    {.name = "ClaimReward",
     .path = Api::EndpointClaimReward,
     .like = Rich,
     .changes = Open,
     .send = [] { return Succeeded(Shop().ClaimReward("basic", 6)); },
     .effect = InAccount({"shop", "basicClaimed"}),
     .sendToAnother = [] { return Succeeded(Shop().ClaimReward("basic", 8)); },
     .told = Told{.done = "领取成功", .refused = ""}},
    {.name = "UnlockSceneBackend",
     .path = Api::EndpointUnlock,
     .like = Rich,
     .changes = Locked,
     .send = [] { return Succeeded(Shop().Unlock()); },
     .effect = InAccount({"shop", "basicClaimed"}),
     .told = Told{.refused = "解锁失败: 道具数量不足"}},
};
// Runs the shared tests once for each row, under the name that NameOfCommand gives it.
INSTANTIATE_TEST_SUITE_P(DessertShop, Commands, testing::ValuesIn(ShopCommands), NameOfCommand);

}  // namespace
}  // namespace DessertShop
