/*
 * Plays the profile's screens as a player would, taking pictures and checking both screen and
 * server. The first road runs upgrade, book, outfit and leaderboard visit in one session, so each
 * helper has to leave the screen where the next one begins. The other two roads log in for
 * themselves.
 */
#include "ReZazerove/Tools/NumberFormat.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "tour/Road.h"

// Expects the own MePanel to be open. The balance is read first, because the server's wealth and
// the shown one are both compared with it less 120.
static void UpgradeTheCoat(Tour::Player& player) {
    const int64_t wealth = player.Owned("03301");
    player.Tap("slot1").See("btn_upgrade");
    player.Picture("coat").Tap("btn_upgrade").See("btn_ok");
    // btn_ok is tapped twice in a row, and the checks below still expect a price of 120, not 240.
    player.Picture("upgrade").Tap("btn_ok").TapNow("btn_ok").SeeToast("升级成功").Gone("EquipUpgradePanel");
    player.CheckEqual(player["EquipDetailPanel/txt_name"].Text(), ReZazerove::GetText("风衣"),
                      "the coat after its upgrade");
    player.Check(!player.Has("btn_upgrade"), "no upgrade above the world level");
    player.Picture("at-the-cap").Tap("EquipDetailPanel/btn_back").Gone("EquipDetailPanel");
    player.CheckEqual(player.Owned("03301"), wealth - 120, "wealth on the server");
    player.CheckEqual(player["MePanel/wealth"].Text(), ReZazerove::ToDisplayString(wealth - 120), "wealth as shown");
}

static void ReadTheBook(Tour::Player& player) {
    player.Tap("btn_euqip_book").See("EquipBookPanel/piece");
    // Index 6 is the seventh piece. After 0.2 s of holding no tip may show yet; it comes while the
    // finger is still down and goes after Lift.
    player.Picture("book").Press(player.All("EquipBookPanel/piece")[6]).Run(0.2);
    player.Check(!player.Has("tips"), "no tip before the long press");
    player.See("tips");
    player.Picture("tip").Lift().Gone("tips").Tap("EquipBookPanel/btn_back").Gone("EquipBookPanel");
}

static void ChangeTheOutfit(Tour::Player& player) {
    player.Tap("btn_fashion_list").Tap("钟楼礼服").Run(1);
    player.Check(!player["btn_ok"].Interactable(), "a locked outfit is only tried on");
    player.Picture("locked").Tap("向日葵工装").Tap("btn_play").Run(2.5);
    player.Picture("film").Tap("FashionShowVideoPanel").Gone("FashionShowVideoPanel");
    player.Picture("wardrobe").Tap("btn_ok").Gone("FashionListPanel").Run(1);
    player.CheckEqual(*player.Account()["fashion"].AsInteger(), 2, "the outfit on the server");
    player.Picture("dressed");
}

static void VisitTheLeaderboard(Tour::Player& player) {
    const int64_t coins = player.Owned("03302");
    player.Tap("TownPanel/rank").See("list/row");
    player.Run(0.6);
    player.Picture("leaderboard").Tap("No.2/star").SeeToast("");
    player.Check(player.Owned("03302") > coins, "worship brings coins");
    // Read before the card is tapped, to compare the visited profile with the row it was opened
    // from.
    const std::string name = player["list/txt_name"].Text();
    player.Tap("list/card").See("MePanel/equips");
    player.CheckEqual(player["txt_nickname"].Text(), name, "who is visited");
    player.Check(!player.Has("btn_fashion_list") && !player.Has("Health"), "a visitor changes nothing");
    player.Run(1);
    player.Picture("visit").Tap("MePanel/btn_back").Gone("MePanel").Tap("RankPanel/btn_back").Gone("RankPanel");
}

ROAD("profile") {
    // World level 4 leaves the coat one upgrade, so that UpgradeTheCoat ends at the cap.
    player.server.Change(Rich, R"({"worldLevel":4})");
    player.LogInAs(Rich).Tap("me").See("slot6");
    player.Run(1);
    player.Picture("own");
    UpgradeTheCoat(player);
    ReadTheBook(player);
    ChangeTheOutfit(player);
    player.Tap("MePanel/btn_back").Gone("MePanel");
    VisitTheLeaderboard(player);
    // MePanel has just shown somebody else, so the own name and the button for outfits must come
    // back.
    player.Tap("me").See("btn_fashion_list");
    player.CheckEqual(player["txt_nickname"].Text(), "白露", "the own name after a visit");
}

// The guide's three screens, in its order.
ROAD("profile-introduction") {
    player.LogInAs(Returning).Open("EquipAndFashionIntroPanel").Picture("words");
    player.Tap("知道了").Gone("EquipAndFashionIntroPanel").Open("EquipAndFashionVideoPanel").Run(2.5);
    // Nothing is tapped to end the film: it has to close by itself before the next panel opens.
    player.Picture("film").Gone("EquipAndFashionVideoPanel").Open("EquipAndFashionSkeletalPanel").See("equips/piece");
    player.Picture("belongings").TapNow("EquipAndFashionSkeletalPanel").Gone("equips/piece").Run(0.5);
    player.Picture("flight").See("tips");
    player.Picture("put-away").Tap("轻点屏幕继续").Gone("EquipAndFashionSkeletalPanel").Tap("me").Run(1.5);
    player.Picture("newcomer");
}

ROAD("profile-rings") {
    // Level 10 passes MinWorldLevel, which is 9. The circles also need the ticket in the bag and
    // the finished guide, so this account must have both.
    player.server.Change(Rich, R"({"worldLevel":10})");
    player.LogInAs(Rich).Tap("me").See("honor");
    player.CheckEqual(player.All("honor/circle").size(), 2u, "a ring for each trained member");
    player.Run(1);
    player.Picture("rings");
}
