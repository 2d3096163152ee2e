#include <gtest/gtest.h>

#include "GameBootstrap/Components.h"
#include "LoadingSceneEntry/LoadingSceneEntry.h"
#include "MainGameData/ItemCatalog.h"
#include "ReZazerove/ServiceContainer.h"
#include "boot/StartHouse.test.h"

namespace MainGame {
namespace {

// From the icon to the login.
struct Road : testing::Test {
    Boot::StartHouse house;
    InterfaceStage& stage = house.stage;
    Road() {
        ReZazerove::AddBootstrapComponents(stage.application);
        AddGameComponents(stage.application);
        AddEntryComponents(stage.application);
    }
    void SetUp() override { NEEDS_CONTENT; }
    bool ReachesLogin() {
        return house.Wait([&] { return stage.Has("LoginPanel") && stage["phone"].Interactable(); });
    }
};

TEST_F(Road, LeadsToALoginThatReacts) {
    stage.application.scenes.Load("BootScene");
    ASSERT_TRUE(ReachesLogin());
    EXPECT_EQ(house.log.Count(Severity::Error), 0u);
    stage.Type("phone", "13800000000");
    EXPECT_EQ(ItemCatalog::GetName("03301", ""), "财富");
}

}  // namespace
}  // namespace MainGame
