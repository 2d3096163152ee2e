#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "ServerConnection/Requests/ServerApi.h"
#include "ServerConnection/Session/ServerSessionService.h"

// A pattern for new domains of a server: the paths, the models and the operations. Nothing of the game uses it.
namespace ReZazerove::ServerSamples {

struct ExampleDomainEndpoints {
    std::string getList = "/example/domain/list";
    std::string submitItem = "/example/domain/submit";
};

struct ExampleDomainItemDto {
    std::string itemId, displayName;
    int32_t quantity = 0;
    DESCRIBE(ExampleDomainItemDto, Record, itemId, displayName, quantity)
};

struct ExampleDomainListData {
    std::vector<ExampleDomainItemDto> items;
    int32_t totalCount = 0;
    DESCRIBE(ExampleDomainListData, Record, items, totalCount)
};

struct ExampleDomainSubmitParameter {
    std::string itemId;
    int32_t quantity = 0;
    DESCRIBE(ExampleDomainSubmitParameter, Record, itemId, quantity)
};

struct ExampleDomainSubmitData {
    std::string requestId, serverMessage;
    DESCRIBE(ExampleDomainSubmitData, Record, requestId, serverMessage)
};

class ExampleDomainServerApi : public ServerApi {
public:
    ExampleDomainServerApi(ServerRequestExecutor& executor, const ServerSessionService& sessionService,
                           ExampleDomainEndpoints paths = {})
        : ServerApi(executor, nullptr), sessionService(&sessionService), paths(std::move(paths)) {}
    std::string GetBaseUrl() const { return sessionService->BaseUrl(); }

    ServerTask<ExampleDomainListData> GetList(int32_t page, int32_t pageSize) const;
    ServerTask<ExampleDomainSubmitData> SubmitItem(const std::string& itemId, int32_t quantity) const;

private:
    const ServerSessionService* sessionService;
    ExampleDomainEndpoints paths;
};

// What a screen talks to: a request runs to its end whatever becomes of the screen, and answers only one that is there.
class ExampleDomainService {
public:
    using Failed = Delegate<void(const std::string& message)>;
    explicit ExampleDomainService(ExampleDomainServerApi serverApi) : serverApi(std::move(serverApi)) {}

    TaskHandle RefreshList(int32_t page, int32_t pageSize, Delegate<void(const ExampleDomainListData&)> onSuccess,
                           Failed onError = {}) const;
    TaskHandle Submit(const std::string& itemId, int32_t quantity,
                      Delegate<void(const ExampleDomainSubmitData&)> onSuccess, Failed onError = {}) const;

private:
    ExampleDomainServerApi serverApi;
};

}  // namespace ReZazerove::ServerSamples
