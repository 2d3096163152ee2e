/*
 * Fills the roster's cache with 500 made relations behind a logged-in player and measures the
 * friends window over them: how long it takes to open, what a frame at rest allocates, and how
 * long a frame takes while the list scrolls. The order matters, since the later two measure the
 * window that the first one has opened.
 */
#include "MainGame/Friends/FriendDataCache.h"
#include "MainGame/Friends/FriendLists.h"
#include "ReZazerove/ServiceContainer.h"
#include "testing/Allocations.h"
#include "testing/Bench.h"
#include "tour/Player.h"

namespace MainGame {

using namespace engine::bench;

// The roster of somebody who knows everybody fifty times over. Whole frames of the game, without drawing.
BENCH(friends) {
    Tour::Player player;
    player.LogInAs(Rich).Run(3);
    const std::vector<NpcConfigSO>& cast = ServiceContainer::Find<NpcCatalogConfigSO>()->npcList;
    std::vector<FriendViewData> relations;
    for (int32_t id = 1; id <= 500; ++id) {
        // The remainder runs from 0 to 9, so each of the first ten characters comes fifty times;
        // the catalog must hold at least ten.
        const NpcConfigSO& npc = cast[static_cast<size_t>(id % 10)];
        relations.push_back({.relationId = id,
                             .friendId = npc.identityCode,
                             .displayName = npc.npcName,
                             .rarity = npc.characterClass,
                             .affection = id % 100,
                             .metricMax = 100,
                             .npcConfig = &npc,
                             .isUnlocked = true});
    }
    FriendDataCache::Current().ReplaceAll(relations);

    // The first time, so with the loading of the screen.
    const auto began = std::chrono::steady_clock::now();
    Panels::Load(PanelType::FriendsClientsWindow);
    do player.App().Frame();
    while (!Panels::IsPresent(PanelType::FriendsClientsWindow));
    const std::chrono::duration<double, std::milli> opening = std::chrono::steady_clock::now() - began;
    Report("friends.open_500_ms", opening.count(), "ms");

    player.Settle().Run(1);
    auto& list = *player["FriendElement_detail"].node.Get<FriendCardList>();
    // A fetch would put the server's short roster in place of the made one, and the figures below
    // would describe a handful of cards.
    if (list.Count() < 500) throw std::logic_error("the roster has been fetched again");
    const size_t allocations = AllocationCount();
    for (int i = 0; i < 100; ++i) player.App().Frame();
    Report("friends.rest_allocations", static_cast<double>(AllocationCount() - allocations) / 100, "a frame");

    int frames = 0;
    const auto frame = [&] {
        // Goes from the top towards the bottom in steps of 1/1500, so 300 steps cover a fifth of
        // the list.
        list.SetVertical(1 - static_cast<float>(++frames % 1500) / 1500);  // 50 units a frame, as after a flick
        player.App().Frame();
    };
    Report("friends.scroll_frame_us", MicrosecondsPer(300, frame), "us");
}

}  // namespace MainGame
