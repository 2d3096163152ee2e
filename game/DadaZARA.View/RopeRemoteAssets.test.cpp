/*
 * Loads the assets from a small catalog held in memory, in which one file is broken at first. It
 * follows the registry through a partial load, a second attempt, a release, and a release in the
 * middle of a load.
 */
#include "DadaZARA.View/RopeRemoteAssets.h"

#include <gmock/gmock.h>

#include <map>

#include "assets/Assets.h"
#include "testing/Stage.h"

namespace DadaZARA {
namespace {

using testing::HasSubstr;

TEST(RopeRemoteAssets, WhatHasComeIsRegisteredAndOnlyTheRestIsTriedAgain) {
    engine::Stage stage;
    std::map<std::string, std::string> files{
        {"index.xml", R"(<package><data name="DadaZARA/RopeRenderAssets" file="render"/>
                         <data name="DadaZARA/SkinCatalog" file="skins"/>
                         <data name="DadaZARA/RopeGameCatalog" file="levels"/></package>)"},
        {"render", "<RopeRenderAssetsSO/>"},
        {"skins", "<Broken/>"},
        {"levels", "<RopeContentCatalog/>"}};
    // Reads the map at the time of the call, so replacing the broken file below is enough for the
    // second attempt to succeed.
    const auto read = [&](const std::string& file) { return files[file]; };
    stage.application.Service<engine::Assets>().Open(stage.application, read);
    RopeRemoteAssets& assets = RopeRemoteAssets::Current();
    RopeAssetRegistry& registry = RopeAssetRegistry::Current();

    assets.EnsureLoaded();
    stage.Run(1);
    EXPECT_THAT(assets.LastError(), HasSubstr("皮肤目录加载失败"));
    const auto render = registry.RenderAssets;
    // The render assets are registered although the skins failed, but both are needed before ropes
    // count as loaded.
    EXPECT_TRUE(render && !registry.HasCoreAssets() && !assets.IsLoaded());
    EXPECT_EQ(RopeRenderAssets::Source(), render.get());

    files["skins"] = "<RopeSkinCatalog/>";
    assets.EnsureLoaded();
    stage.Run(1);
    EXPECT_EQ(assets.LastError(), "");
    EXPECT_TRUE(assets.IsLoaded() && assets.HasLevelContent() && registry.ContentCatalog);
    // The same object as before, which shows that the second attempt did not load it again.
    EXPECT_EQ(registry.RenderAssets, render);

    assets.ReleaseAll();
    EXPECT_TRUE(stage.application.Service<engine::Catalog>().Loads().empty());
    EXPECT_FALSE(registry.RenderAssets || RopeRenderAssets::Source());

    // No frame runs between the two calls, so the load is still open when it is released. The
    // second that follows would let it publish if it had not been stopped.
    assets.EnsureLoaded();
    assets.ReleaseAll();
    stage.Run(1);
    EXPECT_FALSE(registry.RenderAssets) << "the load has ended, too";
}

}  // namespace
}  // namespace DadaZARA
