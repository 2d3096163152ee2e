/*
 * Reads named text styles from XML, taking defaults from TextStyle where an attribute is missing.
 * Only direct <text> children of the root element count.
 */
#include "text/TextStyle.h"

#include <stdexcept>

#include <pugixml.hpp>

namespace engine {

std::map<std::string, TextStyle, std::less<>> ReadTextStyles(std::string_view tokens,
                                                             std::shared_ptr<const Font> font) {
    pugi::xml_document document;
    if (const auto result = document.load_buffer(tokens.data(), tokens.size()); !result)
        throw std::runtime_error(std::string("The text styles are no XML: ") + result.description());
    std::map<std::string, TextStyle, std::less<>> styles;
    for (const pugi::xml_node text : document.document_element().children("text")) {
        // A repeated name fills the same entry again: a missing size or weight keeps the earlier
        // value.
        TextStyle& style = styles[text.attribute("name").value()];
        style.font = font;
        style.size = text.attribute("size").as_float(style.size);
        // Depends on the size read just before: size 40 without a line height gives 60.
        style.lineHeight = text.attribute("line").as_float(style.size * 1.5f);
        style.weight = text.attribute("weight").as_int(style.weight);
    }
    return styles;
}

}  // namespace engine
