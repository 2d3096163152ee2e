#pragma once
#include <cstdint>
#include <optional>
#include <string>

#include "ServerConnection/Requests/HTTPManager.h"
#include "core/reflection/Reflect.h"

namespace ReZazerove {

enum class ServerErrorCode : int32_t {
    Unknown,   // no outcome yet
    Success,   // accepted, and the answer was understood
    BadToken,  // no login, or the server refused it
    Failure,
    Banned,
    NetworkError,  // no usable answer
    Timeout,
    ValidationError,  // the parameters were refused
};
DESCRIBE_ENUM(ServerErrorCode, Unknown, Success, BadToken, Failure, Banned, NetworkError, Timeout, ValidationError)

// How one call to the server ended.
struct ServerRequestContext {
    std::string errorMessage;  // "Success", or a text for the player
    ServerErrorCode errorCode = ServerErrorCode::Unknown;
    Fate fate = Fate::NotSent;
    int32_t bizCode = 0;       // the "code" of a refusal
    Json errorPayload;         // the "data" of a refusal, when it is an object
    bool bizRejected = false;  // the server said "success": false
    bool isValidationError = false;
    std::string traceId;
    ServiceMessage serviceMessage;

    bool IsSuccess() const { return errorCode == ServerErrorCode::Success; }
    bool IsBadToken() const { return errorCode == ServerErrorCode::BadToken; }
    const std::string& MessageCode() const { return serviceMessage.messageCode; }

    // The server may have acted although no answer says so. What was spent or claimed is repeated with the same event
    // id; without one, read the state again before the player may repeat it.
    bool IsUnknownOutcome() const { return fate == Fate::Unknown; }
    // The server has said yes or no. Otherwise an earlier try of the same request is as open as before.
    bool IsDecided() const { return fate == Fate::Done || fate == Fate::Refused; }

    void Succeed();
    void Fail(ServerErrorCode code, std::string message, Fate fate);
    // A ban is also raised as the framework's event `Message`.
    void HandleError(const HttpError& error);
};

// The outcome of an operation, and what the server sent with it.
//
//     auto mails = co_await hub.mail.GetMailList(1, 20);
//     if (!mails) co_return Toast(mails.errorMessage);
template <class T>
struct RequestResult : ServerRequestContext {
    std::optional<T> data;  // nothing when the server sent none, also with a success
    std::string msg;        // beside the data; only chat reads it

    explicit operator bool() const { return IsSuccess(); }
};

// Turns the server's message codes into texts, once the tables are there. Empty: shown as they are.
void SetMessageRenderer(std::function<std::string(const ServiceMessage&)> renderer);

}  // namespace ReZazerove
