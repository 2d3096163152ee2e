/*
 * Checks how an offer is prepared for display, through FromModel as the screens use it. The first
 * test covers the choice between daily and monthly limit and the defaults for group count and pay
 * type. The second covers the override table, including what it logs.
 */
#include "MainGame/Shop/ShopItemViewData.h"

#include <gtest/gtest.h>

#include "GameServerApi/Belongings/ShopModels.h"
#include "MainGame/Shop/ShopQuantityOverrideSO.h"
#include "core/Application.h"
#include "core/Log.h"

namespace MainGame {
namespace {

TEST(ShopItemViewData, ShowsTheDailyLimitBeforeTheMonthlyOne) {
    struct Case {
        int32_t daily, monthly, limit, bought;
        ShopLimitPeriod period;
    };
    // In the last case the monthly limit of -5 becomes 0, so no period is left and the daily
    // numbers, 0 and 1, are shown.
    for (const Case& each : {Case{5, 30, 5, 1, ShopLimitPeriod::Daily}, Case{0, 30, 30, 9, ShopLimitPeriod::Monthly},
                             Case{0, -5, 0, 1, ShopLimitPeriod::None}}) {
        const ShopItemViewData offer = ShopViewDataFactory::FromModel({.dailyLimit = each.daily,
                                                                       .monthlyLimit = each.monthly,
                                                                       .dailyPurchasedCount = 1,
                                                                       .monthlyPurchasedCount = 9,
                                                                       .purchaseGroupCount = 0});
        EXPECT_EQ(offer.LimitPeriod(), each.period);
        EXPECT_EQ(offer.DisplayLimit(), each.limit);
        EXPECT_EQ(offer.DisplayPurchasedCount(), each.bought);
        EXPECT_EQ(offer.purchaseGroupCount, 1);
        EXPECT_EQ(offer.payType, "currency");
    }
}

TEST(ShopQuantityOverrides, BadEntriesAreReportedOnceAndLeaveTheServersCount) {
    // The set of overrides already logged is a service of the application, so this test has its
    // own.
    Application application;
    LogCapture log;
    ShopQuantityOverrideSO table;
    table.entries = {{"A", 5}, {"A", 10}, {"", 3}, {"B", 0}};
    const auto shown = [&](const char* code) {
        return ShopViewDataFactory::FromModel({.itemCode = code, .purchaseGroupCount = 2}, &table).purchaseGroupCount;
    };
    EXPECT_EQ(shown("A"), 10);
    EXPECT_EQ(shown("A"), 10);
    EXPECT_EQ(shown("B"), 2);
    // One each for the repeated A, the empty code and B's 0. Asking three times adds none, because
    // the index is built once.
    EXPECT_EQ(log.Count(Severity::Error), 3u);
    EXPECT_EQ(log.Count(Severity::Info, "覆盖生效"), 1u);
}

}  // namespace
}  // namespace MainGame
