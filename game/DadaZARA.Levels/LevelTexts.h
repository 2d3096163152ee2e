#pragma once
#include <cstdlib>

#include "DadaZARA.Levels/Layout/RopeLayoutV2Json.h"
#include "DadaZARA.Levels/Legacy/RopeLevel.h"
#include "DadaZARA.Levels/Published/RopePublishedContent.h"
#include "DadaZARA/Board/BoardSnapshot.h"

namespace DadaZARA {

// A layout document around any payload, with the right hash.
inline std::string WrapPayload(std::string_view payload) {
    return "{\"contentHash\":\"" + Sha256Hex(payload) + "\",\"payload\":" + std::string(payload) + "}";
}

// For the fuzzer and its test: reads `bytes` as every kind of level file, and does with it what the game would do next.
// Nothing worse than a refusal may come of them, and what is written must read as the same. Gives how many readers
// have taken them.
inline int ReadAsLevelTexts(std::string_view bytes) {
    std::string error;
    int taken = 0;
    for (const std::string& document : {std::string(bytes), WrapPayload(bytes)}) {
        auto layout = RopeLayoutV2Json::TryDeserialize(document, error);
        if (!layout) continue;
        ++taken;
        layout->ValidateAsDraft(*RopeMatrixBoard::TryCreate("board", 1, 3, 3, 0.13f, error));
        const auto written = RopeLayoutV2Json::TrySerialize(*layout, RopeLayoutV2Json::Form::Pretty, error);
        if (!written || RopeLayoutV2Json::TryDeserialize(*written, error) != layout) std::abort();
    }

    if (const auto level = RopeLevel::TryParse(bytes, error); level && !level->ropes.empty()) {
        ++taken;
        level->Inspect();
        if (const auto board = RopeLegacyBoardConversion::TryCreateGridBoard(*level, error))
            RopeLegacyBoardConversion::TrySerializeConverted(
                *level, *board, {.LayoutId = "old", .RulesVersion = "rules", .PhysicsProfileId = "physics"}, false,
                error);
        if (!RopeLevel::TryParse(level->ToJson(false), error)) std::abort();
    }

    if (const auto manifest = RopePublishedContent::TryParseManifest(bytes, error)) {
        ++taken;
        if (!RopePublishedContent::TryParseManifest(manifest->ToJson(), error)) std::abort();
    }
    taken += RopePublishedContent::TryParseSolution(bytes, error).has_value();
    return taken + RopePublishedContent::TryParsePointer(bytes, error).has_value();
}

}  // namespace DadaZARA
