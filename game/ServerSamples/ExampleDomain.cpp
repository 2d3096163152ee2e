#include "ServerSamples/ExampleDomain.h"

namespace ReZazerove::ServerSamples {

ServerTask<ExampleDomainListData> ExampleDomainServerApi::GetList(int32_t page, int32_t pageSize) const {
    return Get(paths.getList, Query({{"page", page}, {"pageSize", pageSize}}));
}

ServerTask<ExampleDomainSubmitData> ExampleDomainServerApi::SubmitItem(const std::string& itemId,
                                                                       int32_t quantity) const {
    return Post(paths.submitItem, ExampleDomainSubmitParameter{itemId, quantity});
}

}  // namespace ReZazerove::ServerSamples
