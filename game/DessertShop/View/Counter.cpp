/*
 * Shows what happens at the counter: cookers with their stock markers, customers who come, wait
 * and leave, and food and coins in flight. Stock, wishes and progress are handed in from outside.
 * A customer arrives through Appear or PlayEntranceAnimation, both of which end in ShowImmediate,
 * and leaves through an exit that ends in Clear. In between, isShowing and isExiting decide
 * whether a new wish starts his waiting again. Nodes are reused, so animations first stop what
 * still runs on them.
 */
#include "DessertShop/View/Counter.h"

#include <cmath>
#include <numbers>

#include "MainGame/Common/People/CharacterDisplay.h"
#include "MiniGames/MiniGames.h"
#include "ReZazerove/Tools/MyTool.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "core/Now.h"
#include "core/maths/Random.h"
#include "motion/NodeTweens.h"
#include "ui/Motion.h"
#include "ui/widgets/Control.h"
#include "ui/widgets/Label.h"

namespace DessertShop {

namespace {

constexpr float BehindCounter = -500, WalkSeconds = 0.5f;

// Stopping a tween leaves the node at whatever size it had reached, so the scale is put back too;
// otherwise quick repeated bounces would start from a swollen size.
void StandStill(Node& node) {
    Tweens::Current().Kill(node);
    node.SetScale(1);
}

// Swells and settles, from its usual size.
void Bounce(Node& node, float strength, float seconds, int swings) {
    StandStill(node);
    PunchScale(node, glm::vec3(strength), seconds, {.swings = swings});
}

}  // namespace

// ---- A cooker

Button& CookerNode::GetButton() const {
    return *node.Get<Button>();
}

int CookerNode::Capacity() const {
    return static_cast<int>(layout->Children().size());
}

void CookerNode::SetIcons(const std::string& tool, const std::string& food) {
    // An empty name keeps the picture that is there.
    if (!tool.empty()) cookerIcon->SetSprite(tool), cookerIcon->SetAlpha(1);
    if (!food.empty()) layout->EachInSubtree<Image>([&](Image& marker) { marker.SetSprite(food); });
}

// Returns where the markers that vanish now were standing. Going from 4 to 2 hides places 2 and 3
// and gives their two positions; a rising stock gives none.
std::vector<glm::vec3> CookerNode::ShowStock(int32_t stock) {
    std::vector<glm::vec3> taken;
    for (Node* marker : layout->Children()) {
        const bool stays = marker->Place() < stock;
        if (marker->Active() && !stays) taken.push_back(marker->WorldPosition());
        marker->SetActive(stays);
    }
    // Kept within the number of markers, because TrayPosition and EndRun use it to index them.
    shownStock = std::min(stock, Capacity());
    return taken;
}

glm::vec3 CookerNode::TrayPosition() const {
    // The last visible marker, or the layout itself when the tray is empty.
    return (shownStock > 0 ? *layout->Children()[static_cast<size_t>(shownStock - 1)] : *layout).WorldPosition();
}

void CookerNode::Press() {
    Bounce(*cookerRoot, 0.2f, 0.3f, 6);
}

// Can join a run midway: with a progress of 0.25 the overlay starts a quarter full and fills the
// rest evenly in the seconds left.
void CookerNode::BeginRun(float progress, float secondsLeft) {
    Rest();
    overlay->node.SetActive(true);
    overlay->SetFill(progress);
    FillTo(*overlay, 1, secondsLeft).SetEase(Ease::Linear).SetClock(Clock::Scaled);
    PlaySound("cook");
}

void CookerNode::EndRun() {
    Rest();
    // Bounces the markers shown now, so the new stock has to be set through ShowStock first. An
    // empty tray stays silent.
    if (shownStock < 1) return;
    for (Node* marker : layout->Children().first(static_cast<size_t>(shownStock))) Bounce(*marker, 0.3f, 0.4f, 4);
    PlaySound("ready");
}

void CookerNode::Rest() {
    Tweens::Current().Kill(*overlay);
    overlay->node.SetActive(false);
}

// ---- A customer

void CustomerSlot::SetKaomojiPool(std::vector<std::string> angry, std::vector<std::string> happy) {
    angryKaomoji = std::move(angry);
    happyKaomoji = std::move(happy);
}

bool CustomerSlot::CanDisplayCharacter(const NpcConfigSO& npc) const {
    return npc.skeletalPrefabReference.HasValidKey() || characterRoot->CanDisplay(&npc);
}

void CustomerSlot::SetAssignedCharacter(const std::string& identityCode) {
    characterRoot->SetAssignedNpc(identityCode);
}

const std::string& CustomerSlot::AssignedCharacterCode() const {
    return characterRoot->AssignedNpcCode();
}

void CustomerSlot::SetWish(const CustomerDemand& demand) {
    quantityText->SetText(Format("x{0}", demand.Remaining()));
    // A changed wish starts his patience afresh, but not before he stands there nor while he
    // leaves.
    if (isShowing && !isExiting) BeginWaiting();
}

void CustomerSlot::SetWishIcon(const std::string& icon) {
    if (!icon.empty()) targetIcon->SetSprite(icon);
    // Hidden by alpha, because ShowWish and ShowKaomoji switch the node itself on and off.
    targetIcon->SetAlpha(icon.empty() ? 0 : 1);
}

void CustomerSlot::ShowImmediate() {
    // Clears away an earlier walk or breathing and brings the bubble back to full size before the
    // new loop starts.
    KillAllTweens();
    Node& character = characterRoot->node;
    character.SetActive(true);
    character.SetAnchoredPosition({character.Layout().position.x, 0});
    ScaleTo(character, 1.05f, 1.5f).SetEase(Ease::InOutSine).SetLoops(-1, Tween::Loop::BackAndForth).SetCalm();
    bubbleRoot->SetActive(true);
    clickButton->SetInteractable(true);
    isShowing = true, isExiting = false;
    BeginWaiting();
}

// His wish would hang in the air before him.
Task CustomerSlot::Appear() {
    constexpr double LimitSeconds = 1;
    characterRoot->node.SetActive(true);
    // The wait has a limit, so a character whose skeleton does not turn up is shown all the same.
    co_await Until([this] { return characterRoot->SkeletalInstance() != nullptr; }, LimitSeconds);
    ShowImmediate();
}

Task CustomerSlot::PlayEntranceAnimation() {
    Node& character = characterRoot->node;
    character.SetActive(true);
    character.SetAnchoredPosition({character.Layout().position.x, BehindCounter});
    PlaySound("doorbell");
    // The button and the waiting time start only after the walk, in ShowImmediate.
    co_await SlideToY(character, 0, WalkSeconds).SetEase(Ease::OutQuad);
    ShowImmediate();
}

void CustomerSlot::BeginWaiting() {
    ShowWish();
    readyTime = Now(Clock::Scaled);
    // The old loop has to end first, or two of them would switch the bubble back and forth.
    patienceTask.Stop();
    patienceTask = Start(LosePatience());
}

// Runs until patienceTask is stopped. With a threshold of 10 and a duration of 2 the angry face
// shows at 10, the wish again at 12 and the next face at 22.
Task CustomerSlot::LosePatience() {
    for (;;) {
        co_await Seconds(patienceThreshold, Clock::Scaled);
        ShowKaomoji(angryKaomoji, "愤怒/Angry");
        co_await Seconds(kaomojiDuration, Clock::Scaled);
        ShowWish();
    }
}

// Counts from readyTime, which BeginWaiting sets again after each change of the wish, so a
// customer served in parts can be served quickly more than once.
bool CustomerSlot::IsQuickServe() const {
    return isShowing && !isExiting && Now(Clock::Scaled) - readyTime <= quickServeThreshold;
}

Task CustomerSlot::PlayHappyExitAnimation() {
    // Set before the first wait, so that a wish coming in meanwhile does not bring his impatience
    // back.
    isExiting = true;
    patienceTask.Stop();
    clickButton->SetInteractable(false);
    if (ShowKaomoji(happyKaomoji, "得意/Happy")) co_await Seconds(kaomojiDuration, Clock::Scaled);
    co_await PlayExitAnimation();
}

Task CustomerSlot::PlayExitAnimation() {
    isExiting = true;
    // Has to come before the tweens below, as it would stop them too. The bubble is gone after 0.2
    // seconds, well within the walk of half a second.
    KillAllTweens();
    clickButton->SetInteractable(false);
    ScaleTo(*bubbleRoot, 0, 0.2f).SetEase(Ease::InBack);
    co_await SlideToY(characterRoot->node, BehindCounter, WalkSeconds).SetEase(Ease::InQuad);
    Clear();
}

void CustomerSlot::Clear() {
    // Also undoes the bubble's shrinking to 0, so the next customer finds it at full size.
    KillAllTweens();
    characterRoot->node.SetActive(false);
    bubbleRoot->SetActive(false);
    clickButton->SetInteractable(false);
    SetAssignedCharacter("");
    isShowing = false;
}

// False means that no face was shown and the wish stays visible; the happy exit then skips its
// pause.
bool CustomerSlot::ShowKaomoji(const std::vector<std::string>& pool, std::string_view label) {
    if (pool.empty()) {
        Log::Error("[CustomerSlot] 颜表情池({})未配置：请在 DessertShopGamePanel 拖入 Sprite。", label);
        return false;
    }
    kaomojiImage->SetSprite(pool[static_cast<size_t>(Luck().Range(static_cast<int>(pool.size())))]);
    kaomojiImage->node.SetActive(true);
    targetIcon->node.SetActive(false);
    quantityText->node.SetActive(false);
    return true;
}

void CustomerSlot::ShowWish() {
    kaomojiImage->node.SetActive(false);
    targetIcon->node.SetActive(true);
    quantityText->node.SetActive(true);
}

void CustomerSlot::KillAllTweens() {
    StandStill(characterRoot->node);
    StandStill(*bubbleRoot);
    patienceTask.Stop();
}

glm::vec3 CustomerSlot::GetTargetIconWorldPosition() const {
    return targetIcon->node.WorldPosition();
}

// ---- What flies

Tween FlyingFood::Fly(const std::string& sprite, glm::vec3 start, glm::vec3 end, float seconds) {
    // Ends a flight still under way, or two tweens would pull at the same node.
    Reset();
    foodImage->SetSprite(sprite);
    node.SetWorldPosition(start);
    return MoveToWorld(node, end, seconds).SetEase(Ease::InOutQuad);
}

void FlyingFood::Reset() {
    Tweens::Current().Kill(node);
}

Tween FlyingCoinItem::Play(glm::vec3 from, glm::vec3 to) {
    Reset();
    node.SetWorldPosition(from);
    Sequence flight;
    for (Node* coin : node.Children()) {
        const float angle = Luck().Real(0, 2 * std::numbers::pi_v<float>);
        // The square root spreads the coins evenly over the disc: a draw of 0.25 lands at half the
        // radius, within which a quarter of the area lies. Without it they would crowd in the
        // middle.
        const float distance = std::sqrt(Luck().Real(0, 1)) * spreadRadius;
        coin->SetAnchoredPosition(distance * glm::vec2(std::cos(angle), std::sin(angle)));
        coin->SetActive(true);
        // Each coin lies still for lingerDuration, flies for flyDuration and then shrinks at the
        // goal. All of them share the same times.
        flight.Insert(lingerDuration, MoveToWorld(*coin, to, flyDuration).SetEase(Ease::InQuad));
        flight.Insert(lingerDuration + flyDuration, ScaleTo(*coin, 0, shrinkDuration).SetEase(Ease::InQuad));
    }
    return currentTween = flight;
}

// A finished flight leaves the coins at the goal with scale 0, so place and size must be restored
// before the next one.
void FlyingCoinItem::Reset() {
    currentTween.Kill();
    for (Node* coin : node.Children()) {
        coin->SetAnchoredPosition({0, 0});
        coin->SetScale(1);
        coin->SetActive(false);
    }
}

void DessertShopFlyingCoin::OnBuilt() {
    // Without a template the pool is never made, and Play does no more than log.
    if (!coinTemplate) return Log::Warning("[DessertShopFlyingCoin] 未设置 coinTemplate，金币不会飞");
    coinPool.emplace([this]() -> FlyingCoinItem& { return *coinTemplate->Instantiate(node).Get<FlyingCoinItem>(); },
                     static_cast<size_t>(poolMaxSize));
}

void DessertShopFlyingCoin::Play(glm::vec3 from, glm::vec3 to) {
    Log::Verbose("[CoinTrace] {} from=({}, {}) to=({}, {})", node.Name(), from.x, from.y, to.x, to.y);
    if (!coinPool) return;
    FlyingCoinItem& coins = coinPool->Get();
    // The coins go back to the pool only when the flight is complete, so flights that overlap use
    // separate sets.
    coins.Play(from, to).OnCompleted(this, [this, &coins] { coinPool->Release(coins); });
}

REGISTER(CookerNode, CustomerSlot, FlyingFood, FlyingCoinItem, DessertShopFlyingCoin)

}  // namespace DessertShop
