/*
 * Runs the shop of a player: Bake fills the stock of a tool, Sell turns it into coins, and
 * RaiseLevel and Expand spend coins on growth. Reaching a level and taking its reward are separate
 * steps, and bonuses and desserts count from the claimed lists, not from the level itself. So
 * ClaimReward is what makes an upgrade felt in prices, in products and in income. Apart from the
 * status and Unlock itself, the endpoints demand an unlocked shop through OpenShop. EarnIncome
 * stands beside them and pays for the time since earnedUntil, which Unlock sets first.
 */
#include <algorithm>
#include <cmath>

#include "localserver/rules/Rules.h"

// The dessert shop: six tools bake, customers buy, levels and expansions raise the price, and the shop earns a little
// by itself, also while its owner is away.
namespace localserver {

namespace {

// At level 5 this makes 0.1 coins a second, or 360 an hour, before any bonus.
constexpr double CoinsPerSecondAndLevel = 0.02;
// In seconds, so 28800. After a longer absence the time beyond it is lost and not saved up.
constexpr Time LongestAbsencePaid = 8 * 3600;

bool Has(const std::vector<int>& list, Count value) {
    return std::find(list.begin(), list.end(), value) != list.end();
}

const Row& ToolOf(const Call& call) {
    const Row& tool = call.world.tables.Find("ManagementTools", "ToolCode", call.Text("toolCode"));
    // A row that was not found tests as false, and the check must come before anything is read
    // from it.
    if (!tool) throw Refusal{"ManagementMessages.TOOL_NOT_FOUND"};
    return tool;
}

// The best dessert that a tool makes: its level is reached and its reward taken.
const Row* ProductOf(const World& world, const DessertShop& shop, const std::string& tool) {
    const Row* best = nullptr;
    // Later rows replace earlier ones, so the best is the last match in the table. This relies on
    // the products of a tool standing there by rising level. Null means that no reward with a
    // product for this tool has been taken.
    for (const Row& row : world.tables.Rows("ManagementProducts"))
        if (row.Text("ToolCode") == tool && Has(shop.basicClaimed, row.Integer("UnlockLevel"))) best = &row;
    return best;
}

// Percentages, which are added up and not multiplied with each other: 10, 5 and 6 make 21, so
// prices are multiplied by 1.21.
struct Bonus {
    double basic = 0, expansion = 0;
    double owner = 0;  // by his skill and equipment
    double Total() const { return basic + expansion + owner; }
};

Bonus BonusOf(const World& world, const Player& player) {
    const DessertShop& shop = player.shop;
    Bonus bonus{.owner = static_cast<double>(BonusesOf(world, player).shopPercent)};
    for (const Row& row : world.tables.Rows("ShopLevels"))
        if (Has(shop.basicClaimed, row.Integer("Level"))) bonus.basic += row.Number("BonusPercent");
    for (const Row& row : world.tables.Rows("ManagementExpansionLevels"))
        if (Has(shop.expansionClaimed, row.Integer("Level"))) bonus.expansion += row.Number("BonusPercent");
    return bonus;
}

void AddBonus(json::object& view, const Bonus& bonus) {
    view["basicBonusPercent"] = bonus.basic;
    view["expansionBonusPercent"] = bonus.expansion;
    view["totalCoinBonusPercent"] = bonus.Total();
}

Count Price(const Row& product, const Bonus& bonus, Count quantity) {
    // Rounded once for the whole sale, halves upwards. At a base of 2.5 with 10 per cent, three
    // pieces bring 8.25, so 8, though a single one is shown at 2.75, so 3. A sale is therefore not
    // always the shown price times the quantity.
    return std::llround(product.Number("ProductBaseValue") * static_cast<double>(quantity) * (1 + bonus.Total() / 100));
}

json::object DessertView(const World& world, const Row& product, const Bonus& bonus) {
    return {{"unlockLevel", product.Integer("UnlockLevel")},
            {"toolCode", product.Text("ToolCode")},
            {"toolName", world.tables.Find("ManagementTools", "ToolCode", product.Text("ToolCode")).Text("ToolName")},
            {"productCode", product.Text("ProductCode")},
            {"productName", product.Text("ProductName")},
            {"productBaseValue", product.Number("ProductBaseValue")},
            {"bonusPercent", product.Number("BonusPercent")},
            {"sellPrice", Price(product, bonus, 1)}};
}

// Several tools may get a dessert at the same level, so this is a list; it is empty for a level
// that brings none.
json::array DessertsOfLevel(const World& world, Count level, const Bonus& bonus) {
    json::array desserts;
    for (const Row& product : world.tables.Rows("ManagementProducts"))
        if (product.Integer("UnlockLevel") == level) desserts.push_back(DessertView(world, product, bonus));
    return desserts;
}

json::array CostOf(const Row& expansion) {
    json::array cost;
    for (const Amount& amount : expansion.Amounts("Cost"))
        cost.push_back({{"itemCode", amount.itemCode}, {"quantity", amount.quantity}});
    return cost;
}

json::object Pending(const World& world, const DessertShop& shop) {
    json::array basic, expansion;
    for (const Row& row : world.tables.Rows("ShopLevels"))
        if (row.Integer("Level") <= shop.level && !Has(shop.basicClaimed, row.Integer("Level")))
            basic.push_back({{"level", row.Integer("Level")},
                             {"bonusPercent", row.Number("BonusPercent")},
                             {"desserts", DessertsOfLevel(world, row.Integer("Level"), {})}});
    for (const Row& row : world.tables.Rows("ManagementExpansionLevels"))
        if (row.Integer("Level") <= shop.expansion && !Has(shop.expansionClaimed, row.Integer("Level")))
            expansion.push_back({{"level", row.Integer("Level")}, {"bonusPercent", row.Number("BonusPercent")}});
    return {{"basic", std::move(basic)}, {"expansion", std::move(expansion)}};
}

double CoinsPerSecond(const DessertShop& shop) {
    // Grows with the level reached, unlike the bonuses, so a raise pays here even before its
    // reward is taken.
    return shop.unlocked ? CoinsPerSecondAndLevel * shop.level : 0;
}

json::value ShopStatus(Call& call) {
    const World& world = call.world;
    const DessertShop& shop = call.player.shop;
    const Bonus bonus = BonusOf(world, call.player);
    // At the highest level there is no such row. It then tests as false, the cost stays null and
    // no milestone is given.
    const Row& next = world.tables.Find("ShopLevels", "Level", shop.level + 1);
    const Row& larger = world.tables.Find("ManagementExpansionLevels", "Level", shop.expansion + 1);

    json::object basic = {{"shopLevel", shop.level}, {"nextUpgradeCost", nullptr}};
    if (next) {
        basic["nextUpgradeCost"] = next.Integer("Cost");
        basic["nextBonusMilestone"] = {{"level", next.Integer("Level")}, {"bonusPercent", next.Number("BonusPercent")}};
    }
    for (const Row& product : world.tables.Rows("ManagementProducts"))
        if (product.Integer("UnlockLevel") > shop.level && !basic.contains("nextDessertUnlock"))
            basic["nextDessertUnlock"] = DessertView(world, product, bonus);

    json::object expansion = {{"expansionLevel", shop.expansion},
                              {"maxLevel", world.tables.Rows("ManagementExpansionLevels").size()},
                              {"canExpand", bool(larger)},
                              {"nextLevelCostItems", CostOf(larger)},
                              {"nextLevelCoinCost", nullptr}};
    if (larger) {
        expansion["nextLevelCoinCost"] = larger.Integer("Coins");
        expansion["nextBonusMilestone"] = {{"level", larger.Integer("Level")},
                                           {"bonusPercent", larger.Number("BonusPercent")}};
    }

    json::array active, basicRewards, expansionRewards;
    json::object stock;
    for (const Row& tool : world.tables.Rows("ManagementTools")) {
        const std::string code = tool.Text("ToolCode");
        // A tool without a claimed product is left out of the active desserts, but it still
        // appears in the stock below.
        if (const Row* product = ProductOf(world, shop, code)) active.push_back(DessertView(world, *product, bonus));
        // The shop is const here, so the stock is looked up with find; a tool that has never baked
        // is reported with 0.
        const auto found = shop.stock.find(code);
        stock[code] = found == shop.stock.end() ? 0 : found->second;
    }
    for (const Row& row : world.tables.Rows("ShopLevels"))
        basicRewards.push_back({{"level", row.Integer("Level")},
                                {"bonusPercent", row.Number("BonusPercent")},
                                {"desserts", DessertsOfLevel(world, row.Integer("Level"), bonus)},
                                {"unlocked", row.Integer("Level") <= shop.level},
                                {"claimed", Has(shop.basicClaimed, row.Integer("Level"))}});
    for (const Row& row : world.tables.Rows("ManagementExpansionLevels"))
        expansionRewards.push_back({{"level", row.Integer("Level")},
                                    {"bonusPercent", row.Number("BonusPercent")},
                                    {"costItems", CostOf(row)},
                                    {"unlocked", row.Integer("Level") <= shop.expansion},
                                    {"claimed", Has(shop.expansionClaimed, row.Integer("Level"))}});

    json::object status = {{"playerId", call.player.id},
                           {"shopId", call.player.id},
                           {"unlocked", shop.unlocked},
                           {"basic", std::move(basic)},
                           {"expansion", std::move(expansion)},
                           {"activeDesserts", std::move(active)},
                           {"pendingRewards", Pending(world, shop)},
                           {"basicRewards", std::move(basicRewards)},
                           {"expansionRewards", std::move(expansionRewards)},
                           {"baseCoinPerSec", CoinsPerSecond(shop)},
                           {"effectiveCoinPerSec", CoinsPerSecond(shop) * (1 + bonus.Total() / 100)},
                           {"toolProductQuantities", std::move(stock)}};
    AddBonus(status, bonus);
    return status;
}

// Returns a reference into the player, so the callers' changes reach his own shop and not a copy.
DessertShop& OpenShop(Call& call) {
    if (!call.player.shop.unlocked) throw Refusal{"ManagementMessages.SHOP_LOCKED"};
    return call.player.shop;
}

json::value Sell(Call& call) {
    DessertShop& shop = OpenShop(call);
    const std::string tool = ToolOf(call).Text("ToolCode");
    const Count quantity = call.Integer("quantity");
    const Row* product = ProductOf(call.world, shop, tool);
    // One refusal covers a tool without product, a quantity below 1 and too little stock. The
    // lower limit matters: a negative quantity would pass the stock check, add to the stock and
    // take coins away.
    if (!product || quantity < 1 || shop.stock[tool] < quantity) throw Refusal{"ManagementMessages.STOCK_INSUFFICIENT"};
    shop.stock[tool] -= quantity;
    const Bonus bonus = BonusOf(call.world, call.player);
    // The best product sets the price for the whole stock. Stock is counted by tool, so pieces
    // baked before a better dessert was claimed sell at the new price.
    const Count price = Price(*product, bonus, quantity);
    Give(call.player, item::Coin, price);
    Happened(call.world, call.player, {.event = "evt.dessert.sold", .count = quantity});
    json::object answer = {{"toolCode", tool},
                           {"productName", product->Text("ProductName")},
                           {"productBaseValue", product->Number("ProductBaseValue")},
                           {"toolLevel", 1},
                           {"quantity", quantity},
                           {"remainingQuantity", shop.stock[tool]},
                           {"sellPrice", price},
                           {"balanceAfter", Owned(call.player, item::Coin)}};
    AddBonus(answer, bonus);
    return answer;
}

json::value Bake(Call& call) {
    DessertShop& shop = OpenShop(call);
    const Row& tool = ToolOf(call);
    // A tool can bake once the reward with one of its desserts is taken; reaching the level is not
    // enough.
    if (!ProductOf(call.world, shop, tool.Text("ToolCode"))) throw Refusal{"ManagementMessages.TOOL_LOCKED"};
    Count& stock = shop.stock[tool.Text("ToolCode")];
    const Count before = stock;
    // Fills up to the limit and no further. With a maximum of 20, a batch of 6 and 18 in stock,
    // the result is 20 and 2 are reported as baked. A batch larger than the maximum raises the
    // limit to its own size, so it fits whole into an empty tool. A full tool answers with 0
    // instead of refusing.
    stock = std::min(std::max(tool.Integer("MaxStock"), tool.Integer("BatchQuantity")),
                     stock + tool.Integer("BatchQuantity"));
    return {{"toolCode", tool.Text("ToolCode")}, {"batchQuantity", stock - before}, {"currentQuantity", stock}};
}

void Charge(Player& player, Count coins) {
    // Checks before taking, so a refusal leaves the coins as they were.
    if (Owned(player, item::Coin) < coins) throw Refusal{"StageMessages.COIN_INSUFFICIENT"};
    Take(player, item::Coin, coins);
}

json::value RaiseLevel(Call& call) {
    DessertShop& shop = OpenShop(call);
    const Row& next = call.world.tables.Find("ShopLevels", "Level", shop.level + 1);
    if (!next) throw Refusal{"ManagementMessages.HIGHEST_LEVEL"};
    // The payment comes before the level is raised, so whoever can't pay keeps his level.
    Charge(call.player, next.Integer("Cost"));
    ++shop.level;
    Happened(call.world, call.player, {.event = "evt.shop.upgraded"});
    json::object answer = {{"previousLevel", shop.level - 1},
                           {"currentLevel", shop.level},
                           {"upgradeCost", next.Integer("Cost")},
                           {"balanceAfter", Owned(call.player, item::Coin)},
                           {"pendingRewards", Pending(call.world, shop)}};
    // The bonus here is the same as before the raise. The new one waits among the pending rewards.
    AddBonus(answer, BonusOf(call.world, call.player));
    return answer;
}

json::value Expand(Call& call) {
    DessertShop& shop = OpenShop(call);
    const Row& next = call.world.tables.Find("ManagementExpansionLevels", "Level", shop.expansion + 1);
    if (!next) throw Refusal{"ManagementMessages.HIGHEST_LEVEL"};
    Charge(call.player, next.Integer("Coins"));
    json::array consumed;
    for (const Amount& amount : next.Amounts("Cost")) {
        if (amount.itemCode == item::BakeryPlan && Owned(call.player, amount.itemCode) < amount.quantity)
            throw Refusal{"ManagementMessages.PLANS_INSUFFICIENT"};
        Take(call.player, amount.itemCode, amount.quantity);
        // Kept for the answer, with names from the item table, so the game can show what was used
        // up.
        consumed.push_back(
            {{"itemCode", amount.itemCode},
             {"itemName", call.world.tables.Find("ItemData", "ItemCode", amount.itemCode).Text("ItemName")},
             {"quantity", amount.quantity}});
    }
    ++shop.expansion;
    Happened(call.world, call.player, {.event = "evt.shop.expanded"});
    json::object answer = {{"previousLevel", shop.expansion - 1},
                           {"currentLevel", shop.expansion},
                           {"consumedItems", std::move(consumed)},
                           {"pendingRewards", Pending(call.world, shop)}};
    AddBonus(answer, BonusOf(call.world, call.player));
    return answer;
}

// A new shop starts with the reward of its first level taken, or there would be nothing to bake.
json::value Unlock(Call& call) {
    DessertShop& shop = call.player.shop;
    // Remembered before the change. A second call then changes nothing, neither the rewards taken
    // nor the income clock, and just reports that the shop was open.
    const bool already = shop.unlocked;
    if (!already) {
        shop.unlocked = true;
        shop.basicClaimed = {1};
        // Income counts from the opening; without this the first payment would reach back to
        // whatever time stood here before.
        shop.earnedUntil = call.world.Now();
    }
    return {{"playerId", call.player.id}, {"shopId", call.player.id}, {"unlocked", true}, {"alreadyUnlocked", already}};
}

json::value ClaimReward(Call& call) {
    DessertShop& shop = OpenShop(call);
    const std::string category = call.Text("category");
    const Count level = call.Integer("level");
    const bool basic = category == "basic";
    // Anything other than basic leads to the expansion list at first. An unknown category is
    // refused below, before anything is written.
    auto& claimed = basic ? shop.basicClaimed : shop.expansionClaimed;
    const Row& row = call.world.tables.Find(basic ? "ShopLevels" : "ManagementExpansionLevels", "Level", level);
    // The row must exist and its level must be reached. Levels need not be taken in order: at
    // level 4, reward 4 may be claimed before 3.
    if ((!basic && category != "expansion") || !row || level > (basic ? shop.level : shop.expansion))
        throw Refusal{"ManagementMessages.REWARD_LOCKED"};
    // Without this a second claim would add the level to the list again.
    if (Has(claimed, level)) throw Refusal{"ManagementMessages.REWARD_CLAIMED"};
    claimed.push_back(static_cast<int>(level));
    json::object won = {{"basic", json::array()}, {"expansion", json::array()}};
    json::object reward = {{"level", level}, {"bonusPercent", row.Number("BonusPercent")}};
    if (basic) reward["desserts"] = DessertsOfLevel(call.world, level, {});
    // Both lists are in the answer, the other one empty, and the category just checked is one of
    // these two keys.
    won[category].as_array().push_back(std::move(reward));
    json::object answer = {{"category", category}, {"claimed", std::move(won)}};
    // Worked out after the claim, so the new bonus is already in it.
    AddBonus(answer, BonusOf(call.world, call.player));
    return answer;
}

}  // namespace

std::span<const Endpoint> DessertShopEndpoints() {
    static constexpr Endpoint table[] = {
        {"GET", "/shop/management/status", "", ShopStatus},
        {"POST", "/shop/management/sell", "toolCode s, quantity i", Sell},
        {"POST", "/shop/management/tool/generate", "toolCode s", Bake},
        {"POST", "/shop/management/upgrade-level", "", RaiseLevel},
        {"POST", "/shop/management/expand", "", Expand},
        {"POST", "/shop/management/unlock", "", Unlock},
        {"POST", "/shop/management/claim-reward", "category s, level i", ClaimReward},
    };
    return table;
}

void EarnIncome(World& world, Player& player, bool returning) {
    DessertShop& shop = player.shop;
    // Capped at eight hours: after ten hours away, 28800 seconds are paid and not 36000.
    const Time now = world.Now(), seconds = std::min(now - shop.earnedUntil, LongestAbsencePaid);
    // Short spans are not paid and not lost either. earnedUntil stays where it is, so they add up
    // until a minute is full.
    if (!shop.unlocked || seconds < 60) return;
    // Set to now even when the cap has cut the time, so the rest can't be collected by a later
    // call.
    shop.earnedUntil = now;
    // A dead player still earns, with his income lowered by WeakIncomeReductionPct per cent.
    const double left = player.dead ? 1 - WeakIncomeReductionPct / 100.0 : 1;
    const double rate = CoinsPerSecond(shop) * (1 + BonusOf(world, player).Total() / 100) * left;
    // At level 3 with a bonus of 50 per cent the rate is 0.06 * 1.5 = 0.09, so a full eight hours
    // bring 2592 coins. The rounding falls on each payment: a minute at level 1 without bonus
    // makes 1.2, which pays 1.
    const Count coins = std::llround(rate * static_cast<double>(seconds));
    Give(player, item::Coin, coins);
    world.Tell(
        player, "MANAGEMENT_INCOME",
        {{"balanceAfter", Owned(player, item::Coin)}, {"coin", coins}, {"isOffline", returning && seconds >= 600}});
}

}  // namespace localserver
