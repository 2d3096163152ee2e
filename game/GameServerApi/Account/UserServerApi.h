#pragma once
#include "GameServerApi/Account/UserModels.h"
#include "GameServerApi/Career/TaskModels.h"
#include "ServerConnection/Requests/ServerApi.h"

namespace ReZazerove {

// The player's own account.
class UserServerApi : public ServerApi {
public:
    using ServerApi::ServerApi;

    // ---- Who the player is ----
    ServerTask<PlayerProfileModel> GetProfile() const;
    ServerTask<std::vector<IdentityConfigEntry>> GetIdentityConfig(std::optional<int32_t> gender = {}) const;
    ServerTask<NoData> SetIdentity(std::optional<std::string> identityCode) const;
    ServerTask<NoData> SetNickname(const std::string& nickname) const;
    ServerTask<NoData> SetPlayerLanguage(const std::string& language) const;  // the server's code: "zh"
    // The game forgets the player before this ends, also when the server did not hear it. The login itself stays
    // stored.
    ServerTask<NoData> Logout() const;

    // ---- How far the player is ----
    ServerTask<NoData> UpdateTutorial(int32_t tutorialCompleted, Json tutorialPoints = {}) const;
    ServerTask<GuideReportResultModel> ReportGuide(const std::string& guideId) const;
    ServerTask<std::vector<GameTaskItemModel>> ReportStoryNode(const std::string& node) const;
    ServerTask<NoData> SaveArchive(const std::string& label = "") const;
    ServerTask<NoData> RestoreArchive(std::optional<int32_t> archiveId = {}) const;

    // ---- Ranks and announcements ----
    ServerTask<std::vector<VipLevelModel>> GetVipLevels() const;
    ServerTask<VipCalculateResult> CalculateVip(int64_t score) const;
    ServerTask<NoData> NotifyVipLogin() const;
    ServerTask<int32_t> NotifyGodLogin() const;  // how many were told
    ServerTask<NoData> SendSystemNotice(const std::string& title, const std::string& content,
                                        std::optional<std::string> noticeType = {},
                                        std::optional<int32_t> priority = {}) const;
    ServerTask<NoData> BroadcastEvent(const std::string& eventType, const Json& eventData) const;
};

}  // namespace ReZazerove
