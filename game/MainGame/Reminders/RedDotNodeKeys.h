#pragma once
#include <cstdint>
#include <string>
#include <string_view>

// The paths of the game's badges in the red-dot tree.
namespace MainGame::RedDotNodeKeys {

constexpr std::string_view Message = "Message";  // daily chats, with one child per relation id
constexpr std::string_view Mail = "Mail", Train = "Train", Signin = "Signin", Achievement = "Achievement";
constexpr std::string_view Story = "Story";  // with one child per character, and one below that per story

inline std::string StoryOf(std::string_view characterCode) {
    return std::string(Story) + "/" + std::string(characterCode);
}
inline std::string StoryOf(std::string_view characterCode, int32_t storyId) {
    return StoryOf(characterCode) + "/" + std::to_string(storyId);
}

}  // namespace MainGame::RedDotNodeKeys
