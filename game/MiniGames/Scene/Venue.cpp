/*
 * Gives a scene's shared panels the look and words of one game, and keeps pop-ups out of its
 * rounds. MiniGameVenue hands its texts and pictures to the start panel once it is built, and has
 * its gate registered with the push delivery while it is enabled. VenueLook pieces find that venue
 * through the running scene and take hue and sprites from it, at building and at each enabling.
 */
#include "MiniGames/Scene/Venue.h"

#include "MiniGames/Panels/StartPanel.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ui/Sprites.h"
#include "ui/widgets/Pieces.h"

namespace MiniGames {

const MiniGameVenue* MiniGameVenue::Instance() {
    return Application::Current().world.Scene().InSubtree<MiniGameVenue>();
}

static std::string AwningOf(const MiniGameVenue& venue) {
    return "ui/awning/" + venue.hue;
}

void MiniGameVenue::OnBuilt() {
    awning = Application::Current().Service<Sprites>().Find(AwningOf(*this));
    auto* start = node.InSubtree<StartPanel>();
    if (!start) return;
    start->sentEvent = true;
    start->openPanel = true;
    start->panelname = gamePanel;
    const auto part = [this](const char* name) { return node.FindDeep(name); };
    part("place")->Get<Plate>()->SetText(GetText(place.empty() ? Application::Current().scenes.Active() : place));
    part("pauseHint")->Get<Label>()->SetKey(pauseHint);
    part("pauseHint")->SetActive(!pauseHint.empty());
    part("cover")->Get<Image>()->SetSprite(coverSprite);
    part("cover")->SetActive(!coverSprite.empty());
}

void MiniGameVenue::OnEnabled() {
    // The name is set before the gate is registered, so that SceneName answers rightly from the
    // first question on.
    popUps.sceneName = Application::Current().scenes.Active();
    if (auto* gate = PushDeliveryGate::Instance()) gate->Register(popUps);
    popUps.BecameModalReady();  // the scene stands; from here on the gate asks in every frame
}

void MiniGameVenue::OnDisabled() {
    if (Application::Current().Quitting()) return;
    if (auto* gate = PushDeliveryGate::Instance()) gate->Unregister(popUps);
}

// A panel that is locked is waiting for its round to be paid for.
bool MiniGameVenue::PopUpGate::CanShowModal() const {
    // The win panel goes before the top of the stack. Any other panel on top than a StartPanel
    // makes the cast null, and the answer no.
    const UIManager* panels = UIManager::Instance();
    if (!panels) return false;
    const AbstractBasePanel* betweenRounds = Panels::IsPresent(PanelType::WinPanel)
                                                 ? Panels::Get(PanelType::WinPanel)
                                                 : dynamic_cast<const StartPanel*>(panels->Peek());
    return betweenRounds && !betweenRounds->IsInputBlocked();
}

void VenueLook::Dress() {
    const MiniGameVenue* venue = MiniGameVenue::Instance();
    if (!venue) return;
    Paint ink;
    TextForm<Paint>::Parse(venue->hue == "sun" ? "text" : "text-on-shade", ink);
    // The order counts: a node with a Board is dressed through its awning child, even if it
    // carries an Image too.
    if (node.Get<Board>()) {
        Node* awning = node.Find("awning");
        if (!awning) return;  // it is built after this
        awning->Get<Image>()->SetSprite(AwningOf(*venue));
        awning->Find("title")->Get<Label>()->SetColor(ink);
    } else if (auto* plate = node.Get<Plate>()) {
        plate->textColor = ink;
        plate->SetSprites("ui/plate/" + venue->hue);
    } else if (auto* picture = node.Get<Image>()) {
        // An empty sprite name leaves the picture as it was built.
        const std::string& sprite = isBehindBoard ? venue->roundSprite : venue->backdropSprite;
        if (!sprite.empty()) picture->SetSprite(sprite);
    }
}

REGISTER(MiniGameVenue, VenueLook)

}  // namespace MiniGames
