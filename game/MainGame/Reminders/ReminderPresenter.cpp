/*
 * Shows a reminder as a tips panel through the pop-up queue, or returns false without queuing
 * anything.
 */
#include "MainGame/Reminders/ReminderPresenter.h"

#include "MainGame/Common/PanelShowQueue.h"
#include "MainGame/Push/PushDeliveryGate.h"
#include "MainGame/Tips/CommonBlockTipsPanel.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Log.h"

namespace MainGame {

bool ShowOnlineTip(const std::string& message) {
    const PushDeliveryGate* gate = PushDeliveryGate::Instance();
    // A missing gate does not hold the tip back, but a missing UIManager does.
    if (!UIManager::Instance() || (gate && !gate->CanShowModal()) || !Attention::Current().IsClear()) return false;
    LoadQueued(PanelType::CommonBlockTipsPanel, CommonBlockTipsContext{message});
    // Reminders.test.cpp counts tips by this log line, so its wording and severity must stay in
    // step with it.
    Log::Info("[LocalNotificationManager] 在线提示已弹出：{}", message);
    return true;
}

}  // namespace MainGame
