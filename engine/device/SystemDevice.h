#pragma once
#include <map>

#include "device/Device.h"

struct _SDL_Haptic;
struct _SDL_Sensor;

namespace engine {

class Files;
class Window;

// The computer or phone that this runs on, as far as SDL knows it: links, clipboard, sensors, vibration, keeping awake.
// Pages inside the game, notifications and the guard against recordings need a phone's own interfaces: it has none.
class SystemDevice : public Device {
public:
    SystemDevice(Window& window, Files& files);
    ~SystemDevice() override;

    // Half of the id lies in the files, the other is what the system calls the machine and its user: a copy of the
    // folder has another id, and the id tells neither half.
    static std::string MakeId(Files& files, std::string_view owner);

    // Where an application keeps its files, by the system's own custom.
    static std::string DataFolder(const std::string& application);

    const DeviceInfo& Info() const override { return info; }
    std::string Clipboard() override;
    bool SetClipboard(const std::string& text) override;
    bool Vibrate(Vibration kind) override;
    std::optional<glm::vec3> Gravity() override;
    std::optional<glm::quat> Attitude() override;
    bool KeepAwake(bool value) override;
    ScreenOrientation Orientation() const override { return orientation; }
    // On a computer the window turns instead.
    bool SetOrientation(ScreenOrientation value) override;

protected:
    bool Open(const std::string& address) override;

private:
    std::optional<glm::vec3> Read(int sensorKind);

    Window& window;
    DeviceInfo info;
    std::map<int, _SDL_Sensor*> sensors;  // by kind, opened when first asked for; none where there is none
    _SDL_Haptic* motor = nullptr;
    bool looked = false;  // for the motor
    ScreenOrientation orientation = ScreenOrientation::Portrait;
    glm::quat attitude{1, 0, 0, 0};
    double turnedAt = -1;
};

}  // namespace engine
