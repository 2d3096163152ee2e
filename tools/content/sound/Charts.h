#pragma once

#include "contentbuild/Package.h"
#include "contentbuild/sound/Score.h"

// The beat maps of the rhythm game come from the scores of its songs, so every block falls on a note:
//
//     <chart name="MusicSword/Tracks/sprint-1" title="四点半冲刺" gap="2" rush=".25" pace=".5"/>
//
// in a score makes that data file from the score's first voice. Of notes that lie nearer than `gap` beats the weightier
// one gets the block; in every fourth bar, as `rush` is .25 here, they may lie half as far apart. High notes fall on
// the right and low ones on the left, so the sword draws the tune; but it never has to cross more than `pace` of the
// stage in a second.
namespace content {

struct ChartRules {
    double secondsPerBeat = 0.5, beatsPerBar = 4;
    double gap = 1, pace = 1, rush = 0;
};

struct ChartBlock {
    enum Kind { Plain, Stressed, Long, OffBeat };  // the game's block types
    double beat = 0;
    double place = 0.5;  // 0 left, 1 right
    Kind kind = Plain;
    double weight = 0;  // 0 to 1
};

// In order of time.
std::vector<ChartBlock> MakeChart(const std::vector<Note>& tune, const ChartRules& rules);

std::vector<Job> ChartJobs(const std::filesystem::path& content);

}  // namespace content
