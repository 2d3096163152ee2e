/*
 * Checks how the data catalogs answer lookups when their entries are repeated, blank or oddly
 * written, and then a few rules for dispatches and gifts that need no data. Read writes a catalog
 * as XML into the test package and fetches it through ConfigRegistry, so loading and its warnings
 * are tested along with the lookups. Warning counts add up within a test, which is why some
 * expectations cover several catalogs at once.
 */
#include "MainGame/Bag/ItemLists.h"
#include "MainGame/Common/People/Characters.h"
#include "MainGame/Core/Assets/ArtCatalogs.h"
#include "MainGame/Core/PackageStage.test.h"
#include "MainGame/Friends/FriendRules.h"
#include "MainGame/Guides/Hand/Guidance.h"
#include "MainGame/Map/SceneCatalogSO.h"
#include "MainGame/Profile/AvatarFrameConfigSO.h"
#include "MainGame/Story/StoryVersionMapSO.h"
#include "MainGame/Team/DispatchLocationCatalog.h"

namespace MainGame {
namespace {

struct Catalogs : PackageStage {
    template <class T>
    const T& Read(const std::string& fields, const std::string& path = std::string(NameOf<T>())) {
        // The type's name is the root tag, and also the path unless the caller gives one.
        Put("data", path, Format("<{0}>{1}</{0}>", NameOf<T>(), fields));
        return *ConfigRegistry::Get<T>(path);
    }
};

TEST_F(Catalogs, OfTwoCharactersWithOneIdOrCodeTheFirstCounts) {
    const auto& cast = Read<CharacterManagerSO>(R"(<characterConfigList>
        <item id="1" identityCode="a" background="professional"><suitVariantConfig avatarReference="suit"/></item>
        <item id="1" identityCode="lost" background="officeworker"/>
        <item id="2" identityCode="a" characterName="乙"/>
        <item id="3" identityCode=" " background="professional"/>
    </characterConfigList>)");
    // One warning for the id and one for the code: the sum is 2 only if neither is missing or
    // doubled by the other.
    EXPECT_EQ(Warnings("存在重复角色ID 1") + Warnings("存在重复 identityCode 'a'"), 2u);
    EXPECT_EQ(cast.TryGetCharacterByIdentityCode("a")->suitVariantConfig->KeyOfAsset(CharacterAssetType::Avatar),
              "suit");
    // The second item with id 1 is dropped whole, so its code "lost" leads nowhere. Codes are
    // compared with case, and a blank one is no code.
    for (const char* code : {"lost", "A", " "}) EXPECT_FALSE(cast.TryGetCharacterByIdentityCode(code)) << code;
    // Character 1 has no name and shows its code "a" instead. Character 2 lost the code to the
    // first but can still be found by id.
    EXPECT_EQ(cast.TryGetCharacterConfig(1)->DisplayName() + cast.TryGetCharacterConfig(2)->DisplayName(), "a乙");
    const auto groups = cast.CharacterGroups();
    // Characters 1 and 3 are professional. The officeworker went with the repeated id, so the
    // second group is that of character 2, who gives no background.
    ASSERT_EQ(groups.size(), 2u);
    EXPECT_EQ(groups[0].background, CharacterBackground::professional);
    EXPECT_EQ(groups[0].characterConfigs.back()->id, 3);
    EXPECT_EQ(cast.EnumerateAll().size(), 3u);
}

TEST_F(Catalogs, RepeatedEntriesAreReportedAndOneOfThemCounts) {
    Put("data", "Guide/first", "<GuidanceTaskSO taskGuidanceId='first'/>");
    const auto& events = Read<EventGuidanceMappingSO>(
        "<entries><item triggerEventType='evt' guidanceTask='Guide/first'/><item/><item/><item "
        "triggerEventType='evt'/></entries>");
    // Only the entry at index 0 has a task, so getting "first" proves that the later one at index
    // 3 did not replace it.
    EXPECT_EQ(events.FindByEventType("evt")->taskGuidanceId, "first");
    EXPECT_FALSE(events.FindByEventType("EVT") || events.FindByEventType(""));
    EXPECT_EQ(Warnings("重复事件类型 'evt'（index=3）"), 1u);

    const auto& tasks = Read<TaskGuidanceConfigSO>(
        "<entries><item templateId='5'><guidance kind='Page'/></item><item templateId='7'/><item "
        "templateId='5'/></entries>");
    EXPECT_EQ(tasks.FindByTemplateId(5)->guidance.kind, TaskGuidanceKind::Page);
    EXPECT_EQ(Warnings("重复 templateId=5（index=2）"), 1u);

    const auto& scenes =
        Read<SceneCatalogSO>("<entries><item sceneId='1'/><item sceneId='1' sceneCode='mall'/></entries>");
    // A repeated id hides the second scene from lookups by id only; its code "mall" still leads to
    // it.
    EXPECT_EQ(scenes.TryGetBySceneId(1), &scenes.entries[0]);
    EXPECT_EQ(scenes.TryGetBySceneCode("mall"), &scenes.entries[1]);
    EXPECT_FALSE(scenes.TryGetBySceneName(""));

    const auto& frames = Read<AvatarFrameConfigSO>(
        "<entries><item rankCode='R1' framePrefabRef='old'/><item rankCode=' r1' framePrefabRef='new'/><item "
        "rankCode='R1'/></entries>");
    // Here a later entry wins: " r1" counts as R1 and replaces "old", while the third, which has
    // no prefab, leaves "new" in place. The code asked for is taken as written, so "r1" finds
    // nothing.
    EXPECT_EQ(frames.TryGetEntry("R1")->framePrefabRef.key, "new");
    EXPECT_FALSE(frames.TryGetEntry("r1"));

    const auto& versions = Read<StoryVersionMapSO>(R"(<packages>
        <item><entries><item storyId="s" version="2"/></entries></item><item><entries><item storyId="s" version="3"/></entries></item>
    </packages>)");
    // The first package that has the story decides, hence 2 and not 3. "S" is another story, and
    // gets the 9 passed as its default.
    EXPECT_EQ(std::pair(versions.GetStoryVersion("s"), versions.GetStoryVersion("S", 9)), std::pair(2, 9));
    // The total over all five catalogs: two are the repeats checked above, three come from scenes,
    // frames and versions.
    EXPECT_EQ(Warnings(""), 5u);
}

TEST_F(Catalogs, AHiddenItemIsNamedInTheLogOnce) {
    Read<BagHiddenItemConfigSO>("<entries><item itemCode='03303'/><item itemCode='03304 '/></entries>",
                                BagHiddenItemConfigSO::ResourcesPath);
    // Asked twice, so that the single log line below shows that repeats stay silent.
    EXPECT_TRUE(BagHiddenItems::IsHidden("03303") && BagHiddenItems::IsHidden("03303"));
    // The blank behind "03304 " is reported but not trimmed, so the entry does not hide item
    // 03304.
    EXPECT_FALSE(BagHiddenItems::IsHidden("03304"));
    EXPECT_EQ(log.Count(Severity::Info, "背包隐藏生效：03303"), 1u);
    EXPECT_EQ(Errors("[BagHiddenItemConfig] itemCode 含首尾空白：\"03304 \""), 1u);
}

TEST_F(Catalogs, AChainExportsWhatTellsItsVersionsApart) {
    const auto& chain = Read<OnboardingChainSO>(
        "<chainId>c\"1</chainId><steps><item stepId='s1' stepType='Story' storyId='st1'/><item stepId='p1' "
        "stepType='Panel' panelKey='x'/></steps>");
    // The panelKey is left out of the export, the quote in the chain's id is escaped, and the
    // version is 1 although the data gives none.
    EXPECT_EQ(
        chain.ExportToJson(),
        R"({"chainId":"c\"1","version":1,"steps":[{"stepId":"s1","type":"Story","storyId":"st1"},{"stepId":"p1","type":"Panel"}]})");
    // Each known placeholder is filled wherever it occurs; unknown ones stay as they are.
    EXPECT_EQ(TaskDisplayResolver::Substitute("{{current}}/{{target}} {{current}} {{x}} {0}", 3, 10),
              "3/10 3 {{x}} {0}");
}

TEST_F(Catalogs, ArtIsFoundByTheNamesThatTablesGiveIt) {
    const auto& icons =
        Read<EquipIconsSO>("<sprites><item>a/sword</item><item>b/SWORD</item><item>a/.png</item></sprites>");
    // " Sword.png " is cut to "Sword" and fits both swords, of which the first is taken. ".png"
    // keeps its dot and so differs from ".jpg", and "word" shows that the end of a name is not
    // enough.
    for (const auto& [asked, found] :
         {std::pair{" Sword.png ", "a/sword"}, {".png", "a/.png"}, {".jpg", ""}, {"", ""}, {"word", ""}})
        EXPECT_EQ(icons.GetSprite(asked), found) << asked;

    const auto& boxes = Read<MELevelBoxesSO>("<assetReferences><item/><item>box</item></assetReferences>");
    EXPECT_EQ(boxes.TryGetAssetReference(1)->key, "box");
    // Level 0 has an entry without a key, 2 is past the end, and -1 becomes a huge index when cast
    // to size_t.
    for (const int32_t level : {-1, 0, 2}) EXPECT_FALSE(boxes.TryGetAssetReference(level)) << level;
}

TEST(Dispatches, FillTheirBarNodeByNodeAndGoSomewhereElseEachTime) {
    using namespace DispatchLocationCatalog;
    // The bar does not grow evenly with time: one hour gives 0.3, not a third. The values between
    // fit straight lines through 0.3, 0.7 and 1, as 5400 s lies halfway between 0.3 and 0.7. Times
    // outside the range are clamped to 0 and 1.
    for (const auto& [seconds, fill] :
         {std::pair{-5.f, 0.f}, {3600.f, 0.3f}, {5400.f, 0.5f}, {9000.f, 0.85f}, {20000.f, 1.f}})
        EXPECT_NEAR(CalcProgress(seconds, DispatchDurationSeconds), fill, 1e-5) << seconds;
    EXPECT_EQ(CalcProgress(5, 0), 1);
    // The nodes lie a third of the duration apart, here 3600 s, and light up on the exact second.
    // Index 4 stays dark however much time has passed.
    EXPECT_TRUE(IsNodeLit(0, 0, 10800) && IsNodeLit(1, 3600, 10800) && IsNodeLit(2, 7200, 10800));
    EXPECT_FALSE(IsNodeLit(1, 3599, 10800) || IsNodeLit(4, 99999, 10800));

    std::string picks;
    // Each digit is the index picked for one count from 0 to 7, with the other arguments held
    // still.
    for (int32_t count = 0; count < 8; ++count) picks += std::to_string(PickNextLocationIndex(1001, 7, count, 5));
    EXPECT_EQ(picks, "33023003");  // what players have seen before must not change
}

TEST(Friends, TakeGiftsUntilTheirMetricIsFull) {
    const struct {
        bool unlocked;
        const char* code;
        int32_t value, most;
        // The value must be at least 0 and below the most: 99 of 100 takes a gift, 100 does not,
        // and a most of 0 leaves no room. "ljh" and an empty code take none even at 0 of 100.
        bool takes;
    } cases[] = {{true, "zsf", 99, 100, true}, {true, "zsf", 100, 100, false}, {true, "zsf", -1, 100, false},
                 {true, "zsf", 0, 0, false},   {true, "ljh", 0, 100, false},   {true, "", 0, 100, false},
                 {false, "zsf", 0, 100, false}};
    for (const auto& [unlocked, code, value, most, takes] : cases)
        EXPECT_EQ(FriendGiftRules::CanGift(unlocked, code, value, most), takes) << code << " " << value;
}

}  // namespace
}  // namespace MainGame
