/*
 * Turns the first voice of a score into blocks for the rhythm game and writes them as data files.
 * ChartJobs goes through the sounds and hands each chart element to ChartJob, which reads the
 * rules, gets the notes from ReadScore and puts the blocks of MakeChart into text. MakeChart
 * weighs the notes, keeps the weightiest that have room, and then places them across the stage in
 * order of time. Notes come in seconds; Weigh turns them into beats, and the steps after it count
 * in those.
 */
#include "contentbuild/sound/Charts.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "contentbuild/Texts.h"

namespace content {
namespace fs = std::filesystem;
namespace {

constexpr double Slack = 1e-6;  // beats

struct Candidate : ChartBlock {
    double pitch = 0;
};

bool FallsOn(double beat, double every) {
    return std::abs(std::remainder(beat, every)) < Slack;
}

// A note weighs by its place in the bar and by its length; a stressed one most of all.
Candidate Weigh(const Note& note, const ChartRules& rules) {
    const double beat = note.at / rules.secondsPerBeat, length = note.seconds / rules.secondsPerBeat;
    // ReadScore gives a plain note 0.7 and one marked "!" 0.945 when there is no sway, so 0.8
    // parts the two.
    const bool isStressed = note.loudness > 0.8, isOnBeat = FallsOn(beat, 1);
    const double metre = FallsOn(beat, rules.beatsPerBar)       ? 0.75
                         : !isOnBeat                            ? 0.15
                         : FallsOn(beat, rules.beatsPerBar / 2) ? 0.55
                                                                : 0.35;
    const auto kind = isStressed           ? ChartBlock::Stressed
                      : length > 2 - Slack ? ChartBlock::Long
                      : isOnBeat           ? ChartBlock::Plain
                                           : ChartBlock::OffBeat;
    // Without stress the most is 0.75 + 0.1 * 2 = 0.95, so a stressed note outweighs even a long
    // one at the start of a bar.
    const double weight = isStressed ? 1 : metre + 0.1 * std::min(length, 2.0);
    return {{.beat = beat, .kind = kind, .weight = weight}, std::log2(note.frequency)};
}

// In beats. The livelier bars are spread evenly over the song.
double GapAt(double beat, const ChartRules& rules) {
    const double bar = std::floor(beat / rules.beatsPerBar + Slack);
    // A bar is lively when the running total of `rush` passes a whole number in it: with .25 that
    // is bar 3, counted from 0, as 4 * .25 reaches 1, then bars 7 and 11.
    const bool isLively = std::floor((bar + 1) * rules.rush + Slack) > std::floor(bar * rules.rush + Slack);
    return isLively ? rules.gap / 2 : rules.gap;
}

// Between the lowest and the highest note of the bars around it, so that every phrase uses the whole stage.
double PlaceByPitch(const Candidate& note, const std::vector<Candidate>& all, double reach) {
    double low = note.pitch, high = note.pitch;
    for (const Candidate& other : all)
        if (std::abs(other.beat - note.beat) <= reach)
            low = std::min(low, other.pitch), high = std::max(high, other.pitch);
    return high == low ? 0.5 : (note.pitch - low) / (high - low);
}

Job ChartJob(const Document& file, pugi::xml_node chart, const std::string& clip) {
    const pugi::xml_node root = file.Root(), tune = root.child("voice");
    // Sway shifts the start of notes by chance, and FallsOn would no longer find them on their
    // beats.
    if (file.Number(tune, "sway") != 0) file.Fail(tune, "a chart's tune keeps strict time: it cannot sway");
    const double tempo = file.Number(root, "tempo", 60);
    const ChartRules rules{60 / tempo, file.Number(root, "beats", 4), file.Number(chart, "gap", 1),
                           file.Number(chart, "pace", 1), file.Number(chart, "rush", 0)};
    std::string text =
        fmt::format("<MusicTrackSO title=\"{}\" clipReference=\"{}\" bpm=\"{}\" firstBeatOffset=\"0\"><beats>\n",
                    file.Text(chart, "title"), clip, tempo);
    // The kind is written as its number, so the order of ChartBlock::Kind is part of the data
    // format.
    for (const ChartBlock& block : MakeChart(ReadScore(file, root).parts.front().notes, rules))
        text += fmt::format("<beat beatIndex=\"{:.4f}\" xPosition=\"{:.3f}\" beatType=\"{}\" score=\"{:.2f}\"/>\n",
                            block.beat, block.place, int(block.kind), block.weight);
    return TextJob("data/" + file.Text(chart, "name") + ".xml", text + "</beats></MusicTrackSO>\n");
}

}  // namespace

std::vector<ChartBlock> MakeChart(const std::vector<Note>& tune, const ChartRules& rules) {
    std::vector<Candidate> candidates, kept;
    for (const Note& note : tune) candidates.push_back(Weigh(note, rules));
    // Stable, so that of two equally weighty notes the earlier one is asked first and gets the
    // block.
    std::ranges::stable_sort(candidates, std::greater(), &Candidate::weight);
    for (const Candidate& note : candidates) {
        // The gap is that of the bar in which the new note lies, not of the kept one. Less Slack,
        // notes exactly a gap apart both stay.
        const auto isNear = [&, gap = GapAt(note.beat, rules)](const Candidate& other) {
            return std::abs(other.beat - note.beat) < gap - Slack;
        };
        if (std::ranges::none_of(kept, isNear)) kept.push_back(note);
    }
    // The loop below measures the way from the block before, so it needs order of time instead of
    // weight.
    std::ranges::sort(kept, {}, &Candidate::beat);

    std::vector<ChartBlock> chart;
    // The hand starts in the middle at beat 0, so a later first block may already lie off the
    // middle.
    ChartBlock last;
    for (const Candidate& note : kept) {
        const double way = rules.pace * (note.beat - last.beat) * rules.secondsPerBeat;
        // Only kept notes set the range of pitch. The result stays within 0 to 1, being the wanted
        // place or a point on the way to it.
        const double place =
            std::clamp(PlaceByPitch(note, kept, 1.5 * rules.beatsPerBar), last.place - way, last.place + way);
        last = {note.beat, place, note.kind, note.weight};
        chart.push_back(last);
    }
    return chart;
}

std::vector<Job> ChartJobs(const fs::path& content) {
    std::vector<Job> jobs;
    for (const fs::path& path : FilesBelow(content / "sounds")) {
        const Document file(path);
        const std::string clip = path.lexically_relative(content / "sounds").replace_extension().generic_string();
        for (const pugi::xml_node chart : file.Root().children("chart")) jobs.push_back(ChartJob(file, chart, clip));
    }
    return jobs;
}

}  // namespace content
