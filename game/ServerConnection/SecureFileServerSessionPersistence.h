#pragma once
#include <future>
#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "ServerConnection/ServerSessionState.h"

namespace engine {
class Files;
}

namespace ReZazerove {

class ILocalStorage;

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
// Making keys takes as long as a few frames. A worker makes those of the next write ahead, so that only a read waits.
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
};

// Keeps what the next start needs to log in by itself: the refresh token, its end, phone number and nickname.
class SecureFileServerSessionPersistence final : public IServerSessionPersistence {
public:
    // `older` held the session as plain text in earlier versions; what it has moves into the encrypted file.
    SecureFileServerSessionPersistence(Files& files, DeviceIdentity device, ILocalStorage* older = nullptr);

    static constexpr std::string_view Folder = "ReZazerove/SecureSession";
    std::string_view Name() const override { return "SecureFileServerSessionPersistence"; }
    std::optional<ServerSessionState> TryLoad(std::string_view key) override;
    void Save(std::string_view key, const ServerSessionState& session) override;
    void Clear(std::string_view key) override;

private:
    SealedFile& FileOf(std::string_view key);
    bool TrySave(std::string_view key, const ServerSessionState& session);
    std::optional<ServerSessionState> TryLoadFromLegacy(std::string_view key);
    void ClearLegacy(std::string_view key);

    Files& files;
    DeviceIdentity device;
    ILocalStorage* older;
    std::map<std::string, SealedFile, std::less<>> sealed;
};

}  // namespace ReZazerove
