/*
 * Sends the shop's commands to the server and hands back tasks for their typed answers. Selling,
 * generating, unlocking, claiming and the status return the base class's request as it is. The
 * level-up and the expansion ask for the whole answer and run it through LevelStep, where the
 * server's own success flag decides whether the caller sees data or a failure.
 */
#include "DessertShop/DessertShopServerApi.h"

#include "ReZazerove/ServiceContainer.h"
#include "ServerConnection/ServerBridgeRoot.h"
#include "core/formats/Unicode.h"

namespace DessertShop {

namespace {

using Api = DessertShopServerApi;

// The answer to a level-up or an expansion, as a whole: its "success" counts even where the connection is lenient.
template <class T>
struct DessertRequestResult {
    int32_t code = 0;
    bool success = true;
    std::optional<T> data;
    DESCRIBE(DessertRequestResult, Record, code, success, data)
};

// The name in what is a view that is read after the wait, so its text must outlive the coroutine;
// both callers pass literals.
template <class T>
ServerTask<T> LevelStep(ServerTask<DessertRequestResult<T>> request, std::string_view what) {
    const RequestResult<DessertRequestResult<T>> answer = co_await std::move(request);
    RequestResult<T> result{answer};
    if (!answer) {
        Log::Warning("[DessertShop] {}失败 <- bizCode={}, errorCode={}, msg={}, payload={}", what, answer.bizCode,
                     EnumName(answer.errorCode), answer.errorMessage, answer.errorPayload.Print());
        co_return result;
    }
    // An answer without data becomes a default envelope, whose success is true: the step then
    // counts as done, and result.data stays empty.
    const DessertRequestResult<T> envelope = answer.data.value_or(DessertRequestResult<T>());
    const T levels = envelope.data.value_or(T());
    Log::Info("[DessertShop] {}响应 <- code={}, success={}, msg={}, previousLevel={}, currentLevel={}", what,
              envelope.code, envelope.success, answer.msg, levels.previousLevel, levels.currentLevel);
    // The flag alone decides, while code is just logged: code=7 with success=true passes, code=0
    // with success=false becomes a failure marked Refused.
    if (envelope.success)
        result.data = envelope.data;
    else
        result.Fail(ServerErrorCode::Failure, answer.msg, Fate::Refused);
    co_return result;
}

}  // namespace

Api Api::CreateFromContainer() {
    return Api(ServerBridgeRoot::Registered().executor);
}

ServerTask<ManagementStatusModel> Api::GetManagementStatus() const {
    return Get(EndpointStatus);
}

ServerTask<SellResult> Api::SellProduct(const std::string& toolCode, int32_t quantity) const {
    return Post(EndpointSell, SellRequest{toolCode, quantity});
}

ServerTask<GenerateToolResult> Api::GenerateTool(const std::string& toolCode) const {
    return Post(EndpointToolGenerate, GenerateToolRequest{toolCode}).Needs(!IsBlank(toolCode), "toolCode 不能为空");
}

ServerTask<ManagementUpgradeLevelResult> Api::UpgradeLevel() const {
    return LevelStep<ManagementUpgradeLevelResult>(Post(EndpointUpgradeLevel).ReadsWholeAnswer(), "升级");
}

ServerTask<ManagementExpandResult> Api::Expand() const {
    Log::Info("[DessertShop] 拓展请求 -> POST /shop/management/expand（接口无参，body=空）");
    return LevelStep<ManagementExpandResult>(Post(EndpointExpand).ReadsWholeAnswer(), "拓展");
}

ServerTask<ManagementUnlockResult> Api::UnlockScene() const {
    return Post(EndpointUnlock);
}

ServerTask<ManagementClaimRewardResult> Api::ClaimReward(const std::string& category, int32_t level) const {
    return Post(EndpointClaimReward, ClaimRewardRequest{category, level});
}

}  // namespace DessertShop
