// Looks for pushes that do harm: tools/fuzz PushFrames
#include <cstddef>
#include <cstdint>

#include "MainGame.PushCore/PushFrames.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size) {
    ReZazerove::ReadAsEveryPush({reinterpret_cast<const char*>(bytes), size});
    return 0;
}
