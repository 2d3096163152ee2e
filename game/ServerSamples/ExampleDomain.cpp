/*
 * Sends the two example requests and hands their answers to delegates. The service asks the API
 * object for a request, wraps it in the coroutine Answer and starts that on the current
 * Application; the caller keeps only the TaskHandle. Success and failure therefore take one path
 * for both operations.
 */
#include "ServerSamples/ExampleDomain.h"

#include "core/Application.h"

namespace ReZazerove::ServerSamples {

ServerTask<ExampleDomainListData> ExampleDomainServerApi::GetList(int32_t page, int32_t pageSize) const {
    return Get(paths.getList, Query({{"page", page}, {"pageSize", pageSize}}));
}

ServerTask<ExampleDomainSubmitData> ExampleDomainServerApi::SubmitItem(const std::string& itemId,
                                                                       int32_t quantity) const {
    return Post(paths.submitItem, ExampleDomainSubmitParameter{itemId, quantity});
}

// Everything is taken by value because the coroutine may still be waiting when RefreshList or
// Submit has returned; references to their parameters would dangle.
template <class Data>
static Task Answer(ServerTask<Data> request, Delegate<void(const Data&)> onSuccess,
                   ExampleDomainService::Failed onError) {
    const auto result = co_await std::move(request);
    // A success without data still counts as one: the delegate then gets a default Data, for a
    // list no items and a totalCount of 0.
    result ? onSuccess(result.data.value_or(Data())) : onError(result.errorMessage);
}

TaskHandle ExampleDomainService::RefreshList(int32_t page, int32_t pageSize,
                                             Delegate<void(const ExampleDomainListData&)> onSuccess,
                                             Failed onError) const {
    return Application::Current().Start(Answer(serverApi.GetList(page, pageSize), onSuccess, onError));
}

TaskHandle ExampleDomainService::Submit(const std::string& itemId, int32_t quantity,
                                        Delegate<void(const ExampleDomainSubmitData&)> onSuccess,
                                        Failed onError) const {
    return Application::Current().Start(Answer(serverApi.SubmitItem(itemId, quantity), onSuccess, onError));
}

}  // namespace ReZazerove::ServerSamples
