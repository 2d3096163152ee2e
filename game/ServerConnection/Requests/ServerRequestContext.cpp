/*
 * Turns the end of a request into the one outcome that callers ask about. Succeed and Fail both
 * start from a cleared context; HandleError goes through Fail, then adds what the error knows,
 * logs it and looks for a better text for the player. The renderer for that text is kept in the
 * application's services, not in a context.
 */
#include "ServerConnection/Requests/ServerRequestContext.h"

#include "ReZazerove/EventCenter.h"
#include "ReZazerove/Tools/DebugLogger.h"
#include "core/Application.h"
#include "core/formats/Format.h"

namespace ReZazerove {
namespace {

struct MessageRenderer {
    std::function<std::string(const ServiceMessage&)> render;
};

// HTTP statuses and the envelope's codes mean the same.
std::optional<ServerErrorCode> MeaningOf(int32_t code) {
    switch (code) {
        case 401:
            return ServerErrorCode::BadToken;
        case 403:
            return ServerErrorCode::Banned;
        case 408:
            return ServerErrorCode::Timeout;
        case 422:
            return ServerErrorCode::ValidationError;
        default:
            return std::nullopt;
    }
}

// The order decides. After a validation error, a text that speaks of a timeout wins over the
// status, the status over the envelope's code, and a network error over that code unless it is
// 408. So status 200 with code 403 is Banned, but with a network error it is NetworkError.
ServerErrorCode Classify(const HttpError& error) {
    if (error.isValidationError) return ServerErrorCode::ValidationError;
    if (error.message.find("超时") != std::string::npos) return ServerErrorCode::Timeout;
    if (const auto status = MeaningOf(error.code)) return *status;
    const auto meaning = MeaningOf(error.bizCode);
    if (meaning == ServerErrorCode::Timeout) return *meaning;
    if (error.isNetworkError) return ServerErrorCode::NetworkError;
    return meaning.value_or(ServerErrorCode::Failure);
}

}  // namespace

void SetMessageRenderer(std::function<std::string(const ServiceMessage&)> renderer) {
    Application::Current().Service<MessageRenderer>().render = std::move(renderer);
}

// Everything but the trace id is reset. The data and msg of a RequestResult lie outside this
// struct and stay as they are.
void ServerRequestContext::Succeed() {
    *this = {.traceId = std::move(traceId)};
    errorMessage = "Success";
    errorCode = ServerErrorCode::Success;
    fate = Fate::Done;
}

// `message` is a copy, so the reset cannot empty it even when it came from this context.
void ServerRequestContext::Fail(ServerErrorCode code, std::string message, Fate how) {
    *this = {.traceId = std::move(traceId)};
    fate = how;
    errorMessage = std::move(message);
    errorCode = code;
}

void ServerRequestContext::HandleError(const HttpError& error) {
    // Fail comes first because it clears the fields that are set below.
    Fail(Classify(error), error.message, error.WhatBecameOfIt());
    bizCode = error.bizCode;
    errorPayload = error.errorPayload;
    bizRejected = error.envelopeRejected;
    isValidationError = error.isValidationError;
    traceId = error.traceId;
    serviceMessage = error.serviceMessage;

    NewPlatformDebugLog::Warn(
        NewPlatformDebugLog::CatHttp,
        Format("HandleError httpCode={0} bizCode={1} 信封拒绝={2} 参数校验失败={3} networkError={4} msg={5} "
               "errorPayload={6} traceId={7}",
               error.code, bizCode, bizRejected, isValidationError, error.isNetworkError,
               NewPlatformDebugLog::Or(error.message, "<空 msg（服务端未给原因）>"),
               errorPayload.Exists() ? "<有>" : "<null>", NewPlatformDebugLog::Or(traceId, "<null>")));

    const auto& render = Application::Current().Service<MessageRenderer>().render;
    if (render) {
        // What the server leaves unsaid is said in a text of our own, which players of other languages read too.
        const ServiceMessage said = serviceMessage.HasValue() ? serviceMessage : ServiceMessage{error.message};
        // An empty rendering keeps the text of the error.
        if (std::string text = render(said); !text.empty()) errorMessage = std::move(text);
    }
    // The event carries the error's own text, not the rendered one.
    if (errorCode == ServerErrorCode::Banned && !error.message.empty())
        EventCenter::Trigger(MyEventType::Message, error.message);
}

}  // namespace ReZazerove
