#pragma once
#include "DessertShop/Rules/Desserts.h"
#include "ReZazerove/Tools/MyObjectPool.h"
#include "core/Component.h"
#include "core/reflection/Template.h"
#include "motion/Tween.h"

namespace engine {
class Button;
class Image;
class Label;
}  // namespace engine

namespace MainGame {
class RandomCharacterDisplay;
struct NpcConfigSO;
}  // namespace MainGame

// What stands and flies on the game screen. None of it knows the shop: each shows what it is told.
namespace DessertShop {

// A cooker with its tray. The children of `layout` are the desserts on it.
class CookerNode : public Component {
public:
    static constexpr bool HasRectangle = true;

    int Capacity() const;
    void SetIcons(const std::string& tool, const std::string& food);  // an empty one changes nothing
    // Gives the places of the desserts that it has taken off the tray.
    std::vector<glm::vec3> ShowStock(int32_t stock);
    glm::vec3 TrayPosition() const;  // of the last dessert

    void Press();
    void BeginRun(float progress, float secondsLeft);
    void EndRun();
    void Rest();  // also of a run that has brought nothing

    Button& GetButton() const;  // on the same node

    DESCRIBE(CookerNode, Component, cookerRoot, cookerIcon, overlay, layout)

private:
    Ref<Node> cookerRoot, layout;
    Ref<Image> cookerIcon, overlay;
    int32_t shownStock = 0;
};

// A customer's place at the counter: he rises behind it, wishes, breathes, now and then loses his patience, and goes.
// His walks are tasks, which come to their end whatever happens to their tweens.
class CustomerSlot : public Component {
public:
    static constexpr bool HasRectangle = true;

    void SetKaomojiPool(std::vector<std::string> angry, std::vector<std::string> happy);
    bool CanDisplayCharacter(const NpcConfigSO& npc) const;
    void SetAssignedCharacter(const std::string& identityCode);
    const std::string& AssignedCharacterCode() const;

    void SetWish(const CustomerDemand& demand);  // a customer who is there begins to wait anew
    void SetWishIcon(const std::string& icon);
    void ShowImmediate();
    Task Appear();  // the same, as soon as he can be seen
    Task PlayEntranceAnimation();
    Task PlayExitAnimation();
    Task PlayHappyExitAnimation();
    void Clear();

    bool IsShowing() const { return isShowing; }
    bool IsQuickServe() const;
    glm::vec3 GetTargetIconWorldPosition() const;

    Ref<Button> clickButton;
    Ref<Node> waitingSign;  // on his bubble

    DESCRIBE(CustomerSlot, Component, characterRoot, bubbleRoot, targetIcon, quantityText, clickButton, waitingSign,
             kaomojiImage, quickServeThreshold, patienceThreshold, kaomojiDuration)

protected:
    void OnDisabled() override { KillAllTweens(); }

private:
    void BeginWaiting();
    Task LosePatience();
    bool ShowKaomoji(const std::vector<std::string>& pool, std::string_view label);
    void ShowWish();
    void KillAllTweens();

    Ref<RandomCharacterDisplay> characterRoot;
    Ref<Node> bubbleRoot;
    Ref<Image> targetIcon, kaomojiImage;
    Ref<Label> quantityText;
    float quickServeThreshold = 5, patienceThreshold = 20, kaomojiDuration = 1;

    std::vector<std::string> angryKaomoji, happyKaomoji;
    TaskHandle patienceTask;
    double readyTime = 0;
    bool isShowing = false, isExiting = false;
};

// A dessert on its way from the tray to a customer.
class FlyingFood : public Component, public IMyPoolObject {
public:
    static constexpr bool HasRectangle = true;

    Tween Fly(const std::string& sprite, glm::vec3 start, glm::vec3 end, float seconds);
    void Reset() override;

    DESCRIBE(FlyingFood, Component, foodImage)

private:
    Ref<Image> foodImage;
};

// A handful of coins, its children, that scatter, hang for a moment, fly to the purse and shrink away.
class FlyingCoinItem : public Component, public IMyPoolObject {
public:
    static constexpr bool HasRectangle = true;

    Tween Play(glm::vec3 from, glm::vec3 to);
    void Reset() override;

    DESCRIBE(FlyingCoinItem, Component, spreadRadius, lingerDuration, flyDuration, shrinkDuration)

private:
    float spreadRadius = 50, lingerDuration = 0.3f, flyDuration = 0.5f, shrinkDuration = 0.15f;
    Tween currentTween;
};

// Throws any number of such handfuls, and keeps them for the next time.
class DessertShopFlyingCoin : public Component {
public:
    static constexpr bool HasRectangle = true;

    void Play(glm::vec3 from, glm::vec3 to);

    DESCRIBE(DessertShopFlyingCoin, Component, coinTemplate, poolMaxSize)

protected:
    void OnBuilt() override;

private:
    TemplateRef coinTemplate;
    int poolMaxSize = 32;
    std::optional<MyObjectPool<FlyingCoinItem>> coinPool;
};

}  // namespace DessertShop
