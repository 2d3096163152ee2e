/*
 * Answers for the real device through SDL, and through Linux's files for model, processor and
 * machine. The constructor collects the information once; its id joins a stored random value with
 * the machine and the user. Sensors and the motor are opened when first asked for, remembered even
 * if missing, and closed by the destructor. Turning differs by platform: a phone gets a hint,
 * while on a computer the window itself is turned and the interface told at once.
 */
#include "device/SystemDevice.h"

#include <SDL.h>
#include <sys/utsname.h>
#include <unistd.h>

#include <algorithm>
#include <fstream>
#include <glm/gtc/quaternion.hpp>
#include <string_view>

#include "core/Application.h"
#include "core/Changes.h"
#include "crypto/Crypto.h"
#include "graphics/Window.h"
#include "storage/Files.h"
#include "ui/Interface.h"

namespace engine {

namespace {
bool IsPhone() {
    std::string_view platform = SDL_GetPlatform();
    return platform == "Android" || platform == "iOS";
}

// Gives the first line that begins with `after`, without that beginning and the blanks and colon
// behind it: "model name : X" gives "X". A file that cannot be opened, or has no such line, gives
// "unknown".
std::string FirstLine(const char* file, std::string_view after = {}) {
    std::ifstream in(file);
    for (std::string line; std::getline(in, line);)
        if (line.starts_with(after)) return line.substr(line.find_first_not_of(" \t:", after.size()));
    return "unknown";
}

std::string InstallationId(Files& files) {
    constexpr std::string_view Name = "device-id";
    // An empty file counts as none, since its content serves as the key in MakeId.
    if (auto kept = files.Read(Name); kept && !kept->empty()) return *kept;
    std::string made = crypto::NewUuid();
    files.Write(Name, made);
    return made;
}

// Empty on a phone, where no other application can read the folder.
std::string MachineAndUser() {
    // Either file may be missing, so the first that yields a word is taken. The user's number
    // keeps two users of one machine apart.
    for (const char* file : {"/etc/machine-id", "/var/lib/dbus/machine-id"})
        if (std::string id; std::ifstream(file) >> id) return id + "/" + std::to_string(getuid());
    return "";
}
}  // namespace

std::string SystemDevice::MakeId(Files& files, std::string_view owner) {
    // The stored value is the key and the owner the message, so a change of either changes the id.
    // It has 64 digits.
    return crypto::Hex(crypto::HmacSha256(InstallationId(files), owner));
}

SystemDevice::SystemDevice(Window& window, Files& files) : window(window) {
    // Zeroed, so that the names are empty if uname fails.
    utsname name = {};
    uname(&name);
    info = {.id = MakeId(files, MachineAndUser()),
            .platform = SDL_GetPlatform(),
            .system = std::string(name.sysname) + " " + name.release,
            .model = FirstLine("/sys/devices/virtual/dmi/id/product_name"),
            .processor = FirstLine("/proc/cpuinfo", "model name"),
            .language = "zh-CN",
            .processors = SDL_GetCPUCount(),
            .memoryMegabytes = SDL_GetSystemRAM()};
    if (SDL_Locale* locales = SDL_GetPreferredLocales()) {
        // The list ends with an entry without language, which is also the first when there is
        // none; then "zh-CN" stays. "en" with "US" becomes "en-US", without a country just "en".
        if (locales->language)
            info.language =
                locales->country ? std::string(locales->language) + "-" + locales->country : locales->language;
        SDL_free(locales);
    }
    auto size = window.Size();
    // SetOrientation compares with this, so a window that starts wide must not count as upright,
    // or the first call would turn it wrongly.
    if (size.x > size.y) orientation = ScreenOrientation::LandscapeLeft;
}

SystemDevice::~SystemDevice() {
    for (auto [kind, sensor] : sensors)
        if (sensor) SDL_SensorClose(sensor);
    // Read starts the sensors' subsystem just before its first entry, so an entry means that it
    // was asked for. It is quit after its sensors are closed.
    if (!sensors.empty()) SDL_QuitSubSystem(SDL_INIT_SENSOR);
    if (motor) SDL_HapticClose(motor);
    if (looked) SDL_QuitSubSystem(SDL_INIT_HAPTIC);
}

std::string SystemDevice::DataFolder(const std::string& application) {
    char* path = SDL_GetPrefPath(nullptr, application.c_str());
    // SDL gives null when it has no folder; the result is then empty.
    std::string folder = path ? path : "";
    SDL_free(path);
    return folder;
}

// SDL hands the address to the system's opener as one argument.
bool SystemDevice::Open(const std::string& address) {
    return SDL_OpenURL(address.c_str()) == 0;
}

std::string SystemDevice::Clipboard() {
    char* text = SDL_GetClipboardText();
    std::string copied = text ? text : "";
    SDL_free(text);
    return copied;
}
bool SystemDevice::SetClipboard(const std::string& text) {
    return SDL_SetClipboardText(text.c_str()) == 0;
}

bool SystemDevice::Vibrate(Vibration kind) {
    // On a computer this would be somebody's gamepad.
    if (!IsPhone()) return false;
    // Looked for once. Without a motor the pointer stays null, and later calls return false
    // without another search.
    if (First(looked) && SDL_InitSubSystem(SDL_INIT_HAPTIC) == 0) {
        motor = SDL_HapticOpen(0);
        if (motor) SDL_HapticRumbleInit(motor);
    }
    // Full strength, for 30 or 400 milliseconds.
    return motor && SDL_HapticRumblePlay(motor, 1, kind == Vibration::Short ? 30 : 400) == 0;
}

std::optional<glm::vec3> SystemDevice::Read(int kind) {
    // No entry yet means that the subsystem is not started. The one made below, even a null one,
    // keeps this from being repeated.
    if (sensors.empty()) SDL_InitSubSystem(SDL_INIT_SENSOR);
    auto [found, isNew] = sensors.try_emplace(kind, nullptr);
    // Searches only for a kind that is new and stops at the first that fits, so a missing sensor
    // costs one search.
    for (int i = 0; isNew && i < SDL_NumSensors() && !found->second; ++i)
        if (SDL_SensorGetDeviceType(i) == kind) found->second = SDL_SensorOpen(i);
    glm::vec3 values{0};
    // The three floats of the vector lie in a row, so the address of the first serves as the
    // array.
    if (!found->second || SDL_SensorGetData(found->second, &values.x, 3) != 0) return std::nullopt;
    return values;
}

std::optional<glm::vec3> SystemDevice::Gravity() {
    // The sensor feels what holds the device up.
    auto felt = Read(SDL_SENSOR_ACCEL);
    // Held upright, the sensor reads about +9.8 on y; divided by minus that, it gives -1, which is
    // down.
    return felt ? std::optional(*felt / -SDL_STANDARD_GRAVITY) : std::nullopt;
}

std::optional<glm::quat> SystemDevice::Attitude() {
    auto rates = Read(SDL_SENSOR_GYRO);  // radians a second, about axes of which the third points to the viewer
    if (!rates) return std::nullopt;
    // What it did while nobody asked, as in its sleep, is not known.
    constexpr double LongestTurn = 0.25;
    double now = Application::Current().clocks.Now(Clock::Real);
    // A negative turnedAt means that no time has passed yet. After a pause of 10 seconds only 0.25
    // count.
    auto seconds = static_cast<float>(turnedAt < 0 ? 0 : std::min(now - turnedAt, LongestTurn));
    turnedAt = now;
    glm::vec3 turn = glm::vec3(-rates->x, -rates->y, rates->z) * seconds;
    // The length of the vector is the angle and its direction the axis; without a turn there is no
    // axis, and the division would be by zero. Normalizing at each step keeps rounding errors from
    // adding up.
    if (float angle = glm::length(turn); angle > 0)
        attitude = glm::normalize(attitude * glm::angleAxis(angle, turn / angle));
    return attitude;
}

bool SystemDevice::KeepAwake(bool value) {
    value ? SDL_DisableScreenSaver() : SDL_EnableScreenSaver();
    return true;
}

bool SystemDevice::SetOrientation(ScreenOrientation value) {
    // The hint takes SDL's own words, which the names of the enumeration match; renaming a value
    // would break it.
    SDL_SetHint(SDL_HINT_ORIENTATIONS, EnumName(value).c_str());
    auto lies = [](ScreenOrientation which) {
        return which == ScreenOrientation::LandscapeLeft || which == ScreenOrientation::LandscapeRight;
    };
    // Only a change between upright and lying alters the shape; from LandscapeLeft to
    // LandscapeRight the window stays as it is.
    if (!IsPhone() && lies(value) != lies(orientation)) {
        window.Turn();
        // Else this frame would be laid out for the old shape and drawn into the new one.
        Application::Current().Service<Interface>().SetScreen(window.Size(), Covered());
    }
    // Set last, because the comparison above needs the former value.
    orientation = value;
    return true;
}

}  // namespace engine
