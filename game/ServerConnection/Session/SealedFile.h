#pragma once
#include <future>
#include <optional>
#include <string>
#include <string_view>

#include "ReZazerove/Engine.h"

namespace engine {
class Files;
}

namespace ReZazerove {

// What ties a secret file to one installation on one phone.
struct DeviceIdentity {
    std::string applicationId;
    std::string companyName;
    std::string productName;
    std::string deviceId;  // the model when the phone tells no id
};

// One encrypted text in one file: AES-256 under keys that are derived from the device, with a seal over all of it.
// Copied to another phone, or changed, it reads as nothing.
//
// Making keys takes as long as a few frames. A worker makes those of the next write ahead, and what was read or written
// last is remembered while the file holds it, so that only the first read waits.
class SealedFile {
public:
    // `purpose` names what the file is for; it is part of the keys.
    SealedFile(Files& files, std::string name, std::string purpose, DeviceIdentity device);

    // Nothing without a file or with one that was not sealed here. `isBroken` tells a file that is no sealed one at
    // all.
    std::optional<std::string> Read(bool* isBroken = nullptr);
    bool Write(std::string_view text);
    bool Delete();
    bool Exists() const;

private:
    struct Keys {
        std::string salt, encryption, seal;
        static Keys Derive(const std::string& keyMaterial, std::string salt);
    };
    void PrepareKeys();

    Files& files;
    std::string name;
    std::string keyMaterial;
    std::future<Keys> nextKeys;
    std::string lastContent, lastText;  // the file as it was, and what it says
};

}  // namespace ReZazerove
