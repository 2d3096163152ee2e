/*
 * Pins down what the shared services promise to the rest of the game: configuration, settings,
 * energy, items, task progress, guide flows and panel keys. Tests that need an application build
 * on Framework, which serves data files from a map and captures the log. Guide adds a flow module
 * and a listener that writes the signals down as one string, so that a single comparison checks
 * both their content and their order.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>

#include "ReZazerove/ConfigRegistry.h"
#include "ReZazerove/Contracts/Energy.h"
#include "ReZazerove/Contracts/ItemCatalog.h"
#include "ReZazerove/Contracts/PanelType.h"
#include "ReZazerove/Contracts/TaskProgress.h"
#include "ReZazerove/Guidance/GuideAnchorRegistry.h"
#include "ReZazerove/Guidance/GuideModule.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazerove/SettingModule.h"
#include "ReZazerove/SignalBus.h"
#include "ReZazerove/Storage/MemoryStorage.test.h"
#include "core/Log.h"
#include "core/reflection/Template.h"
#include "testing/Stage.h"

namespace ReZazerove {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// An application with a default container and data files written on the spot.
struct Framework : testing::Test {
    Stage stage;
    LogCapture log;
    // Looked up at each read, so a test can add, change or remove files halfway through.
    std::map<std::string, std::string> files;
    std::shared_ptr<ServiceContainer> container = std::make_shared<ServiceContainer>();
    Framework() {
        ServiceContainer::SetDefault(container);
        // Replaces the application's file reader. An absent path gives nullopt, which the registry
        // treats as a missing file.
        stage.application.Service<Templates>().read = [this](const std::string& path) {
            return files.contains(path) ? std::optional(files[path]) : std::nullopt;
        };
    }
};

TEST_F(Framework, ConfigurationIsReadOnceAndMissingOneIsReported) {
    EXPECT_EQ(ConfigRegistry::Get<GameConfigs>("GameConfigs"), nullptr);
    // The expected text ends after the type, as a file that is simply absent adds no reason. The
    // failure is not cached either, or the read below would still find nothing.
    EXPECT_EQ(log.Count(Severity::Error, "ConfigRegistry: 无法加载配置资源 GameConfigs (类型 GameConfigs)"), 1u);
    files["data/GameConfigs.xml"] = R"(<GameConfigs logLevel="Warning" isDebug="true"/>)";
    auto configs = ConfigRegistry::Get<GameConfigs>("GameConfigs");
    ASSERT_TRUE(configs);
    EXPECT_EQ(configs->logLevel, LogLevel::Warning);
    EXPECT_EQ(configs->TargetFrameRate, 60);
    // With the file gone, the same pointer can come only from the cache.
    files.clear();
    EXPECT_EQ(ConfigRegistry::Get<GameConfigs>("GameConfigs"), configs);
    files["data/GameConfigs.xml"] = R"(<GameConfigs mood="good"/>)";
    // Without this the cached object would be returned and the unknown attribute never read. Its
    // name has to appear in the error line, so that whoever wrote the file can find it.
    ConfigRegistry::Clear();
    EXPECT_EQ(ConfigRegistry::Get<GameConfigs>("GameConfigs"), nullptr);
    EXPECT_EQ(log.Count(Severity::Error, "mood"), 1u);
}

// What ships with the game, as it stands in the content folder.
TEST_F(Framework, ThePackagedConfigurationCanBeRead) {
    // Takes the place of the fixture's reader. The path is relative, so the test has to run from
    // the folder that holds content.
    stage.application.Service<Templates>().read = [](const std::string& path) -> std::optional<std::string> {
        std::ifstream file("content/" + path);
        if (!file) return {};
        return std::string(std::istreambuf_iterator<char>(file), {});
    };
    ASSERT_TRUE(ConfigRegistry::Get<GameConfigs>("GameConfigs"));
    // Guards against shipping the game with the developer switch left on.
    EXPECT_FALSE(ConfigRegistry::Get<GameConfigs>("GameConfigs")->isDebug);
    auto rarities = ConfigRegistry::Get<RarityTableSO>(RarityTableSO::ResourcesPath);
    ASSERT_TRUE(rarities);
    EXPECT_GT(rarities->Resolve("UR").Order, rarities->Resolve("R").Order);
}

// ---- Settings ----

TEST_F(Framework, SettingsTakeEffectAtOnceAndLastOnceSaved) {
    // Lives outside the loop, so that the second SettingModule finds what the first one saved.
    std::map<std::string, std::string, std::less<>> disk;
    struct Audio : Object {
        bool music = false;
        int heard = 0;
        void Apply(const GameConfig& config) { music = config.isMusicOn, ++heard; }
    } audio;
    // The flag is both the round and the music setting expected at its start: on by default in the
    // first round, off in the second because the first saved it so.
    for (bool first : {true, false}) {
        SettingModule settings(std::make_shared<LocalStorage>(std::make_unique<MemoryStorage>(disk)));
        settings.OnInit(*container);
        settings.Observe({&audio, &Audio::Apply});
        settings.OnEnterGame();
        EXPECT_EQ(audio.music, first);
        // Checked below without a Save in between: listeners hear of a switch at once, and saving
        // matters only for the next start.
        settings.SwitchConfig(ConfigType::Music, !first);
        settings.SwitchConfig(ConfigType::Vibration, false);
        EXPECT_EQ(audio.music, !first);
        if (first) {
            settings.SwitchConfig(ConfigType::Music, false);
            settings.Save();
        } else {
            EXPECT_FALSE(settings.CurrentConfig().IsOn(ConfigType::Vibration));
            settings.ResetToDefault();
            EXPECT_TRUE(settings.CurrentConfig().IsOn(ConfigType::Vibration));
        }
    }
}

// ---- Energy, items, tasks ----

TEST_F(Framework, WithoutServicesEverybodyGetsAHarmlessAnswer) {
    // Notes each callback in turn, so the string compared below also shows that none came twice or
    // was left out.
    struct Caller : Object {
        std::string heard;
        void OnSettled(bool done) { heard += done ? "settled " : "unsettled "; }
        void OnClaimed(const EnergyVideoClaimResult& result) { heard += result.Success ? "claimed " : "unclaimed "; }
    } caller;
    EXPECT_FALSE(EnergyServiceAccessor::TryGetView());
    // Called without a listener as well, since callers may not care about the outcome.
    EnergyServiceAccessor::Settle();
    EnergyServiceAccessor::Settle({&caller, &Caller::OnSettled});
    EnergyServiceAccessor::ClaimVideoReward("v", {&caller, &Caller::OnClaimed});
    EXPECT_EQ(caller.heard, "unsettled unclaimed ");
    EXPECT_FALSE(EnergyState::TryGet());
    // Without a service the gate lets the player in, but Resolved tells that the answer rests on
    // no real data.
    EXPECT_TRUE(MinigameEnergyGate::Check().Enough);
    EXPECT_FALSE(MinigameEnergyGate::Check().Resolved);
    EXPECT_FALSE(TaskProgressOptimistic::Begin("evt", 1).IsValid());
    TaskProgressOptimistic::Complete({5, 5}, true);
    // An item that nobody can resolve is shown by its id when the caller brings no name; otherwise
    // the caller's name and description stand on two lines.
    EXPECT_EQ(ItemDisplay::ComposeMessage("01201", "", ""), "01201");
    EXPECT_EQ(ItemDisplay::ComposeMessage("01201", "碎片", "收集它"), "碎片\n收集它");
    // Absent services are a normal state here, so none of the calls above may log anything.
    EXPECT_TRUE(log.Lines().empty());
}

// The time left is rounded up: 10 seconds synchronised at 100 leave 7.5 at 102.5, shown as 8. It
// stops at 0 once the time is over, and -1 comes back unchanged however much time has passed.
TEST(Energy, CountsDownFromTheSynchronisation) {
    EnergyView view{.Energy = 12, .NaturalRecoveryLimit = 10, .SyncedAtUnscaledTime = 100};
    EXPECT_EQ(view.Countdown(-1, 200), -1);
    EXPECT_EQ(view.Countdown(10, 100), 10);
    EXPECT_EQ(view.Countdown(10, 102.5), 8);
    EXPECT_EQ(view.Countdown(10, 109.99), 1) << "0 only when the time has come";
    EXPECT_EQ(view.Countdown(10, 115), 0);
    EXPECT_TRUE(view.IsFull());
    // 12 of 10 would be 1.2, so the share is capped at 1.
    EXPECT_EQ(view.Normalized(), 1);
    // A limit of 0 must neither divide by zero nor count as full.
    view.NaturalRecoveryLimit = 0;
    EXPECT_FALSE(view.IsFull());
    EXPECT_EQ(view.Normalized(), 0);
}

TEST_F(Framework, ItemsComeFromTheCatalogueWithRaritiesFromTheTable) {
    // The rarity SR is listed twice on purpose: the first entry has to win, so the order is 2 and
    // not 9. An id that is not in the table resolves to a value that says it is none.
    files["data/Inventory/RarityTable.xml"] =
        R"(<RarityTable><tiers><item rarityId="SR" displayNameKey="稀有" order="2" color="#A78BE0"/><item rarityId="SR" order="9"/></tiers></RarityTable>)";
    auto table = ConfigRegistry::Get<RarityTableSO>(RarityTableSO::ResourcesPath);
    ASSERT_TRUE(table);
    EXPECT_EQ(table->Resolve("SR").Order, 2);
    EXPECT_EQ(table->Resolve("SR").DisplayName, "稀有");
    EXPECT_TRUE(table->Resolve("?").IsNone());

    // Knows the single id 1 and hands the caller's fallback name back as the item's name, which
    // shows that the name is passed through.
    struct Catalogue : IItemCatalogService, IItemCatalogFallbackSource {
        std::optional<ItemDef> TryGet(std::string_view) const override { return {}; }
        std::optional<LocalizedItemView> TryGetLocalized(std::string_view id) const override {
            return TryGetLocalized(id, "", "");
        }
        std::optional<LocalizedItemView> TryGetLocalized(std::string_view id, std::string_view name,
                                                         std::string_view) const override {
            if (id != "1") return {};
            return LocalizedItemView{.ItemId = "1", .Name = std::string(name)};
        }
    };
    container->Register<IItemCatalogService>(std::make_shared<Catalogue>());
    EXPECT_EQ(ItemDisplay::TryResolve("1", "金币")->Name, "金币");
    // Once the catalogue answers, its own view is what counts. That view has no description, so
    // the caller's text does not appear.
    EXPECT_EQ(ItemDisplay::ComposeMessage("1", "金币", "unused"), "金币");
}

// The two checks differ in strictness: punctuation alone passes as an item id but not as a valid
// id. A space inside is accepted by both, a tab or a slash by neither. DescribeInvalid has to be
// empty exactly when IsValidId holds.
TEST(ItemIds, AreCheckedAndMade) {
    struct {
        const char* id;
        bool valid, item;
    } cases[] = {{"金币 2", true, true},
                 {"-_.", false, true},
                 {"a/b", false, false},
                 {" ", false, false},
                 {"a\tb", false, false}};
    for (const auto& [id, valid, item] : cases) {
        EXPECT_EQ(ItemIdChars::IsValidId(id), valid) << id;
        EXPECT_EQ(ItemIdChars::IsValidItemId(id), item) << id;
        EXPECT_EQ(ItemIdChars::DescribeInvalid(id).empty(), valid) << id;
    }
    // Capitals are lowered and spaces dropped. A name that leaves nothing usable becomes a c and a
    // hash, and if the given hash function returns an empty text, a fixed ending takes its place.
    // A name of nothing but a wide space gives no id.
    EXPECT_EQ(ItemIdChars::GenerateFrom(" Gold Coin 2"), "goldcoin2");
    EXPECT_EQ(ItemIdChars::GenerateFrom("金币"), "c" + ItemIdChars::FallbackHash8("金币"));
    EXPECT_EQ(ItemIdChars::GenerateFrom("金币", [](std::string_view) { return ""; }), "ccat");
    EXPECT_EQ(ItemIdChars::GenerateFrom("　"), "");
}

// Steps made locally are added to the server's progress until the server's own number includes
// them. The expected values follow one ledger from start to end, so the order of the calls
// matters.
TEST(TaskProgress, StepsAreUsedUpAsTheServerCatchesUp) {
    TaskOptimisticProgressLedger ledger;
    // Refused, because there is no server progress yet to add to.
    EXPECT_FALSE(ledger.Add(1, 1));
    ledger.Initialize(3, {});
    ledger.SetCap(10);
    EXPECT_TRUE(ledger.Add(1, 2));
    EXPECT_FALSE(ledger.Add(1, 2));
    EXPECT_TRUE(ledger.Add(2, 1));
    // 3 from the server, 2 from step 1 and 1 from step 2. The repeated step 1 was refused and does
    // not count.
    EXPECT_EQ(ledger.DisplayProgress(), 6);
    EXPECT_TRUE(ledger.Commit(1));
    // The server moves from 3 to 5, which uses up the 2 of the committed step 1. Step 2 is still
    // open, so the display stays at 5 + 1 = 6 and does not jump.
    EXPECT_EQ(ledger.ApplyAuthority(5, 7), TaskAuthorityApplyResult::Applied);
    EXPECT_FALSE(ledger.Contains(1));
    EXPECT_EQ(ledger.DisplayProgress(), 6);
    EXPECT_EQ(ledger.ApplyAuthority(5, 7), TaskAuthorityApplyResult::StaleVersion);
    // The version is newer, but progress must not go back from 5 to 4.
    EXPECT_EQ(ledger.ApplyAuthority(4, 8), TaskAuthorityApplyResult::StaleProgress);
    EXPECT_TRUE(ledger.Add(3, 20));
    // 5 + 1 + 20 would be 26; the cap holds it at 10, and a further step is refused while the
    // display is full.
    EXPECT_EQ(ledger.DisplayProgress(), 10);
    EXPECT_FALSE(ledger.Add(4, 1));
    // Gives back the amount taken away, and 0 when the step is already gone.
    EXPECT_EQ(ledger.Rollback(2), 1);
    EXPECT_EQ(ledger.Rollback(2), 0);
    EXPECT_EQ(ledger.ApplyAuthority(10, {}), TaskAuthorityApplyResult::Applied);
    // With the server at the cap nothing stays pending, although step 3 was never committed.
    EXPECT_EQ(ledger.PendingDelta(), 0);
}

// ---- Guide ----

struct Anchor : Component, IGuideAnchor {
    std::string id, opens;
    AnchorSemanticType type = AnchorSemanticType::None;
    const std::string& AnchorId() const override { return id; }
    AnchorSemanticType SemanticType() const override { return type; }
    const std::string& OpenerTarget() const override { return opens; }
    Node& Target() override { return node; }
    bool TryInvokeTarget() override { return false; }
    DESCRIBE(Anchor, Component)
};

// Listens to the three signals of a flow and turns them into words such as start:bag, open and
// done:bag.
struct Guide : Framework {
    GuideModule guide;
    struct Overlay : Object {
        std::string seen;
        void OnStarted(const GuideFlowStartedSignal& signal) { seen += "start:" + signal.FlowId + " "; }
        void OnStep(const GuideStepEnteredSignal& signal) { seen += signal.StepId + " "; }
        void OnEnded(const GuideFlowEndedSignal& signal) {
            seen += std::string(signal.Completed ? "done:" : "stopped:") + signal.FlowId + " ";
        }
    } overlay;
    Guide() {
        SignalBus::Subscribe(&overlay, &Overlay::OnStarted);
        SignalBus::Subscribe(&overlay, &Overlay::OnStep);
        SignalBus::Subscribe(&overlay, &Overlay::OnEnded);
        // Of the four steps, broken names no anchor at all, and known shares its anchor with open
        // so that the evaluator can skip it. The second flow has no steps.
        files["data/Guide/bag.xml"] =
            R"(<GuideFlow flowId="bag"><steps><item stepId="open" anchorId="bag.open"/><item stepId="broken"/>)"
            R"(<item stepId="known" anchorId="bag.open"/><item stepId="close" anchorId="bag.close"/></steps></GuideFlow>)";
        files["data/Guide/empty.xml"] = R"(<GuideFlow flowId="typo"/>)";
    }
    Anchor& Show(const std::string& id) {
        Anchor& anchor = stage.Scene().AddChild(id).Add<Anchor>();
        // The id has to be set before the anchor is registered, as the registry finds anchors by
        // it.
        anchor.id = id;
        GuideAnchorRegistry::Register(anchor, anchor);
        return anchor;
    }
};

// A step is current as soon as the flow reaches it, but its signal waits until the anchor appears.
// Until then AdvanceStep has no effect, so open is still current after the first call.
TEST_F(Guide, WaitsForEachTargetAndIsDeafMeanwhile) {
    guide.StepSkipEvaluator = [](const std::string&, const std::string& step) { return step == "known"; };
    guide.StartFlow("bag");
    guide.AdvanceStep();
    EXPECT_EQ(guide.CurrentStepId(), "open");
    Show("other");
    Show("bag.open");
    EXPECT_EQ(overlay.seen, "start:bag open ");
    // The same anchor shown again must not announce the step a second time, and starting the
    // running flow again only warns.
    Show("bag.open");
    guide.StartFlow("bag");
    EXPECT_EQ(log.Count(Severity::Warning, "is already running"), 1u);
    // Passes over two steps at once: broken, which has no anchor, and known, which the evaluator
    // skips.
    guide.AdvanceStep();
    EXPECT_EQ(guide.CurrentStepId(), "close");
    Show("bag.close");
    guide.AdvanceStep();
    EXPECT_EQ(overlay.seen, "start:bag open close done:bag ");
    EXPECT_FALSE(guide.IsRunning());
}

// A flow without steps starts and is done at once, one without a file sends no signal, and one
// still waiting is reported as stopped when the game is left. The anchor shown afterwards must not
// wake it.
TEST_F(Guide, AnEndReachesWhoeverAskedForTheFlow) {
    guide.StartFlow("empty");
    guide.StartFlow("missing");
    guide.StartFlow("bag");
    guide.OnExitGame();
    Show("bag.open");
    EXPECT_EQ(overlay.seen, "start:empty done:empty start:bag stopped:bag ");
}

TEST_F(Guide, TheLatestAnchorOfAnIdCounts) {
    Anchor &first = Show("close"), &second = Show("close");
    // Set after the registration, so the search by type has to ask the anchor itself and not rely
    // on what it said when it was registered.
    second.type = AnchorSemanticType::Close;
    EXPECT_EQ(log.Count(Severity::Warning, "duplicate anchorId 'close'"), 1u);
    // The older anchor goes late, as when two screens overlap, and must not take the newer one's
    // entry with it.
    GuideAnchorRegistry::Unregister(first);
    EXPECT_EQ(GuideAnchorRegistry::TryGet("close"), &second);
    Show("another").type = AnchorSemanticType::Close;
    // The order is that of registration; sorted by name, another would come first.
    EXPECT_THAT(GuideAnchorRegistry::GetAnchorsBySemantic(AnchorSemanticType::Close), ElementsAre("close", "another"));
    EXPECT_THAT(GuideAnchorRegistry::GetAnchorsBySemantic(AnchorSemanticType::None), ElementsAre());
    // Destroying the component is enough to remove its entry, without a call to Unregister.
    Destroy(second);
    EXPECT_EQ(GuideAnchorRegistry::TryGet("close"), nullptr);
}

TEST(PanelTypes, HaveTheirNamesAsKeys) {
    EXPECT_EQ(Key(PanelType::BagPanel), "BagPanel");
    EXPECT_EQ(Key(PanelType::none), "none");
    // A value without a name falls back to its number as text.
    EXPECT_EQ(Key(static_cast<PanelType>(77)), "77");
    // Has to be changed along with the enum whenever a panel is added or removed.
    EXPECT_EQ(TypeOf<PanelType>().names.size(), 93u);
}

}  // namespace
}  // namespace ReZazerove
