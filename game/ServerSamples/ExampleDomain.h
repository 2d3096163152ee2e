#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "ServerConnection/ServerApi.h"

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
    explicit ExampleDomainServerApi(ServerRequestExecutor& executor, ExampleDomainEndpoints paths = {})
        : ServerApi(executor, nullptr), paths(std::move(paths)) {}

    ServerTask<ExampleDomainListData> GetList(int32_t page, int32_t pageSize) const;
    ServerTask<ExampleDomainSubmitData> SubmitItem(const std::string& itemId, int32_t quantity) const;

private:
    ExampleDomainEndpoints paths;
};

}  // namespace ReZazerove::ServerSamples
