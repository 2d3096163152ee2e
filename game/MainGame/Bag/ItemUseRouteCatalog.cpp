/*
 * Maps an item's five-digit code to the way it is used. Resolve walks a fixed table and takes the
 * first match; the server's item type has no say in the result and is only compared to report a
 * disagreement.
 */
#include "MainGame/Bag/ItemUseRouteCatalog.h"

#include "MainGame/Core/ECGlobal.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/formats/Format.h"

namespace MainGame {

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
    // Whole codes stand before the prefixes, so that a special item whose code also begins with a
    // prefix still gets its own route.
    static constexpr Way Ways[] = {{ECGlobal::CapsuleItemCode, false, UseRoute::Capsule, 1},
                                   {ECGlobal::SrFragmentItemCode, false, UseRoute::SrFragment, 1},
                                   {ECGlobal::DrawTicketItemCode, false, UseRoute::DrawTicket, 2},
                                   {ECGlobal::CapsuleTicketItemCode, false, UseRoute::ExchangeTicket, 0},
                                   {ECGlobal::TrainingPrefix, true, UseRoute::TrainingMaterial, 1},
                                   {ECGlobal::GiftPrefix, true, UseRoute::Gift, 2}};
    for (const Way& way : Ways) {
        if (way.isPrefix ? !itemCode5.starts_with(way.code) : itemCode5 != way.code) continue;
        // Types are compared only when both are above 0. The set comes last in the condition, so a
        // code is recorded only on a real mismatch. A gift sent with type 1 instead of 2 warns the
        // first time and is routed as Gift every time.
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
