/*
 * Runs the asset loaders against a test package and checks who is answered, in which order, and
 * what stays loaded. Callbacks write into `heard`; Heard lets pending work finish and empties the
 * list, so each expectation covers only what came since the last one. Loads shows what is still
 * held, which reveals leaks after a release. Most cases come down to sharing, to a newer request
 * overtaking an older one, or to silence after a release.
 */
#include <gmock/gmock.h>

#include "MainGame/Bag/ItemIconLibrary.h"
#include "MainGame/Common/People/CharacterResourceRegistry.h"
#include "MainGame/Common/People/FallbackAssetProvider.h"
#include "MainGame/Core/Assets/ScreenAssetLoaders.h"
#include "MainGame/Core/PackageStage.test.h"
#include "MainGame/Map/StageVisualAssetLoader.h"
#include "MainGame/Training/TrainVideoAssetLoader.h"
#include "ReZazerove/ServiceContainer.h"
#include "core/reflection/Template.h"

namespace MainGame {
namespace {
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;

struct Loaders : PackageStage {
    std::vector<std::string> heard;

    void PutPart(const std::string& name) { Put("screen", name, "<Node name='" + name + "'/>"); }
    // Notes who was answered, with "-" for nothing.
    template <class T>
    OnAsset<T> Hear(std::string who) {
        return {&owner, [this, who](AssetPtr<T> asset) { heard.push_back(asset ? who : who + "-"); }};
    }
    Delegate<void()> Note(std::string what) {
        return {&owner, [this, what] { heard.push_back(what); }};
    }
    Delegate<void(const std::string&)> HearWhy() {
        return {&owner, [this](const std::string& reason) { heard.push_back(reason); }};
    }
    std::vector<std::string> Heard() {
        // Settling comes first, so that late answers are included. Tests that read `heard`
        // directly check for answers given at once.
        Settle();
        return std::exchange(heard, {});
    }
};

TEST_F(Loaders, ShareALoadAndGiveItBackWithTheirOwner) {
    PutPart("figure");
    NpcConfigSO npc;
    npc.skeletalPrefabReference = {"figure"};
    {
        CharacterAssetLoader loader;
        // A character without an avatar reference and no character at all both give a handle that
        // is not valid, and start no load.
        EXPECT_FALSE(loader.LoadAvatarAsync(&npc).Valid() || loader.LoadSkeletalPrefabAsync(nullptr).Valid());
        EXPECT_EQ(loader.LoadSkeletalPrefabAsync(&npc), loader.LoadSkeletalPrefabAsync(&npc));
        // The load is under way but not finished, so there is nothing to get yet.
        EXPECT_FALSE(loader.GetLoadedAsset(npc.skeletalPrefabReference));
        loader.InstantiateSkeletalPrefabAsync(&npc, stage.Scene());
        Settle();
        EXPECT_TRUE(loader.GetLoadedAsset(npc.skeletalPrefabReference));
        // The reference leads to a Template, so asking for a Sprite finds none.
        EXPECT_FALSE(loader.GetLoadedAsset<Sprite>(&npc, CharacterAssetType::SkeletalPrefab));
        // Two requests and one instance of the same figure leave a single handle.
        EXPECT_EQ(loader.LoadedHandleCount(), 1u);
        EXPECT_TRUE(stage.Scene().Find("figure"));
    }
    // The loader ended with its block, and took both the load and the figure in the scene with it.
    EXPECT_THAT(Loads(), IsEmpty());
    EXPECT_FALSE(stage.Scene().Find("figure"));
}

TEST_F(Loaders, AFigureMayKeepItsPlaceInTheWorldBelowAnyParent) {
    Put("screen", "figure", "<Node name='figure' position='3 0 0' scale='2'/>");
    Node& parent = stage.Scene().AddChild("parent");
    parent.SetPosition({1, 1, 0});
    parent.SetAngle(90);
    parent.SetScale(4);
    CharacterAssetLoader loader;
    loader.InstantiateAsync({"figure"}, parent, true);
    Settle();
    const glm::mat4& place = parent.Find("figure")->ToWorld();
    // With its own place kept, the figure maps the point (1, 0, 0) to 3 + 2 * 1 = 5 on the x axis.
    // The parent's offset, turn and scale of 4 would have put it elsewhere.
    EXPECT_LT(glm::distance(glm::vec3(place * glm::vec4(1, 0, 0, 1)), glm::vec3(5, 0, 0)), 1e-4f);
}

TEST_F(Loaders, AllWhoWaitHearOfAFailureAndTheNextRequestTriesAgain) {
    CharacterAssetLoader loader;
    const AssetReference<Template> figure{"figure"};
    const auto retry = [&](const Operation&) { loader.LoadAssetAsync(figure); };
    // The first listener supplies the missing part and asks again while the failure is still being
    // told. The new request drops the failed load from the list without releasing it, and so the
    // second listener still hears "Failed".
    loader.LoadAssetAsync(figure).WhenDone({&owner, [&](const Operation& load) { PutPart("figure"), retry(load); }});
    loader.LoadAssetAsync(figure).WhenDone(
        {&owner, [&](const Operation& load) { heard.push_back(EnumName(load.Status())); }});
    EXPECT_THAT(Heard(), ElementsAre("Failed"));
    // Two were waiting, yet the failure is logged once.
    EXPECT_EQ(Warnings("CharacterAssetLoader: 资源加载失败，类型 Template，Key=figure"), 1u);
    // The request made inside the callback has succeeded by now.
    EXPECT_TRUE(loader.GetLoadedAsset(figure));
}

TEST_F(Loaders, LessonsAreAnsweredInOrderAndNotAtAllOnceTheViewIsGone) {
    PutSprite("cover");
    TrainVideoAssetLoader loader;
    for (const char* who : {"a", "b"}) loader.LoadCover("cover", Hear<Sprite>(who), HearWhy());
    loader.LoadClip("", Hear<VideoClip>("c"), HearWhy());
    loader.LoadClip("lost", Hear<VideoClip>("d"), HearWhy());
    // The empty address is refused during the call itself and therefore comes before "a" and "b",
    // though it was asked for after them.
    EXPECT_THAT(Heard(), ElementsAre("地址为空", "a", "b", "加载失败 status=Failed"));
    EXPECT_EQ(Errors("[TrainVideoAssetLoader] 视频加载失败 status=Failed, address=lost"), 1u);
    EXPECT_TRUE(loader.TryGetCover("cover"));

    loader.LoadClip("lost", Hear<VideoClip>("e"), HearWhy());
    loader.ReleaseAll();
    // The cover was loaded before the release, but a request after it gets no answer and starts no
    // load either.
    loader.LoadCover("cover", Hear<Sprite>("f"), HearWhy());
    EXPECT_THAT(Heard(), IsEmpty());
    EXPECT_THAT(Loads(), IsEmpty());
}

TEST_F(Loaders, OnlyTheLatestHallIsAnsweredAndAnUnknownOneLeavesItStanding) {
    StageVisualAssetLoader loader;
    // Neither catalog is in the package yet. The caller is answered with nothing, and one warning
    // covers both failures.
    loader.LoadBg("one", Hear<Sprite>("early"));
    EXPECT_THAT(Heard(), ElementsAre("early-"));
    EXPECT_EQ(Warnings("目录 SO 加载失败: bg=Failed, element=Failed"), 1u);

    Put("data", "StageBgSO",
        "<StageBgSO><bgs><item name='One' sprite='s1'/><item name='two' sprite='s2'/></bgs></StageBgSO>");
    Put("data", "StageElementPrefabSO",
        "<StageElementPrefabSO><prefabs><item name='t' prefab='table'/></prefabs></StageElementPrefabSO>");
    PutSprite("s1"), PutSprite("s2"), PutPart("table");
    // The catalogs are there now, and this request loads them although the first attempt failed.
    // "one.png" fits the entry "One".
    loader.LoadBg("one.png", Hear<Sprite>("one"));
    loader.LoadBg("two", Hear<Sprite>("two"));
    for (const char* who : {"a", "b"}) loader.LoadElementPrefab("t", Hear<Template>(who));
    // "two" overtakes "one", which is never answered. Elements do not overtake each other, so both
    // "a" and "b" hear.
    EXPECT_THAT(Heard(), ElementsAre("two", "a", "b"));
    loader.LoadBg("three", Hear<Sprite>("three"));
    loader.LoadBg("two", Hear<Sprite>("again"));
    // Read without settling: an unknown hall is answered at once, and so is "two", which is still
    // loaded.
    EXPECT_THAT(heard, ElementsAre("three-", "again"));
    // The sprite s1 is missing here because the overtaken hall holds nothing.
    EXPECT_THAT(Loads(),
                ElementsAre(Pair("StageBgSO", 1), Pair("StageElementPrefabSO", 1), Pair("s2", 1), Pair("table", 1)));

    heard.clear();
    loader.ReleaseAll();
    // Asked for between two releases, this goes unanswered and leaves no catalog behind.
    loader.LoadElementPrefab("t", Hear<Template>("late"));
    loader.ReleaseAll();
    EXPECT_THAT(Heard(), IsEmpty());
    EXPECT_THAT(Loads(), IsEmpty());
}

TEST_F(Loaders, ATicketThatIsDisposedOfEarlyBringsNothing) {
    PutPart("frame");
    AvatarFrameAssetLoader loader;
    const auto ask = [&](const char* key) {
        return loader.InstantiateAsync(
            {key}, stage.Scene(),
            {&owner, [this](AvatarFrameTicket ticket) { heard.push_back(ticket.Result()->Name()); }}, Note("failed"));
    };
    // An empty key fails during the call and returns a ticket that names nothing, which counts as
    // released.
    EXPECT_TRUE(ask("").Released());
    ask("frame").Dispose();
    const AvatarFrameTicket lost = ask("lost");
    AvatarFrameTicket kept = ask("frame");
    // The first "failed" belongs to the empty key and the second to "lost". The ticket disposed of
    // early causes neither callback.
    EXPECT_THAT(Heard(), ElementsAre("failed", "failed", "frame"));
    EXPECT_TRUE(lost.Released());
    EXPECT_EQ(stage.Scene().Children().size(), 1u);
    kept.Dispose();
    // A second Dispose changes nothing.
    kept.Dispose();
    EXPECT_THAT(stage.Scene().Children(), IsEmpty());
}

TEST_F(Loaders, TheMainSceneHasOneBackgroundAtATime) {
    Put("data", "MainSceneBgsSO", "<MainSceneBgsSO mainSceneBgs='spring, summer'/>");
    PutPart("spring"), PutPart("summer");
    MainSceneBgAssetLoader loader;
    for (const char* who : {"first", "second"}) loader.EnsureBgsConfig(Note(who));
    // Both asked for the same catalog while it was on its way, and only the first is called.
    EXPECT_THAT(Heard(), ElementsAre("first"));
    const auto views = loader.BgsConfig()->mainSceneBgs;
    const auto show = [&](const AssetReference<Template>& reference) {
        loader.InstantiateAsync(reference, stage.Scene(),
                                {&owner, [this](Node& shown) { heard.push_back(shown.Name()); }}, Note("failed"));
    };
    for (const auto& reference : {views[0], views[1], {}}) show(reference);
    // The reference without a key fails at once but does not cancel "summer", which was asked for
    // before it. "spring" was overtaken by "summer" and is not answered.
    EXPECT_THAT(Heard(), ElementsAre("failed", "summer"));
    EXPECT_EQ(stage.Scene().Children().size(), 1u);
    show(views[0]);
    EXPECT_EQ(stage.Scene().Children().size(), 1u) << "it stays until the next one stands";
    EXPECT_THAT(Heard(), ElementsAre("spring"));
    // The old background went when the new one arrived, so there are never two once things settle.
    EXPECT_EQ(stage.Scene().Children().size(), 1u);
}

TEST_F(Loaders, OutfitsStayUntilTheProfileLetsThemGo) {
    Put("data", "FashionVideosSO", R"(<FashionVideosSO><fashionVideos>
        <item name="Suit" reference="suit"/><item name="dress" reference="dress"/><item name="lost" reference="lost"/>
    </fashionVideos></FashionVideosSO>)");
    PutPart("suit"), PutPart("dress");
    MePanelAssetLoader loader;
    loader.EnsureFashionVideos({});
    Settle();
    const auto outfits = loader.FashionVideos();
    for (const char* name : {" ", "coat", " suit", "SUIT", "dress", "lost"})
        outfits->LoadSkeletalPrefab(name, Hear<Template>(name), HearWhy());
    outfits->LoadVideoClip("suit", Hear<VideoClip>("film"), HearWhy());
    // The blank name and the unknown "coat" are refused during the call, before any load ends. "
    // suit" and "SUIT" both fit the entry "Suit" and share its load. "lost" has an entry but
    // nothing behind its key, while "suit" exists and is merely not a film, hence the different
    // texts.
    EXPECT_THAT(Heard(), ElementsAre("时装 Skeletal 名为空", "FashionVideosSO 未配置 Skeletal 条目: coat", " suit",
                                     "SUIT", "dress", "时装 Skeletal 加载失败: lost", "未找到时装视频: suit"));
    outfits->ReleaseAllExcept({"suit"});
    EXPECT_TRUE(outfits->GetSkeletalPrefab("suit"));
    EXPECT_FALSE(outfits->GetSkeletalPrefab("dress"));

    const AssetReference<Template> box{"suit"}, lostBox{"lost"};
    // The second box overtakes the first, whose ticket is released without a callback. The second
    // fails for want of an asset, and so both end up released.
    const LevelBoxSkeletalTicket first = loader.LoadLevelBoxSkeletal(&box, {}),
                                 second = loader.LoadLevelBoxSkeletal(&lostBox, {}, Note("no box"));
    EXPECT_THAT(Heard(), ElementsAre("no box"));
    EXPECT_TRUE(first.Released() && second.Released());

    // The figure was let go above and has to load anew, so it is still on its way when the release
    // comes.
    outfits->LoadSkeletalPrefab("dress", Hear<Template>("late"));
    loader.ReleaseAll();
    EXPECT_THAT(Heard(), IsEmpty());
    EXPECT_THAT(Loads(), IsEmpty());
}

TEST_F(Loaders, ItemsGetTheirPicturesBackAfterAFailedDownload) {
    ItemIconLibrary& icons = ItemIconLibrary::Current();
    for (const char* who : {"a", "b"}) icons.EnsureLoaded(Note(who));
    // The catalog is not in the package yet, and those who wait are called even though it failed.
    EXPECT_THAT(Heard(), ElementsAre("a", "b"));
    EXPECT_TRUE(icons.IsFailed());
    Put("data", "ItemIconsSO", "<ItemIconsSO sprites='items/coin'/>");
    // Nobody calls EnsureLoaded again. The loop gives the library up to twelve seconds to recover
    // and stops as soon as the picture is there.
    for (int second = 0; second < 12 && icons.GetSprite("Coin.png").empty(); ++second) stage.Run(1);
    EXPECT_EQ(icons.GetSprite("Coin.png"), "items/coin");
    EXPECT_EQ(icons.GetSprite("gem") + icons.GetSprite("gem"), "");
    // "gem" was missed twice and the pictures were asked for too early, but each kind of trouble
    // is logged once.
    EXPECT_EQ(std::pair(Warnings("图标未命中"), Warnings("图标表尚未就绪就取图")), std::pair(1ul, 1ul));
}

TEST_F(Loaders, TheRegistryKeepsThePlayersPortraitsAndKnowsTheStandIn) {
    Put("data", "Cast", R"(<CharacterManagerSO><characterConfigList>
        <item identityCode="1001" avatarReference="plain"><suitVariantConfig avatarReference="suit"/></item>
    </characterConfigList></CharacterManagerSO>)");
    Put("data", "CharacterFallbackAssetsSO",
        "<CharacterFallbackAssetsSO fallbackAvatar='plain' fallbackSkeletalPrefab='stranger'/>");
    Put("data", "Config/AvatarFrameConfig", "<AvatarFrameConfigSO defaultFrameRef='frame'/>");
    Put("screen", "registry", "<CharacterResourceRegistry characterManager='Cast'/>");
    PutSprite("plain"), PutSprite("suit"), PutPart("frame"), PutPart("stranger");
    // A new container, so that the lookups below find what this test registers.
    ServiceContainer::SetDefault(std::make_shared<ServiceContainer>());
    // The second copy is there to set off the warning about a repeated instance.
    for (int copy = 0; copy < 2; ++copy)
        stage.application.Service<Assets>().Load<Template>("registry")->Instantiate(stage.Scene());
    Settle();
    EXPECT_EQ(Warnings("检测到重复实例"), 1u);

    const auto* registry = ServiceContainer::Find<CharacterResourceRegistry>();
    const auto* player = ServiceContainer::Find<CharacterManagerSO>()->TryGetCharacterByIdentityCode("1001");
    // The portrait comes from the suit variant, not from the character's own "plain".
    EXPECT_EQ(registry->GetResidentAvatar(player->suitVariantConfig.get())->name, "suit");
    EXPECT_TRUE(registry->TryGetResidentFallbackFrame());
    EXPECT_EQ(FallbackAssetProvider::Get(CharacterAssetType::Avatar)->name, "plain");
    // The fallback data names no full body photo, so there is none to give.
    EXPECT_FALSE(FallbackAssetProvider::Get(CharacterAssetType::FullBodyPhoto));
    // The part sets no scale of its own; the 1.4 comes from the provider.
    EXPECT_EQ(FallbackAssetProvider::InstantiateFallbackSkeletal(stage.Scene())->Scale().x, 1.4f);
}

}  // namespace
}  // namespace MainGame
