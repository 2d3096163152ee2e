/*
 * Sums up gifts that somebody still keeps from view. The list, one for each application, holds
 * weak references, so a gift leaves the sum by itself once the last copy of what KeepUnseen
 * returned is gone.
 */
#include "MainGame/Common/Effects/Unseen.h"

#include <vector>

#include "core/Application.h"

namespace MainGame {

static auto& Gifts() {
    struct All {
        std::vector<std::weak_ptr<const std::map<std::string, double>>> gifts;
    };
    return engine::Application::Current().Service<All>().gifts;
}

Unseen KeepUnseen(std::map<std::string, double> gift) {
    // Gifts already shown are cleared out here, so the list cannot grow without end.
    std::erase_if(Gifts(), [](const auto& each) { return each.expired(); });
    const auto unseen = std::make_shared<const std::map<std::string, double>>(std::move(gift));
    Gifts().push_back(unseen);
    return unseen;
}

double SumUnseen(const std::function<bool(const std::string&)>& counts) {
    double sum = 0;
    for (const auto& each : Gifts())
        if (const Unseen gift = each.lock())
            for (const auto& [itemCode, amount] : *gift) sum += counts(itemCode) ? amount : 0;
    return sum;
}

}  // namespace MainGame
