/*
 * Runs one pointing hand at a time through the shared tip panel. Show stores the anchor and both
 * callbacks; a click on the anchor, its unregistering, a target lost by the panel or a call to
 * Cancel all lead to Finish, which ends the guide. One is running exactly while the anchor id is
 * not empty.
 */
#include "MainGame/Guides/SingleClickGuide.h"

#include "MainGame/Guides/Hand/GuidanceRunner.h"
#include "ReZazerove/Guidance/GuideAnchorRegistry.h"
#include "core/Log.h"
#include "core/formats/Format.h"

namespace MainGame {

SingleClickGuide& SingleClickGuide::Current() {
    return Application::Current().Service<SingleClickGuide>();
}

SingleClickGuide::SingleClickGuide() {
    GuideAnchorRegistry::OnAnchorClicked().Add({this, &SingleClickGuide::OnAnchorClicked});
    GuideAnchorRegistry::OnAnchorUnregistered().Add({this, &SingleClickGuide::OnAnchorUnregistered});
    GuidanceTipPanel::OnTargetLost().Add({this, [this] { Cancel("目标 anchor 失踪"); }});
}

// A refusal is decided before the running guide is touched, so that one goes on. Otherwise guides
// are cancelled until none runs, as the callback of the old one may have started another.
bool SingleClickGuide::Show(const std::string& anchorId, const std::string& hintKey, Delegate<void()> arrived,
                            Delegate<void()> cancelled) {
    if (anchorId.empty()) return Log::Warning("[SingleClickGuide] Show 被调用但 anchorId 为空"), cancelled(), false;
    if (GuidanceRunner::Current().IsRunning())
        return Log::Info("[SingleClickGuide] 拒绝显示：任务引导运行中，anchorId='{}'", anchorId), cancelled(), false;
    if (!GuideAnchorRegistry::TryGet(anchorId))
        return Log::Warning("[SingleClickGuide] 拒绝显示：anchor '{}' 未注册", anchorId), cancelled(), false;
    while (IsRunning()) Cancel("被新单次引导覆盖");
    currentAnchorId = anchorId;
    currentHintKey = hintKey;
    onArrived = std::move(arrived);
    onCancelled = std::move(cancelled);
    if (GuidanceTipPanel::Instance()) {
        ShowTip();
    } else {
        Log::Info("[SingleClickGuide] TipPanel 未加载，触发 PreloadPanelAsync");
        Panels::PreloadAsync(GuidanceTipPanel::RegistryKey, {this, [this](AbstractBasePanel*) { ShowTip(); }});
    }
    Log::Info("[SingleClickGuide] Show anchorId='{}' hintKey='{}'", anchorId, hintKey);
    return true;
}

// Loading may end after the guide has, or when another has taken its place, so this goes by the
// fields of the moment.
void SingleClickGuide::ShowTip() {
    if (auto* tip = GuidanceTipPanel::Instance(); tip && IsRunning()) tip->ShowTip(currentAnchorId, currentHintKey);
}

void SingleClickGuide::OnAnchorClicked(const std::string& anchorId) {
    if (anchorId == currentAnchorId) Finish("已点击目标", true);
}

void SingleClickGuide::OnAnchorUnregistered(const std::string& anchorId) {
    if (anchorId == currentAnchorId) Cancel("目标 anchor 注销");
}

// The callback may start the next guide.
void SingleClickGuide::Finish(std::string_view reason, bool success) {
    if (!IsRunning()) return;
    // Copied, because the fields are emptied before the call: a second Finish then returns at
    // once, and what a Show in the callback stores is not wiped out afterwards.
    const Delegate<void()> callback = success ? onArrived : onCancelled;
    currentAnchorId.clear();
    onArrived = onCancelled = {};
    if (auto* tip = GuidanceTipPanel::Instance()) tip->HideTip();
    Log::Info(Format("[SingleClickGuide] 结束（{0}，success={1}）", reason, success));
    callback();
}

}  // namespace MainGame
