/*
 * Gives tests a logged-in stage with its own pop-up queue, nodes built from XML text, and a panel
 * whose loading ends when the test sets `done`. SlowPanel is provider and handle in one: it is
 * registered once, hands itself out for its key, and reports its state through the same object.
 */
#pragma once
#include "GameStage/GameStage.h"
#include "MainGame/Common/PanelShowQueue.h"
#include "MainGame/Push/PushDeliveryGate.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Application.h"

namespace MainGame {

// The town, with a pop-up queue whose gate the test holds, and room for a piece of screen above the hub.
class ToolkitStage : public GameStage {
public:
    struct Gate : IModalGate {
        bool CanShowModal() const override { return open; }
        bool open = true;
    } gate;
    // Declared after `gate`, which it is built with, and therefore destroyed before it.
    std::optional<PanelShowQueue> queue;

    explicit ToolkitStage(const std::string& account = Rich) {
        LogInAs(account);
        queue.emplace(gate).Initialize();
    }

    Node& Place(const std::string& xml) {
        return App()
            .Service<Templates>()
            .Parse(xml, "test.xml", "MainGame")
            ->Instantiate(UIManager::Instance()->WindowLayer());
    }
    // The XML must contain a T, on the placed node or below it.
    template <class T>
    T& Place(const std::string& xml) {
        return *Place(xml).InSubtree<T>();
    }
};

// A panel that takes as long to load as the test wants. Without a screen it fails.
struct SlowPanel : IPanelAssetProvider, IPanelAssetHandle, std::enable_shared_from_this<SlowPanel> {
    std::string key;
    TemplateRef screen;
    bool done = false;

    static std::shared_ptr<SlowPanel> Provide(const std::string& key, const std::string& screen = {}) {
        // Has to be owned by a shared_ptr, because LoadAsync calls shared_from_this.
        const auto slow = std::make_shared<SlowPanel>();
        slow->key = key;
        // With no name `screen` stays empty, and the load fails once `done` is set.
        if (!screen.empty()) slow->screen = Application::Current().Service<Templates>().Screen(screen);
        UIManager::Instance()->RegisterPanelAssetProvider(slow);
        return slow;
    }

    std::string_view Name() const override { return "SlowPanel"; }
    int Priority() const override { return 1000; }
    bool CanLoad(const std::string& panelKey) const override { return panelKey == key; }
    PanelAssetHandle TryLoadSync(const std::string&) override { return nullptr; }
    // Every load gets this same handle, so setting `done` finishes them all together.
    PanelAssetHandle LoadAsync(const std::string&) override { return shared_from_this(); }

    const std::string& PanelKey() const override { return key; }
    bool IsDone() const override { return done; }
    // Counts as valid while it loads; the missing screen shows only when it is done.
    bool IsValid() const override { return !done || screen; }
    float Progress() const override { return 0; }
    TemplateRef Template() const override { return done ? screen : nullptr; }
};

}  // namespace MainGame
