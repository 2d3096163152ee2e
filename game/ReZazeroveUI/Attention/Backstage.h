#pragma once
#include <memory>

#include "core/Application.h"

namespace ReZazerove {

// Open for as long as somebody keeps a visit: the new scene is complete, but its loading page still covers it. A story
// may begin there, or the scene would flash by before it.
class Backstage {
public:
    static std::shared_ptr<const void> Enter() {
        auto visit = std::make_shared<const int>();
        Application::Current().Service<Backstage>().visit = visit;
        return visit;
    }
    static bool IsOpen() { return !Application::Current().Service<Backstage>().visit.expired(); }

private:
    std::weak_ptr<const void> visit;
};

}  // namespace ReZazerove
