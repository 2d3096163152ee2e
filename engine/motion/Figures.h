#pragma once
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "motion/FigureData.h"

namespace engine {

// The figures of the content package by name: "people/xiaoman" is data/figures/people/xiaoman.xml. A service. Read
// once and shared.
class Figures {
public:
    std::function<std::optional<std::string>(const std::string& path)> read;

    // None for one that is missing or broken, which is logged once.
    std::shared_ptr<const FigureData> Find(const std::string& name);

private:
    std::map<std::string, std::shared_ptr<const FigureData>> known;
};

}  // namespace engine
