/*
 * Sends a score to the leaderboard server and reads a ranking back, logging how each went. Both
 * requests pass through Then, whose callback looks at the result before the caller gets it.
 * Reading can also raise an event with the player's own entry, so listeners learn of it without
 * holding the task.
 */
#include "ServerSamples/RankServerApi.h"

#include "ReZazerove/EventCenter.h"
#include "core/Log.h"
#include "core/formats/Json.h"

namespace ReZazerove::ServerSamples {

template <class T>
static std::string Listed(const T& record) {
    return fmt::format("{}:\n{}", T::StaticType().name, WriteJson(record).Print());
}
std::string RankResult_item::ToString() const {
    return Listed(*this);
}
std::string RankResult_self::ToString() const {
    return Listed(*this);
}
std::string RankRequestResult::ToString() const {
    return Listed(*this);
}

// Blank places are left out of the query rather than sent empty: with the defaults and the zone
// "default" it reads rank_type=default&page_num=1&page_size=10.
std::string GetRankQuery::ToRequestQuery() const {
    return Query({{"rank_type", rank_type},
                  {"page_num", page_num},
                  {"page_size", page_size},
                  {"country", UnlessBlank(country)},
                  {"prov", UnlessBlank(prov)},
                  {"city", UnlessBlank(city)}});
}

ServerTask<NoData> RankServerApi::UpdateRankToServer(int32_t score, const std::string& zoneid) const {
    // The zone travels as rank_type and the score as rank_num; the two ids stay at 0.
    return Then<NoData>(Post(paths.SetUserRankData, SetRankParameter{.rank_type = zoneid, .rank_num = score}),
                        [](const auto& result) {
                            if (result) return Log::Info("提交分数成功");
                            Log::Error("提交分数失败");
                        });
}

ServerTask<RankRequestResult> RankServerApi::GetRankFromServer(const std::string& zoneid) const {
    // The rows lie beside "data" in the answer, so the record has to be read from the whole of it.
    return Then<RankRequestResult>(Get(paths.GetAllRankData, GetRankQuery{zoneid}.ToRequestQuery()).ReadsWholeAnswer(),
                                   [](auto& result) {
                                       // An answer without data is treated like a failed one, and
                                       // leaving here keeps the lines below from reading an empty
                                       // optional.
                                       if (!result || !result.data) {
                                           result.errorMessage = "获取排行榜数据失败";
                                           return;
                                       }
                                       if (result.data->rows.empty()) Log::Info("排行榜数据为空");
                                       // Empty rows do not end the callback: the player's own
                                       // entry is judged by itself, so a rank_num of 9 raises the
                                       // event and 0 does not.
                                       if (result.data->data.rank_num != 0)
                                           EventCenter::Trigger(MyEventType::GetPlayerInfoSuccess, result.data->data);
                                   });
}

}  // namespace ReZazerove::ServerSamples
