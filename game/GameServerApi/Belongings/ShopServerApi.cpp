/*
 * Lists the shop's goods and buys them. A purchase is read in two stages: ReadPurchase opens the
 * whole answer and makes it a result, a refusal or an unknown outcome, and BuildBizError then
 * gives the reason of a refusal from the context that ReadPurchase filled. The two depend on each
 * other through `bizRejected` and `errorPayload`.
 */
#include "GameServerApi/Belongings/ShopServerApi.h"

#include <algorithm>

#include "GameServerApi/GameServerEndpoints.h"
#include "core/Log.h"

namespace ReZazerove {
namespace {

// The shop's answers mix numbers and texts, so they are read with good will.
PurchaseResultModel BuildResult(const Json& data) {
    // A missing number becomes 0 and a missing text empty; a JsonError is left to ReadPurchase.
    auto number = [&](std::string_view key) { return data[key].To<int32_t>().value_or(0); };
    auto text = [&](std::string_view key) { return data[key].To<std::string>().value_or(""); };
    // Keeps a missing count apart from 0. Reading a double also takes fractions, and the cast cuts
    // them: 2.7 becomes 2.
    auto count = [&](std::string_view key) -> std::optional<int32_t> {
        auto value = data[key].To<double>();
        if (!value) return {};
        // Casting a double outside the range of int32_t is undefined behaviour, so it is clamped
        // first: 5000000000 becomes 2147483647.
        return static_cast<int32_t>(std::clamp(*value, -2147483648.0, 2147483647.0));
    };
    return {.playerId = number("playerId"),
            .shopId = number("shopId"),
            .itemId = number("itemId"),
            .quantity = number("quantity"),
            .itemCode = text("itemCode"),
            .currencyType = text("currencyType"),
            .payType = text("payType"),
            .exchangeItemCode = text("exchangeItemCode"),
            .costAmount = data["costAmount"].To<double>().value_or(0),
            .balanceAfter = data["balanceAfter"].To<double>(),
            .dailyPurchasedCount = count("dailyPurchasedCount"),
            .dailyRemainingCount = count("dailyRemainingCount"),
            .monthlyPurchasedCount = count("monthlyPurchasedCount"),
            .monthlyRemainingCount = count("monthlyRemainingCount"),
            .totalPurchasedCount = count("totalPurchasedCount"),
            .totalRemainingCount = count("totalRemainingCount"),
            .nextAvailableTime = text("nextAvailableTime"),
            .cooldownRemainingSeconds = number("cooldownRemainingSeconds")};
}

std::optional<PurchaseBizError> BuildBizError(const ServerRequestContext& context) {
    // Other failures, such as a lost connection, are no refusal and give none.
    if (!context.bizRejected && !context.isValidationError) return {};
    const Json& data = context.errorPayload;
    PurchaseBizError error{.msg = context.errorMessage};
    // Fields are read in this order, and a throw keeps those before it: if "required" cannot be
    // read, `reason` stays and the rest keep their defaults.
    try {
        error.reason = data["reason"].To<std::string>().value_or("");
        error.required = data["required"].To<int32_t>().value_or(0);
        error.hold = data["hold"].To<int32_t>().value_or(0);
        // This key has underscores, unlike "exchangeItemCode" in a successful answer.
        error.exchangeItemCode = data["exchange_item_code"].To<std::string>().value_or("");
    } catch (const JsonError&) {
        // What could be read is enough to show the refusal.
    }
    return error;
}

// `request` gives the whole answer: "success": false is a refusal here, also where other operations go by the code
// alone.
ServerTask<PurchaseResultModel> ReadPurchase(ServerTask<Json> request) {
    RequestResult<Json> answer = co_await std::move(request);
    // Starts with the outcome of the request and no data, so a failed request can be returned as
    // it is.
    RequestResult<PurchaseResultModel> result{ServerRequestContext(answer)};
    if (!answer) co_return result;
    // Needs the whole envelope in `data`, which is why Purchase asks for ReadsWholeAnswer.
    const ApiEnvelopeCodec::Envelope envelope = ApiEnvelopeCodec::Parse(*answer.data);
    if (envelope.ExplicitRejected()) {
        result.Fail(ServerErrorCode::Failure, envelope.msg, Fate::Refused);
        // Without this flag BuildBizError could take the failure for an ordinary one and give no
        // reason.
        result.bizRejected = true;
        // BuildBizError reads the reason and amounts from here.
        result.errorPayload = envelope.data;
        result.serviceMessage = envelope.serviceMessage;
        co_return result;
    }
    try {
        // An answer without data stays a success with empty `data`.
        if (envelope.data.Exists()) result.data = BuildResult(envelope.data);
    } catch (const JsonError& error) {
        Log::Warning("[ShopServerApi] 购买失败响应载荷解析异常（将按失败路径上报）: {}", error.what());
        result.Fail(ServerErrorCode::NetworkError, error.what(), Fate::Unknown);  // bought, but nobody can say what
    }
    co_return result;
}

}  // namespace

ServerTask<std::vector<ShopItemModel>> ShopServerApi::GetShopItems() const {
    return Get(endpoints->shopItems);
}

RefusableTask<PurchaseResultModel, PurchaseBizError> ShopServerApi::Purchase(const std::string& itemCode,
                                                                             int32_t quantity) const {
    // The request body is not checked here, so the judgement on code and quantity comes with the
    // answer.
    return Refusable<PurchaseResultModel>(
        ReadPurchase(Post(endpoints->shopPurchase, PurchaseRequest{itemCode, quantity}).ReadsWholeAnswer()),
        BuildBizError);
}

}  // namespace ReZazerove
