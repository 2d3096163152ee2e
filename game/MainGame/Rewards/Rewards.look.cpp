/*
 * Brings up each reward window with sample items and lets its opening motion run, so that its look
 * can be judged.
 */
#include "MainGame/Rewards/RareItemObtainPresenter.h"
#include "tour/Road.h"

using namespace MainGame;

static RareItemObtainPresenter::Entries SampleReward() {
    return {{.ItemCode = "03301", .Quantity = 1500}, {.ItemCode = "03302", .Quantity = 28000},
            {.ItemCode = "02105", .Quantity = 1},    {.ItemCode = "02101", .Quantity = 3},
            {.ItemCode = "01101", .Quantity = 1},    {.ItemCode = "02401", .Quantity = 2}};
}

LOOK("GetRareItemWindow") {
    // Waits for the close button, which appears only after the whole reveal.
    player.Open(PanelType::GetRareItemWindow, GetRareItemContext{"02105", 1}).See("收下");
    player.Run(0.6);
}

LOOK("ItemObtainedWindow") {
    player.Open(PanelType::ItemObtainedWindow, ItemObtainedContext{SampleReward()}).Run(0.6);
    // Holds a finger on the third item, long enough for its explanation to open.
    player.Press(player.All("Item")[2]).Run(0.7);
}
