#pragma once

#include <optional>
#include <vector>

#include "contentbuild/Source.h"

namespace content {

enum class Instrument { Pluck, Bell, Wood, Brush, Pad, Drum, Reed };

struct Note {
    double at = 0, seconds = 0;  // when it begins and how long it is held; it may ring longer
    double frequency = 0;
    double loudness = 1;  // 0 to 1
};

// One instrument and all that it plays.
struct Part {
    Instrument instrument = Instrument::Pluck;
    double gain = 1;          // 1 is full scale
    double pan = 0;           // -1 left, 1 right
    double decay = 1;         // seconds until a held note has died away
    double brightness = 0.5;  // 0 soft, 1 sharp
    std::vector<Note> notes;
};

// A sound or a piece of music, as the files below content/sounds write it:
//
//     <score tempo="96" beats="4" loop="yes" room=".2" peak="-3">
//       <chord name="G" notes="G2 D3 B3 D4 G4"/>
//       <phrase name="verse">G4:1 B4:.5 A4 G4 - D4 | ...</phrase>
//       <voice play="bell" gain="-8" pan=".2" decay="1.5">{verse} {verse}</voice>
//       <voice play="pluck" pattern="1 3 4+5 3" step=".5">G Em:2 Am:2</voice>
//     </score>
//
// A note is a name with its octave, or several joined by "+"; "-" is a rest. ":" and a number give its length in
// beats, which holds until the next one; "!" in front makes it louder, "?" softer. "|" stands between bars and
// is checked. With a pattern the words are chords, each as long as a bar unless told; the pattern picks notes of the
// chord by number. `beats` is the length of a bar, `tempo` beats a minute, gains are decibels.
struct Score {
    double seconds = 0;  // up to the end of the last beat; a looping score goes on from its start there
    bool loop = false;
    double room = 0;   // how much of it comes back from the walls, 0 to 1
    double peak = -6;  // decibels of the loudest moment; full scale is 0
    // Decibels of the whole on average, so that pieces of music match; what would pass the peak is held down for a
    // moment.
    std::optional<double> average;
    std::vector<Part> parts;
};

Score ReadScore(const Document& file, pugi::xml_node score);

}  // namespace content
