#pragma once
#include <memory>

#include "DadaZARA.Levels/Layout/RopeLayoutV2.h"
#include "DadaZARA/World/RopeWorld.h"

namespace DadaZARA {

// A layout in a world of its own that nobody sees and only its owner ticks, under a camera that takes in the board.
class RopeGenerationSandbox {
public:
    struct Options {
        bool autoRetract = false;
        int width = 1080, height = 2160;       // of the camera, in pixels
        std::optional<RopeSettings> settings;  // in place of the published rules
        float attachmentDepth = 0;             // of every handle
    };
    // The error is a short code: "start-handle:m:0:2".
    static std::unique_ptr<RopeGenerationSandbox> TryCreate(std::shared_ptr<const IBoard> board,
                                                            const RopeLayoutV2& layout, const Options& options,
                                                            std::string& error);
    ~RopeGenerationSandbox() { Dispose(); }
    void Dispose();

    engine::Ref<RopeWorld> World;  // none once it is disposed

    // `source` with the ropes as they lie now.
    std::optional<RopeLayoutV2> TryCapture(const RopeLayoutV2& source, std::string& error) const;

private:
    RopeGenerationSandbox() = default;
    void Build(std::shared_ptr<const IBoard> board, const RopeLayoutV2& layout, const Options& options);
};

}  // namespace DadaZARA
