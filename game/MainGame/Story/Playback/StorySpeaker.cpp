/*
 * Turns a line's speaker tag into a person with art and a display name, and prepares story text
 * for showing. Both use the current user's profile, read anew at each call, so a changed nickname
 * shows the next time a name or text is built.
 */
#include "MainGame/Story/Playback/StorySpeaker.h"

#include "MainGame/Profile/UserDataService.h"
#include "ReZazerove/Story/StorySystemSettingsSO.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "core/formats/Unicode.h"
#include "ui/widgets/Pieces.h"

namespace MainGame {

static const UserData* Profile() {
    return UserDataService::Current().Profile();
}

StorySpeaker StorySpeaker::Of(StoryLineRules::Tags tags) {
    // A line without a speaker tag gets an empty tag and id, hence an empty name and a hidden
    // plate.
    const std::string tag = StoryLineRules::ParseSpeakerTag(tags).value_or("");
    if (tag == "self") return Self();
    return {.tag = tag, .id = tag, .npc = NpcConfigSO::Of(tag)};
}

StorySpeaker StorySpeaker::Self() {
    return {.tag = "self",
            .id = Profile() ? Profile()->IdentityCode : "self",
            .character = PlayerSkinResolver::LookOf(Profile())};
}

const CharacterArt* StorySpeaker::Art() const {
    return character ? static_cast<const CharacterArt*>(character) : npc;
}

std::string StorySpeaker::Nickname() const {
    return IsSelf() && Profile() ? EscapeMarkup(Profile()->Nickname) : "";
}

// For the player: nickname, then the character's name key. An id without art, such as "nobody", is
// itself looked up as text.
std::string StorySpeaker::Name() const {
    if (std::string nickname = Nickname(); !nickname.empty()) return nickname;
    if (character && !character->nameKey.empty()) return GetText(character->nameKey);
    return id.empty() ? "" : GetText(Art() ? Art()->DisplayName() : id);
}

void StorySpeaker::Label(Plate& plate, const std::string& name) const {
    const auto settings = StorySystemSettingsSO::OrDefaults();
    const StorySpeakerDefinition* known = settings->TryGet(tag);
    plate.node.SetActive(!name.empty());
    // A tag missing from the settings gets the default plate.
    plate.SetSprites(known ? known->plate : StorySpeakerDefinition().plate);
    plate.SetText(name);
}

// Without a profile or with an empty nickname the placeholder stays in the text and a warning is
// logged.
std::string ResolveStoryText(std::string text) {
    std::erase(text, '\r');
    if (text.find("{{nickname}}") == text.npos) return text;
    const UserData* user = Profile();
    if (!user) {
        Log::Warning("[StoryDialogPanel] nickname 占位符未替换(无用户数据): userData=非null current=null");
    } else if (user->Nickname.empty()) {
        Log::Warning("[StoryDialogPanel] nickname 占位符未替换(昵称为空): playerId={} identityCode={}", user->PlayerId,
                     user->IdentityCode);
    } else {
        Log::Info("[StoryDialogPanel] nickname 占位符已替换: playerId={} nickname={}", user->PlayerId, user->Nickname);
        return Fill(text, {{"nickname", user->Nickname}});
    }
    return text;
}

}  // namespace MainGame
