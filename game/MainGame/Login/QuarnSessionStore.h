#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "MainGame/Login/QuarnServerEndpoints.h"
#include "ServerConnection/Session/SealedFile.h"

namespace MainGame {

// What is known of a login: one that waits for its approval, or one that has its tokens.
struct QuarnSessionSnapshot {
    std::string phone, sessionId, status;
    std::string pendingExpireAt;  // a date without a zone is local time
    std::string accessToken, refreshToken, userId, accessExpireAt, refreshExpireAt, nickname;
    int32_t playerId = 0, starLevel = 0;
    std::string subId, masterId;
    int32_t isBinded = 0;
    std::vector<std::string> roles;
    std::string rank;
    int32_t identityId = 0;
    std::string lifeExpireAt;

    bool HasApprovedTokens() const;
    bool HasPendingSession() const;
    bool IsPendingExpired() const;  // also without a readable date
    bool HasRefreshSession() const;

    DESCRIBE(QuarnSessionSnapshot, Record, phone, sessionId, status, pendingExpireAt, accessToken, refreshToken, userId,
             accessExpireAt, refreshExpireAt, nickname, playerId, starLevel, subId, masterId, isBinded, roles, rank,
             identityId, lifeExpireAt)
};

// What the login itself keeps between runs: the session that waits for its approval and the number that was typed last.
// Each lies in an encrypted file of this installation; a damaged or foreign one counts as none and is not deleted.
class QuarnSessionStore {
public:
    static constexpr std::string_view Folder = "MainGame/Quarn";

    // The two files are named `storagePathOverride` with ".session" and ".lastinput" behind it, if it is given.
    explicit QuarnSessionStore(std::string_view storagePathOverride = {});

    std::optional<QuarnSessionSnapshot> TryLoad();
    std::optional<QuarnSessionSnapshot> TryLoadPending();
    void SavePending(const QuarnLoginSessionResponse& answer, std::string_view phone);
    // Keeps phone, refresh token, its end and the nickname; the rest never reaches the file.
    void SaveApproved(const QuarnSessionSnapshot& snapshot);
    void ClearPending();
    void Clear();

    std::optional<std::string> TryLoadLastInputPhone();
    void SaveLastInputPhone(std::string_view phone);
    bool ClearLastInputPhone();  // there was one

private:
    void Save(const QuarnSessionSnapshot& snapshot);
    std::optional<SealedFile> session, lastInput;  // none: nothing outlives the run
};

// Forgets every trace of a login on this device.
struct QuarnLoginCacheCleaner {
    // How many of the two sides were cleared: the game's store and the framework's session.
    static int ClearLoginCache();
};

}  // namespace MainGame
