/*
 * Tries single widgets on a bare ToolkitStage: a test places a little markup, acts on it, lets
 * frames run and reads back what a player would see. Pictures may load over several frames, so
 * some checks come straight after a request, to see what stands there meanwhile, and others after
 * a short Run, to see what it settles on. PictureIn gives most tests their view of the pictures,
 * and Photo is the markup shared by the CharacterDisplay tests.
 */
#include "MainGame/Common/Effects/WaveBubble.h"
#include "MainGame/Common/ItemElements.h"
#include "MainGame/Common/NodeSearch.h"
#include "MainGame/Common/People/CharacterDisplay.h"
#include "MainGame/Common/Toolkit.test.h"
#include "MainGame/Guides/Chains/ReportedGuideControllers.h"
#include "MainGame/Profile/AvatarFrames.h"
#include "MainGame/Profile/UserDataService.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"
#include "ReZazeroveUI/Panels/Pictures.h"
#include "core/Children.h"
#include "graphics/LatePicture.test.h"
#include "ui/Interface.h"
#include "ui/Sprites.h"
#include "ui/widgets/Particles.h"
#include "ui/widgets/Pieces.h"
#include "ui/widgets/ScrollView.h"

using namespace MainGame;
using enum CharacterAssetType;

namespace {

// The name of the picture that a player sees there.
std::string PictureIn(Node& root, const char* name) {
    // An empty answer covers a missing image, one that is not running and one without a sprite.
    const Image* image = FindComponent<Image>(root, name);
    return image && image->Running() && image->Shown() ? image->Shown()->name : "";
}

// The attributes name the children that the display fills. The star is the picture from the markup
// itself, to which ShowPrefabFallback returns.
constexpr const char* Photo = R"(<CharacterDisplay fallbackImage="photo" nameText="who" skeletalSlot="slot">
    <Image name="photo" sprite="icons/star" fit="contain" width="90" height="90"/><Node name="slot"/><Label name="who"/>
</CharacterDisplay>)";

}  // namespace

TEST(Pictures, OfEachKindAreMissed) {
    // Declared before the stage and so destroyed after it, because the stage keeps a lambda that
    // refers to it.
    LatePicture late;
    ToolkitStage stage;
    // Gives a sprite to names that are otherwise unknown. The sprite is there at once, but its
    // texture is not, which is the state under test.
    stage.App().Service<Sprites>().more = [&](const std::string& name) {
        return std::make_shared<Sprite>(Sprite{.name = name, .texture = late.texture});
    };
    std::vector<const Node*> pages;
    // The pages are inactive, so the question must be answerable before a page is shown.
    for (const char* picture : {R"(<Image sprite="late"/>)", R"(<Particles sprite="late"/>)", R"(<RawImage/>)",
                                R"(<FigureView figure="people/xiaoman" clothes="late"/>)"})
        pages.push_back(&stage.Place(fmt::format(R"(<Node active="false">{}</Node>)", picture)));
    // A RawImage takes its texture from code; index 2 is its place in the list above.
    pages[2]->InSubtree<RawImage>()->SetTexture(late.texture);
    for (const Node* page : pages) EXPECT_FALSE(HasItsPictures(*page));
    late.Arrive();
    for (const Node* page : pages) EXPECT_TRUE(HasItsPictures(*page));
}

TEST(CharacterDisplay, OnlyTheLastRequestShows) {
    ToolkitStage stage;
    auto& display = stage.Place<CharacterDisplay>(Photo);
    EXPECT_EQ(PictureIn(display.node, "photo"), "");

    // Three requests of different kinds without a frame between them. Neither the first photo nor
    // the figure of the second may turn up later, even though the node is switched off while the
    // loads are under way.
    display.SetNpc("zsf");
    display.SetNpc("ljh", SkeletalPrefab);
    display.SetNpc("ltc", Avatar);
    display.node.SetActive(false);  // back in its pool for a moment
    stage.Run(0.2);
    display.node.SetActive(true);
    EXPECT_EQ(PictureIn(display.node, "photo"), "avatars/tiancheng");
    EXPECT_EQ(stage["who"].Text(), "雷天成");
    EXPECT_EQ(stage["photo"].Size(), glm::vec2(90));
    EXPECT_FALSE(display.SkeletalInstance());

    display.SetNpc("ljh", SkeletalPrefab);  // it has that by now
    // No Run is needed here: the figure was loaded for the earlier request, so it stands at once
    // and the photo gives way.
    EXPECT_TRUE(display.SkeletalInstance());
    EXPECT_EQ(PictureIn(display.node, "photo"), "");

    display.SetNpc("jmy");
    // Clear must also call off the load that was just begun; 0.2 s later nothing may have arrived.
    display.Clear();
    stage.Run(0.2);
    EXPECT_EQ(PictureIn(display.node, "photo"), "");
    EXPECT_TRUE(stage["slot"].node.Children().empty());
    display.ShowPrefabFallback();
    EXPECT_EQ(PictureIn(display.node, "photo"), "icons/star");
}

TEST(CharacterDisplay, MissingArtGivesWayStepByStep) {
    ToolkitStage stage;
    // A cast of three in which "gone" names art that does not exist, so that each step of the
    // fallback can be forced.
    const auto cast = std::make_shared<NpcCatalogConfigSO>(ReadData<NpcCatalogConfigSO>(R"(<Cast><npcList>
        <item identityCode="still" skeletalPrefabReference="gone" fullBodyPhotoReference="people/yian/laugh"
            halfLengthPhotoReference="people/yian/calm"/>
        <item identityCode="lost" skeletalPrefabReference="gone" fullBodyPhotoReference="gone" avatarReference="avatars/yian" characterClass="R">
          <downlineVariant avatarReference="avatars/yuehua"/></item>
        <item identityCode="extra" avatarReference="avatars/kexin"/>
      </npcList></Cast>)",
                                                                                        "cast.xml"));
    ServiceContainer::Default().Register(cast);
    stage.Expect("gone");
    auto& display = stage.Place<CharacterDisplay>(Photo);
    // A figure that fails falls back to the full-body photo, as for "still", and then to the
    // stranger, as for "lost". With status 2 the avatar comes from the variant, so "lost" shows
    // yuehua and not yian. "still" has no avatar, and its half-length photo does not replace one.
    const struct {
        const char* code;
        CharacterAssetType type;
        int status;
        const char* shown;
    } cases[] = {{"still", SkeletalPrefab, 0, "people/yian/laugh"},
                 {"lost", SkeletalPrefab, 0, "stand-ins/stranger"},
                 {"lost", Avatar, 2, "avatars/yuehua"},
                 {"still", Avatar, 2, "avatars/stranger"},
                 {"nobody", SkeletalPrefab, 0, "stand-ins/stranger"},
                 {"", Avatar, 0, "avatars/stranger"}};
    for (const auto& [code, type, status, shown] : cases) {
        display.SetNpc(code, type, status);
        stage.Run(0.2);
        EXPECT_EQ(PictureIn(display.node, "photo"), shown) << code;
    }
    // Only "nobody" is reported: an empty code shows a stranger too, but without a warning.
    EXPECT_EQ(stage.log.Count(Severity::Warning, "未在 NPC 目录找到角色"), 1u);

    auto& ring = stage.Place<RandomCharacterDisplay>(R"(<Portrait RandomCharacterDisplay.displayType="Avatar"/>)");
    // Ten rolls, since a single one could hit the right person by luck.
    for (int roll = 0; roll < 10; ++roll) {
        ring.SetRandomPool(cast.get());
        stage.Run(0.05);
        EXPECT_EQ(PictureIn(ring.node, "face"), "avatars/yian");  // the only one with a class and a face
    }
    ring.SetNpc("still", SkeletalPrefab);  // no place for a figure
    stage.Run(0.2);
    // The same request gave the full-body photo in the larger display; a ring takes the
    // half-length one.
    EXPECT_EQ(PictureIn(ring.node, "face"), "people/yian/calm");
}

TEST(ItemElements, ACellFollowsItemAndLanguageAndSurvivesAnUnknownItem) {
    ToolkitStage stage;
    auto& item = stage.Place<RarityItemElement>(R"(<RarityItemElement nameText="called" foregroundImage="rim">
        <raritySprites><item rarityId="SSR" foreground="icons/star"/></raritySprites>
        <ItemCell name="cell" width="160" height="168"/><Label name="called"/><Image name="rim" sprite="ui/ring" hit="false"/>
      </RarityItemElement>)");
    const auto& cell = stage["cell"].As<ItemCell>();
    int taps = 0;
    item.OnItemClicked.Add({&item, [&] { ++taps; }});

    // More than 32 bits can hold: cut down to them, the amount would read 705032704.
    item.Show("03301", 5'000'000'000);
    EXPECT_EQ(cell.text, "×5000000000");
    // The markup says "SSR" and the cell "ssr", so the rim is found regardless of case.
    EXPECT_EQ(cell.rarity, "ssr");
    EXPECT_EQ(PictureIn(item.node, "picture"), "items/wealth");
    EXPECT_EQ(PictureIn(item.node, "rim"), "icons/star");
    // The rim is drawn over the cell, and its hit="false" lets the tap through.
    stage.Tap("cell");
    EXPECT_EQ(taps, 1);

    ServiceContainer::Find<ILocalizationModule>()->SetLanguage("en-US");
    stage.Run(1);
    item.RefreshLocalization();
    EXPECT_EQ(stage["called"].Text(), "Wealth");

    // An unknown item shows its id as its name, and the rim must return to the ring of the markup
    // instead of keeping the star of the item before.
    item.Show("99999", 1);
    EXPECT_EQ(stage["called"].Text(), "99999");
    EXPECT_EQ(PictureIn(item.node, "picture"), "");
    EXPECT_EQ(PictureIn(item.node, "rim"), "ui/ring");
    item.BindItem("99999", "Moon cake");
    EXPECT_EQ(stage["called"].Text(), "Moon cake");
}

TEST(AvatarFrames, OneFrameStandsForTheLastRank) {
    ToolkitStage stage;
    Destroy(*EquipAndFashionGuideController::Instance());  // which would take a forced level back
    stage.Frame();
    UserDataService& user = UserDataService::Current();
    user.ForceWorldLevel(0);
    Node& host = stage.Place(R"(<AvatarFrameBinder width="100" height="100"/>)");
    EXPECT_EQ(PictureIn(host, "ring"), "ranks/frame-plain");
    EXPECT_NE(PictureIn(host, "avatar"), "avatars/stranger");
    const std::string firstTitle = FindComponent<Label>(host, "txt_rank")->text;

    user.ForceWorldLevel(1);
    user.ForceWorldLevel(99);
    // The old frame stays until the new one has loaded, so there is no gap. Afterwards exactly one
    // child may be left: the frame for level 1 was overtaken by the one for 99.
    EXPECT_EQ(PictureIn(host, "ring"), "ranks/frame-plain");
    stage.Run(0.3);
    ASSERT_EQ(host.Children().size(), 1u);
    EXPECT_EQ(PictureIn(host, "ring"), "ranks/frame-legend");
    EXPECT_NE(FindComponent<Label>(host, "txt_rank")->text, firstTitle);
    EXPECT_EQ(ScreenBox(*host.Children()[0]), ScreenBox(host));

    host.SetActive(false);
    // A hidden binder gives up its frame and has to fetch it again when it returns.
    EXPECT_TRUE(host.Children().empty());
    host.SetActive(true);
    stage.Run(0.3);
    EXPECT_EQ(PictureIn(host, "ring"), "ranks/frame-legend");

    const auto frames = ConfigRegistry::Get<AvatarFrameConfigSO>(AvatarFrameConfigSO::ResourcesPath);
    // The shared configuration is changed in place, and in all entries, so that the load fails
    // whichever of them level 1 selects.
    for (auto& entry : const_cast<AvatarFrameConfigSO&>(*frames).entries) entry.framePrefabRef.key = "Ranks/Frame/lost";
    stage.Expect("Ranks/Frame/lost");
    user.ForceWorldLevel(1);
    stage.Run(0.3);
    ASSERT_EQ(host.Children().size(), 1u);
    EXPECT_EQ(PictureIn(host, "ring"), "ranks/frame-plain") << "in place of one that does not load";
}

TEST(ViewUtilities, ATapIsHeardOnButtonsOnlyAndFiveCloudsOfSparksAreEnough) {
    ToolkitStage stage;
    stage.Place(R"(<Image name="wall" anchor="fill"><Button name="bell" style="primary"/></Image>)");
    int clicks = 0;
    stage.Ui().sound.Add({&stage.gate, [&](const std::string&) { ++clicks; }});
    // A tap and a long press on the wall make no sound, so the one click is the bell's.
    stage.Tap("bell").Tap(glm::vec2(50, 50)).Hold(glm::vec2(50, 50), 0.4);
    EXPECT_EQ(clicks, 1);

    // Frames of 2 ms let all eight taps fall before the first sparks have faded.
    stage.frameSeconds = 0.002;
    for (int tap = 0; tap < 8; ++tap) stage.Press(glm::vec2(100 + 50 * tap, 300)).Lift();
    const auto clouds = stage["ClickFeedback"].node.Children();
    ASSERT_EQ(clouds.size(), 5u);
    // The taps lie at x = 100, 150 and so on up to 450. The last five begin at 250, hence the
    // limit of 249.
    for (const Node* cloud : clouds) EXPECT_GT(ScreenBox(*cloud).Centre().x, 249);  // the oldest made room
}

TEST(ViewUtilities, ADiagonalDragStaysWithTheInnerListAndABubbleComesToRest) {
    ToolkitStage stage;
    Node& root =
        stage.Place(R"(<ScrollView name="outer" anchor="fill"><Node name="content" anchor="topFill" height="4000">
        <ScrollView name="inner" horizontal="true" vertical="false" anchor="top" top="900" width="600" height="400">
          <Image name="content" anchor="leftFill" width="3000"/></ScrollView>
        <WaveBubble name="bubble" angle="5"/></Node></ScrollView>)");
    stage.Run(0.1);
    const glm::vec2 from = stage.Middle("inner");
    // Equally far sideways and up or down, so the direction alone does not decide. The inner list
    // moves, and the outer one stays at 1, where it began.
    stage.Press(from).Slide(from + glm::vec2(-64, 64), 0).Slide(from + glm::vec2(-128, 128), 0).Lift();
    EXPECT_GT(stage["inner"].As<ScrollView>().Position().x, 0);
    EXPECT_EQ(root.Get<ScrollView>()->Position().y, 1);
    // Straight along the axis that the inner list does not scroll, so the drag passes to the outer
    // one.
    stage.DragBy("inner", {0, 200});
    EXPECT_LT(root.Get<ScrollView>()->Position().y, 1);

    auto& bubble = *FindComponent<WaveBubble>(root, "bubble");
    const float waving = bubble.node.Rotation().z;
    bubble.Stop();
    stage.Run(0.2);
    EXPECT_NE(bubble.node.Rotation().z, waving);
    // Rotation is a quaternion, whose z is the sine of half the angle: the 5 degrees of the markup
    // give sin(2.5°), about 0.0436.
    EXPECT_NEAR(bubble.node.Rotation().z, std::sin(glm::radians(2.5f)), 1e-6);
}
