#pragma once
#include <fmt/format.h>

#include <string_view>

#include "ReZazerove/Tools/DebugLogger.h"

// What tasks write into the trace of the server connection.
namespace MainGame::TaskTrace {

template <class... Values>
void Trace(fmt::format_string<Values...> line, Values&&... values) {
    if (ReZazerove::NewPlatformDebugLog::Enabled())
        ReZazerove::NewPlatformDebugLog::Warn(ReZazerove::NewPlatformDebugLog::CatTask,
                                              fmt::format(line, std::forward<Values>(values)...));
}

inline std::string_view StatusName(int32_t status) {  // below 0: there is no task
    constexpr std::string_view Names[] = {"进行中", "已完成待领", "已领取"};
    return status < 0 ? "无任务" : status < std::ssize(Names) ? Names[status] : "未知状态";
}

}  // namespace MainGame::TaskTrace
