/*
 * Runs the localization module on a staged interface with a small package of three languages, and
 * checks switching, saving, fallback and styles. The fixture puts its own files in front of the
 * normal reader, writes down each language signal in a string, and starts the module over a map
 * that stands for the disk. Loads finish over several frames, so a test that starts one has to
 * call Settle before it looks at the result.
 */
#include <gtest/gtest.h>

#include "ReZazerove/ServiceContainer.h"
#include "ReZazerove/SignalBus.h"
#include "ReZazerove/Storage/MemoryStorage.test.h"
#include "ReZazeroveUI/Localization/Films.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"
#include "ReZazeroveUI/Localization/LocalizedText.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "assets/Assets.h"
#include "core/Log.h"
#include "uitesting/InterfaceStage.h"

namespace {
using namespace ReZazerove;

// Three languages, of which the last one's table is damaged.
const std::map<std::string, std::string> ThreeLanguages = {
    {"index.xml",
     "<package><data name='LanguagesSO' file='l.xml'/><data name='cn' file='cn.xml'/><data name='en' file='en.xml'/>"
     "<data name='hk' file='hk.xml'/><data name='styles' file='s.xml'/><data name='English talk' "
     "file='en.xml'/></package>"},
    {"l.xml",
     "<LanguagesSO><entries><entry key='zh-CN' localizationAssetReference='cn' fontMaterialAssetReference='styles'/>"
     "<entry key='en-US' localizationAssetReference='en' fontMaterialAssetReference='styles'/>"
     "<entry key='zh-HK' localizationAssetReference='hk'/></entries></LanguagesSO>"},
    {"cn.xml", "<LocalizationKeyValueSO><entries><entry key='登录' value='登录'/></entries></LocalizationKeyValueSO>"},
    {"en.xml",
     "<LocalizationKeyValueSO><entries><entry key='登录' value='Log in'/><entry key='空' "
     "value=''/></entries></LocalizationKeyValueSO>"},
    {"hk.xml", "<LocalizationKeyValueSO><entries>"},
    {"s.xml",
     "<LocalizationFontProfileSO><profile><materialStyles><style styleId='Outline White' "
     "outline='8'/></materialStyles></profile></LocalizationFontProfileSO>"},
};

struct Languages : testing::Test {
    LogCapture log;
    InterfaceStage stage;
    std::map<std::string, std::string> package = ThreeLanguages;
    // Declared outside the module, so that what one run has flushed is there for the next
    // StartGame.
    std::map<std::string, std::string, std::less<>> disk;
    std::shared_ptr<LocalizationModule> module;
    std::string heard;

    Languages() {
        auto& templates = stage.application.Service<Templates>();
        stage.application.Service<Assets>().Open(
            stage.application, [this, read = templates.read](const std::string& path) {
                // The map is looked up at every read, so a test can damage or mend a file while
                // the game runs. Paths that it lacks go to the reader that was there before.
                const auto own = package.find(path);
                return own == package.end() ? read(path) : std::optional(own->second);
            });
        SignalBus::Subscribe<LocalizationLanguageChangedSignal>(
            {&stage.application, [this](const LocalizationLanguageChangedSignal& signal) {
                 // A choice of en-US by the player is written as "zh-CN>en-US! "; without the
                 // exclamation mark, the signal did not come from a successful switch.
                 heard += signal.PreviousLanguageCode + ">" + signal.CurrentLanguageCode +
                          (signal.IsUserSelection ? "! " : " ");
             }});
        StartGame();
    }
    // Also in place of a game that was killed.
    void StartGame(bool settles = true) {
        // A new module starts with empty fields, so a language chosen earlier can reach it only
        // through the storage.
        module =
            std::make_shared<LocalizationModule>(std::make_shared<LocalStorage>(std::make_unique<MemoryStorage>(disk)));
        auto container = std::make_shared<ServiceContainer>();
        ServiceContainer::SetDefault(container);
        container->Register<ILocalizationModule>(module);
        module->OnInit(*container);
        if (settles) Settle();
    }
    void Settle() {
        for (int i = 0; i < 10; ++i) stage.Frame();
    }
};

// Carries the result of the awaited task out to the test. The string must outlive the task, which
// it does because the caller settles within the same turn of its loop.
Task Find(std::string film, std::string& found) {
    found = co_await FilmInThePlayersLanguage(std::move(film));
}

TEST_F(Languages, AFilmIsInAnotherOneWhereTheCatalogHasIt) {
    module->SetLanguage("en-US");
    Settle();
    // The package has an entry named "English talk" but none named "English song", so the second
    // film keeps its plain name.
    for (const auto& [film, found] : {std::pair("talk", "English talk"), {"song", "song"}}) {
        std::string name;
        stage.application.Start(Find(film, name));
        Settle();
        EXPECT_EQ(name, found);
    }
}

TEST_F(Languages, ASwitchSetsEveryTextAnewAndAFailedOneChangesNothing) {
    stage.ShowText(
        "<Node anchor='fill'><Button name='login' text='登录' style='primary'/><Label name='hidden' text='登录' "
        "active='false'/>"
        "<Label name='player' text='登录' keyed='false'/></Node>");
    EXPECT_TRUE(module->IsReady());
    EXPECT_EQ(stage["login"].Text(), "登录");
    // Blanks around the code and its case are ignored when the entry is looked up.
    EXPECT_TRUE(module->SetLanguage(" en-us "));
    Settle();
    EXPECT_EQ(stage["login"].Text(), "Log in");
    EXPECT_EQ(stage["player"].Text(), "登录") << "a player's name is no key";
    EXPECT_EQ(heard, "zh-CN>en-US! ");

    // True although the table is damaged: the language is listed, and the failure shows only once
    // the load has run.
    EXPECT_TRUE(module->SetLanguage("zh-HK"));
    Settle();
    EXPECT_EQ(module->CurrentLanguageCode(), "en-US");
    EXPECT_EQ(stage["login"].Text(), "Log in");
    EXPECT_EQ(heard, "zh-CN>en-US! en-US>en-US ") << "whoever shows the choice shows the old one again";
    EXPECT_FALSE(module->SetLanguage("fr-FR"));
}

TEST_F(Languages, AChoiceSurvivesAKillAndAStartWithoutItsTable) {
    module->SetLanguage("en-US");
    Settle();
    // The old module gets no OnExitGame or OnDestroyModule, so the choice must have been flushed
    // at the moment it was made.
    StartGame();
    EXPECT_EQ(module->GetText("登录"), "Log in");

    const std::string table = std::exchange(package["en.xml"], "<broken");
    // Lets go of the loaded tables, so that the next start has to read the broken one.
    module->OnDestroyModule();
    StartGame();
    EXPECT_EQ(module->CurrentLanguageCode(), "zh-CN") << "that is what the player reads";
    package["en.xml"] = table;
    // The failed start has left no load running, and the saved code was not overwritten, so the
    // same language can be chosen again.
    EXPECT_TRUE(module->SetLanguage("en-US"));
    Settle();
    EXPECT_EQ(module->GetText("登录"), "Log in");
}

TEST_F(Languages, AChoiceBeforeTheFirstOneHasComeHoldsNobodyUp) {
    module->OnDestroyModule();
    // Without settling, the loop can stop at the frames in which the list of languages is there
    // but the first table is not.
    StartGame(false);
    while (module->GetSupportedLanguages().empty()) stage.Frame();
    ASSERT_FALSE(module->IsReady());
    // This stops the load of zh-CN and then fails itself. The module must still become ready, with
    // the keys as its texts.
    EXPECT_TRUE(module->SetLanguage("zh-HK"));
    Settle();
    EXPECT_TRUE(module->IsReady());
    EXPECT_EQ(module->CurrentLanguageCode(), "zh-CN");
    module->SetLanguage("en-US");
    Settle();
    EXPECT_EQ(module->GetText("登录"), "Log in");
}

// Counts each call before it throws, so the test can tell a sign that was asked and failed from
// one that was passed over.
struct BrokenSign : AbstractBasePanel, ILocalizationRefreshable {
    int asked = 0;
    void RefreshLocalization() override { Break(); }
    void OnLocalizationChanged() override { Break(); }
    void Break() {
        ++asked;
        throw std::runtime_error("broken");
    }
    DESCRIBE(BrokenSign, AbstractBasePanel)
};

TEST_F(Languages, OneBrokenScreenKeepsNoOtherInTheOldLanguage) {
    stage.application.types.Add<BrokenSign>("");
    Node& root = stage.application.world.Persistent().AddChild("UI", Node::Shape::Rectangle);
    root.Add<Canvas>();
    auto& manager = root.Add<UIManager>();
    const auto source = stage.application.Service<Templates>().Parse("<BrokenSign/>", "test");
    std::vector<BrokenSign*> signs;
    for (const char* key : {"a", "b", "c", "d"})
        signs.push_back(&static_cast<BrokenSign&>(manager.InstantiatePanel(*source, key)));
    // The first two are now known to the registry as well as to the manager, so they are asked
    // twice for one switch and the others once.
    for (BrokenSign* outside : {signs[0], signs[1]}) LocalizationRefreshRegistry::Register(*outside, *outside);
    module->SetLanguage("en-US");
    Settle();
    // The signs checked are not the first of their groups: b follows a in the registry, and d
    // follows three other panels.
    EXPECT_EQ(signs[1]->asked, 2);
    EXPECT_EQ(signs[3]->asked, 1);
}

TEST_F(Languages, AMissingTextShowsItsKeyAndIsReportedOnce) {
    module->SetLanguage("en-US");
    Settle();
    const size_t before = log.Lines().size();
    // An empty value counts as missing, so the first two keys warn once each. "1/2" and the empty
    // key hold no Chinese character and warn of nothing.
    for (const char* key : {"空", "没有", "没有", "1/2", ""}) EXPECT_EQ(module->GetText(key), key);
    EXPECT_EQ(log.Lines().size(), before + 2);
    for (int i = 0; i < 30; ++i) module->GetText("缺" + std::to_string(i));
    // Two keys were reported above, so 18 of these 30 still fit under the limit of 20, and one
    // closing line follows: 2 + 18 + 1 = 21.
    EXPECT_EQ(log.Lines().size(), before + 21) << "twenty of them, and a word that it was enough";
}

TEST(FontProfiles, StylesAreDerivedFromMaterialsAndACircleOfBasesEnds) {
    for (const char* material : {"Title SDF Outline", " Title Outline", "Outline"})
        EXPECT_EQ(DeriveStyleId(material, "Title SDF"), "outline");
    // The font's name must be followed by a space to be dropped, so "Titled" stays whole.
    EXPECT_EQ(DeriveStyleId("Titled Outline", "Title SDF"), "titledoutline");

    const LogCapture log;
    // The profile is its own base, so Resolve meets it again at the first step, reports it and
    // still returns its styles.
    const auto ring = std::make_shared<LocalizationFontProfileSO>();
    *ring = {.name = "ring", .baseProfile = ring, .overrideFont = false};
    EXPECT_NE(ring->Resolve(), nullptr);
    EXPECT_EQ(log.Count(Severity::Error, "继承环检测: ring"), 1u);
    // Breaks the circle of shared pointers, without which the profile would never be freed.
    ring->baseProfile.reset();
}

TEST_F(Languages, StylesAreFoundHoweverTheyAreWritten) {
    for (const char* id : {"OutlineWhite", "outline_white", "OUTLINE WHITE"}) {
        ASSERT_NE(module->GetMaterial(id), nullptr) << id;
        EXPECT_FLOAT_EQ(module->GetMaterial(id)->outline, 8);
    }
    // Nothing is left of this id once its separators are gone, and an empty id finds no style.
    EXPECT_EQ(module->GetMaterial("--"), nullptr);
    stage.ShowText("<Label name='sign' LocalizedText.zhKey='登录' LocalizedText.styleId='outlinewhite'/>");
    EXPECT_FLOAT_EQ(stage["sign"].As<Label>().outline, 8);
    stage["sign"].As<LocalizedText>().styleId.clear();
    stage["sign"].As<LocalizedText>().SetKey("");
    EXPECT_FLOAT_EQ(stage["sign"].As<Label>().outline, 0) << "the letters' own look";
    // With its key emptied, the label belongs to whoever sets its text, and a switch must leave
    // that text alone.
    stage["sign"].As<Label>().SetText("阿满");
    module->SetLanguage("en-US");
    Settle();
    EXPECT_EQ(stage["sign"].Text(), "阿满");
}

}  // namespace
