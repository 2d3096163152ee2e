/*
 * Joins three sources under one item code: the row from ItemDataConfig, the sprite name from
 * ItemIconLibrary and the tier from the rarity table. TryGet does the join, and the getters for
 * icon, rarity, name, description and message are built on it, differing only in what they give on
 * a miss. EnsureReady has to end well before look-ups can hit, since nothing here waits for a
 * load.
 */
#include "MainGame/Bag/ItemCatalog.h"

#include "MainGame/Bag/ItemDataConfig.h"
#include "MainGame/Bag/ItemIconLibrary.h"
#include "ReZazerove/ConfigRegistry.h"
#include "core/Application.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "ui/Sprites.h"

namespace MainGame {

ItemCatalog& ItemCatalog::Instance() {
    return Application::Current().Service<ItemCatalog>();
}

bool ItemCatalog::IsReady() {
    return ItemDataConfig::Current().IsLoaded() && ItemIconLibrary::Current().IsReady();
}

// The loads run one after the other: the icons are asked for once the table's attempt has ended.
// The table's result is ignored, so `onReady` can run while IsReady is still false. An empty
// delegate returns before any load is started.
void ItemCatalog::EnsureReady(Delegate<void()> onReady) {
    if (!onReady) return;
    ItemIconLibrary& icons = ItemIconLibrary::Current();
    ItemDataConfig::Current().EnsureLoaded({&icons, [&icons, onReady](bool) { icons.EnsureLoaded(onReady); }});
}

std::optional<ItemView> ItemCatalog::TryGet(std::string_view code) {
    if (code.empty()) return std::nullopt;
    if (!ItemDataConfig::Current().IsLoaded()) {
        if (First(Instance().warnedNotReady))
            Log::Warning(
                "[ItemCatalog] 道具表尚未就绪就查询（{}），该次返回未命中；请确认 LoadingSceneEntry 的预热未被跳过。",
                code);
        ItemDataConfig::Current().Miss();
        return std::nullopt;
    }
    const auto* entry = ItemDataConfig::Current().TryGetByCode(code);
    if (!entry) return std::nullopt;
    // An icon that cannot be supplied leaves Icon empty, but the item still counts as found.
    return ItemView{entry->code, entry->name, entry->description, ItemIconLibrary::Current().GetSprite(entry->iconName),
                    ResolveRarity(entry->rarity)};
}

std::string ItemCatalog::GetIcon(std::string_view code) {
    return TryGet(code).value_or(ItemView()).Icon;
}

std::vector<SpriteRef> ItemCatalog::FetchIcons() {
    std::vector<SpriteRef> pictures;
    if (const auto icons = ItemIconLibrary::Current().Icons())
        for (const std::string& name : icons->sprites)
            pictures.push_back(Application::Current().Service<Sprites>().Find(name));
    return pictures;
}

RarityTier ItemCatalog::GetRarity(std::string_view code) {
    return TryGet(code).value_or(ItemView()).Rarity;
}

std::string ItemCatalog::GetName(std::string_view code, std::string_view fallback) {
    const auto view = TryGet(code);
    // An empty name in the table is treated like an unknown item, so the fallback covers both.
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
    // Unlike the name, a known item's empty description stays empty, and `fallbackDesc` serves
    // unknown items only. An unknown "03301" with both fallbacks empty gives just "03301", without
    // a line break.
    const std::string description(view ? view->Description : fallbackDesc);
    return name + (name.empty() || description.empty() ? "" : "\n") + description;
}

RarityTier ItemCatalog::ResolveRarity(std::string_view rarityId) {
    if (rarityId.empty()) return {};
    // An empty id and an absent table both end in the default tier, so callers need no check of
    // their own.
    const auto table = ConfigRegistry::Get<RarityTableSO>(RarityTableSO::ResourcesPath);
    return table ? table->Resolve(rarityId) : RarityTier();
}

}  // namespace MainGame
