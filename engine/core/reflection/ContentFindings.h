#pragma once
#include <set>
#include <string>
#include <vector>

#include "core/reflection/Template.h"

namespace engine {

// Gathers what is wrong in content. While one lives, no mistake in a screen or a data file is thrown: it is noted, and
// reading goes on without it. It also keeps every part of a screen that code will build later, such as a list's row.
class ContentFindings {
public:
    ContentFindings();
    ~ContentFindings();
    ContentFindings(const ContentFindings&) = delete;
    static ContentFindings* Current();

    void Note(const std::string& mistake);  // once
    void Keep(const TemplateRef& part, const void* element, bool isRectangle);

    std::vector<std::string> mistakes;
    struct Part {
        TemplateRef screen;
        bool isRectangle;  // as what keeps it
    };
    std::vector<Part> parts;  // each once, however many screens use its own

private:
    std::set<const void*> kept;
};

}  // namespace engine
