/*
 * Plays a scripted two-line story through a panel and checks what the panel hears and in which
 * order. The fake module returns its lines from Continue but sends choices and the end over the
 * signal bus, so both routes meet in the one string that the panel's handlers append to. The
 * module has to be registered in a fresh default container before the taps begin.
 */
#include "ReZazeroveUI/Story/StoryDialogPanelBase.h"

#include <gtest/gtest.h>

#include "uitesting/InterfaceStage.h"

namespace ReZazerove {
namespace {

// Two lines, the second of which leads to a choice; then the end, which waits for one more tap.
struct ShortStory : IStoryModule {
    int line = 0;
    bool ending = false;
    ModuleMetadata Metadata() const override { return ModuleMetadata::Of<ShortStory>(); }
    void OnInit(IServiceContainer&) override {}
    bool IsReady() const override { return true; }
    bool IsStoryRunning() const override { return true; }
    std::string CurrentStoryId() const override { return "短篇"; }
    bool LoadStory(const std::string&) override { return true; }
    bool StartStory(const std::string&, const std::string&) override { return true; }
    StoryLineResult Continue() override {
        if (ending) return SignalBus::Publish(StoryEndedSignal{"短篇"}), ending = false, StoryLineResult();
        if (++line == 2) SignalBus::Publish(StoryChoicesPresentedSignal{"短篇", {{.Text = "好"}}});
        return {.Text = std::to_string(line)};
    }
    bool CanContinue() const override { return line < 2; }
    bool IsEndPending() const override { return ending; }
    std::vector<StoryChoice> GetCurrentChoices() override { return {}; }
    void ChooseChoiceIndex(int32_t) override { ending = true; }
    std::string SaveState() const override { return ""; }
    bool LoadState(const std::string&) override { return false; }
    std::string GetCurrentNodePath() const override { return ""; }
    std::string GetPreviousNodePath() const override { return ""; }
    std::string GetLocalizationPackKey(const std::string&) const override { return ""; }
    std::vector<std::string> GetGlobalTags() const override { return {}; }
    int32_t GetNodeVisitCount(const std::string&) const override { return 0; }
    void BindExternalFunction(const std::string&, Function) override {}
    void UnbindExternalFunction(const std::string&) override {}
    void StopStory(bool) override {}
    bool Tick() override { return false; }
};

class Book : public StoryDialogPanelBase {
public:
    std::string read;
    using StoryDialogPanelBase::AdvanceStory;
    using StoryDialogPanelBase::ChooseChoice;
    DESCRIBE(Book, StoryDialogPanelBase)

protected:
    void OnLinePresented(const StoryLinePresentedSignal& signal) override { read += signal.Line.Text + " "; }
    void OnChoicesPresented(const StoryChoicesPresentedSignal&) override { read += "choice "; }
    void OnStoryEnded(const StoryEndedSignal&) override { read += "end "; }
};

TEST(StoryDialogPanelBase, LeadsAStoryToItsEnd) {
    InterfaceStage stage;
    ServiceContainer::SetDefault(std::make_shared<ServiceContainer>());
    ServiceContainer::Default().Register<IStoryModule>(std::make_shared<ShortStory>());
    Book& book = stage.Scene().AddChild("book", Node::Shape::Rectangle).Add<Book>();
    stage.Frame();
    for (int tap = 0; tap < 3; ++tap) book.AdvanceStory();
    // Tap 1 gives "1", tap 2 gives "choice 2", and tap 3 adds nothing because CanContinue is false
    // once line is 2.
    EXPECT_EQ(book.read, "1 choice 2 ");
    book.ChooseChoice(0);
    // Choosing set ending, so the first of these taps publishes the end and clears the flag. The
    // other two must add neither a second end nor a line "3".
    for (int tap = 0; tap < 3; ++tap) book.AdvanceStory();
    EXPECT_EQ(book.read, "1 choice 2 end ");
}

}  // namespace
}  // namespace ReZazerove
