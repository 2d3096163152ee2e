/*
 * Turns the command line into one of three tasks: drawing a picture, telling the mistakes in a
 * file, or building a package. The number of words and the flag decide which. An exception from
 * any task lands in the one handler in main and ends in exit code 1, while words that fit no form
 * give the usage and 2.
 */
#include <fmt/format.h>

#include <cstdlib>

#include "contentbuild/Build.h"
#include "contentbuild/Source.h"
#include "contentbuild/Studio.h"

namespace {

constexpr const char* Usage =
    "content-tool CONTENT PACKAGE [MISTAKES]    builds the package from the content folder; only what changed. With a\n"
    "        file for the mistakes it fails only when there is no package\n"
    "content-tool --tell MISTAKES          tells them, and fails if there are any\n"
    "content-tool CONTENT --draw NAME FILE [HEIGHT]   draws one picture into a PNG, to look at it\n";

// Where all checkouts of this user keep what took long to make.
std::filesystem::path Store() {
    if (const char* cache = std::getenv("XDG_CACHE_HOME")) return std::filesystem::path(cache) / "afternoon-town";
    if (const char* home = std::getenv("HOME")) return std::filesystem::path(home) / ".cache/afternoon-town";
    return {};
}

void Tell(const std::string& mistakes) {
    if (!mistakes.empty()) throw content::Mistake(mistakes);
}

}  // namespace

int main(int count, char** arguments) {
    const std::vector<std::string> words(arguments + 1, arguments + count);
    try {
        if (words.size() >= 4 && words[1] == "--draw") {
            content::Studio studio(words[0] + "/art", words[0] + "/tokens.xml");
            const content::Picture picture = studio.Compose(words[2]);
            // HEIGHT scales both sides alike: a picture of 300 by 200 with HEIGHT 100 gets scale
            // 0.5 and becomes 150 by 100.
            const double scale = words.size() > 4 ? std::stod(words[4]) / picture.height : 1;
            content::SavePng(content::Draw(picture.svg, int(picture.width * scale), int(picture.height * scale)),
                             words[3]);
        } else if (words.size() == 2 && words[0] == "--tell") {
            // This form has two words, as a plain build has, so it must be tested first.
            Tell(content::ReadFile(words[1]));
        } else if (words.size() == 2 || words.size() == 3) {
            const std::string mistakes = content::Build(words[0], words[1], Store());
            // With a third word the mistakes go to that file and the exit code stays 0; without it
            // Tell throws them, after Build has returned.
            words.size() == 3 ? content::WriteFile(words[2], mistakes) : Tell(mistakes);
        } else {
            fmt::print(stderr, "{}", Usage);
            return 2;
        }
    } catch (const std::exception& error) {
        fmt::print(stderr, "{}\n", error.what());
        return 1;
    }
    return 0;
}
