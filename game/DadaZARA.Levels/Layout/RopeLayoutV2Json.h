#pragma once
#include "DadaZARA.Levels/Layout/RopeLayoutV2.h"

// The text of a layout: {"contentHash":"…","payload":{…}}. The hash covers the payload's characters as they stand in
// the file. The writer has one form for them, with digits enough to bring back every bit; the reader repairs nothing.
namespace DadaZARA::RopeLayoutV2Json {

enum class Form { Compact, Pretty };  // both have the same payload

// Sets the layout's ContentHash. Refuses only numbers that are not finite: a draft may be written.
std::optional<std::string> TrySerialize(RopeLayoutV2& layout, Form form, std::string& error);
std::optional<RopeLayoutV2> TryDeserialize(std::string_view json, std::string& error);

}  // namespace DadaZARA::RopeLayoutV2Json
