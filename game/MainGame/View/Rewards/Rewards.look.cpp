/*
 * Opens the two reward windows with sample items and lets each run for a moment.
 */
#include "MainGame/View/Rewards/RareItemObtainPresenter.h"
#include "tour/Road.h"

using namespace MainGame;

LOOK("GetRareItemWindow") {
    player.Open(PanelType::GetRareItemWindow, GetRareItemContext{"02105", 1}).See("收下");
    player.Run(0.6);
}

LOOK("ItemObtainedWindow") {
    ItemObtainedContext reward;
    // The size is read before the push: the first two get 1500, the other four 2.
    for (const char* code : {"03301", "03302", "02105", "02101", "01101", "02401"})
        reward.Items.push_back({.ItemCode = code, .Quantity = reward.Items.size() < 2 ? 1500 : 2});
    player.Open(PanelType::ItemObtainedWindow, reward).Run(0.6);
    player.Press(player.All("Item")[2]).Run(0.7);
}
