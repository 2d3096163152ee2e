#pragma once
#include <cstdint>
#include <glm/ext/quaternion_float.hpp>
#include <glm/vec3.hpp>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "core/Event.h"
#include "core/reflection/Reflect.h"
#include "device/Keys.h"
#include "device/WebView.h"
#include "graphics/Rect.h"

namespace engine {

struct DeviceInfo {
    std::string id;                          // of this installation, the same at each start
    std::string platform;                    // "Linux", "Android", …
    std::string system;                      // with its version
    std::string model, processor, language;  // "zh-CN"
    int processors = 1, memoryMegabytes = 0;
};

enum class Vibration : uint8_t { Short, Long };

enum class ScreenOrientation : uint8_t { Portrait, PortraitUpsideDown, LandscapeLeft, LandscapeRight };
DESCRIBE_ENUM(ScreenOrientation, Portrait, PortraitUpsideDown, LandscapeLeft, LandscapeRight)

enum class Permission : uint8_t { Unasked, Asking, Granted, Denied };

// A message that the system shows at its time, whether the game runs or not.
struct Notification {
    int id;  // another one with the same id takes its place
    std::string title, text;
    int64_t utcMilliseconds;
    bool daily = false;  // from then on, at the same local time
    std::string channel = {}, channelName = {},
                channelDescription = {};  // under which the player finds it in the system's settings
};

// What the thing in the player's hands can do besides drawing and sounding. Each call says whether it did: `false` and
// "none" mean that this device has no such thing. This class itself is a device that has nothing; SystemDevice is the
// real one, TestDevice remembers what it was asked for.
class Device : public Object {
public:
    Device();
    // The one of the application; one that has nothing until another is set.
    static Device& Current();
    static void Use(std::unique_ptr<Device> device);

    virtual const DeviceInfo& Info() const;
    Keys keys;

    // A web page (http, https), a new mail (mailto) or a page of the phone's store, in the system's own program.
    // Anything else is refused.
    bool OpenLink(const std::string& address);
    static bool IsStoreLink(std::string_view address);
    // None when pages cannot be shown inside the game; then open the link.
    virtual std::unique_ptr<WebView> NewWebView() { return nullptr; }

    virtual std::string Clipboard() { return {}; }
    virtual bool SetClipboard(const std::string&) { return false; }
    virtual bool Vibrate(Vibration) { return false; }

    // Where "down" is, in the screen's own directions and in units of gravity: (0, -1, 0) when held upright.
    virtual std::optional<glm::vec3> Gravity() { return std::nullopt; }
    // How the device was turned since this was first asked for.
    virtual std::optional<glm::quat> Attitude() { return std::nullopt; }

    // What notches, round corners and the system's bars cover, in pixels. Asked for in every frame.
    virtual Insets Covered() const { return {}; }
    virtual bool KeepAwake(bool) { return false; }
    virtual ScreenOrientation Orientation() const { return ScreenOrientation::Portrait; }
    virtual bool SetOrientation(ScreenOrientation) { return false; }

    // The answer comes as a change of the permission, some frames later.
    virtual Permission NotificationPermission() const { return Permission::Denied; }
    virtual void AskForNotifications() {}
    virtual bool Schedule(const Notification&) { return false; }
    virtual bool Scheduled(int) const { return false; }
    virtual void CancelNotification(int) {}

protected:
    virtual bool Open(const std::string&) { return false; }
};

}  // namespace engine
