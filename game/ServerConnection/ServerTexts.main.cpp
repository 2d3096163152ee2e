// Looks for words of the server that do harm: tools/fuzz ServerTexts
#include <cstddef>
#include <cstdint>

#include "ServerConnection/ServerTexts.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size) {
    ReZazerove::ReadAsServerTexts({reinterpret_cast<const char*>(bytes), size});
    return 0;
}
