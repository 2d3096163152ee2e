#pragma once
#include "GameServerApi/People/NoticeModels.h"
#include "ServerConnection/Requests/ServerApi.h"

namespace ReZazerove {

// Notices of the operators. Players read them as pages: GameServerEndpoints::noticePage.
class NoticeServerApi : public ServerApi {
public:
    using ServerApi::ServerApi;

    ServerTask<NoticeListModel> GetNoticeList(std::optional<int32_t> noticeType, std::optional<int32_t> pageNum,
                                              std::optional<int32_t> pageSize) const;
    ServerTask<NoticeDetailModel> GetNoticeDetail(int32_t noticeId) const;
};

}  // namespace ReZazerove
