/*
 * Keeps the login's state between runs in two sealed files, one for the session and one for the
 * phone typed last. A login first saves a pending snapshot; once approved, a reduced one with the
 * refresh token takes its place in the same file. Loading turns a missing or unreadable file into
 * no value, and failed writes or deletions are logged, not thrown. The cleaner at the end wipes
 * these files together with the framework's own session.
 */
#include "MainGame/Login/QuarnSessionStore.h"

#include "ReZazerove/ServiceContainer.h"
#include "ServerConnection/ServerBridgeRoot.h"
#include "ServerConnection/Session/Installation.h"
#include "ServerConnection/Session/SecureFileServerSessionPersistence.h"
#include "core/Log.h"
#include "core/Now.h"
#include "core/formats/Time.h"
#include "core/formats/Unicode.h"
#include "crypto/Crypto.h"

namespace MainGame {
namespace {

constexpr std::string_view Purpose = "MainGame.Quarn.Session.v1";
constexpr std::string_view LastInputPhonePurpose = "MainGame.Quarn.LastInputPhone.v1";

void Open(std::optional<SealedFile>& file, std::string_view purpose, std::string_view path, std::string_view suffix) {
    // Without file storage the optional stays empty. Every method of the store tests for that, so
    // loads then find nothing and saves do nothing.
    const Installation& installation = Installation::Current();
    if (!installation.files) return;
    std::string name(path);
    // The default name is the hash of the purpose, which already differs between the two files.
    // With a path given, both share that name and only the suffix keeps them apart.
    if (IsBlank(name)) name = std::string(QuarnSessionStore::Folder) + "/" + crypto::Hex(crypto::Sha256(purpose));
    // The purpose goes into the sealed file along with the installation's identity, so changing
    // its text affects files that were written before.
    file.emplace(*installation.files, name + std::string(suffix), std::string(purpose), installation.identity);
}

}  // namespace

bool QuarnSessionSnapshot::HasApprovedTokens() const {
    return !IsBlank(accessToken) && !IsBlank(refreshToken);
}
bool QuarnSessionSnapshot::HasPendingSession() const {
    // Tokens outrank a session id: a snapshot that holds both counts as approved, not as waiting.
    return !HasApprovedTokens() && !IsBlank(sessionId);
}
bool QuarnSessionSnapshot::HasRefreshSession() const {
    return !IsBlank(refreshToken);
}

bool QuarnSessionSnapshot::IsPendingExpired() const {
    if (!HasPendingSession()) return false;
    const std::optional<int64_t> end = ParseInstant(pendingExpireAt, TimeZone::Local);
    // A missing or unreadable date counts as expired, so a session without a known end is not
    // waited for. An end exactly equal to the present moment is still valid.
    return !end || *end < UtcNow();
}

QuarnSessionStore::QuarnSessionStore(std::string_view storagePathOverride) {
    Open(session, Purpose, storagePathOverride, ".session");
    Open(lastInput, LastInputPhonePurpose, storagePathOverride, ".lastinput");
}

std::optional<QuarnSessionSnapshot> QuarnSessionStore::TryLoad() {
    bool isBroken = false;
    // No file gives no text and leaves isBroken false, which is the silent, normal case. Only a
    // file that can't be opened or parsed reaches the warning below.
    const std::optional<std::string> text = session ? session->Read(&isBroken) : std::nullopt;
    QuarnSessionSnapshot snapshot;
    std::string problem;
    if (isBroken || (text && !ReadJsonText(*text, snapshot, problem))) {
        Log::Warning("读取 Quarn 会话仓库失败，将重新走登录流程");
        return std::nullopt;
    }
    return text ? std::optional(snapshot) : std::nullopt;
}

std::optional<QuarnSessionSnapshot> QuarnSessionStore::TryLoadPending() {
    std::optional<QuarnSessionSnapshot> snapshot = TryLoad();
    return snapshot && snapshot->HasPendingSession() ? snapshot : std::nullopt;
}

void QuarnSessionStore::Save(const QuarnSessionSnapshot& snapshot) {
    if (session && !session->Write(WriteJson(snapshot).Print())) Log::Warning("保存 Quarn 会话仓库失败");
}

void QuarnSessionStore::SavePending(const QuarnLoginSessionResponse& answer, std::string_view phone) {
    // Without an id nothing could be polled later, so whatever was stored before stays in place.
    if (IsBlank(answer.sessionId)) return;
    // The snapshot is written whole: a refresh token from an earlier login is gone from the file
    // after this.
    Save({.phone = std::string(phone),
          .sessionId = answer.sessionId,
          .status = answer.status,
          .pendingExpireAt = answer.expiresAt});
}

void QuarnSessionStore::SaveApproved(const QuarnSessionSnapshot& snapshot) {
    // Starts from an empty snapshot, so the access token and session id are left behind. What
    // TryLoad returns afterwards is neither approved nor pending; only HasRefreshSession holds for
    // it.
    QuarnSessionSnapshot kept;
    kept.phone = snapshot.phone;
    kept.refreshToken = snapshot.refreshToken;
    kept.refreshExpireAt = snapshot.refreshExpireAt;
    kept.nickname = snapshot.nickname;
    Save(kept);
}

void QuarnSessionStore::ClearPending() {
    // Both kinds of snapshot share one file, so this looks first and leaves an approved one alone.
    if (TryLoadPending()) Clear();
}

void QuarnSessionStore::Clear() {
    if (session && !session->Delete()) Log::Warning("清理 Quarn 会话仓库失败");
}

std::optional<std::string> QuarnSessionStore::TryLoadLastInputPhone() {
    bool isBroken = false;
    std::optional<std::string> phone = lastInput ? lastInput->Read(&isBroken) : std::nullopt;
    if (isBroken) Log::Warning("读取最近输入账号失败，本次不预填");
    return phone && !IsBlank(*phone) ? phone : std::nullopt;
}

void QuarnSessionStore::SaveLastInputPhone(std::string_view phone) {
    // A blank phone doesn't overwrite the one remembered earlier.
    if (!IsBlank(phone) && lastInput && !lastInput->Write(phone)) Log::Warning("保存最近输入账号失败");
}

bool QuarnSessionStore::ClearLastInputPhone() {
    // False stands both for no record and for a deletion that failed; only the latter logs a
    // warning.
    if (!lastInput || !lastInput->Exists()) return false;
    if (lastInput->Delete()) return true;
    Log::Warning("清理最近输入账号失败");
    return false;
}

int QuarnLoginCacheCleaner::ClearLoginCache() {
    Installation& installation = Installation::Current();
    const auto deleteFolder = [&](std::string_view folder, std::string_view what) {
        if (!installation.files) return true;
        const bool deleted = installation.files->Delete(folder);
        if (deleted)
            Log::Info("[QuarnLoginCacheCleaner] 已删除{} 目录：{}", what, folder);
        else
            Log::Error("[QuarnLoginCacheCleaner] 删除{} 目录失败：{}", what, folder);
        return deleted;
    };

    QuarnSessionStore store;
    store.Clear();
    // Has to come before the folder is deleted, or the record would already be gone and the log
    // would report that none existed.
    const bool hadLastInput = store.ClearLastInputPhone();
    Log::Info("[QuarnLoginCacheCleaner] 已通过 QuarnSessionStore 清理业务侧会话仓库；最近输入账号记录{}。",
              hadLastInput ? "已删除" : "不存在");
    // Each deletion adds 0 or 1: if the first succeeds and the second fails, the result is 1.
    int cleared = deleteFolder(QuarnSessionStore::Folder, "业务侧 Quarn");

    if (auto* bridge = ServiceContainer::Find<ServerBridgeRoot>()) {
        // Deleting the folder alone would leave the running connection with its session in memory.
        bridge->session.ClearSession();
        Log::Info("[QuarnLoginCacheCleaner] 已调用 ServerSessionService.ClearSession 清理框架侧会话（含内存态）。");
    }
    cleared += deleteFolder(SecureFileServerSessionPersistence::Folder, "框架侧 SecureSession");
    Log::Info("[QuarnLoginCacheCleaner] 已清除登录缓存，命中 {} 处持久化目标。", cleared);
    return cleared;
}

}  // namespace MainGame
