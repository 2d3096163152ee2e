/*
 * Runs ResourceManager on an in-memory package in which two screen names share one file, and
 * checks when requests are answered.
 */
#include "ReZazeroveUI/ResourceManager.h"

#include <gtest/gtest.h>

#include "assets/Assets.h"
#include "core/Log.h"
#include "uitesting/InterfaceStage.h"

namespace ReZazerove {

TEST(ResourceManager, KeepsOnlyTheInterfaceAndAnswersEveryRequest) {
    LogCapture log;
    InterfaceStage stage;
    const std::map<std::string, std::string> files{
        {"index.xml", "<package><screen name='UI/Hint' file='hint'/><screen name='Shop/Hint' file='hint'/></package>"},
        {"hint", "<Label text='你好'/>"}};
    // The reader captures the map by value and answers an unknown name with nullopt.
    stage.application.Service<Assets>().Open(stage.application, [files](const std::string& file) {
        return files.contains(file) ? std::optional(files.at(file)) : std::nullopt;
    });
    ResourceManager& resources = *ResourceManager::Instance();
    EXPECT_EQ(resources.Instantiate<Label>("UI/Hint", nullptr, true)->text, "你好");
    resources.Preload<Template>({"Shop/Hint"}, true);

    std::string answers;
    for (const std::string path : {"Shop/Hint", "UI/Hint", "UI/Nothing"}) {
        const auto note = [&answers, path](TemplateRef found) { answers += found ? path + " " : "none "; };
        resources.LoadAsync<Template>(path, {&resources, note});
    }
    // UI/Hint is asked for second but answers first, inside the call, because it was instantiated
    // above. The other two wait for the frame and keep their order, and the unknown path still
    // gets its call, with an empty reference.
    EXPECT_EQ(answers, "UI/Hint ");
    stage.Frame();
    EXPECT_EQ(answers, "UI/Hint Shop/Hint none ");
    EXPECT_TRUE(resources.Unload("UI/Hint"));
    EXPECT_FALSE(resources.Unload("UI/Hint"));
}

}  // namespace ReZazerove
