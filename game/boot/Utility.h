#pragma once
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "ReZazerove/Engine.h"

namespace Boot {
using namespace ReZazerove;

namespace Utility {

// What the server calls the system that the game runs on: "Android". Empty for one that it has no files for.
std::string GetPlatformName();
std::string GetPlatformName(std::string_view system);

std::string MD5(std::string_view bytes);  // in small hexadecimal digits
std::string MD5OfFile(const std::string& fileFullPath);

}  // namespace Utility
}  // namespace Boot
