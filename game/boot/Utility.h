#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "ReZazerove/Engine.h"
#include "core/reflection/Reflect.h"

namespace Boot {
using namespace ReZazerove;

namespace Utility {

// What the server calls the system that the game runs on: "Android". Empty for one that it has no files for.
std::string GetPlatformName();
std::string GetPlatformName(std::string_view system);

std::string MD5(std::string_view bytes);  // in small hexadecimal digits
std::string MD5OfFile(const std::string& fileFullPath);

// Both folders end in "/". A suffix takes the place of as many last characters of each new name. Names that would leave
// the folder are refused. False when something could not be copied.
bool CopyFilesToDirectory(const std::vector<std::string>& filenames, const std::string& fromDirectory,
                          const std::string& toDirectory, const std::string& editSufffix = {});
bool WriteToFile(const std::string& path, std::string_view text);  // whole or not at all
std::string AdjustPath(std::string path);                          // with "/" between folders

// One "key=value" a line. Lines of any other shape are skipped; a key that comes twice throws.
std::string ConvertDictionaryToString(const OrderedMap<std::string>& dict);
OrderedMap<std::string> ConvertStringToDictionary(std::string_view content);

}  // namespace Utility
}  // namespace Boot
