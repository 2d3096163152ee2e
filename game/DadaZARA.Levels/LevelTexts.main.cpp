// Looks for level files that do harm: tools/fuzz LevelTexts
#include <cstddef>
#include <cstdint>

#include "DadaZARA.Levels/LevelTexts.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size) {
    DadaZARA::ReadAsLevelTexts({reinterpret_cast<const char*>(bytes), size});
    return 0;
}
