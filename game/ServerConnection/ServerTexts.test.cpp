/*
 * Feeds the files of the corpus folder to ReadAsServerTexts, first whole and then in 300 damaged
 * forms each. There are no expectations on what is read: the test fails by a crash, an escaping
 * exception or the abort in ReadAsServerTexts. The folder is a relative path, so the working
 * directory matters.
 */
#include "ServerConnection/ServerTexts.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <random>

namespace ReZazerove {

// The kept texts, and each of them damaged in a few hundred ways. ServerTexts.main.cpp looks further.
TEST(ServerTexts, DoNoHarmWhateverTheyAre) {
    // A fixed seed repeats the same sequence of numbers, so that a failure can be found again.
    std::mt19937 random(7);
    int texts = 0;
    for (const auto& entry : std::filesystem::directory_iterator("game/ServerConnection/corpus")) {
        std::ifstream file(entry.path(), std::ios::binary);
        const std::string whole{std::istreambuf_iterator<char>(file), {}};
        ++texts;
        ReadAsServerTexts(whole);
        for (int round = 0; round < 300; ++round) {
            std::string damaged = whole;
            // One to four wounds, each applied to the result of the one before.
            for (size_t wounds = 1 + random() % 4; wounds > 0; --wounds) {
                size_t at = random() % damaged.size();
                switch (random() % 4) {
                    case 0:
                        damaged[at] = static_cast<char>(random());
                        break;
                    case 1:
                        // The literal has twelve characters that mean something in JSON; the 12
                        // must follow its length.
                        damaged.insert(at, 1, "\"{}[]:,\\0-.e"[random() % 12]);
                        break;
                    case 2:
                        damaged.insert(at, whole.substr(random() % whole.size(), random() % 20));
                        break;
                    default:
                        damaged.erase(at, random() % 8);
                        break;
                }
                // The next wound takes a remainder by the size, which must not be zero.
                if (damaged.empty()) damaged = "{";
            }
            ReadAsServerTexts(damaged);
        }
    }
    // Guards against passing with an emptied folder.
    EXPECT_GE(texts, 7);
}

}  // namespace ReZazerove
