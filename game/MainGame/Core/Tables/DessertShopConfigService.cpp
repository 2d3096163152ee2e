/*
 * Reads the dessert shop's table into rows by code and answers lookups from them. Apply takes
 * scenes, tools, products and expansion levels from the same root. Lookups for what must exist go
 * through Demand, which gets the column and a label as well; the plain getters go through FindRow
 * and turn a miss into a default row. Before Apply has run there is nothing to find, so callers
 * have to load the table first.
 */
#include "MainGame/Core/Tables/DessertShopConfigService.h"

#include <algorithm>

#include "MainGame/Core/Tables/TableRow.h"

namespace MainGame {

DessertShopConfigService::DessertShopConfigService()
    : Table({.name = "DessertShopConfigService", .configNames = {DataConfig::DessertShopConfigs}}) {}

// ---- Queries

const DessertShopSceneConfig* DessertShopConfigService::TryGetScene(std::string_view sceneCode) const {
    return Demand(scenesByCode, "SceneCode", sceneCode, "场景");
}

const DessertShopToolConfig* DessertShopConfigService::TryGetTool(std::string_view toolCode) const {
    return Demand(toolsByCode, "ToolCode", toolCode, "工具");
}

const DessertShopProductConfig* DessertShopConfigService::TryGetProduct(std::string_view productCode) const {
    return Demand(productsByCode, "ProductCode", productCode, "产品");
}

// Tells a question asked too early from a real miss, since both give the same empty result.
void DessertShopConfigService::WarnIfNotReady() const {
    if (!IsLoaded()) WarnOnce("配置尚未加载完成就取值（本次返回空值）；请先 EnsureLoaded / WaitLoaded。");
}

const DessertShopProductConfig* DessertShopConfigService::TryFindProduct(std::string_view productCode) const {
    // An empty code brings no warning: ReadProducts stores no such row, so it misses whether the
    // table is loaded or not.
    if (!productCode.empty()) WarnIfNotReady();
    return FindRow(productsByCode, productCode);
}

DessertShopProductConfig DessertShopConfigService::Product(std::string_view productCode) const {
    const auto* product = TryFindProduct(productCode);
    return product ? *product : DessertShopProductConfig();
}

// Unlike Product, this does not go through WarnIfNotReady.
DessertShopToolConfig DessertShopConfigService::Tool(std::string_view toolCode) const {
    const auto* tool = FindRow(toolsByCode, toolCode);
    return tool ? *tool : DessertShopToolConfig();
}

// Matches the level exactly and does not fall back to a lower one: with levels 1 and 3 listed, 2
// gives null.
const DessertShopExpansionConfig* DessertShopConfigService::TryGetExpansionLevel(int32_t level) const {
    const auto found = std::ranges::find(expansionLevels, level, &DessertShopExpansionConfig::level);
    return found == expansionLevels.end() ? nullptr : &*found;
}

double DessertShopConfigService::GetExpansionBonusPercent(int32_t level) const {
    WarnIfNotReady();
    const auto* expansion = TryGetExpansionLevel(level);
    return expansion ? expansion->bonusPercent : 0;
}

// ---- The table

bool DessertShopConfigService::Apply(const Roots& roots) {
    scenesByCode = ReadScenes(roots.front(), "ManagementScenes");
    ReadTools(roots.front());
    ReadProducts(roots.front());
    ReadExpansions(roots.front());
    // An empty list is reported, yet Apply still returns true.
    if (products.empty()) Error("解析到 0 条甜品（检查 XML 属性名是否为 ProductCode/ProductName/UnlockLevel）");
    Info(Format("配置加载完成: scenes={0}, tools={1}, products={2}, expansionLevels={3}", scenesByCode.size(),
                toolsByCode.size(), products.size(), expansionLevels.size()));
    return true;
}

void DessertShopConfigService::ReadTools(const pugi::xml_node& root) {
    for (const TableRow& row : Section(root, "ManagementTools")) {
        DessertShopToolConfig tool{row.Text("ToolCode"), row.Text("ToolName"), row.Int("BatchQuantity"),
                                   row.Int("MaxStock")};
        // A missing or unreadable MaxStock reads as 0 and becomes one batch: with BatchQuantity 20
        // and no MaxStock, maxStock is 20.
        if (tool.maxStock < 1) tool.maxStock = tool.batchQuantity;
        if (tool.toolCode.empty())
            Skip(row, "ToolCode 缺失的工具行");
        else
            Keep(toolsByCode, "ToolCode", tool.toolCode, tool);
    }
}

void DessertShopConfigService::ReadProducts(const pugi::xml_node& root) {
    for (const TableRow& row : Section(root, "ManagementProducts")) {
        // The values fill the struct by position, so their order must follow its fields. The first
        // three are all strings, and a swap among them would still compile.
        const DessertShopProductConfig product{row.Text("ProductCode"),  row.Text("ToolCode"),
                                               row.Text("ProductName"),  row.Int("UnlockLevel"),
                                               row.Real("BonusPercent"), row.Real("ProductBaseValue")};
        if (product.productCode.empty()) {
            Skip(row, "ProductCode 缺失的产品行");
            continue;
        }
        Keep(productsByCode, "ProductCode", product.productCode, product);
        products.push_back(product);
    }
}

void DessertShopConfigService::ReadExpansions(const pugi::xml_node& root) {
    for (const TableRow& row : Section(root, "ManagementExpansionLevels")) {
        // Int gives 0 for a missing or unreadable cell, so this one test catches those along with
        // 0 and negative levels.
        if (row.Int("Level") < 1)
            Skip(row, "Level 缺失/非正数的拓展等级行");
        else
            expansionLevels.push_back({row.Int("Level"), row.Real("BonusPercent")});
    }
    // Rows 3, 1, 2 become 1, 2, 3, as ExpansionLevels promises. The sort is stable, so of two rows
    // with the same level TryGetExpansionLevel finds the one listed first.
    std::ranges::stable_sort(expansionLevels, {}, &DessertShopExpansionConfig::level);
}

}  // namespace MainGame
