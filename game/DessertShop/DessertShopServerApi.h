#pragma once
#include "DessertShop/Rules/ManagementModels.h"
#include "ServerConnection/Requests/ServerApi.h"

namespace DessertShop {

// The shop's own way to the server. None of its commands has an event id: after an unknown outcome only the status
// says what has happened.
class DessertShopServerApi : public ServerApi {
public:
    static constexpr const char *EndpointStatus = "/shop/management/status", *EndpointSell = "/shop/management/sell",
                                *EndpointToolGenerate = "/shop/management/tool/generate",
                                *EndpointUpgradeLevel = "/shop/management/upgrade-level",
                                *EndpointExpand = "/shop/management/expand",
                                *EndpointUnlock = "/shop/management/unlock",
                                *EndpointClaimReward = "/shop/management/claim-reward";

    explicit DessertShopServerApi(ServerRequestExecutor& executor) : ServerApi(executor, nullptr) {}
    static DessertShopServerApi CreateFromContainer();  // throws when there is no connection

    ServerTask<ManagementStatusModel> GetManagementStatus() const;
    ServerTask<SellResult> SellProduct(const std::string& toolCode, int32_t quantity) const;
    ServerTask<GenerateToolResult> GenerateTool(const std::string& toolCode) const;
    ServerTask<ManagementUpgradeLevelResult> UpgradeLevel() const;
    ServerTask<ManagementExpandResult> Expand() const;
    ServerTask<ManagementUnlockResult> UnlockScene() const;
    ServerTask<ManagementClaimRewardResult> ClaimReward(const std::string& category, int32_t level) const;
};

}  // namespace DessertShop
