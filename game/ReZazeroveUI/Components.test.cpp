
/*
 * Shows small screens from markup and checks three helpers on them: guide anchors, red dot badges
 * and the typewriter. Anchors are tapped by finger and from code while a listener notes what it
 * hears and in which order. Badges follow counts set directly in the red dot module, and the
 * typewriter is stepped frame by frame while the number of visible characters is read.
 */
#include <gtest/gtest.h>

#include "ReZazeroveUI/Guide/GuideAnchor.h"
#include "ReZazeroveUI/RedDots/RedDotComponent.h"
#include "ReZazeroveUI/Story/TypewriterPlayer.h"
#include "core/Log.h"
#include "uitesting/InterfaceStage.h"

namespace ReZazerove {
namespace {

struct Widgets : testing::Test {
    InterfaceStage stage;
    LogCapture log;
    std::shared_ptr<RedDotModule> dots = std::make_shared<RedDotModule>();
    Widgets() {
        // Each test gets a fresh container and module, so counts from one test do not reach the
        // next. The module must be registered before a badge is shown.
        ServiceContainer::SetDefault(std::make_shared<ServiceContainer>());
        ServiceContainer::Default().Register<IRedDotModule>(dots);
        dots->OnInit(ServiceContainer::Default());
    }
};

TEST_F(Widgets, AnchorsAreKnownWhileTheyShowAndCanBeTappedFromCode) {
    stage.ShowText(R"(<Column><Button name="open" width="200" height="100" GuideAnchor.id="Bag.open"/>)"
                   R"(<Image name="picture" width="200" height="100" GuideAnchor.id="Bag.picture"/></Column>)");
    // One string collects both kinds of events, so their order can be compared.
    struct Listener : Object {
        std::string taps;
        void OnTap(const std::string& id) { taps += id + " "; }
        void OnOpen() { taps += "opened "; }
    } listener;
    GuideAnchorRegistry::OnAnchorClicked().Add({&listener, &Listener::OnTap});
    auto& open = stage["open"].As<Button>();
    open.clicked.Add({&listener, &Listener::OnOpen});
    stage.Tap("open");
    EXPECT_TRUE(GuideAnchorRegistry::TryGet("Bag.open")->TryInvokeTarget());
    // The anchor reports before the button's own listener runs, for the finger and for the call
    // from code alike.
    EXPECT_EQ(listener.taps, "Bag.open opened Bag.open opened ");
    listener.taps.clear();
    open.SetInteractable(false);
    stage.Tap("open").Tap("picture");
    EXPECT_EQ(listener.taps, "Bag.picture ") << "a plain picture counts, a disabled button does not";
    EXPECT_FALSE(GuideAnchorRegistry::TryGet("Bag.open")->TryInvokeTarget());
    // A finger on the picture is reported, but the picture has nothing that takes a click, so
    // invoking it from code fails.
    EXPECT_FALSE(GuideAnchorRegistry::TryGet("Bag.picture")->TryInvokeTarget());
    listener.taps.clear();
    open.SetInteractable(true);
    // Added last, so the two notes are written before the button destroys its own node.
    open.clicked.Add({&listener, [&] { Destroy(open.node); }});
    stage.Tap("open");
    EXPECT_EQ(listener.taps, "Bag.open opened ") << "a button that takes itself away";

    auto& anchor = stage["picture"].As<GuideAnchor>();
    anchor.SetAnchorId("Cell.3");
    // A new id on a running anchor replaces the old registry entry at once.
    EXPECT_EQ(GuideAnchorRegistry::TryGet("Bag.picture"), nullptr);
    EXPECT_EQ(GuideAnchorRegistry::TryGet("Cell.3"), &anchor);
    anchor.node.SetActive(false);
    EXPECT_EQ(GuideAnchorRegistry::TryGet("Cell.3"), nullptr);
    // While the node is inactive the id is only stored, and it enters the registry when the node
    // comes back.
    anchor.SetAnchorId("Cell.4");
    EXPECT_EQ(GuideAnchorRegistry::TryGet("Cell.4"), nullptr);
    anchor.node.SetActive(true);
    EXPECT_EQ(GuideAnchorRegistry::TryGet("Cell.4"), &anchor);
}

TEST_F(Widgets, ABadgeFollowsItsPath) {
    stage.ShowText(
        R"(<Image name="mail" width="200" height="200" RedDotComponent.nodeKey="Mail" RedDotComponent.redDotRoot="dot" RedDotComponent.countText="dot/count">)"
        R"(<Image name="dot"><Label name="count"/></Image></Image>)");
    EXPECT_FALSE(stage.Has("dot"));
    // The count is set on a child, and the badge on the parent path shows it, with 120 shortened
    // to 99+.
    dots->SetCount("Mail/417", 120);
    EXPECT_EQ(stage["count"].As<Label>().text, "99+");
    auto& badge = stage["mail"].As<RedDotComponent>();
    badge.SetNodeKey("Message/1");
    // The new path has no count yet, so changing the key hides the dot at once.
    EXPECT_FALSE(stage.Has("dot"));
    dots->SetCount("Message/1", 1);
    EXPECT_TRUE(stage.Has("dot"));
    // With an empty key the badge follows nothing, so reading the message leaves the dot as it
    // was.
    badge.SetNodeKey("");
    dots->MarkRead("Message/1");
    EXPECT_TRUE(stage.Has("dot"));
}

TEST_F(Widgets, ALineAppearsAsItIsSpoken) {
    // The tags are not counted, which leaves ten characters to type.
    stage.ShowText(R"(<Label name="line" text="&lt;b&gt;零一二三四&lt;/b&gt;五六七八九"/>)");
    auto& line = stage["line"].As<Label>();
    TypewriterPlayer typewriter(line);
    typewriter.Play(&line, 20);
    EXPECT_TRUE(typewriter.IsTyping());
    for (int frame = 0; frame < 26; ++frame) stage.Frame();
    EXPECT_EQ(line.visible, 9);
    for (int frame = 0; frame < 6; ++frame) stage.Frame();
    EXPECT_FALSE(typewriter.IsTyping());
    // At the end the limit is lifted instead of staying at ten.
    EXPECT_EQ(line.visible, INT_MAX);

    // Typing starts with four characters already shown, and one frame brings the fifth.
    typewriter.Play(&line, 20, 4);
    stage.Frame();
    typewriter.Cancel();
    EXPECT_EQ(line.visible, 5);
    // Cancel ended the typing with five shown, so Skip has nothing left to complete.
    typewriter.Skip();
    EXPECT_EQ(line.visible, 5);
    typewriter.Play(&line, 20, 4);
    // While typing is under way, Skip shows the whole line.
    typewriter.Skip();
    EXPECT_EQ(line.visible, INT_MAX);
    // Starting at ten of ten leaves nothing to type.
    typewriter.Play(&line, 20, 10);
    EXPECT_FALSE(typewriter.IsTyping());
}

}  // namespace
}  // namespace ReZazerove
