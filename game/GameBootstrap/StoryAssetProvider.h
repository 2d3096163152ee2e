#pragma once
#include <string>
#include <vector>

#include "ReZazerove/Contracts/IStoryModule.h"

namespace ReZazerove {

// Finds a compiled story by its title in the folders of the people and events that stories belong to. The first folder
// that has it wins.
class StoryAssetProvider final : public IStoryAssetProvider {
public:
    explicit StoryAssetProvider(std::vector<std::string> prefixes = AllFolders());
    std::optional<std::string> LoadStoryAsset(const std::string& storyId) override;
    static std::vector<std::string> AllFolders();

private:
    std::vector<std::string> searchPrefixes;
};

}  // namespace ReZazerove
