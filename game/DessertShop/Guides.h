#pragma once
#include "DessertShop/Rules/Desserts.h"
#include "MainGame/Core/Signals.h"
#include "MainGame/Guides/Hand/Guidance.h"
#include "core/Component.h"

namespace DessertShop {

class DessertShopManager;

namespace DessertShopOnboardingRunner {
// The cut-scenes, stories and guides of the first visit, one after another, and the report of their end. A step that
// cannot be played is passed over: nothing keeps the shop from opening.
Task RunChain(std::shared_ptr<const OnboardingChainSO> chain);
}  // namespace DessertShopOnboardingRunner

// Who enters a shop that is still locked: the chain, unless he is past it, and the unlocking.
Task PlayFirstVisit(DessertShopManager& shop);

// Takes over when a task's guidance arrives in the shop: points at the cooker that makes what the first customer
// wants, then at him, until he has been served.
class DessertSoldGuidanceController : public Component {
public:
    enum class Phase : int32_t { Idle, CheckingCustomer, GuidingTool, WaitingProduction, GuidingCustomer, Done };
    Phase CurrentPhase() const { return phase; }

    DESCRIBE(DessertSoldGuidanceController, Component, openDessertShopTask, toolAnchorTemplate, customerAnchorTemplate)

protected:
    void OnEnabled() override;
    void OnDisabled() override { Finish(); }

private:
    void OnArrived(const GuidanceArrivedSignal& signal);
    void OnCustomerChanged(const CustomerChangedEvent& change);
    void OnProduceStateChanged(const ProduceStateEvent& run);
    void OnCustomerServeCompleted(const CustomerServedEvent& served);

    void CheckCustomer();
    void CheckStock(FoodType food);
    void GuideToCustomer();
    void Redirect(const std::string& anchorTemplate, int index);
    void Finish();

    ConfigLink<GuidanceTaskSO> openDessertShopTask;
    std::string toolAnchorTemplate = "dessert_class{0}", customerAnchorTemplate = "dessert_pos{0}";

    Ref<DessertShopManager> manager;
    Phase phase = Phase::Idle;
    GuidanceRunHandle leg;  // the last one that it has started
    Json currentEventData;
    int targetSlotIndex = -1, targetCookerIndex = -1;
};

}  // namespace DessertShop
