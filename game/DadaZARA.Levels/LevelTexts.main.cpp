// Looks for level files that do harm, for as long as it is let:
//
//     cmake --build --preset test --target LevelTexts.fuzz
//     build/test/game/DadaZARA.Levels/LevelTexts.fuzz -max_total_time=600 build/corpus game/DadaZARA.Levels/corpus
//
// It writes what is new into the first folder. Keep what was worth finding in the second.
#include <cstddef>
#include <cstdint>

#include "DadaZARA.Levels/LevelTexts.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size) {
    DadaZARA::ReadAsLevelTexts({reinterpret_cast<const char*>(bytes), size});
    return 0;
}
