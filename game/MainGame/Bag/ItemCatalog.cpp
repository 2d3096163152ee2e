#include "MainGame/Bag/ItemCatalog.h"

#include "MainGame/Bag/ItemDataConfig.h"
#include "MainGame/Bag/ItemIconLibrary.h"
#include "MainGame/Core/ECGlobal.h"
#include "ReZazerove/ConfigRegistry.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/formats/Format.h"

namespace MainGame {

ItemCatalog& ItemCatalog::Instance() {
    return Application::Current().Service<ItemCatalog>();
}

bool ItemCatalog::IsReady() {
    return ItemDataConfig::Current().IsLoaded() && ItemIconLibrary::Current().IsReady();
}

void ItemCatalog::EnsureReady(Delegate<void()> onReady) {
    if (!onReady) return;
    ItemIconLibrary& icons = ItemIconLibrary::Current();
    ItemDataConfig::Current().EnsureLoaded({&icons, [&icons, onReady](bool) { icons.EnsureLoaded(onReady); }});
}

std::optional<ItemView> ItemCatalog::TryGet(std::string_view code) {
    if (code.empty()) return std::nullopt;
    if (!ItemDataConfig::Current().IsLoaded()) {
        if (!std::exchange(Instance().warnedNotReady, true))
            Log::Warning(
                "[ItemCatalog] 道具表尚未就绪就查询（{}），该次返回未命中；请确认 LoadingSceneEntry 的预热未被跳过。",
                code);
        ItemDataConfig::Current().Miss();
        return std::nullopt;
    }
    const auto* entry = ItemDataConfig::Current().TryGetByCode(code);
    if (!entry) return std::nullopt;
    return ItemView{entry->code, entry->name, entry->description, ItemIconLibrary::Current().GetSprite(entry->iconName),
                    ResolveRarity(entry->rarity)};
}

std::string ItemCatalog::GetIcon(std::string_view code) {
    return TryGet(code).value_or(ItemView()).Icon;
}
RarityTier ItemCatalog::GetRarity(std::string_view code) {
    return TryGet(code).value_or(ItemView()).Rarity;
}

std::string ItemCatalog::GetName(std::string_view code, std::string_view fallback) {
    const auto view = TryGet(code);
    return view && !view->Name.empty() ? view->Name : std::string(fallback);
}

std::string ItemCatalog::GetDescription(std::string_view code, std::string_view fallback) {
    const auto view = TryGet(code);
    return view && !view->Description.empty() ? view->Description : std::string(fallback);
}

std::string ItemCatalog::ComposeMessage(std::string_view code, std::string_view fallbackName,
                                        std::string_view fallbackDesc) {
    const auto view = TryGet(code);
    std::string name(view && !view->Name.empty() ? view->Name : fallbackName);
    if (name.empty()) name = code;
    const std::string description(view ? view->Description : fallbackDesc);
    return name + (name.empty() || description.empty() ? "" : "\n") + description;
}

RarityTier ItemCatalog::ResolveRarity(std::string_view rarityId) {
    if (rarityId.empty()) return {};
    const auto table = ConfigRegistry::Get<RarityTableSO>(RarityTableSO::ResourcesPath);
    return table ? table->Resolve(rarityId) : RarityTier();
}

// ---- For the framework

std::optional<ItemDef> XmlItemCatalogService::TryGet(std::string_view itemID) const {
    const auto view = ItemCatalog::TryGet(itemID);
    if (!view) return std::nullopt;
    return ItemDef{.ItemId = view->Code, .Icon = view->Icon, .Rarity = view->Rarity};
}

std::optional<LocalizedItemView> XmlItemCatalogService::TryGetLocalized(std::string_view itemID,
                                                                        std::string_view nameFallback,
                                                                        std::string_view descFallback) const {
    const auto view = ItemCatalog::TryGet(itemID);
    if (!view) return std::nullopt;
    return LocalizedItemView{.ItemId = view->Code,
                             .Name = view->Name.empty() ? std::string(nameFallback) : view->Name,
                             .Description = view->Description.empty() ? std::string(descFallback) : view->Description,
                             .Icon = view->Icon,
                             .Rarity = view->Rarity};
}

// ---- Ways to use an item

std::string ItemUseRouteCatalog::ToCode5(int32_t itemCode) {
    return Format("{0:D5}", itemCode);
}

ItemUseRouteCatalog::UseRoute ItemUseRouteCatalog::Resolve(int32_t itemType, std::string_view itemCode5) {
    struct Way {
        std::string_view code;
        bool isPrefix;
        UseRoute route;
        int32_t expectedType;  // 0: any
    };
    static constexpr Way Ways[] = {{ECGlobal::CapsuleItemCode, false, UseRoute::Capsule, 1},
                                   {ECGlobal::SrFragmentItemCode, false, UseRoute::SrFragment, 1},
                                   {ECGlobal::DrawTicketItemCode, false, UseRoute::DrawTicket, 2},
                                   {ECGlobal::CapsuleTicketItemCode, false, UseRoute::ExchangeTicket, 0},
                                   {ECGlobal::TrainingPrefix, true, UseRoute::TrainingMaterial, 1},
                                   {ECGlobal::GiftPrefix, true, UseRoute::Gift, 2}};
    for (const Way& way : Ways) {
        if (way.isPrefix ? !itemCode5.starts_with(way.code) : itemCode5 != way.code) continue;
        if (itemType > 0 && way.expectedType > 0 && itemType != way.expectedType &&
            Application::Current().Service<ItemUseRouteCatalog>().typeMismatchWarned.emplace(itemCode5).second)
            Log::Warning(
                "[ItemUseRouteCatalog] itemCode={} 的 itemType={} 与预期 {} 不一致（路由仍按 itemCode "
                "判定，请核对后端口径）",
                itemCode5, itemType, way.expectedType);
        return way.route;
    }
    return UseRoute::None;
}

}  // namespace MainGame
