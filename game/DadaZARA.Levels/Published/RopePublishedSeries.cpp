/*
 * Builds a series in memory as a map from file name to text. Each Add stores a layout and its
 * solution under names made from their SHA-256 and appends an entry to the manifest; Publish then
 * writes that manifest and points latest.json at it. What is added after a Publish stands in no
 * manifest file until the next one.
 */
#include "DadaZARA.Levels/Published/RopePublishedSeries.h"

#include "DadaZARA.Levels/Layout/Refusals.h"
#include "DadaZARA.Levels/Layout/RopeLayoutV2Json.h"
#include "core/formats/Json.h"

namespace DadaZARA {

using engine::Json;
using namespace RopePublishedContract;

namespace {

// The keys must be exactly those that TryParseSolution demands, or the file cannot be read back.
std::string SolutionJson(const RopeSolution& solution) {
    Json::List steps;
    for (const RopeSolutionStep& step : solution.Steps) {
        Json::List waypoints;
        for (const BoardPoint point : step.WaypointsXZ) waypoints.push_back(Json::Of({{"x", point.X}, {"z", point.Z}}));
        steps.push_back(Json::Of({{"ropeId", step.RopeId},
                                  {"isStart", step.IsStart},
                                  {"targetSocketId", step.TargetSocketId},
                                  {"waypoints", waypoints}}));
    }
    return Json::Of({{"solutionId", solution.SolutionId},
                     {"difficulty", solution.Difficulty},
                     {"templateId", solution.TemplateId},
                     {"steps", steps}})
        .Print();
}

}  // namespace

void RopePublishedSeries::Add(RopeLayoutV2 layout, const RopeSolution& solution, std::string displayName) {
    std::string error;
    const auto document = RopeLayoutV2Json::TrySerialize(layout, RopeLayoutV2Json::Form::Compact, error);
    Demand(document.has_value(), "{0}", error);
    const std::string moves = SolutionJson(solution), layoutSha = Sha256Hex(*document), solutionSha = Sha256Hex(moves);
    // Equal bytes give equal names, so a layout added twice is stored once, while the manifest
    // still gets two entries.
    files[LayoutFileName(layoutSha)] = *document;
    files[SolutionFileName(solutionSha)] = moves;
    // The size is taken before the push, so the first entry gets number 1 and no number is
    // skipped.
    manifest.Entries.push_back({.Number = static_cast<int>(manifest.Entries.size()) + 1,
                                .BoardId = layout.BoardId,
                                .BoardRevision = layout.BoardRevision,
                                .GameplayHash = layout.GameplayHash,
                                .LayoutId = layout.LayoutId,
                                .LayoutRevision = layout.Revision,
                                .ContentHash = layout.ContentHash,
                                .LayoutFile = LayoutFileName(layoutSha),
                                .LayoutFileSha256 = layoutSha,
                                .SolutionRef = layout.SolutionRef,
                                .SolutionFile = SolutionFileName(solutionSha),
                                .SolutionFileSha256 = solutionSha,
                                .RulesVersion = layout.RulesVersion,
                                .PhysicsProfileId = layout.PhysicsProfileId,
                                .Difficulty = layout.DifficultyBand,
                                .DisplayName = std::move(displayName)});
}

void RopePublishedSeries::Publish() {
    // The revision goes up first, from 0 to 1 the first time, because ManifestFileName throws
    // below 1. Older manifests stay in the map; only the pointer is overwritten.
    ++manifest.Revision;
    files[ManifestFileName(manifest.Revision)] = manifest.ToJson();
    files[std::string(LatestPointerName)] = manifest.PointerJson();
}

}  // namespace DadaZARA
