#pragma once
#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "ServerConnection/Session/SealedFile.h"
#include "ServerConnection/Session/ServerSessionState.h"

namespace ReZazerove {

class ILocalStorage;

// Keeps what the next start needs to log in by itself: the refresh token, its end, phone number and nickname.
class SecureFileServerSessionPersistence final : public IServerSessionPersistence {
public:
    // `older` held the session as plain text in earlier versions; what it has moves into the encrypted file.
    SecureFileServerSessionPersistence(Files& files, DeviceIdentity device, ILocalStorage* older = nullptr);

    static constexpr std::string_view Folder = "ReZazerove/SecureSession";
    std::string_view Name() const override { return "SecureFileServerSessionPersistence"; }
    std::optional<ServerSessionState> TryLoad(std::string_view key) override;
    bool Save(std::string_view key, const ServerSessionState& session) override;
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
