// Looks for pushes that do harm, for as long as it is let:
//
//     cmake --build --preset test --target PushFrames.fuzz
//     build/test/game/MainGame.PushCore/PushFrames.fuzz -max_total_time=600 build/corpus
#include <cstddef>
#include <cstdint>

#include "MainGame.PushCore/PushFrames.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size) {
    ReZazerove::ReadAsEveryPush({reinterpret_cast<const char*>(bytes), size});
    return 0;
}
