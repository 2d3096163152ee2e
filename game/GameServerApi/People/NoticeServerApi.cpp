/*
 * Builds the requests for a filtered page of notices and for a single notice by its id.
 */
#include "GameServerApi/People/NoticeServerApi.h"

#include "GameServerApi/GameServerEndpoints.h"

namespace ReZazerove {

ServerTask<NoticeListModel> NoticeServerApi::GetNoticeList(std::optional<int32_t> noticeType,
                                                           std::optional<int32_t> pageNum,
                                                           std::optional<int32_t> pageSize) const {
    return Get(endpoints->noticeList,
               Query({{"noticeType", noticeType}, {"pageNum", pageNum}, {"pageSize", pageSize}}));
}

ServerTask<NoticeDetailModel> NoticeServerApi::GetNoticeDetail(int32_t noticeId) const {
    // The id becomes part of the path, and Needs ties the request to an id above zero, so 0 counts
    // as invalid.
    return Get(Path(endpoints->noticeDetail, {noticeId})).Needs(noticeId > 0, "noticeId 无效");
}

}  // namespace ReZazerove
