/*
 * Leads a scripted player through the screens and games, and keeps a record of what he has been
 * shown. Guidebook listens to the UI manager and to scene changes; from that it tells the present
 * place and the packaged panels still unseen. Visitor opens screens by taps or by key, then asks
 * the book what is left and opens that too, so the two must share one player. Follow has to be
 * called before anything else is asked of the book, and each round begins by resetting what counts
 * as seen.
 */
#pragma once
#include <set>

#include "DessertShop/Dessert.road.h"
#include "FindNiuniu/FindNiuniu.road.h"
#include "Golf/Golf.road.h"
#include "LianLianKan/LianLianKan.road.h"
#include "MainGame/Comic/RebirthTimelinePlayer.h"
#include "MainGame/Common/PanelRelationParam.h"
#include "MainGame/Common/SelectionsWindow.h"
#include "MainGame/Friends/ChoiceDownlineAreaWindow.h"
#include "MainGame/Friends/FavorabilityChangeWindow.h"
#include "MainGame/Friends/FriendDataCache.h"
#include "MainGame/Friends/FriendScreens.h"
#include "MainGame/Friends/GiftPanel.h"
#include "MainGame/Guides/Guides.road.h"
#include "MainGame/Promotion/PromoteTimeAddWindow.h"
#include "MainGame/Push/ModalPushPresenter.h"
#include "MainGame/Rewards/RareItemObtainPresenter.h"
#include "MainGame/Session/NewPlayer.road.h"
#include "MainGame/Team/DispatchRewards.h"
#include "MainGame/Team/TeamGetGWTipPanel.h"
#include "MainGame/Tips/CommonBlockTipsPanel.h"
#include "MainGame/Tips/FloatingTip.h"
#include "MainGame/Training/TrainingParams.h"
#include "MatchArrow/MatchArrow.road.h"
#include "MatchPairs/MatchPairs.road.h"
#include "MoveCars/MoveCars.road.h"
#include "MusicSword/MusicSword.road.h"
#include "PianoTiles/PianoTiles.road.h"
#include "RopeSeries/RopeSeries.road.h"
#include "UntieTheRope/UntieTheRope.road.h"
#include "WaterSort/WaterSort.road.h"
#include "assets/Assets.h"
#include "core/Changes.h"
#include "device/TestDevice.h"
#include "localserver/Directory.h"
#include "ui/Audience.h"

namespace Town {

using namespace MainGame;
using namespace MiniGames::Road;

// Knows which screen is before the player, and which of them he has not seen yet.
class Guidebook : public Object {
public:
    // Pictures and glyphs are made ready as for somebody who watches.
    void Follow(Player& player) {
        application = &player.App();
        application->Service<Audience>().watches = true;
        // A panel belongs to the scene it was shown in, so a new scene starts without one.
        // Otherwise Place would join the new scene to a panel of the old.
        application->scenes.loaded.Add({this, [this](const std::string&) { panel.clear(); }});
        // The subscription waits for the manager, so Follow can be called before there is an
        // instance of it.
        UIManager::WhenReady(
            {this, [this] { UIManager::Instance()->OnPanelVisibilityChanged.Add({this, &Guidebook::Shown}); }});
    }

    // The scene, and the panel that was shown last: "MainScene/ShopPanel".
    std::string Place() const { return application->scenes.Active() + (panel.empty() ? "" : "/" + panel); }

    // The packaged panels of the modules that begin so which have not been shown yet, as "Golf/GamePanel".
    std::vector<std::string> Unseen(std::string_view beginning = "") const {
        std::vector<std::string> names = application->Service<Assets>().Package()->Names("screen");
        // Names lack the folder and ending that the seen files have: "Golf/GamePanel" is looked up
        // as "screens/Golf/GamePanel.xml". Screens that end in neither Panel nor Window are parts
        // or the like for this purpose and are left out.
        std::erase_if(names, [&](const std::string& name) {
            const bool isPanel = name.ends_with("Panel") || name.ends_with("Window");
            return !isPanel || !name.starts_with(beginning) || seen.contains("screens/" + name + ".xml");
        });
        return names;
    }
    // He logs in only once, and has his character.
    void BeginRound() {
        // This replaces the whole set, so everything else counts as unseen again and the next
        // round opens it once more. The two named here are put in by hand to keep VisitTheRest
        // from opening them.
        seen = {"screens/MainGame/Login/LoginPanel.xml", "screens/MainGame/Profile/SelectCharacterPanel.xml"};
    }

private:
    void Shown(const std::string& key, bool visible) {
        // Hiding is ignored, so the last panel shown stays the place even after it has closed,
        // until another is shown or a scene is loaded.
        if (!visible) return;
        panel = key;
        // A key without a template still changes the place, but marks nothing as seen. The file is
        // kept rather than the key because Unseen compares by file.
        if (const TemplateRef screen = application->Service<Templates>().Panel(key)) seen.insert(screen->File());
    }

    Application* application = nullptr;
    std::string panel;
    std::set<std::string> seen;
};

// Takes the richest player through every screen and every game.
class Visitor {
public:
    // He stays so many seconds where he has just come to.
    Visitor(Player& player, Guidebook& book, double stay = 1) : player(player), book(book), stay(stay) {}

    // The order counts. What needs taps or data comes first, so that VisitTheRest opens only what
    // remains, and it does so before the games lead away from the town. Each part brings the
    // player back, and the last tap leaves him at the tab bar, where TownByTouch of the next round
    // begins.
    void Round() {
        book.BeginRound();
        TownByTouch();
        TownByName();
        WebPages();
        Stories();
        VisitTheRest("MainGame");
        BoardGames();
        OtherGames();
        player.Tap("townTab").Run(10);  // sounds and toasts end
    }

private:
    // The code has to be that of a known friend, as the result is used without a check.
    static int32_t IdOf(const char* code) { return FriendDataCache::Current().TryGetByFriendCode(code)->relationId; }

    // Within a frame, as a tap would do it: between frames its cost would go unmeasured.
    void Do(std::function<void()> action, double seconds) {
        // The action runs later, not in this call. With 0 seconds it may still be pending when Do
        // returns, so callers capture by value.
        player.App().Post(std::move(action));
        player.Run(seconds);
    }

    // Opens it, taps these one after the other, and closes whatever is open then.
    void Visit(const std::string& key, PanelData data = {}, std::initializer_list<const char*> taps = {}) {
        // What was open before the visit is remembered, so that only what the visit brought up is
        // closed. If A was open and a tap on the new panel K opens W, then W is closed first, K
        // second, and A stays.
        const std::vector<std::string> before = OpenPanels();
        Do([=] { Panels::Load(key, data); }, stay);
        for (const char* target : taps) player.Tap(target).Run(stay);
        // OpenPanels returns a list of its own, so closing a panel inside the loop does not
        // disturb the loop.
        for (const std::string& open : OpenPanels())
            if (open != key && std::ranges::count(before, open) == 0) Do([=] { Panels::Close(open); }, 0.6);
        Do([=] { Panels::Close(key); }, 0.6);
    }

    static std::vector<std::string> OpenPanels() {
        std::vector<std::string> keys;
        // Visit closes in this order, so windows go before the panels that opened them.
        for (const auto layer : {UILayerType::Global, UILayerType::Window, UILayerType::Panel})
            std::ranges::copy(UIManager::Instance()->GetActiveKeys(layer), std::back_inserter(keys));
        return keys;
    }

    // Those that are told nothing when they open. So no screen is left out, also none that is added later.
    void VisitTheRest(const std::string& module) {
        // The slash keeps out modules whose names merely begin the same. The list is made once,
        // before the first visit, so a panel that another one brings up meanwhile is still visited
        // by itself.
        for (const std::string& name : book.Unseen(module + "/")) {
            // The key is what follows the last slash: "Golf/GamePanel" gives "GamePanel".
            const std::string key = name.substr(name.rfind('/') + 1);
            // One that is open now is passed over, because Visit would close it at its end, and
            // the player may still need it, as Play needs the WinPanel to go home.
            if (!Panels::IsPresent(key)) Visit(key);
        }
    }

    void TownByTouch() {
        for (const char* target : {"mapTab", "friendsTab", "总览切换", "toggle_client", "总览切换", "teamTab",
                                   "switch_detail", "switch_detail", "trainTab", "townTab", "gate", "townTab"})
            player.Tap(target).Run(stay);
        Visit("GateOfOpportunityDesc");
        // The same panel is opened anew for each path, since Visit closes it together with all
        // that the taps have opened.
        Visit("MePanel", {}, {"slot1"});
        Visit("EquipUpgradePanel", 1);
        Visit("MePanel", {}, {"btn_euqip_book"});
        Visit("MePanel", {}, {"btn_fashion_list", "向日葵工装", "btn_play"});
        Visit("RankPanel", {}, {"list/card"});
        Visit("ShopPanel", {}, {"toggleGift", "Content/02104"});
        Visit("BagPanel", {}, {"item_02101"});
        Visit("AchievementPanel", {}, {"闯关"});
        Visit("StageMapPanel", {}, {"Btn_1"});
        Visit("ArchivesPanel", {}, {"ArchivesClassItem_2", "ArchivesVideoItem_4", "Button Play（Center）"});
        Visit("TrainScenePanel", {}, {"开始培训", "ClassItem_Topic1"});
        Visit("TrainDownlineScenePanel", {}, {"btn_add"});
        Visit("GateOfOpportunityAction", std::string());
        Visit("MyTeamPanel", MyTeamPanelContext{IdOf("zsf"), "zsf"}, {"btn_story"});
    }

    // These are opened by key with made-up data, as the game would hand it over, instead of being
    // reached by play. The type of each argument has to be the one that its panel reads.
    void TownByName() {
        const int32_t member = IdOf("zsf");
        Visit("MainMessageWindow");
        Visit("MainMessageWindow", member);
        Visit("GiftPanel", PanelRelationParam{member});
        Visit("DispatchWindow", PanelRelationParam{member});
        Visit("PromoteBattlePanel", IdOf("jmy"), {"btn_battle", "btn_battle"});
        Visit("ChoiceDownlineAreaWindow", ChoiceDownlineAreaWindowContext{IdOf("wdt")});
        Visit("GetClientWindow", GetClientWindowContext{"gdq", CharacterIdentity::Customer});
        Visit("FavorabilityChangeWindow", FavorabilityChangeParam{"高远", "affection", 3});
        Visit("TeamGetGWTipPanel", TeamGetGWContext{3, 900});
        Visit("TrainFinishTipWindow", TrainFinishTipParam{"zsf", false, 2, 30, 0, 12});
        Visit("VideoPopupWindow", TrainingVideoParam{.BrowseVideoId = 5});
        Visit("GetRareItemWindow", GetRareItemContext{"02105", 1});
        Visit("ItemObtainedWindow",
              ItemObtainedContext{{{.ItemCode = "03302", .Quantity = 28000}, {.ItemCode = "02101", .Quantity = 3}}});
        Visit("SceneUnlockTipWindow", SceneUnlockTipContext{2, "购物中心", "购物中心"});
        // The callback needs an Object as its owner. The visitor is none, so the book stands in.
        Visit("SelectionsWindow", SelectionsWindowContext{"提示", "确定", {{"确定", {&book, [] {}}}}});
        Visit("DispatchFinishWindow",
              DispatchFinishContext{
                  member, "1",
                  ClaimDispatchResult{.dCount = 3, .goldWealthAdded = 900, .claimedItems = {{"02101", "", 3}}}});
        Visit("PromoteTimeAddWindow", PromoteTimeAddWindowContext{"02401"});
        Visit("TrainSelectWindow", PanelRelationParam{member});
        Visit("VideoPlayingPanel", TrainingVideoParam{.Url = localserver::Directory::FilmAddress("沟通技巧 学会倾听")});
        Visit("FloatingTip", FloatingTipContext{"好感度 +3"});
        Visit("CommonBlockTipsPanel", CommonBlockTipsContext{"服务器正在维护，请稍后再试", "提示"});
    }

    void WebPages() {
        // Pages are shown for these two visits only, and switched off again for the rest of the
        // round.
        player.Device().showsPages = true;
        Visit("NoticePanel");
        Visit("FeedbackPanel", player.server.Url() + "/feedback");
        player.Device().showsPages = false;
    }

    void Stories() {
        Visit("StoryReviewPanel", "初遇vad", {"choice"});
        Do([] { ServiceContainer::Find<IStoryPlaybackController>()->Play("介绍礼物"); }, stay);
        player.ReadStory();
        ReadStories(player);
        // The cutscenes need a component to play them, so a node is made for it and destroyed at
        // the end; it would otherwise remain in the scene after the visit.
        const Ref host = &player.App().world.Scene().AddChild("cutscenes").Add<RebirthTimelinePlayer>();
        Do([=] { host->Play({"Cutscenes/RebirthComic"}); }, 0);
        ReadRebirthComic(player);
        for (const std::string cutscene : {"RebirthAwakening", "CapsuleManga"}) {
            // No time passes here, so that See can catch the cutscene from its start. Gone then
            // gets a longer limit, as it has to wait for the whole of it.
            Do([=] { host->Play({"Cutscenes/" + cutscene}); }, 0);
            player.See(cutscene);
            player.Gone(cutscene, 60).Run(1);
        }
        Destroy(host->node);
    }

    // Takes the first of the loaded modules for that of the present game, so it has to be called
    // before the player leaves the venue.
    void VisitTheRestOfTheScene() { VisitTheRest(player.App().Service<Templates>().modules.front()); }

    // A late level, with its large board, from the start to the win.
    void Play(const std::string& venue, int level, const std::function<void()>& moves) {
        // The level is arranged before he enters. The moves must end in a win, or the wait for the
        // WinPanel fails.
        Arrange(player, venue, level);
        GoToVenue(player, venue);
        // Not every venue has this button. Its panel is closed again, so that the start button can
        // be reached.
        if (player.Has("collectionButton")) player.Tap("collectionButton").Tap("CollectionPanel/close");
        player.Run(stay);
        player.Tap("StartPanel/start").Gone("StartPanel").Run(stay);
        Pause(player);
        player.Run(stay);
        Resume(player);
        moves();
        player.See("WinPanel");
        player.Run(stay);
        ReadStories(player);
        VisitTheRestOfTheScene();
        GoHome(player, "WinPanel");
    }

    void BoardGames() {
        Play(WaterSort::Road::Cafe, 40, [&] { WaterSort::Road::SortAll(player); });
        Play(MatchArrow::Road::Mall, 45, [&] { MatchArrow::Road::SendOff(player); });
        Play(UntieTheRope::Road::Venue, 70, [&] { UntieTheRope::Road::UntangleAll(player); });
        Play(LianLianKan::Road::Diner, 40, [&] { LianLianKan::Road::LinkPairs(player); });
        Play(MatchPairs::Road::Library, 27, [&] { MatchPairs::Road::FindPairs(player); });
        Play(MoveCars::Road::Station, 40, [&] { MoveCars::Road::DriveOut(player); });
        Play(MusicSword::Road::Gym, 15, [&] { MusicSword::Road::CutToTheEnd(player); });
        Play(FindNiuniu::Road::Pasture, 20, [&] { FindNiuniu::Road::FindCows(player); });

        // A second visit, without a win, for what Play passes by: stamina, the offer of an item,
        // and defeat.
        GoToVenue(player, MatchPairs::Road::Library);
        Visit("StaminaWindow");
        player.Tap("StartPanel/start").Gone("StartPanel").Run(3);
        player.Tap("放大镜").Run(stay);
        player.Tap("UseItemPanel/noThanks").Gone("UseItemPanel");
        Visit("MiniGameAdPopupWindow");
        Visit("MiniGameFeedbackPanel");
        // The panel is called up directly instead of losing a level; GoHome then leaves by it.
        Do([] { Panels::Show("FailPanel"); }, 1);
        GoHome(player, "FailPanel");
    }

    void OtherGames() {
        PianoTiles::Road::GoToBandstand(player);
        player.Tap("endless").Settle();
        PianoTiles::Road::Pianist pianist(player);
        // After these tiles he lets go and plays no more, and See waits for the game to be over.
        for (int tile = 0; tile < 20; ++tile) pianist.PlayNext();
        pianist.LiftAll();
        player.See("PianoTilesGameOverPanel");
        player.Run(stay);
        player.Tap("PianoTilesGameOverPanel/modes");
        GoHome(player, "PianoTilesModeSelectPanel");

        Golf::Road::GoToLinks(player, 7);
        player.Run(stay);
        Golf::Road::HoleOut(player);
        GoHome(player, "GamePanel");

        RopeSeries::Road::GoToPier(player);
        // The pier goes on from where the last round stopped. The first round awaits level 1,
        // solves it and sees level 2 come up; the second round then awaits level 2.
        RopeSeries::Road::AwaitLevel(player, ++pierLevel);
        player.Run(stay);
        RopeSeries::Road::Untangle(player, pierLevel);
        RopeSeries::Road::AwaitLevel(player.Tap("下一关"), pierLevel + 1);
        GoHome(player, "GamePanel");

        DessertRoad::Enter(player);
        player.Run(stay);
        DessertRoad::Sell(player, 3);
        // The flag belongs to the visitor and not to the round, so it lasts from one round to the
        // next.
        if (First(hasNewDessert)) DessertRoad::ClaimDessert(player, "08");
        VisitTheRestOfTheScene();
        DessertRoad::Leave(player);
    }

    // Player and book are only borrowed and have to outlive the visitor.
    Player& player;
    Guidebook& book;
    double stay;
    int pierLevel = 0;
    bool hasNewDessert = false;
};

}  // namespace Town
