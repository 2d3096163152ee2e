/*
 * Holds the application's current device and decides which links may reach it. The holder starts
 * with a plain Device, which Use replaces. OpenLink lowers the scheme, checks the address and only
 * then calls the virtual Open, so a device that overrides Open gets checked addresses from it.
 */
#include "device/Device.h"

#include <algorithm>

#include "core/Application.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"

namespace engine {

namespace {
struct Holder {
    std::unique_ptr<Device> device = std::make_unique<Device>();
};
}  // namespace

Device::Device() {
    // Needs a current application. What was pressed is forgotten in the draw phase, so whoever
    // polls Pressed must do so earlier in the frame.
    Application::Current().phases.draw.Add({this, [this] { keys.EndFrame(); }});
}
Device& Device::Current() {
    return *Application::Current().Service<Holder>().device;
}
// The former device is destroyed here, and references from Current() to it end with it.
void Device::Use(std::unique_ptr<Device> device) {
    Application::Current().Service<Holder>().device = std::move(device);
}

const DeviceInfo& Device::Info() const {
    static const DeviceInfo unknown{.id = "unknown",
                                    .platform = "unknown",
                                    .system = "unknown",
                                    .model = "unknown",
                                    .processor = "unknown",
                                    .language = "zh-CN"};
    return unknown;
}

// Systems look for the program of a lowercase scheme only.
static std::string WithPlainScheme(std::string_view address) {
    const size_t end = std::min(address.find(':'), address.size());
    return ToLower(address.substr(0, end)) + std::string(address.substr(end));
}

bool Device::IsStoreLink(std::string_view address) {
    const std::string link = WithPlainScheme(address);
    return link.starts_with("market://") || link.starts_with("itms-apps://");
}

bool Device::OpenLink(const std::string& link) {
    const std::string address = WithPlainScheme(link);
    auto begins = [&](std::string_view scheme) {
        return address.starts_with(scheme) && address.size() > scheme.size();
    };
    bool plain = std::none_of(address.begin(), address.end(),
                              [](unsigned char letter) { return letter <= ' ' || letter == 127; });
    if (plain && (begins("https://") || begins("http://") || begins("mailto:") || IsStoreLink(address)))
        return Open(address);
    Log::Warning("[Device] This is no link to open: {}", address.substr(0, 200));
    return false;
}

}  // namespace engine
