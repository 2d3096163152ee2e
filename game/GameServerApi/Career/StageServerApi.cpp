/*
 * Offers calls without parameters: two read the progress and the next price, and AdvanceStage
 * posts an empty record. Read the progress again for the fields that its result lacks.
 */
#include "GameServerApi/Career/StageServerApi.h"

#include "GameServerApi/GameServerEndpoints.h"

namespace ReZazerove {

ServerTask<StageProgressModel> StageServerApi::GetStageProgress() const {
    return Get(endpoints->stageProgress);
}

ServerTask<AdvanceStageResultModel> StageServerApi::AdvanceStage() const {
    return Post(endpoints->stageAdvance, AdvanceStageRequest());
}

ServerTask<StageNextPersonPriceModel> StageServerApi::GetNextPersonPrice() const {
    return Get(endpoints->stageNextPersonPrice);
}

}  // namespace ReZazerove
