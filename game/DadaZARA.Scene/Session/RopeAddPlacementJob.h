#pragma once
#include <memory>

#include "DadaZARA.Levels/Layout/RopeLayoutV2.h"
#include "DadaZARA/Solver/RopeSettings.h"

namespace DadaZARA {

class RopeGenerationSandbox;
struct BoardSocket;

// Finds where one more rope comes to rest: in a hidden copy of the layout it is held above all others, and its ends are
// lowered onto their sockets. One step of the simulation for each call, so that it can be spread over frames.
class RopeAddPlacementJob {
public:
    static constexpr float StepSeconds = 1.0f / 60, MaxSeconds = 8;
    static constexpr int MaxSteps = 480, SettleStreakRequired = 6;
    static constexpr float EndpointTolerance = 0.015f, HeightTolerance = 0.025f;
    static constexpr float ContactTolerance = 0.002f, ClearanceMargin = 0.012f;

    struct Order {
        std::shared_ptr<const IBoard> board;
        RopeLayoutV2 baseline;
        RopeLayoutStrandV2 strand;  // its points are the way that it shall take
        std::optional<RopeSettings> stagingSettings;
    };
    static std::unique_ptr<RopeAddPlacementJob> TryBegin(Order order, std::string& error);
    // To its end, in this call; none unless it has succeeded.
    static std::unique_ptr<RopeAddPlacementJob> TryRun(Order order, std::string& error);
    ~RopeAddPlacementJob();

    bool Step(float dt);  // true while it runs; what the simulation throws becomes its Error
    bool RunToEnd(std::string& error);
    void Cancel(std::string_view reason);
    void Dispose();  // lets go of the hidden world; the results stay

    bool Running() const { return box != nullptr; }
    bool Succeeded() const { return Layout.has_value(); }
    int Steps() const { return steps; }
    float ElapsedSeconds() const { return elapsed; }
    std::optional<RopeLayoutV2> Layout;  // the baseline, unchanged, and the new rope as it lies
    std::string Status, Error, Preview;
    float SeedLift = 0;

private:
    explicit RopeAddPlacementJob(Order order);
    std::vector<Vec3> Seed();
    float ComputeSafeLift() const;
    void Stage(std::vector<Vec3> seed);
    bool HasSettled();
    float NewRopePenetration() const;
    void Capture();
    float EndpointError(bool start) const;
    bool Near(Vec3 point, bool start) const;
    Vec3 Seat(bool start) const;
    bool IsFixed(size_t point) const;

    Order order;
    int index;  // of the new rope
    const BoardSocket *startSocket = nullptr, *endSocket = nullptr;
    std::unique_ptr<RopeGenerationSandbox> box;
    int steps = 0, settleStreak = 0;
    float elapsed = 0;
};

}  // namespace DadaZARA
