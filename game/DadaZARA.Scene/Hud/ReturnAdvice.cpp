#include "DadaZARA.Scene/Hud/ReturnAdvice.h"

#include "DadaZARA/World/RopeWorld.h"
#include "ReZazeroveUI/Localization/Texts.h"

namespace DadaZARA {

std::string ReturnAdvice(const RopeWorld& world) {
    const std::string& reason = world.gestures.LastCancelReason;
    if (reason == "invalid:length") return ReZazerove::GetText("绳子太紧，或被勾住了，先挪近一点");
    const bool wasNoPlace = reason == DropReason::NoCandidate || reason == "invalid:occupied" || reason == "ui-blocked";
    return wasNoPlace ? ReZazerove::GetText("绿圈亮起再松手") : "";
}

}  // namespace DadaZARA
