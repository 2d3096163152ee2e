#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>

namespace MainGame {

// What the player has been given but is yet to be shown, by item. His purse is without it until the last copy has gone,
// so whoever will show it keeps one:
//     LoadQueued(PanelType::SelectionsWindow, …, {.keeps = KeepUnseen({{"03302", income}})});
using Unseen = std::shared_ptr<const std::map<std::string, double>>;
Unseen KeepUnseen(std::map<std::string, double> gift);
double SumUnseen(const std::function<bool(const std::string& itemCode)>& counts);

}  // namespace MainGame
