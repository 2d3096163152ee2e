#pragma once
#include "GameServerApi/Career/StageModels.h"
#include "ServerConnection/Requests/ServerApi.h"

namespace ReZazerove {

// The player's own business: tables, people and levels.
class StageServerApi : public ServerApi {
public:
    using ServerApi::ServerApi;

    ServerTask<StageProgressModel> GetStageProgress() const;
    ServerTask<AdvanceStageResultModel> AdvanceStage() const;  // the server decides what comes next
    ServerTask<StageNextPersonPriceModel> GetNextPersonPrice() const;
};

}  // namespace ReZazerove
