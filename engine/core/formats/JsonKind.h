#pragma once
#include "core/formats/Json.h"

namespace engine {

// "a number", "a list": all that an error may say of a value, which can be a token or a phone number.
const char* KindOf(const Json& json);

}  // namespace engine
