/*
 * Gives read access to the dessert shop's scenes, tools, products and expansion levels. Apply
 * fills the private containers, and the public methods read from them. Products are held twice, in
 * a map for lookups by code and in a vector for going through them in order. Getters of a single
 * figure pass through Product or Tool, whose default rows make the answer to a miss.
 */
#pragma once
#include "MainGame/Core/Tables/TableService.h"

namespace MainGame {

using DessertShopSceneConfig = SceneRow;

// The initial values are also what the getters answer for an unknown tool.
struct DessertShopToolConfig {
    std::string toolCode, toolName;
    int32_t batchQuantity = 0, maxStock = 0;
};

// ReadProducts fills this by position, so a field added or moved here has to be matched there.
struct DessertShopProductConfig {
    std::string productCode, toolCode, productName;
    int32_t unlockLevel = 0;
    double bonusPercent = 0, baseValue = 0;
};

// Stored rows have a level of at least 1, since ReadExpansions skips the others.
struct DessertShopExpansionConfig {
    int32_t level = 0;
    double bonusPercent = 0;
};

// The fixed figures of the dessert shop. Names are Chinese, for LocalizeDisplay.
class DessertShopConfigService final : public Table<DessertShopConfigService> {
public:
    DessertShopConfigService();

    const std::vector<DessertShopProductConfig>& Products() const { return products; }  // as the table lists them
    size_t ProductCount() const { return products.size(); }
    const std::vector<DessertShopExpansionConfig>& ExpansionLevels() const { return expansionLevels; }  // ascending

    // For what must be there: every miss is an error.
    const DessertShopSceneConfig* TryGetScene(std::string_view sceneCode) const;
    const DessertShopToolConfig* TryGetTool(std::string_view toolCode) const;
    const DessertShopProductConfig* TryGetProduct(std::string_view productCode) const;

    // What is unknown is none, empty or 0.
    bool IsKnownProduct(std::string_view productCode) const { return productsByCode.contains(productCode); }
    // Null on a miss. A code that is not empty also brings a warning while the table is not
    // loaded.
    const DessertShopProductConfig* TryFindProduct(std::string_view productCode) const;
    std::string GetProductName(std::string_view code) const { return Product(code).productName; }
    // A 0 can be the listed figure or an unknown code; IsKnownProduct tells them apart.
    double GetProductBaseValue(std::string_view code) const { return Product(code).baseValue; }
    int32_t GetProductUnlockLevel(std::string_view code) const { return Product(code).unlockLevel; }
    double GetProductBonusPercent(std::string_view code) const { return Product(code).bonusPercent; }
    std::string GetToolName(std::string_view code) const { return Tool(code).toolName; }
    int32_t GetMaxStock(std::string_view code) const { return Tool(code).maxStock; }
    int32_t GetBatchQuantity(std::string_view code) const { return Tool(code).batchQuantity; }
    // Points into expansionLevels, so it holds as long as that vector is unchanged.
    const DessertShopExpansionConfig* TryGetExpansionLevel(int32_t level) const;
    double GetExpansionBonusPercent(int32_t level) const;

private:
    bool Apply(const Roots& roots) override;
    void ReadTools(const pugi::xml_node& root);
    void ReadProducts(const pugi::xml_node& root);
    void ReadExpansions(const pugi::xml_node& root);
    // Returns a copy, so the getters can take a field without a check for null; they must hand it
    // on by value.
    DessertShopProductConfig Product(std::string_view productCode) const;
    DessertShopToolConfig Tool(std::string_view toolCode) const;
    void WarnIfNotReady() const;

    RowsBy<std::string, DessertShopSceneConfig> scenesByCode;
    RowsBy<std::string, DessertShopToolConfig> toolsByCode;
    RowsBy<std::string, DessertShopProductConfig> productsByCode;
    std::vector<DessertShopProductConfig> products;
    std::vector<DessertShopExpansionConfig> expansionLevels;
};

}  // namespace MainGame
