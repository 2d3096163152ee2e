/*
 * Describes notices: short rows for the list, and a detail that adds the content.
 */
#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "ReZazerove/Engine.h"
#include "core/reflection/Reflect.h"

namespace ReZazerove {

struct NoticeModel {
    int32_t noticeId = 0;
    std::string noticeTitle;
    int32_t noticeType = 0, status = 0, sortOrder = 0;
    std::string createTime, updateTime;
    DESCRIBE(NoticeModel, Record, noticeId, noticeTitle, noticeType, status, sortOrder, createTime, updateTime)
};

struct NoticeListModel {
    std::vector<NoticeModel> rows;
    int32_t total = 0;
    DESCRIBE(NoticeListModel, Record, rows, total)
};

// Names `NoticeModel` as its base in DESCRIBE, so it lists just its own field. A field for both
// belongs in the base.
struct NoticeDetailModel : NoticeModel {
    std::string noticeContent;
    DESCRIBE(NoticeDetailModel, NoticeModel, noticeContent)
};

}  // namespace ReZazerove
