/*
 * Stands in for a real device by keeping its whole state in public fields: a test sets what the
 * game shall find and reads back what the game did. Install hands the device over to the
 * application and keeps a reference for the test. Web pages enter and leave the device's list by
 * themselves, and notifications are kept only after permission is granted.
 */
#pragma once
#include <map>
#include <vector>

#include "device/Device.h"

namespace engine {

// For tests: has everything, and remembers what it was asked for.
class TestDevice : public Device {
public:
    // Puts itself in the place of the application's device.
    static TestDevice& Install() {
        // The reference is taken before the move, which leaves `made` empty. The object itself
        // stays where it is, so the reference holds as long as the device is in use.
        auto made = std::make_unique<TestDevice>();
        TestDevice& device = *made;
        Use(std::move(made));
        return device;
    }

    // Only records what it is told: Load neither asks mayGoTo nor raises `loaded`, so a test does
    // that itself through `pages`. Each page refers to the device's list and removes itself from
    // it at the end, so it must go before the device does.
    struct Page : WebView {
        explicit Page(std::vector<Page*>& pages) : pages(pages) { pages.push_back(this); }
        ~Page() override { std::erase(pages, this); }
        void Load(const std::string& value) override { address = value; }
        void SetVisible(bool value) override { visible = value; }
        void SetArea(const Rect& pixels) override { area = pixels; }
        void SetUserAgent(const std::string& name) override { userAgent = name; }
        void SetZoom(bool allowed) override { zoom = allowed; }
        void SetReadOnly(bool value) override { readOnly = value; }
        void Run(const std::string& script) override { scripts.push_back(script); }

        std::vector<Page*>& pages;
        std::string address, userAgent;
        std::vector<std::string> scripts;
        Rect area;
        bool visible = false, zoom = false, readOnly = false;
    };

    DeviceInfo info{.id = "test-device",
                    .platform = "Test",
                    .system = "Test 1",
                    .model = "Test phone",
                    .processor = "Test",
                    .language = "zh-CN",
                    .processors = 8,
                    .memoryMegabytes = 4096};
    std::vector<std::string> links;
    std::vector<Page*> pages;  // those that are open
    // If false, NewWebView returns null, as on a device that can't show pages.
    bool showsPages = true;
    std::string clipboard;
    std::vector<Vibration> vibrations;
    // One unit straight down. Empty this or the attitude to play a device without the sensor.
    std::optional<glm::vec3> gravity = glm::vec3(0, -1, 0);
    std::optional<glm::quat> attitude = glm::quat(1, 0, 0, 0);
    Insets covered;
    ScreenOrientation orientation = ScreenOrientation::Portrait;
    Permission permission = Permission::Unasked;  // set the answer after it turned to Asking
    std::map<int, Notification> notifications;

    const DeviceInfo& Info() const override { return info; }
    std::unique_ptr<WebView> NewWebView() override { return showsPages ? std::make_unique<Page>(pages) : nullptr; }
    std::string Clipboard() override { return clipboard; }
    bool SetClipboard(const std::string& text) override {
        clipboard = text;
        return true;
    }
    bool Vibrate(Vibration kind) override {
        vibrations.push_back(kind);
        return true;
    }
    std::optional<glm::vec3> Gravity() override { return gravity; }
    std::optional<glm::quat> Attitude() override { return attitude; }
    Insets Covered() const override { return covered; }
    ScreenOrientation Orientation() const override { return orientation; }
    bool SetOrientation(ScreenOrientation value) override {
        orientation = value;
        return true;
    }
    Permission NotificationPermission() const override { return permission; }
    // Only the first request changes anything; an answer already given stays.
    void AskForNotifications() override {
        if (permission == Permission::Unasked) permission = Permission::Asking;
    }
    // Without permission nothing is stored and the result is false. With it, a notification of the
    // same id replaces the earlier one.
    bool Schedule(const Notification& notification) override {
        if (permission == Permission::Granted) notifications.insert_or_assign(notification.id, notification);
        return permission == Permission::Granted;
    }
    bool Scheduled(int id) const override { return notifications.contains(id); }
    void CancelNotification(int id) override { notifications.erase(id); }

protected:
    bool Open(const std::string& address) override {
        links.push_back(address);
        return true;
    }
};

}  // namespace engine
