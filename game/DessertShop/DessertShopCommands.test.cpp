#include "DessertShop/DessertShopDataService.h"
#include "DessertShop/DessertShopServerApi.h"
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Core/Commands.test.h"
#include "MainGame/Profile/UserDataService.h"

// The dessert shop under the troubles of Commands.test.h.
namespace DessertShop {
namespace {
using Api = DessertShopServerApi;

std::string DescribePurse() {
    return fmt::format("{}", UserDataService::Current().TryGetCoin().value_or(0));
}

[[maybe_unused]] const bool mirrored = AddMirrors({
    MirrorOf<DessertShopDataService>("dessert shop",
                                     [](auto&) { return WriteJson(DessertShopDataCache::Current().Status()).Print(); }),
    {"purse", ReconcileBelongings, DescribePurse},
});

constexpr const char *Open = R"({"bag":{"03302":50000,"02302":30},"shop":{"unlocked":true,"level":8,"expansion":0,
    "basicClaimed":[1,2,4],"expansionClaimed":[],"stock":{"1":5,"2":5,"3":0,"4":0}}})",
                     *Locked = R"({"shop":{"unlocked":false,"level":1,"basicClaimed":[]}})";

int64_t DessertsInStock(const PlayerStage& stage) {
    int64_t all = 0;
    for (const char* tool : {"1", "2", "3", "4"}) all += InAccount({"shop", "stock", tool})(stage);
    return all;
}

DessertShopDataService& Shop() {
    return DessertShopDataService::Current();
}

const CommandCase ShopCommands[] = {
    {.name = "TryServeCustomer",
     .path = Api::EndpointSell,
     .like = Rich,
     .changes = Open,
     .send = [] { return Succeeded(Shop().Sell("1", 2)); },
     .effect = DessertsInStock,
     .isKnown = true,
     .sendToAnother = [] { return Succeeded(Shop().Sell("2", 2)); }},
    {.name = "StartProduce",
     .path = Api::EndpointToolGenerate,
     .like = Rich,
     .changes = Open,
     .send = [] { return Succeeded(Shop().Generate("1")); },
     .effect = DessertsInStock,
     .isKnown = true,
     .sendToAnother = [] { return Succeeded(Shop().Generate("2")); }},
    {.name = "LevelUp",
     .path = Api::EndpointUpgradeLevel,
     .like = Rich,
     .changes = Open,
     .send = [] { return Succeeded(Shop().LevelUp()); },
     .effect = InAccount({"shop", "level"}),
     .isKnown = true},
    {.name = "Expand",
     .path = Api::EndpointExpand,
     .like = Rich,
     .changes = Open,
     .send = [] { return Succeeded(Shop().Expand()); },
     .effect = InAccount({"shop", "expansion"}),
     .isKnown = true},
    {.name = "ClaimReward",
     .path = Api::EndpointClaimReward,
     .like = Rich,
     .changes = Open,
     .send = [] { return Succeeded(Shop().ClaimReward("basic", 6)); },
     .effect = InAccount({"shop", "basicClaimed"}),
     .isKnown = true,
     .sendToAnother = [] { return Succeeded(Shop().ClaimReward("basic", 8)); }},
    {.name = "UnlockSceneBackend",
     .path = Api::EndpointUnlock,
     .like = Rich,
     .changes = Locked,
     .send = [] { return Succeeded(Shop().Unlock()); },
     .effect = InAccount({"shop", "basicClaimed"}),
     .isKnown = true},
};
INSTANTIATE_TEST_SUITE_P(DessertShop, Commands, testing::ValuesIn(ShopCommands), NameOfCommand);

}  // namespace
}  // namespace DessertShop
