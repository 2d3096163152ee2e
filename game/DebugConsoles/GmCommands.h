#pragma once
#include <functional>
#include <string>

#include "core/Task.h"

namespace DebugConsoles {

struct GmUsage {
    static constexpr const char *Task = "用法：task_advance <任务编码>，如 task_advance main_0005",
                                *StageClear = "用法：stage_clear <sceneId> <level>，如 stage_clear 5 10",
                                *Management = "用法：management_level <level>，如 management_level 100",
                                *Unlock = "用法：stage_unlock <level>，如 stage_unlock 3";
};

// Runs one line of the GM console, such as "stage_clear 5 10". Whatever comes of it is printed, and nothing is thrown.
engine::Task RunGmCommand(std::string line, std::function<void(const std::string&)> print);

}  // namespace DebugConsoles
