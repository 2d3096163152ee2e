/*
 * Has a component call DestroyChildren from its OnDisabled hook, once on a list that is merely
 * switched off and once on a list that is being destroyed.
 */
#include "core/Children.h"

#include <gtest/gtest.h>

#include "testing/Stage.h"

namespace engine {
namespace {

class Tidy : public Component {
    void OnDisabled() override { DestroyChildren(node, 1); }

public:
    DESCRIBE(Tidy, Component)
};

TEST(Children, AreDestroyedAlsoByAListThatIsGoingItself) {
    Stage stage;
    Node& list = stage.Scene().AddChild("list");
    list.Add<Tidy>();
    for (const char* name : {"first", "second", "third"}) list.AddChild(name);
    list.SetActive(false);
    EXPECT_EQ(list.Children().size(), 1u);

    // Active again, so that destroying the list has something to disable.
    list.SetActive(true);
    const Ref<Node> late = &list.AddChild("late");
    Destroy(list);
    stage.Frame();
    EXPECT_FALSE(late);
}

}  // namespace
}  // namespace engine
