#pragma once
#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

// Keys for those who poll, by the name that stands on them: "A", "F9", "Left", "Space". "Back" is the phone's own key
// and Escape.
class Keys {
public:
    bool Held(std::string_view key) const { return Has(held, key); }
    bool Pressed(std::string_view key) const { return Has(pressed, key); }  // went down in this frame

    // From the device.
    void Press(std::string_view key) {
        if (Held(key)) return;
        held.emplace_back(key);
        pressed.emplace_back(key);
    }
    void Release(std::string_view key) { std::erase(held, key); }
    void ReleaseAll() { held.clear(); }
    void EndFrame() { pressed.clear(); }

private:
    static bool Has(const std::vector<std::string>& list, std::string_view key) {
        return std::find(list.begin(), list.end(), key) != list.end();
    }
    std::vector<std::string> held, pressed;
};

}  // namespace engine
