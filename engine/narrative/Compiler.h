#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "narrative/Document.h"

// Turns a script into a document. A script is read line by line:
//
//     # mood:calm                          a tag: of the story above the first section, else of the next line
//     VAR cups = 0                         variables and functions stand above the first section, too
//     EXTERNAL ring(bell)
//     -> door                              where it starts; without this, at the first section
//
//     === door ===
//     The chime rings. # bg:cafe           a line, with a tag
//     @ann Coffee?                         the tag "speaker:ann"
//     | Un café ?                          the translation of the line or choice above
//     * [Yes]                              a choice, and indented its answer; after that all answers meet again
//         ~ cups += 1
//     * [No] -> street                     a choice that leads elsewhere
//     { cups > 2 ? -> awake }              a jump, if the condition holds
//     { cups == 1:                         lines, if it holds
//         One will do.
//     - else:
//         ~ ring("door")
//     }
//     -> DONE                              the end
//
// Lines that begin with // are notes. A backslash takes the meaning from the sign behind it.
namespace engine::narrative {

struct Compilation {
    struct Remark {
        int line;  // from 1
        std::string what;
    };
    // A line or a choice, for those who check tags and collect translations.
    struct Text {
        int line;
        bool isChoice;
        std::string text, translation;
        std::vector<std::string> tags;
    };

    Document document;             // to be printed, and only without mistakes
    std::vector<Remark> mistakes;  // all of them, by line
    std::vector<Remark> doubts;    // it plays, but hardly as it was meant: lines out of reach, sections without an end
    std::vector<Text> texts;
};

// The script may call `known` functions without declaring them.
Compilation Compile(std::string_view script, std::vector<Document::Function> known = {});

// The text, on one line, as a script has to have it. Braces are left to the caller.
std::string EscapeLine(std::string_view text);
std::string EscapeChoice(std::string_view text);

}  // namespace engine::narrative
