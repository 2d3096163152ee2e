/*
 * Shows one car and plays its motions. SetCar stores the car's state, places its node and turns
 * it; SetSkin chooses by the stored length, so it must come after SetCar. Drive, Leave and Vanish
 * refuse taps at once and return their tween. At its end Drive bounces and takes taps again, while
 * a car that left or vanished needs Reset, which SetCar calls first. A tap changes nothing here,
 * it only sends the mark over the EventCenter.
 */
#include "MoveCars/View/CarObj.h"

#include "core/Log.h"
#include "core/reflection/DataClass.h"
#include "motion/NodeTweens.h"
#include "ui/Motion.h"

namespace MoveCars {

REGISTER_DATA(SkinSystem_SO)

// ---- Skins

const SkinInfo* SkinSystem_SO::GetSkinInfoById(std::string_view skinId) const {
    const auto found = std::ranges::find(skinInfos, skinId, &SkinInfo::skinId);
    if (found != skinInfos.end()) return &*found;
    Log::Error("未找到对应的皮肤信息: {}", skinId);
    return nullptr;
}

const SkinInfo* SkinSystem_SO::GetSkinInfoByIndex(int index) const {
    if (index >= 0 && index < Count()) return &skinInfos[static_cast<size_t>(index)];
    Log::Error("下标越界: {}", index);
    return nullptr;
}

std::vector<const SkinInfo*> SkinSystem_SO::AvailableAt(int32_t level) const {
    std::vector<const SkinInfo*> available;
    // When no skin fits the level, the search repeats with INT32_MAX, which every level number
    // passes. The test against INT32_MAX ends that recursion, so the list stays empty if no skin
    // has an icon.
    for (const SkinInfo& skin : skinInfos)
        if (!skin.icon.empty() && skin.UnlockAtLevel <= level) available.push_back(&skin);
    return available.empty() && level < INT32_MAX ? AvailableAt(INT32_MAX) : available;
}

Color ToColor(DeadLockMark mark) {
    // In the order of DeadLockMark, whose value is the index: Reversed is 3 and gives 0x70C0FF.
    constexpr uint32_t Tints[] = {0xA0FF70, 0x000000, 0xFF3434, 0x70C0FF, 0x000000};
    return Color::Hex(Tints[static_cast<int>(mark)]);
}

// ---- The car

namespace {
// On the screen, where y goes up.
glm::vec2 Heading(Direction direction) {
    return glm::vec2(ToInt2(direction)) * glm::vec2(1, -1);
}
}  // namespace

void CarObj::OnBuilt() {
    // Taken before SetCar stretches the node: this height counts as one cell, and a car of three
    // cells gets three times as much.
    originalSize = node.Size();
    btn_car->clicked.Add({this, [this] { EventCenter::Trigger(SelectGrid, CarMark); }});
}

void CarObj::Reset() {
    // A tween that still ran would write over the values set below.
    for (Node* part : {&node, body.Get(), &img_icon->node}) Tweens::Current().Kill(*part);
    body->SetScale(1);
    img_icon->node.SetScale(1);
    img_car->node.SetActive(false);
    group->SetAlpha(1);
    AcceptTaps(true);
}

glm::vec2 CarObj::BackEdge(glm::vec2 tailPosition) const {
    // Half a cell behind the middle of the tail: with a height of 100, a car heading (0, 1) from
    // (0, 0) stands on (0, -50).
    return tailPosition - Heading(state.direction) * originalSize.y / 2.0f;
}

glm::vec2 CarObj::OwnWay(glm::vec2 way) const {
    const glm::vec2 ahead = Heading(state.direction);
    // For a car heading (1, 0), the shadow's way (5, -7) becomes (7, 5); for one heading (0, 1) it
    // stays as it is.
    return {way.x * ahead.y - way.y * ahead.x, way.x * ahead.x + way.y * ahead.y};
}

void CarObj::SetCar(const SolveCarState& car, glm::vec2 position) {
    constexpr float Angles[] = {0, 180, 90, -90, 0};
    Reset();
    state = car;
    // With the pivot on the back edge the node grows forward from its tail and turns about that
    // edge.
    node.SetLayout({.pivot = {0.5f, 0},
                    .position = BackEdge(position),
                    .size = {originalSize.x, originalSize.y * static_cast<float>(car.length)}});
    node.SetAngle(Angles[static_cast<int>(car.direction)]);
    // The shadow turns with the node, so its offset is turned back to fall the same way for each
    // direction.
    shadow->SetAnchoredPosition(OwnWay({5, -7}));
}

std::string CarObj::ToString() const {
    constexpr const char* Directions[] = {"Up", "Down", "Left", "Right", "All"};
    return fmt::format("CarMark: {}, 朝向: {}, 长度: {}, 车尾位置: ({}, {})", CarMark,
                       Directions[static_cast<int>(state.direction)], state.length, state.gridPos.x, state.gridPos.y);
}

void CarObj::SetSkin(const SkinInfo& skin) {
    img_icon->SetSprite(state.length > 2 && !skin.longSprite.empty() ? skin.longSprite : skin.icon);
}

void CarObj::SetCheckState(DeadLockMark mark, float alpha) {
    img_car->node.SetActive(true);
    img_car->SetColor(ToColor(mark));
    group->SetAlpha(alpha);
}

// ---- Motion

void CarObj::Appear(float delay) {
    // Set at once, since the tweens wait for their delay and the car would stand there in full
    // until then.
    group->SetAlpha(0);
    body->SetScale(0.6f);
    FadeTo(*group, 1, 0.5f).SetEase(Ease::Linear).SetDelay(delay).SetClock(Clock::Scaled);
    ScaleTo(*body, 1, 0.5f).SetEase(Ease::OutBack).SetDelay(delay).SetClock(Clock::Scaled);
}

Tween CarObj::Drive(glm::vec2 position, float seconds, Ease ease) {
    AcceptTaps(false);
    return Sequence()
        .Append(SlideTo(node, BackEdge(position), seconds).SetEase(ease))
        .Call(this, &CarObj::CarStopAni)
        .SetClock(Clock::Scaled);
}

void CarObj::CarStopAni() {
    AcceptTaps(true);
    Node& skin = img_icon->node;
    Sequence()
        .Append(ScaleTo(skin, {1.1f, 0.8f, 1}, 0.05f).SetEase(Ease::OutSine))
        .Append(ScaleTo(skin, 1, 0.1f).SetEase(Ease::InSine))
        .SetClock(Clock::Scaled);
}

Tween CarObj::Leave(glm::vec2 position, float seconds, Ease ease) {
    AcceptTaps(false);
    node.SetPlace(-1);
    return Sequence()
        .Append(SlideTo(node, BackEdge(position), seconds).SetEase(ease))
        .Insert(seconds * 7 / 8, FadeTo(*group, 0, seconds / 8).SetEase(Ease::Linear))
        .SetClock(Clock::Scaled);
}

Tween CarObj::Vanish(float delay) {
    AcceptTaps(false);
    return Sequence()
        .Insert(delay, ScaleTo(*body, 0.3f, 0.2f).SetEase(Ease::InBack))
        .Insert(delay, FadeTo(*group, 0, 0.2f).SetEase(Ease::Linear))
        .SetClock(Clock::Scaled);
}

REGISTER(CarObj)

}  // namespace MoveCars
