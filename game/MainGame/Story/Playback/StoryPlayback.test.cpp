/*
 * Checks the shipped stories as well as the playback around them. Proofreader walks each story in
 * the version map along its branches and compares every step with a reader resumed from saved
 * state. The tag tests pin down the parsing rules. The playback tests put a minimal panel, Reader,
 * where the dialogue panel would be, play short scripts or shipped stories through the controller,
 * and compare the text read and the outcomes reported. Many outcomes arrive a frame after their
 * cause, so these tests let the stage run before they look.
 */
#include <set>

#include "GameBootstrap/StoryAssetProvider.h"
#include "GameStage/GameStage.h"
#include "MainGame/Common/People/CharacterAssetLoader.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Story/Playback/StoryAssets.h"
#include "MainGame/Story/Playback/StoryLineRules.h"
#include "MainGame/Story/Playback/StoryPlaybackController.h"
#include "MainGame/Story/Playback/StoryPreviewSession.h"
#include "MainGame/Story/StoryProgressCoordinator.h"
#include "MainGame/Story/StoryVersionMapSO.h"
#include "ReZazerove/ConfigRegistry.h"
#include "ReZazerove/Story/StorySystemSettingsSO.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ReZazeroveUI/Story/Scripts.test.h"
#include "ReZazeroveUI/Story/StoryDialogPanelBase.h"
#include "ReZazeroveUI/Story/StoryModule.h"
#include "assets/Catalog.h"
#include "narrative/Story.h"

namespace MainGame {
namespace {

using Texts = std::vector<std::string>;

// ---- What is shipped

// Reads one story along all its ways. Before every step a second reader takes the story up from its saved state, and
// has to meet the same.
class Proofreader {
public:
    // Reads everything from the beginning, then asks for each spoken step whether it was met.
    // Steps are told apart by the address of their text, so two lines with the same words must
    // both be reached; this needs Continue to hand out views into the document.
    explicit Proofreader(std::shared_ptr<const narrative::Document> document) : document(document) {
        ReadOn(Resumed(""), {});
        EXPECT_GT(ends, 0);
        for (const narrative::Step& step : document->steps)
            EXPECT_TRUE(step.kind != narrative::StepKind::Say || said.contains(step.text.data()))
                << "never said: " << step.text;
    }

private:
    // Stops loops whose saved state differs on each round, which the set of met states cannot
    // catch.
    static constexpr int MostRounds = 3;  // of a choice that the story comes back to

    static narrative::Value OpenPanel(std::span<const narrative::Value> arguments) {
        const std::string key = narrative::ToText(arguments[0]);
        PanelType type;
        // The key may name a built-in panel type or a panel template; either will do.
        EXPECT_TRUE(TypeOf<PanelType>().parse(&type, key) || Application::Current().Service<Templates>().Panel(key))
            << "no panel " << key;
        return {};
    }

    // An empty state means a story from its beginning. Any trouble the story reports while running
    // fails the test.
    narrative::Story Resumed(const std::string& state) const {
        narrative::Story story(document, [](auto, const std::string& trouble) { ADD_FAILURE() << trouble; });
        story.Bind("ui_load", OpenPanel);
        story.Bind("grant_reward", [](auto) { return narrative::Value(); });
        std::string error;
        EXPECT_TRUE(state.empty() || story.LoadState(state, error)) << error;
        return story;
    }

    // Reads up to the next choice, then calls itself for each answer. The arguments are copies, so
    // what one branch takes does not count against its siblings.
    void ReadOn(narrative::Story story, std::multiset<const narrative::Choice*> taken) {
        bool isSpoken = true;
        for (int lines = 0; story.CanContinue(); ++lines) {
            ASSERT_LT(lines, 500) << "it never stops talking";
            // Taken up before the step, so both readers make the same step and must agree on its
            // text and on the state after it.
            narrative::Story second = Resumed(story.SaveState());
            const auto [text, tags] = story.Continue();
            // Overwritten by each line, so after the loop it speaks of the last one before the
            // choices. It starts out true, so choices with no line before them pass.
            isSpoken = StoryLineRules::ParseSpeakerTag(tags).has_value();
            EXPECT_EQ(second.Continue().text, text);
            EXPECT_EQ(second.SaveState(), story.SaveState());
            said.insert(text.data());
        }
        EXPECT_TRUE(isSpoken || story.Choices().empty()) << "nobody stands there to be answered";
        // Adds 1 where the story stops without a choice; the constructor demands at least one such
        // end.
        ends += story.Choices().empty();
        // What follows from this state has been read already. The lines leading here were noted
        // above, so none are lost by turning back.
        if (!met.insert(story.SaveState()).second) return;
        for (size_t index = 0; index < story.Choices().size(); ++index) {
            // On its fourth visit along one path a choice is passed over, having been taken three
            // times.
            if (taken.count(&story.Choices()[index]) == MostRounds) continue;
            // Works on a copy, so the next answer starts from the same point, and sets a resumed
            // reader beside it to compare the choosing itself.
            narrative::Story first = story, second = Resumed(story.SaveState());
            ASSERT_TRUE(first.Choose(index) && second.Choose(index));
            EXPECT_EQ(second.SaveState(), first.SaveState());
            auto more = taken;
            more.insert(&story.Choices()[index]);
            ReadOn(std::move(first), std::move(more));
        }
    }

    std::shared_ptr<const narrative::Document> document;
    std::set<const char*> said;
    std::set<std::string> met;
    int ends = 0;
};

// Only at a first meeting: from then on a plate says who it is.
std::string SecondIntroduction(const narrative::Document& document) {
    const auto settings = StorySystemSettingsSO::OrDefaults();
    for (const narrative::Step& step : document.steps) {
        const auto* speaker = settings->TryGet(StoryLineRules::ParseSpeakerTag(step.tags).value_or(""));
        for (const char* start : {"我是", "我叫"})
            if (speaker && !speaker->displayName.empty() &&
                step.text.find(start + speaker->displayName) < step.text.size())
                return step.text;
    }
    return {};
}

TEST(ShippedStories, PlayAlongEveryBranchAndResumeAnywhere) {
    GameStage stage({.boots = false});
    const auto versions = ConfigRegistry::Get<StoryVersionMapSO>(StoryVersionMapSO::ResourcesPath);
    // Makes sure the map has content; with an empty one the loops below would pass without reading
    // anything.
    ASSERT_TRUE(versions && versions->ContainsStory("初遇vad"));
    for (const auto& package : versions->packages)
        for (const auto& entry : package.entries) {
            SCOPED_TRACE(entry.storyId);
            std::string error;
            const auto document =
                narrative::Document::Read(StoryAssetProvider().LoadStoryAsset(entry.storyId).value_or(""), error);
            ASSERT_TRUE(document) << "not found in " << package.packageName << ", or " << error;
            Proofreader reader(document);
            // Stories whose id starts with this prefix are first meetings and may introduce their
            // speaker.
            EXPECT_EQ(entry.storyId.starts_with("初遇") ? "" : SecondIntroduction(*document), "");
        }
}

TEST(ShippedStories, HaveTheirBackgroundsAndSpeakThePlayersLanguage) {
    GameStage stage({.language = "en-US"});
    stage.See("LoginPanel");
    StoryBgAssetLoader loader;
    for (const auto& background : StorySystemSettingsSO::OrDefaults()->backgrounds) {
        // The login panel merely serves as a parent for the picture to hang on.
        const InstanceHandle shown =
            loader.InstantiateAsync(loader.ResolveAddress(background.id, "story"), stage["LoginPanel"].node);
        EXPECT_TRUE(stage.RunUntil([&] { return shown.Done(); }) && shown.Node()) << background.id;
        loader.ReleaseInstance(shown);
    }
    auto& stories = *ServiceContainer::Find<IStoryModule>();
    stories.StartStory("初遇vad");
    // The background id stays Chinese although the stage runs in English: it is a key, while the
    // lines and choices below are translated.
    EXPECT_EQ(StoryAssetPreloader::ParseBgIds(stories.GetGlobalTags()), Texts{"咖啡厅"});
    EXPECT_EQ(stories.Continue().Text, "Half a strawberry cake shows behind it.");
    stories.Continue();
    EXPECT_EQ(stories.GetCurrentChoices().at(0).Text, "Since your second slice.");
}

// ---- Tags

TEST(StoryLineRules, ReadTags) {
    // The first two must be skipped, one for its empty key and one for its missing colon; of the
    // two real speakers the earlier wins, and its value keeps its inner colon.
    const Texts tags{":x", "speaker", " speaker : a:b ", "speaker:c", "bg:", "continue:1"};
    EXPECT_EQ(StoryLineRules::ParseSpeakerTag(tags), "a:b");
    EXPECT_EQ(StoryLineRules::ParseBgTag(tags), "");
    // Keys are compared whole and with their case.
    EXPECT_EQ(StoryLineRules::ParseBgTag(Texts{"BG:x", "bgm:x"}), std::nullopt);
    EXPECT_FALSE(StoryLineRules::ParseContinueTag(tags));
    EXPECT_TRUE(StoryLineRules::ParseContinueTag(Texts{" continue "}));
    EXPECT_FALSE(StoryLineRules::IsStageLine(Texts{"hideConversation"}));
    EXPECT_EQ(StoryLineRules::TryParseHideConversation(Texts{"hideConversation: +15e-1"}), 1.5f);
    // An unusable first value is not replaced by the valid 2 after it: the line remains a stage
    // line, but without seconds. "1,5" must not pass as 1 either.
    for (const std::string seconds : {"", "0", "-1", "1,5", "soon"}) {
        const Texts line{"hideConversation:" + seconds, "hideConversation:2"};
        EXPECT_TRUE(StoryLineRules::IsStageLine(line));
        EXPECT_EQ(StoryLineRules::TryParseHideConversation(line), std::nullopt) << seconds;
    }
}

// ---- Playback

// The least that a dialogue panel does.
class Reader : public StoryDialogPanelBase {
public:
    std::string read;
    // Empty while no bar is shown, which keeps a hidden bar apart from one at 0.
    std::optional<float> bar;
    using StoryDialogPanelBase::AdvanceStory;
    void ShowLoadingProgress() override { bar = 0; }
    void SetLoadingProgress(float progress) override { bar = progress; }
    void HideLoadingProgress() override { bar.reset(); }
    DESCRIBE(Reader, StoryDialogPanelBase)

protected:
    void OnLinePresented(const StoryLinePresentedSignal& signal) override { read += signal.Line.Text + " "; }
    void OnStoryEnded(const StoryEndedSignal&) override { ClosePage(); }
    // The controller learns from this call that the panel is gone, just as it does from the real
    // one.
    void OnExit() override { StoryPlaybackController::Instance()->OnPanelClosed(); }
};
// Lets the template in UseReader create the panel by its tag.
REGISTER(Reader)

struct StoryPlayback : testing::Test, Object {
    StoryPlayback() {
        stage.See("LoginPanel");
        StoryPlaybackController::EnsureRegistered();
        controller = StoryPlaybackController::Instance();
    }
    // Creates the panel under the name of the real one, ahead of Play, so the story is told to
    // this reader.
    void UseReader(const std::string& exitAnimation = "None") {
        const auto screen = stage.App().Service<Templates>().Parse(
            "<Reader layer='Global'><animationConfig exit='" + exitAnimation + "' exitFade='false'/></Reader>", "test");
        reader = static_cast<Reader*>(&UIManager::Instance()->InstantiatePanel(*screen, "StoryDialogPanel"));
    }
    // Puts a story module with scripts written by the test in place of the registered one.
    Scripts& UseScripts() {
        const auto scripts = std::make_shared<Scripts>();
        ServiceContainer::Default().Register<IStoryModule>(std::make_shared<StoryModule>(scripts, nullptr));
        return *scripts;
    }
    bool Play(const std::string& title, const std::string& state = {}) {
        return controller->Play(title, state, {this, [this](StoryOutcome outcome) { outcomes.push_back(outcome); }});
    }
    using Outcomes = std::vector<StoryOutcome>;
    using enum StoryOutcome;

    GameStage stage;
    Ref<StoryPlaybackController> controller;
    Ref<Reader> reader;
    Outcomes outcomes;
};

TEST_F(StoryPlayback, TellsAnEndFromAClosedPanel) {
    UseReader();
    UseScripts().Write("tea", "one\n~ ui_load(\"SettingPanel\")\ntwo");
    ASSERT_TRUE(Play("tea"));
    // A story that is playing refuses a second start.
    EXPECT_FALSE(Play("tea"));
    // Saved after "one", so the resumed reading below begins with "two". Together with the first
    // visit that makes "one two two".
    const std::string saved = ServiceContainer::Find<IStoryModule>()->SaveState();
    reader->AdvanceStory();
    stage.See("SettingPanel");
    reader->ClosePage();  // on the last line
    // Closing reports nothing on the spot; the outcome follows with the next frame.
    EXPECT_EQ(outcomes, Outcomes{});
    stage.Frame();

    ASSERT_TRUE(Play("tea", saved));
    reader->AdvanceStory();
    stage.Run(1);
    EXPECT_EQ(reader->read, "one two two ");
    EXPECT_EQ(outcomes, (Outcomes{Aborted, Ended}));
    // An unknown title is refused by the return value alone, and adds no outcome even a frame
    // later.
    EXPECT_FALSE(Play("coffee"));
    EXPECT_FALSE(controller->IsPlaying());
    stage.Frame();
    EXPECT_EQ(outcomes.size(), 2u);
}

TEST_F(StoryPlayback, TheNextStoryMayBeginWhileThePanelStillLeaves) {
    UseReader("Shrink");
    UseScripts().Write("tea", "one");
    Play("tea");
    stage.Run(1);
    reader->AdvanceStory();
    // The only line has been read, so the first story is over while its panel still shrinks. That
    // departure must not be counted as closing the second story.
    ASSERT_TRUE(Play("tea"));
    stage.Run(1);
    EXPECT_TRUE(controller->IsPlaying() && Panels::IsPresent(PanelType::StoryDialogPanel));
    EXPECT_EQ(outcomes, Outcomes{Ended});
}

TEST_F(StoryPlayback, ABackgroundThatHangsShowsABarAndThenHoldsNobodyUp) {
    UseReader();
    Scripts& scripts = UseScripts();
    // Padded ids, a list with a trailing comma, a similar key and a repeated id, all in one set of
    // tags.
    scripts.tags = {"bg: 咖啡厅 , Cutscenes/CapsuleManga,", "bgm:x", "bg:咖啡厅"};
    scripts.Write("tea", "one");
    stage.server.Delay("/files/{bundle}", 60s, 4);
    Play("tea");
    stage.Run(0.25);
    // No bar during the first quarter second, so a quick load does not make one flash up.
    EXPECT_EQ(reader->bar, std::nullopt);
    stage.Run(0.25);
    EXPECT_EQ(reader->bar, 0.5f);
    reader->ClosePage();
    // Closing the panel early also gives up the load.
    EXPECT_FALSE(stage.App().Service<Catalog>().Loads().contains("StoryBackgrounds/cafe"));

    Play("tea");
    // The files are held back for 60 seconds, yet the story begins between 9 and 10.1: the wait
    // for backgrounds has its own limit.
    stage.Run(9);
    EXPECT_EQ(reader->read, "");
    stage.Run(1.1);
    EXPECT_EQ(reader->read, "one ");
    EXPECT_EQ(reader->bar, std::nullopt);
    EXPECT_EQ(outcomes, Outcomes{Aborted});
}

TEST_F(StoryPlayback, SaysSoWhenThePanelIsNoDialogue) {
    const auto screen = stage.App().Service<Templates>().Parse("<BasePanel/>", "test");
    UIManager::Instance()->InstantiatePanel(*screen, "StoryDialogPanel");
    // Play still accepts; that the panel cannot tell a story shows only in the outcome, a frame
    // later.
    EXPECT_TRUE(Play("初遇vad"));
    stage.Frame();
    EXPECT_EQ(outcomes, Outcomes{Failed});
    EXPECT_FALSE(controller->IsPlaying());
}

TEST_F(StoryPlayback, APreviewGoesByAnotherNameAndOpensNothing) {
    UseReader("Shrink");
    const std::string title = "告诉玩家需要提升好感度";
    // A bare title is looked for in each of the two folders in turn. It lies in the second, which
    // is why the name with "rir/" in front is refused.
    EXPECT_EQ(StoryPreviewSession::TryResolvePreviewId(title).triedPaths,
              "stories/rir/" + title + " | stories/vad/" + title);
    EXPECT_FALSE(controller->PlayPreview("rir/" + title));
    Play("初遇vad");
    stage.Run(1);
    ServiceContainer::Find<IStoryModule>()->StopStory(true);  // its panel is still leaving

    ASSERT_TRUE(controller->PlayPreview(title));
    EXPECT_EQ(controller->CurrentStoryId(), "vad/" + title);
    EXPECT_TRUE(StoryPreviewSession::Current().IsPreviewStoryId(title));
    // Finishing a preview must not count as progress: the report is skipped with a warning.
    StoryProgressCoordinator::Current().ReportStoryCompleted(title);
    EXPECT_EQ(stage.log.Count(Severity::Warning, "跳过独立剧情上报"), 1u);
    auto& stories = *ServiceContainer::Find<IStoryModule>();
    stage.Run(1);
    // Taps through lines and takes the choice with index 2 wherever there are some; the limit of
    // 20 keeps a story that does not end from hanging the test.
    for (int tap = 0; tap < 20 && controller->IsPlaying(); ++tap)
        stories.GetCurrentChoices().empty() ? reader->AdvanceStory() : stories.ChooseChoiceIndex(2);
    // The story does ask for a panel on this way, but a preview only logs the request.
    EXPECT_EQ(stage.log.Count(Severity::Info, "忽略 ui_load('MyTeamPanel')"), 1u);
    EXPECT_FALSE(Panels::Get(PanelType::MyTeamPanel));
    EXPECT_FALSE(StoryPreviewSession::Current().IsActive());
}

TEST_F(StoryPlayback, PortraitsAreLoadedForThoseWhoHaveOne) {
    CharacterAssetLoader portraits;
    StoryAssetPreloader preloader(portraits);
    // Without a profile nobody is known to be "self", so there is nothing to load.
    EXPECT_TRUE(preloader.Preload(Texts{"self"}).empty());
    UserDataService::Current().SetFromProfile({.identityCode = "1002"});
    EXPECT_EQ(preloader.PreloadFromGlobalTags(Texts{"cast:self,zsf,sys,zsf,stranger"}).size(), 1u);
    EXPECT_EQ(preloader.PendingHandles().size(), 3u);
    EXPECT_TRUE(stage.RunUntil([&] { return preloader.AllDone(); }));
    EXPECT_EQ(stage.log.Count(Severity::Warning, "未找到 id="), 1u);

    StorySystemSettingsSO settings = *StorySystemSettingsSO::OrDefaults();
    // Merging the catalog into a copy of the settings must change nothing; any difference means
    // that one of the two was edited alone.
    EXPECT_EQ(settings.MergeFromRefs(ServiceContainer::Find<NpcCatalogConfigSO>()->EnumerateAll(), ""),
              StorySystemSettingsSO::Merged{})
        << "the story settings and the catalog of the town's people differ";
}

}  // namespace
}  // namespace MainGame
