#pragma once
#include <functional>
#include <initializer_list>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "ServerConnection/Requests/ServerRequestExecutor.h"
#include "core/formats/Json.h"

// How an operation of the game server is written down: one line that names what differs.
//
//     ServerTask<MailUpdatedModel> MailServerApi::ReadMails(std::vector<int64_t> mailIds) const {
//         return Post(endpoints->mailRead, MailIdsRequest{mailIds}).Needs(!mailIds.empty(), "mailIds 不能为空");
//     }
//
// and how it is used:
//
//     auto read = co_await hub.mail.ReadMails(ids);
//     if (!read) co_return Toast(read.errorMessage);
//     unread -= read.data->updated;
//
// An operation is a cold task: nothing happens until it is awaited or started. It ends exactly once, with an outcome.
// Awaiting it from a screen's task ends it with the screen; what must be finished is started on the application.
namespace ReZazerove {

template <class T>
using ServerTask = TaskOf<RequestResult<T>>;

// For operations whose answer holds nothing of interest; whatever it is, it is not read.
struct NoData {
    DESCRIBE(NoData, Record)
};

// The outcome of an operation whose refusal says more than a text: why, how far, how much is missing.
template <class T, class Refusal>
struct RefusableResult : RequestResult<T> {
    std::optional<Refusal> refusal;
};
template <class T, class Refusal>
using RefusableTask = TaskOf<RefusableResult<T, Refusal>>;

// A number or text in a path or query; an optional without a value is left out of a query.
class UrlValue {
public:
    UrlValue(std::integral auto number) : text(std::to_string(number)) {}
    UrlValue(std::string_view text) : text(text) {}
    UrlValue(const std::string& text) : text(text) {}
    UrlValue(const char* text) : text(text) {}
    template <class T>
    UrlValue(const std::optional<T>& value) {
        if (value) text = UrlValue(*value).text;
    }
    bool HasValue() const { return text.has_value(); }
    std::string Escaped() const;

private:
    std::optional<std::string> text;
};

// "?page_num=1&page_size=20"; empty when nothing has a value.
std::string Query(std::initializer_list<std::pair<std::string_view, UrlValue>> values);
// Fills {0}, {1} … of an endpoint. The values cannot leave their place in the path.
std::string Path(std::string_view endpoint, std::initializer_list<UrlValue> values);

// `segment` behind an endpoint, however that ends.
std::string PathBelow(std::string_view endpoint, const UrlValue& segment);
// Nothing for a blank text, for queries that leave it out.
std::optional<std::string> UnlessBlank(const std::string& text);

// A request that is written down, but not yet sent.
class ServerCall {
public:
    ServerCall(ServerRequestExecutor& executor, ServerRequestExecutor::Request request)
        : executor(&executor), request(std::move(request)) {}

    // Checks are made in this order when the task runs. The first that fails ends it with this message, and nothing is
    // sent.
    ServerCall&& Needs(bool holds, std::string_view otherwise) && {
        if (!holds && refusal.empty()) refusal = otherwise;
        return std::move(*this);
    }

    // For servers that put their members beside the data: the model is the answer as a whole.
    ServerCall&& ReadsWholeAnswer() && {
        isWhole = true;
        return std::move(*this);
    }

    const std::string& Endpoint() const { return request.endpoint; }

    // The type of the answer comes from the operation's own declaration.
    template <class T>
    operator ServerTask<T>() && {
        return Run<T>(std::move(*this));
    }

private:
    template <class T>
    static ServerTask<T> Run(ServerCall call) {
        RequestResult<T> result;
        std::optional<T> data;  // perhaps half of a broken answer, or one for a player who has left
        std::string msg;
        call.request.target = NameOf<T>();
        co_await call.Send(result, TypeOf<std::optional<T>>(), &data, msg);
        if (result) result.data = std::move(data), result.msg = std::move(msg);
        co_return result;
    }
    Task Send(ServerRequestContext& result, const ValueType& type, void* data, std::string& msg);

    ServerRequestExecutor* executor;
    ServerRequestExecutor::Request request;
    std::string refusal;
    bool isWhole = false;
};

// Operations that have something to say about their outcome before the caller sees it.
template <class T>
ServerTask<T> Then(ServerTask<T> request, std::function<void(RequestResult<T>&)> look) {
    RequestResult<T> result = co_await std::move(request);
    look(result);
    co_return result;
}
// `readRefusal` is asked only when the server has said no.
template <class T, class Refusal>
RefusableTask<T, Refusal> Refusable(ServerTask<T> request,
                                    std::optional<Refusal> (*readRefusal)(const ServerRequestContext&)) {
    RefusableResult<T, Refusal> result{co_await std::move(request)};
    if (result.fate == Fate::Refused) result.refusal = readRefusal(result);
    co_return result;
}
// The data of a refusal as a model; nothing when it is none.
template <class Refusal>
std::optional<Refusal> RefusalAs(const ServerRequestContext& context) {
    Refusal refusal;
    std::string error;
    if (!context.errorPayload.AsObject() || !ReadJson(context.errorPayload, refusal, error)) return {};
    return refusal;
}

struct GameServerEndpoints;

// Base of the domains' APIs. They hold nothing but the way to the server, so that one can be made wherever it is needed
// and may end before its tasks do.
class ServerApi {
public:
    ServerApi(ServerRequestExecutor& executor, std::shared_ptr<const GameServerEndpoints> endpoints)
        : endpoints(std::move(endpoints)), executor(&executor) {}

protected:
    ServerCall Get(std::string endpoint, std::string query = "") const;
    ServerCall Post(std::string endpoint, std::string query = "") const;  // without a body
    template <class Body>
        requires requires { Body::StaticType(); }
    ServerCall Post(std::string endpoint, const Body& body, std::string query = "") const {
        return PostJson(std::move(endpoint), WriteJson(body), std::move(query));
    }
    ServerCall PostJson(std::string endpoint, const Json& body, std::string query = "") const;

    std::shared_ptr<const GameServerEndpoints> endpoints;

private:
    ServerRequestExecutor* executor;
};

// A body of any shape: an object as it is, nothing as {}, anything else as {"payload":…}.
Json RawJsonRequestBody(const Json& payload);

}  // namespace ReZazerove
