/*
 * Stores sessions in one sealed file per key, reduced to the fields that the next login needs.
 * TryLoad prefers the sealed file and turns to the older plain storage only when there is none;
 * what it finds there is sealed and then removed. Save and Clear report failures in the log. A
 * session without a refresh token is not worth keeping, so saving it amounts to a Clear.
 */
#include "ServerConnection/Session/SecureFileServerSessionPersistence.h"

#include "ReZazerove/Storage/LocalStorage.h"
#include "core/Log.h"
#include "core/formats/Json.h"
#include "core/formats/Unicode.h"
#include "crypto/Crypto.h"

namespace ReZazerove {
namespace {

// Part of both the file name and the keys: with another text, the files written so far are neither
// found nor readable.
constexpr std::string_view Purpose = "ReZazerove.ServerSession.SecureFile.v1";

}  // namespace

SecureFileServerSessionPersistence::SecureFileServerSessionPersistence(Files& files, DeviceIdentity device,
                                                                       ILocalStorage* older)
    : files(files), device(std::move(device)), older(older) {}

// The name is a hash, so a key may hold characters that a file name cannot. The SealedFile stays
// in the map, because its prepared keys and remembered text would be lost with it.
SealedFile& SecureFileServerSessionPersistence::FileOf(std::string_view key) {
    std::string purpose = std::string(Purpose) + "|" + std::string(key);
    std::string name = std::string(Folder) + "/" + crypto::Hex(crypto::Sha256(purpose)) + ".session";
    return sealed.try_emplace(std::string(key), files, std::move(name), std::move(purpose), device).first->second;
}

std::optional<ServerSessionState> SecureFileServerSessionPersistence::TryLoad(std::string_view key) {
    SealedFile& file = FileOf(key);
    // Once a sealed file exists the older storage is not asked, even if the file turns out to be
    // unreadable.
    if (!file.Exists()) return TryLoadFromLegacy(key);
    bool isBroken = false;
    std::optional<std::string> text = file.Read(&isBroken);
    ServerSessionState session;
    std::string problem;
    // A text that was unsealed but is no session counts as broken too. A file sealed under other
    // keys gives no text and no warning; the player just logs in again.
    isBroken = isBroken || (text && !ReadJsonText(*text, session, problem));
    if (isBroken) Log::Warning("读取安全 SessionState 失败，将重新走登录流程");
    if (session.IsEmpty()) return std::nullopt;
    session.rawPayloadJson.clear();
    return session;
}

bool SecureFileServerSessionPersistence::TrySave(std::string_view key, const ServerSessionState& session) {
    // Clear also removes an older plain entry, so no former login comes back at the next start.
    if (session.refreshToken.empty()) {
        Clear(key);
        return true;
    }
    // Access token and user id are left out, so a loaded session needs a refresh before it can be
    // used.
    ServerSessionState kept{.refreshToken = session.refreshToken,
                            .refreshExpireAt = session.refreshExpireAt,
                            .phone = session.phone,
                            .nickname = session.nickname};
    return FileOf(key).Write(WriteJson(kept).Print());
}

bool SecureFileServerSessionPersistence::Save(std::string_view key, const ServerSessionState& session) {
    const bool isSaved = TrySave(key, session);
    if (!isSaved) Log::Warning("保存安全 SessionState 失败");
    return isSaved;
}

void SecureFileServerSessionPersistence::Clear(std::string_view key) {
    if (!FileOf(key).Delete()) Log::Warning("清理安全 SessionState 失败");
    ClearLegacy(key);
}

std::optional<ServerSessionState> SecureFileServerSessionPersistence::TryLoadFromLegacy(std::string_view key) {
    if (!older) return std::nullopt;
    std::shared_ptr<Json> entry = older->GetData<Json>(key, std::make_shared<Json>(), StorageSpace::LocalData);
    // An entry without a value is treated like none, and there is nothing to clean up.
    if (!entry || !entry->HasValue()) return std::nullopt;
    ServerSessionState session;
    std::string problem;
    // The very first versions kept another record here, which never had a refresh token.
    if (!ReadJson(*entry, session, problem) || IsBlank(session.refreshToken)) {
        // Removed although it cannot be used, since it may still hold an access token in plain
        // text.
        ClearLegacy(key);
        Log::Info("旧版本地登录态不含 refreshToken，已清理旧持久化数据");
        return std::nullopt;
    }
    // The plain entry goes only after the sealed one is written. If that fails it stays, and the
    // next load without a sealed file tries again; the session is returned either way.
    if (TrySave(key, session)) {
        ClearLegacy(key);
        Log::Info("已将旧版本地 SessionState 迁移到安全存储");
    }
    return session;
}

void SecureFileServerSessionPersistence::ClearLegacy(std::string_view key) {
    if (!older) return;
    // Saving null takes the place of a removal.
    older->SaveData<Json>(key, nullptr, StorageSpace::LocalData);
}

}  // namespace ReZazerove
