// Looks for words of the server that do harm, for as long as it is let:
//
//     cmake --build --preset test --target ServerTexts.fuzz
//     build/test/game/ServerConnection/ServerTexts.fuzz -max_total_time=600 build/corpus game/ServerConnection/corpus
//
// It writes what is new into the first folder. Keep what was worth finding in the second.
#include <cstddef>
#include <cstdint>

#include "ServerConnection/ServerTexts.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size) {
    ReZazerove::ReadAsServerTexts({reinterpret_cast<const char*>(bytes), size});
    return 0;
}
