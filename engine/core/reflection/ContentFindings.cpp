/*
 * Makes the living collector reachable through one static pointer, which the constructor sets and
 * the destructor clears, so only one should live at a time. Mistakes are compared by their text,
 * parts by the address of their element.
 */
#include "core/reflection/ContentFindings.h"

#include <algorithm>

namespace engine {

static ContentFindings* current = nullptr;

ContentFindings::ContentFindings() {
    current = this;
}

ContentFindings::~ContentFindings() {
    current = nullptr;
}

ContentFindings* ContentFindings::Current() {
    return current;
}

void ContentFindings::Note(const std::string& mistake) {
    if (std::ranges::count(mistakes, mistake) == 0) mistakes.push_back(mistake);
}

void ContentFindings::Keep(const TemplateRef& part, const void* element, bool isRectangle) {
    if (kept.insert(element).second) parts.push_back({part, isRectangle});
}

}  // namespace engine
