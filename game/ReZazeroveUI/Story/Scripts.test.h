#pragma once
#include <map>
#include <stdexcept>

#include "ReZazerove/Contracts/IStoryModule.h"
#include "narrative/Compiler.h"

namespace ReZazerove {

// Stories that a test writes for itself, by their titles.
struct Scripts : IStoryAssetProvider {
    void Write(const std::string& title, const std::string& script) {
        const auto compiled =
            narrative::Compile("=== start ===\n" + script + "\n-> DONE", {{"grant_reward", 1}, {"ui_load", 1}});
        if (!compiled.mistakes.empty()) throw std::logic_error(title + ": " + compiled.mistakes[0].what);
        narrative::Document document = compiled.document;
        document.tags = tags;
        documents[title] = document.Print();
    }
    std::optional<std::string> LoadStoryAsset(const std::string& title) override {
        return documents.contains(title) ? std::optional(documents[title]) : std::nullopt;
    }
    std::vector<std::string> tags;  // of those that are written from now on
    std::map<std::string, std::string> documents;
};

}  // namespace ReZazerove
