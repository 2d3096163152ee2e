/*
 * Runs the real module and service on small scripts, with a panel that writes down each line,
 * choice and end it is told of. Read empties that record, so each expectation covers only what
 * came since the last one. Lines from a start or a choice arrive by signal, while those from a tap
 * come back through Continue, which puts choices ahead of the line they follow.
 */
#include "ReZazeroveUI/Story/StoryModule.h"

#include <gtest/gtest.h>

#include "ReZazeroveUI/Story/Scripts.test.h"
#include "ReZazeroveUI/Story/StoryDialogPanelBase.h"
#include "core/Log.h"
#include "uitesting/InterfaceStage.h"

namespace ReZazerove {
namespace {

class Book : public StoryDialogPanelBase {
public:
    std::string Read() { return std::exchange(read, ""); }
    void ShowChoices() { CurrentChoices = StoryModule()->GetCurrentChoices(); }
    using StoryDialogPanelBase::AdvanceStory;
    using StoryDialogPanelBase::ChooseChoice;
    DESCRIBE(Book, StoryDialogPanelBase)

protected:
    void OnLinePresented(const StoryLinePresentedSignal& signal) override { read += signal.Line.Text + " "; }
    void OnChoicesPresented(const StoryChoicesPresentedSignal& signal) override {
        read += "[" + signal.Choices[0].Text + "] ";
    }
    void OnStoryEnded(const StoryEndedSignal& signal) override { read += "end of " + signal.StoryId + " "; }
    std::string read;
};

struct StoryModuleTest : testing::Test {
    StoryModuleTest() {
        ServiceContainer::SetDefault(std::make_shared<ServiceContainer>());
        ServiceContainer::Default().Register<IStoryModule>(&module);
        scripts->Write("tea", "one\ntwo\n* [a]\n  A\n* [b]\n  B\n  more\n  * [c]\n  * [d]\n    D\nlast");
        stage.Frame();
    }
    std::string Tap(int times) {
        while (times-- > 0) book.AdvanceStory();
        return book.Read();
    }
    InterfaceStage stage;
    LogCapture log;
    // Declared before module, whose initialiser uses it; members are built in order of
    // declaration.
    std::shared_ptr<Scripts> scripts = std::make_shared<Scripts>();
    StoryModule module{scripts, nullptr};
    Book& book = stage.Scene().AddChild("book", Node::Shape::Rectangle).Add<Book>();
};

TEST_F(StoryModuleTest, GivesALineATapAndEndsWithOneMore) {
    ASSERT_TRUE(module.StartStory("tea"));
    EXPECT_EQ(book.Read(), "one ");
    // The first tap brings "two" and the choices after it; the other four must do nothing while a
    // choice is open.
    EXPECT_EQ(Tap(5), "[a] two ");
    module.ChooseChoiceIndex(0);
    EXPECT_EQ(Tap(1), "A last ");
    EXPECT_TRUE(module.IsEndPending());
    EXPECT_EQ(Tap(3), "end of tea ");
    EXPECT_TRUE(module.IsStoryRunning());
    EXPECT_TRUE(module.GetPreviousNodePath().starts_with("start."));

    module.MaxLinesPerPump = 0;
    module.RequireExtraClickToEnd = false;
    // StartStory alone would go on from the end of the loaded story; loading it again puts it back
    // at the start.
    module.LoadStory("tea");
    module.StartStory("tea");
    module.ChooseChoiceIndex(0);
    // Here Pump publishes both lines before it presents the choices, so "[a]" follows "two"
    // instead of preceding it.
    EXPECT_EQ(book.Read(), "one two [a] A last end of tea ");
}

TEST_F(StoryModuleTest, RefusesAChoiceThatIsNotOnOffer) {
    module.StartStory("tea");
    Tap(1);
    const std::string atChoice = module.SaveState();
    module.ChooseChoiceIndex(2);
    module.ChooseChoiceIndex(-1);
    // Only indices 0 and 1 exist, so 2 and -1 are each refused, and each refusal presents the
    // choices again.
    EXPECT_EQ(book.Read(), "[a] [a] ");
    module.ChooseChoiceIndex(1);
    module.ChooseChoiceIndex(0);  // a second finger
    EXPECT_EQ(book.Read(), "B ");

    Tap(1);
    module.LoadState(atChoice);
    module.ChooseChoiceIndex(1);  // meant "d"
    EXPECT_EQ(book.Read(), "[a] ");
    // The two are the second finger after "B" and the index fetched before LoadState. The
    // out-of-range refusals log another text.
    EXPECT_EQ(log.Count(Severity::Warning, "选项已过期"), 2u);
}

TEST_F(StoryModuleTest, ASecondFingerDoesNotDecideTheNextBranch) {
    scripts->Write("quiz", "* [a]\n* [b]\nnext\n* [c]\n  C\n* [d]\n  D");
    module.StartStory("quiz");
    book.ShowChoices();
    book.ChooseChoice(0);
    book.ChooseChoice(1);
    // By the second call the service has already handed out "[c]" and "[d]" and would accept index
    // 1. The missing "D" therefore shows that the panel's own ChooseChoice refuses it.
    EXPECT_EQ(book.Read(), "[a] next [c] ");
}

TEST_F(StoryModuleTest, ADamagedStoryIsNotPlayedAndADamagedStateNotUsed) {
    scripts->documents["torn"] = scripts->documents["tea"].substr(0, 90);
    module.StartStory("tea", "{\"v\":1}");
    EXPECT_EQ(book.Read(), "one ");
    EXPECT_FALSE(module.StartStory("missing"));
    EXPECT_TRUE(module.IsStoryRunning());
    EXPECT_FALSE(module.StartStory("torn"));
    EXPECT_FALSE(module.IsStoryRunning());
    module.Continue();
    module.Continue();
    EXPECT_EQ(book.Read(), "");
    // One error is for the unusable state, after which "tea" still starts, and one for the torn
    // document, which unloads it.
    EXPECT_EQ(log.Count(Severity::Error), 2u);
}

TEST_F(StoryModuleTest, AFunctionMayStopOrReplaceTheStoryThatCallsIt) {
    scripts->Write("door", "~ grant_reward(\"key\")\none\n~ ui_load(\"x\")\nnever");
    std::string rewards;
    SignalBus::Subscribe<StoryRewardEvent>({&book, [&](const auto& it) { rewards += it.StoryId + it.RewardId; }});
    for (const bool replaces : {false, true}) {
        module.LoadStory("door");
        // Each load binds the built-in ui_load anew, so it is swapped after LoadStory; StartStory
        // with the same id keeps the replacement.
        module.UnbindExternalFunction("ui_load");
        module.BindExternalFunction("ui_load", [&](const auto&) {
            replaces ? void(module.StartStory("tea")) : module.StopStory(true);
            return "";
        });
        module.StartStory("door");
        EXPECT_EQ(Tap(1), replaces ? "one one " : "one end of door ");
        EXPECT_FALSE(module.IsEndPending());
    }
    EXPECT_EQ(rewards, "doorkeydoorkey");
}

TEST_F(StoryModuleTest, GoingOnFromInsideACallNeitherSkipsNorEnds) {
    scripts->Write("door", "~ ui_load(\"x\")\none\ntwo\nthree");
    module.LoadStory("door");
    module.UnbindExternalFunction("ui_load");
    module.BindExternalFunction("ui_load", [&](const auto&) { return module.Continue().Text; });
    module.StartStory("door");
    // The nested Continue runs before "one" is out, yet "one" still comes with the start and "two"
    // with the tap.
    EXPECT_EQ(Tap(1), "one two ");
}

TEST_F(StoryModuleTest, OwnerAndPendingEndGoWithTheirStory) {
    scripts->Write("short", "only");
    module.StartStory("short");
    module.SetOwner(&book);
    EXPECT_EQ(module.Owner(), &book);
    EXPECT_TRUE(module.IsEndPending());
    module.LoadStory("tea");
    EXPECT_EQ(module.Owner(), nullptr);
    EXPECT_FALSE(module.IsEndPending());
    module.SetOwner(&book);
    // The session stays the same here, so it is the destroyed node alone that empties Owner.
    Destroy(book.node);
    EXPECT_EQ(module.Owner(), nullptr);
}

}  // namespace
}  // namespace ReZazerove
