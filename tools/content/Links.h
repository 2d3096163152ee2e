#pragma once

#include <filesystem>
#include <pugixml.hpp>

namespace content {

// Fails for every id that one file uses and none defines, and for what must never be there. links.xml says where all of
// it stands, and explains how.
void CheckLinks(const std::filesystem::path& content, const pugi::xml_document& index);

}  // namespace content
