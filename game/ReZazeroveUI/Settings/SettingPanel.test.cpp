#include "ReZazeroveUI/Settings/SettingPanel.h"

#include <gtest/gtest.h>

#include "ReZazerove/Storage/MemoryStorage.test.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ReZazeroveUI/Platform/VibrationManager.h"
#include "core/Log.h"
#include "uitesting/InterfaceStage.h"

namespace ReZazerove {
namespace {

// Knows two languages, whose texts are there at once.
struct Languages : ILocalizationModule {
    // The test starts on the second of the two languages, so the very first step forward has to
    // wrap round.
    std::string code = "en-US", font;
    ModuleMetadata Metadata() const override { return ModuleMetadata::Of<Languages>(); }
    void OnInit(IServiceContainer&) override {}
    bool IsReady() const override { return true; }
    const std::string& CurrentLanguageCode() const override { return code; }
    LocalizationTextDirection CurrentDirection() const override { return {}; }
    std::vector<LocalizationLanguageInfo> GetSupportedLanguages() const override {
        // The blank native name makes the panel fall back to the language code.
        return {{.languageCode = "zh-CN", .nativeName = "简体中文"}, {.languageCode = "en-US", .nativeName = " "}};
    }
    // The assignment comes first, and the comma expression then returns true for any code.
    bool SetLanguage(std::string_view value) override { return code = value, true; }
    std::string GetText(std::string_view key) override { return std::string(key); }
    const std::string& GetFont() const override { return font; }
    const LocalizationFontMaterialStyle* GetMaterial(std::string_view) const override { return nullptr; }
};

// Only the vibration switch is bound. The music, sound and icon options stay empty, so each test
// also covers a layout that leaves parts out.
constexpr const char* Screen = R"(
<SettingPanel anchor="fill" layer="Window" vibrationOption="rows/vibration/switch" enableLanguageSetting="true"
    languageLabel="rows/language/name">
  <Column name="rows" anchor="center" spacing="40">
    <Row name="vibration"><Toggle name="switch" style="switch"/></Row>
    <Row name="language">
      <Button name="previous" style="icon-button" click="Click_PreviousLanguage"/>
      <Label name="name" width="260"/>
      <Button name="next" style="icon-button" click="Click_NextLanguage"/>
    </Row>
    <Button name="reset" style="icon-button" click="Click_ResetSettings"/>
  </Column>
</SettingPanel>)";

struct Settings : testing::Test {
    // The storage writes into this map, which lets a test see what has been saved and when.
    std::map<std::string, std::string, std::less<>> disk;
    LogCapture log;
    InterfaceStage stage;
    std::shared_ptr<SettingModule> settings;
    std::shared_ptr<Languages> languages = std::make_shared<Languages>();
    Settings() {
        auto container = std::make_shared<ServiceContainer>();
        // The panel finds its modules through the default container, so this must be in place
        // before the panel is built.
        ServiceContainer::SetDefault(container);
        settings =
            std::make_shared<SettingModule>(std::make_shared<LocalStorage>(std::make_unique<MemoryStorage>(disk)));
        container->Register<ISettingModule>(settings);
        container->Register<ILocalizationModule>(languages);
        settings->OnInit(*container);
        // Without this connection a tap would change the settings but leave the vibration state as
        // it was.
        FollowSettings(*settings);
        Node& root = stage.application.world.Persistent().AddChild("UI", Node::Shape::Rectangle);
        root.Add<Canvas>();
        const TemplateRef screen = stage.application.Service<Templates>().Parse(Screen, "SettingPanel.xml");
        root.Add<UIManager>().InstantiatePanel(*screen, "SettingPanel");
        stage.Frame();
    }
};

TEST_F(Settings, SwitchesActAtOnceAndLastWhenThePanelCloses) {
    UIManager::Instance()->LoadPanel("SettingPanel");
    stage.Run(1);
    stage.Tap("vibration/switch");
    EXPECT_FALSE(VibrationManager::EnableVibration());
    // The switch has taken effect, but nothing is stored until the panel closes.
    EXPECT_FALSE(disk.contains("PlayerData"));
    UIManager::Instance()->Close("SettingPanel");
    stage.Run(1);
    // The raw literal contains real backslashes: in the stored text the quotes around the name are
    // escaped.
    EXPECT_NE(disk["PlayerData"].find(R"(\"isVibrationOn\":false)"), std::string::npos);

    UIManager::Instance()->Show("SettingPanel");
    stage.Run(1);
    // The second showing must take the toggle's state from the settings again.
    EXPECT_FALSE(stage["vibration/switch"].As<Toggle>().On());
    stage.Tap("reset");
    EXPECT_TRUE(stage["vibration/switch"].As<Toggle>().On());
    EXPECT_TRUE(VibrationManager::EnableVibration());
}

TEST_F(Settings, LanguagesGoRound) {
    UIManager::Instance()->LoadPanel("SettingPanel");
    stage.Run(1);
    EXPECT_EQ(stage["language/name"].As<Label>().text, "en-US");
    // From place 1 of 2, a step forward gives (1 + 1 + 2) % 2 = 0, which is zh-CN.
    stage.Tap("language/next");
    EXPECT_EQ(languages->code, "zh-CN");
    EXPECT_EQ(stage["language/name"].As<Label>().text, "简体中文");
    // From place 0, a step back gives (0 - 1 + 2) % 2 = 1, which is en-US again.
    stage.Tap("language/previous");
    EXPECT_EQ(languages->code, "en-US");
}

}  // namespace
}  // namespace ReZazerove
