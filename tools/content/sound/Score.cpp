/*
 * Reads a score's XML into parts with notes timed in seconds. ReadScore takes the settings of the
 * score and of each voice, and one Reader, which learns the chords and phrases first, turns the
 * words of each voice into notes. Its position moves on in beats, and Put converts to seconds at
 * the very end, so small delays never add up. Voices are read one after the other, and End tells
 * the length of the one just read.
 */
#include "contentbuild/sound/Score.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <random>

namespace content {
namespace {

// The factor for amplitude, not power: -6 gives about 0.5 and 0 gives 1.
double Loudness(double decibels) {
    return std::pow(10, decibels / 20);
}

// "F#4", "Bb3"; 0 for anything else. A4 is 440 Hz.
double Frequency(const std::string& name) {
    static constexpr int Steps[] = {9, 11, 0, 2, 4, 5, 7};  // of A to G above C
    if (name.size() < 2 || name[0] < 'A' || name[0] > 'G') return 0;
    size_t next = 1;
    int key = Steps[name[0] - 'A'];
    if (name[next] == '#') ++key, ++next;
    if (name[next] == 'b') --key, ++next;
    // A name without its octave, such as "C#", ends here: `next` is then at the end of the string,
    // where reading gives a zero character.
    if (next + 1 != name.size() || name[next] < '0' || name[next] > '9') return 0;
    // Key 9 in octave 4 is A4 and leaves 440 as it is; C4 is 9 keys lower, about 261.6 Hz. Cb and
    // B# step outside 0 to 11 and still come out right.
    return 440 * std::pow(2, (key - 9 + 12 * (name[next] - '0' - 4)) / 12.0);
}

std::vector<std::string> Split(const std::string& text, char by) {
    // There is at least one piece, even of an empty text, and "1+" ends in an empty one, which the
    // callers then refuse as a note or number.
    std::vector<std::string> pieces(1);
    for (const char c : text) c == by ? void(pieces.emplace_back()) : pieces.back().push_back(c);
    return pieces;
}

// Reads the words of one voice and puts notes on the time line.
class Reader {
public:
    Reader(const Document& file, pugi::xml_node score)
        : file(file), beat(60 / file.Number(score, "tempo", 60)), bar(file.Number(score, "beats", 4)) {
        // Written as a negation so that a value that is not a number fails too. A tempo of 1 or
        // less is refused.
        if (!(beat > 0 && beat < 60)) file.Fail(score, "tempo must be the beats of a minute, such as 120");
        // Chords and phrases are gathered before any voice is read, so they may stand below the
        // voices that use them. Of two with one name the later counts.
        for (const pugi::xml_node chord : score.children("chord")) {
            chords[file.Text(chord, "name")] = Words(file.Text(chord, "notes"));
        }
        for (const pugi::xml_node phrase : score.children("phrase")) {
            phrases[file.Text(phrase, "name")] = phrase.text().get();
        }
    }

    std::vector<Note> Read(pugi::xml_node from) {
        voice = from;
        position = 0;
        // Until a word gives a length, a chord lasts a bar and a single note one beat.
        length = from.attribute("pattern") ? bar : 1;
        pattern = Words(from.attribute("pattern").value());
        step = file.Number(from, "step", 0.5);
        sway = file.Number(from, "sway", 0);
        notes.clear();
        ReadWords(from.text().get(), 0);
        // `notes` is a member, so without the move it would be copied. The next Read clears what
        // is left of it.
        return std::move(notes);
    }

    double End() const { return position * beat; }

private:
    void ReadWords(const std::string& text, int depth) {
        for (std::string word : Words(text)) {
            if (word == "|") {
                // Counted from the start of the voice, also inside a phrase: a bar line at beat 7
                // of 4-beat bars gives 1.75 and is reported as bar 2.
                const double bars = position / bar;
                if (std::abs(bars - std::round(bars)) > 1e-6) {
                    file.Fail(voice, fmt::format("bar {} does not end at the bar line", std::floor(bars) + 1));
                }
            } else if (word.front() == '{' && word.back() == '}') {
                const auto phrase = phrases.find(word.substr(1, word.size() - 2));
                // The limit of eight phrases within each other stops one that contains itself.
                // Fail must not return here, as the next line uses what was found.
                if (phrase == phrases.end() || depth == 8) file.Fail(voice, fmt::format("there is no phrase {}", word));
                ReadWords(phrase->second, depth + 1);
            } else {
                ReadNote(word);
            }
        }
    }

    void ReadNote(std::string word) {
        const auto parts = Split(word, ':');
        // The length stays for the words that follow, past the end of a phrase too. What is no
        // number reads as 0 and fails below.
        if (parts.size() == 2) length = std::atof(parts[1].c_str());
        if (parts.size() > 2 || length <= 0) file.Fail(voice, fmt::format("\"{}\" has no length", word));
        pattern.empty() ? Put(parts[0], position, length) : PutChord(parts[0]);
        position += length;
    }

    void PutChord(const std::string& name) {
        if (name == "-") return;
        const auto chord = chords.find(name);
        if (chord == chords.end()) file.Fail(voice, fmt::format("there is no chord \"{}\"", name));
        // The pattern starts afresh with each chord and repeats until the chord ends: 4 beats with
        // a step of .5 make 8 strokes. The small margin keeps rounding from adding another at the
        // very end.
        for (int i = 0; i * step < length - 1e-6; ++i) {
            const std::string& picked = pattern[i % pattern.size()];
            if (picked == "-") continue;
            // The marks for loud and soft stay in front, where Put looks for them.
            std::string names = picked.substr(0, picked.find_first_not_of("!?"));
            for (const std::string& number : Split(picked.substr(names.size()), '+')) {
                const size_t index = std::strtoul(number.c_str(), nullptr, 10);
                if (index < 1 || index > chord->second.size()) {
                    file.Fail(voice, fmt::format("chord {} has no note {}", name, number));
                }
                names += chord->second[index - 1] + "+";
            }
            // Drops the last "+". With the chord "G2 D3 B3 D4 G4", "!4+5" has become "!D4+G4".
            names.pop_back();
            // Every note rings until the chord changes.
            Put(names, position + i * step, length - i * step);
        }
    }

    void Put(std::string names, double at, double beats) {
        if (names == "-") return;
        const double stress = names[0] == '!' ? 1.35 : names[0] == '?' ? 0.65 : 1;
        if (stress != 1) names.erase(0, 1);
        // Counts the notes of a chord, each 0.012 seconds after the one before, even without sway.
        // The delay is never negative, so no note begins before the score does.
        int string = 0;
        for (const std::string& name : Split(names, '+')) {
            const double frequency = Frequency(name);
            if (frequency == 0) file.Fail(voice, fmt::format("\"{}\" is no note", name));
            // A hand is never quite even; chords are stroked from the lowest string up.
            const double late = sway * (0.5 + 0.5 * std::sin(double(hand()) / hand.max() * 6.28)) + 0.012 * string++;
            // Between 0.88 and 1.12, so on average the loudness stays as written.
            const double touch = sway == 0 ? 1 : 0.88 + 0.24 * double(hand()) / hand.max();
            notes.push_back({at * beat + late, beats * beat, frequency, 0.7 * stress * touch});
        }
    }

    const Document& file;
    const double beat, bar;
    // Starts from the same seed for each Reader, so a score gives the same notes each time. It
    // runs on from voice to voice, so a note added to one voice changes the sway of those after
    // it.
    std::minstd_rand hand;
    std::map<std::string, std::vector<std::string>> chords;
    std::map<std::string, std::string> phrases;
    pugi::xml_node voice;
    std::vector<std::string> pattern;
    double position = 0, length = 1, step = 0.5, sway = 0;
    std::vector<Note> notes;
};

}  // namespace

Score ReadScore(const Document& file, pugi::xml_node root) {
    static const std::map<std::string, Instrument> instruments = {
        {"pluck", Instrument::Pluck}, {"bell", Instrument::Bell}, {"wood", Instrument::Wood},
        {"brush", Instrument::Brush}, {"pad", Instrument::Pad},   {"drum", Instrument::Drum},
        {"reed", Instrument::Reed}};
    file.Expect(root, {{"score", {"tempo", "beats", "loop", "room", "peak", "average"}},
                       {"voice", {"play", "gain", "pan", "decay", "bright", "step", "pattern", "sway"}},
                       {"chord", {"name", "notes"}},
                       {"phrase", {"name"}},
                       {"chart", {"name", "title", "gap", "rush", "pace"}}});
    Score score;
    score.loop = root.attribute("loop").as_bool();
    score.room = file.Number(root, "room", 0);
    score.peak = file.Number(root, "peak", -6);
    if (score.peak > 0) file.Fail(root, "peak is at most 0, the loudest that a phone can play");
    // Left empty when not written: SetLoudness then scales to the peak alone.
    if (root.attribute("average")) score.average = file.Number(root, "average");
    Reader reader(file, root);
    for (const pugi::xml_node voice : root.children("voice")) {
        const auto instrument = instruments.find(file.Text(voice, "play"));
        if (instrument == instruments.end())
            file.Fail(voice, "play is none of pluck, bell, wood, brush, pad, drum and reed");
        Part& part = score.parts.emplace_back();
        part.instrument = instrument->second;
        part.gain = Loudness(file.Number(voice, "gain", -6));
        part.pan = file.Number(voice, "pan", 0);
        part.decay = file.Number(voice, "decay", 1);
        part.brightness = file.Number(voice, "bright", 0.5);
        part.notes = reader.Read(voice);
        // The first voice sets the length of the loop. Synthesize wraps what rings past that end
        // round to the start, so a longer voice would play over its own beginning.
        if (score.loop && score.parts.size() > 1 && std::abs(reader.End() - score.seconds) > 1e-6) {
            file.Fail(voice, "in a loop all voices end together, and this one does not");
        }
        score.seconds = std::max(score.seconds, reader.End());
    }
    // ChartJob takes the first part without asking whether there is one.
    if (score.parts.empty()) file.Fail(root, "a score needs a voice");
    return score;
}

}  // namespace content
