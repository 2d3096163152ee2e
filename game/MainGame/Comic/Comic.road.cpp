/*
 * Goes through three cut-scenes as a player would and takes named pictures on the way. Show starts
 * each one on a new host and waits until it is seen. The comic's turns are checked against its
 * page index, while the other two are timed and watched until they are gone.
 */
#include "MainGame/Comic/MangaSequencePlayer.h"
#include "MainGame/Comic/RebirthTimelinePlayer.h"
#include "tour/Road.h"
#include "ui/Interface.h"

namespace MainGame {
namespace {

RebirthTimelinePlayer& Show(Tour::Player& player, const std::string& cutscene) {
    player.See("LoginPanel");
    auto& host = player.App().world.Scene().AddChild("cutscenes").Add<RebirthTimelinePlayer>();
    host.Play({"Cutscenes/" + cutscene});
    player.See(cutscene);
    return host;
}

ROAD("comic") {
    const RebirthTimelinePlayer& host = Show(player, "RebirthComic");
    const Ref comic = player["RebirthComic"].node.Get<MangaSequencePlayer>();
    const auto at = [&](float x) { return player.Ui().Screen() * glm::vec2(x, 0.5f); };
    const auto reads = [&](int page, const std::string& hint = "左右滑动翻页") {
        player.See(hint);
        player.Run(0.3);
        player.CheckEqual(comic->CurrentIndex(), page, "the page");
    };
    player.TapNow(at(0.5f));  // too early
    reads(0);
    // Moves by a tenth of the screen's width, which is too little to turn the page.
    player.Picture("night").Drag(at(0.8f), at(0.7f));
    reads(0);
    player.Tap("turn");
    reads(1);
    // The finger stays down for the picture, so the page is caught in the middle of its curl; only
    // Lift completes the turn.
    player.Picture("stillness").Press(at(0.9f)).Slide(at(0.55f)).Picture("mid-curl").Lift();
    reads(2);
    player.Picture("crossing").Press(at(0.1f)).Slide(at(0.5f)).Picture("mid-curl-back").Lift();
    reads(1);
    player.Tap("turn");
    reads(2);
    player.Drag(at(0.9f), at(0.3f));
    reads(3, "点击任意处关闭");
    // Page 3 is the last, so even a long forward drag neither turns nor closes it.
    player.Picture("arrival").Drag(at(0.9f), at(0.1f));
    reads(3, "点击任意处关闭");
    player.Tap("turn").Gone("RebirthComic");
    player.Check(!host.IsPlaying(), "the comic's host has heard of its end");

    Show(player, "RebirthAwakening");
    player.Run(3.1);
    player.Picture("waking").Run(3);
    player.Picture("awake").Tap("skip").Gone("RebirthAwakening", 1).Gone("RebirthFadeOverlay", 1);

    Show(player, "CapsuleManga");
    player.Run(8.4);
    player.Picture("capsule").Run(4);
    player.Picture("new-day").Gone("CapsuleManga");
}

}  // namespace
}  // namespace MainGame
