/*
 * Walks through the game's pages and has the tip panel point at one reachable anchor after
 * another. For each, PointAtAll shows the tip, measures where hand and note came to lie, compares
 * them with what can be read around them, then logs a line and takes a picture. The boxes are all
 * in the tip panel's space, so they can be compared directly. The road itself only brings the
 * player to each page, and has to wait for the tip panel first.
 */
#include "MainGame/Guides/Pointing.h"
#include "MainGame/Common/NodeSearch.h"
#include "MainGame/Guides/Guides.road.h"
#include "localserver/rules/Rules.h"
#include "ui/Interface.h"
#include "ui/widgets/Control.h"

// A contact sheet of all hands: on each page one after the other, with its advice and what the two hide. Lines with
// "hands:" in the log are the table. Whoever changes how guides point looks at all of them, on several screens:
//
//     ./play --tour hands --size 768x1024 --language en-US
namespace MainGame {
namespace {

using GuideRoad::Player;

// Something to read or to look at.
struct Fact {
    Box place;
    std::string name;
};

std::vector<Fact> FactsBelow(const Node& guide) {
    std::vector<Fact> facts;
    for (Element* element : Application::Current().Service<Interface>().Order()) {
        Node& node = element->node;
        if (node.IsBelow(guide) || !ReZazerove::IsUncovered(node, &guide)) continue;
        if (const auto place = ToRead(guide, *element))
            facts.push_back({*place, dynamic_cast<Label*>(element) ? Seen(node).Text() : node.Name()});
    }
    return facts;
}

// A fact under several covers has its shares added up: 3% and 2% print as 5%, 2% and 1% stay too
// small to be noticed, and 70% and 60% are cut to 100%.
std::string HiddenBelow(const std::vector<Box>& covers, const std::vector<Fact>& facts) {
    constexpr float Noticed = 0.04f;
    std::string hidden;
    for (const Fact& fact : facts) {
        float share = 0;
        for (const Box& cover : covers) share += ShareBelow(cover, fact.place);
        if (share > Noticed) hidden += fmt::format(" {}:{:.0f}%", fact.name, 100 * std::min(share, 1.0f));
    }
    return hidden;
}

// What the hand of a task says there.
std::string HintAt(const IGuideAnchor& anchor) {
    // The type's number is the index, so the entries keep the order of that enum, and a new type
    // needs its own here.
    static constexpr const char* ByType[] = {"guidance_hint_target", "guidance_hint_close_page",
                                             "guidance_hint_open_page", "guidance_hint_enter_scene"};
    // These two destinations have their own wording, whatever the type.
    if (anchor.OpenerTarget() == "ZonePanel") return "guidance_hint_open_panel";
    if (anchor.OpenerTarget() == "MainScene") return "guidance_hint_back_to_main";
    return ByType[static_cast<int>(anchor.SemanticType())];
}

// Each button that has an anchor and that a finger can reach here.
void PointAtAll(Player& player, const std::string& page) {
    static constexpr float PalmAway = 91;  // from the fingertip, in the hand's own units
    player.Settle().Run(0.5);
    GuidanceTipPanel& tip = *GuidanceTipPanel::Instance();
    for (const std::string& id : GuideAnchorRegistry::EnumerateIds()) {
        IGuideAnchor* anchor = GuideAnchorRegistry::TryGet(id);
        // Frames run between two turns, so an id from the list may have lost its anchor by now.
        if (!anchor || !anchor->Target().Get<Control>() || !ReZazerove::TouchPoint(anchor->Target())) continue;
        tip.ShowTip(id, HintAt(*anchor));
        player.Run(0.4);
        if (!tip.IsPointing()) continue;
        const Box hint = BoxIn(tip.node, *tip.node.FindDeep("hint"));
        const Node& finger = *tip.node.FindDeep("fingertip");
        const glm::vec2 point = BoxIn(tip.node, finger).Centre();
        // The first child marks the palm. Dividing by its distance in hand units gives the step
        // for one unit: with the palm 182 to the right, `way` is (2, 0) and `unit` is 2.
        const glm::vec2 way = (BoxIn(tip.node, *finger.Children()[0]).Centre() - point) / PalmAway;
        const float unit = glm::length(way);
        const std::vector<Fact> facts = FactsBelow(tip.node);
        std::vector<Box> hand;
        // Three squares from the fingertip outwards, in hand units: 10 to 60, 45 to 145 and 110 to
        // 210. Where they overlap a fact counts twice, which the cut to 100% allows for.
        for (const auto& [away, width] : {std::pair(35.0f, 50.0f), {95.0f, 100.0f}, {160.0f, 100.0f}})
            hand.push_back(Box::Around(point + away * way, glm::vec2(width * unit)));
        // From the fingertip to the nearest point of the note, and 0 inside it. A note that begins
        // 30 to the right and 40 above is 50 away.
        const float away = glm::length(glm::max(glm::max(hint.min - point, point - hint.max), 0.0f));
        Log::Info("hands: {:<10} {:<26} away {:>4.0f}  words hide:{}  hand hides:{}", page, id, away,
                  HiddenBelow({hint}, facts), HiddenBelow(hand, facts));
        player.Picture(page + "-" + id);
        tip.HideTip();
    }
}

// Leaves as it came, the stories first and then the team panel, so that the next call finds the
// friends tab again.
void PointAtFriend(Player& player, const char* tab, const char* name, const std::string& page) {
    player.Tap("friendsTab").Tap(tab).Tap(std::string("FriendsClientsWindow/") + name).See("MyTeamPanel");
    PointAtAll(player, page);
    player.Tap("btn_story").See("StoryListWindow");
    PointAtAll(player, page + "-stories");
    player.Tap("StoryListWindow/close").Gone("StoryListWindow").Tap("btn_back").Gone("MyTeamPanel");
}

ROAD("hands") {
    player.frameSeconds = 0.05;
    player.server.Edit(Rich, [](localserver::World&, localserver::Player& account) {
        for (localserver::Relation& relation : account.relations)
            if (relation.friendCode == "ltc") relation.status = relation.zone = 0, relation.metric = 60;
    });
    player.server.Change(Rich, R"({"shop":{"unlocked":true,"level":14,"expansion":8}})");
    player.LogInAs(Rich);
    // PointAtAll uses the panel without asking whether it is there, and loading takes a while.
    Panels::PreloadAsync(GuidanceTipPanel::RegistryKey);
    player.Await("the hand", [] { return GuidanceTipPanel::Instance() != nullptr; });
    PointAtAll(player, "town");
    player.Tap("friendsTab").Run(1);
    PointAtAll(player, "friends");
    PointAtFriend(player, "toggle_friend", "雷天成", "friend");
    PointAtFriend(player, "toggle_client", "魏大同", "customer");
    player.Tap("toggle_client").Run(0.5);
    PointAtAll(player, "customers");
    player.Tap("teamTab").Run(1);
    PointAtAll(player, "team");
    player.Tap("TeamPanel/高远").See("MyTeamPanel");
    PointAtAll(player, "member");
    player.Tap("btn_back").Tap("trainTab").Run(1);
    PointAtAll(player, "learn");
    player.Tap("mapTab").Run(1);
    PointAtAll(player, "map");
    player.Tap("townTab").Run(1);
    for (const auto& [panel, wayOut] : {std::pair("ShopPanel", "btn_back"),
                                        {"BagPanel", "close"},
                                        {"MailWindow", "close"},
                                        {"MePanel", "btn_back"}}) {
        player.Open(panel).Run(1);
        PointAtAll(player, panel);
        player.Tap(std::string(panel) + "/" + wayOut).Gone(panel);
    }
    // The one stop in another scene comes last, as nothing after it needs the tabs.
    player.Tap("TownPanel/dessert").AwaitScene("DessertShop");
    player.Run(1);
    PointAtAll(player, "dessert");
}

}  // namespace
}  // namespace MainGame
