#pragma once
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>

#include "DadaZARA.Levels/Layout/RopeLayoutV2.h"
#include "core/formats/Format.h"

// Level content is checked in two ways: up to its first fault, or for all of them. Texts are filled in by Format.
namespace DadaZARA {

// Content that is wrong, with the reason in words. It never leaves a Try… function.
struct Refusal : std::runtime_error {
    using std::runtime_error::runtime_error;
};

template <class... Values>
void Demand(bool holds, std::string_view otherwise, const Values&... values) {
    if (!holds) throw Refusal(engine::Format(otherwise, values...));
}

// What `make` returns; or none, and why it has refused.
template <class Make>
auto TryMake(std::string& error, const Make& make) -> std::optional<decltype(make())> {
    error.clear();
    try {
        return make();
    } catch (const Refusal& refusal) {
        error = refusal.what();
        return std::nullopt;
    }
}

template <class Check>
bool Passes(std::string& error, const Check& check) {
    return TryMake(error, [&] { return check(), true; }).has_value();
}

// Collects errors, each behind the present prefix.
struct Findings {
    RopeLayoutReport report;
    std::string prefix;

    template <class... Values>
    bool Require(bool holds, std::string_view otherwise, const Values&... values) {
        if (!holds) report.Errors.push_back(prefix + engine::Format(otherwise, values...));
        return holds;
    }
};

}  // namespace DadaZARA
