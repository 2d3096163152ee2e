#pragma once
#include <map>

#include "DadaZARA.Levels/Published/RopePublishedContent.h"

namespace DadaZARA {

// Makes the files of a series: for the content build and for tests. The game only reads.
struct RopePublishedSeries {
    RopePublishedManifest manifest{.SeriesId = std::string(RopePublishedContract::DefaultSeriesId)};
    std::map<std::string, std::string> files;

    // As the next number. Throws a Refusal for a layout that cannot be written.
    void Add(RopeLayoutV2 layout, const RopeSolution& solution, std::string displayName);
    // Makes the manifest the next revision, and lets the pointer name it.
    void Publish();
};

}  // namespace DadaZARA
