#pragma once
#include <fmt/format.h>

#include <map>
#include <mutex>
#include <optional>
#include <source_location>
#include <string>
#include <string_view>
#include <vector>

#include "ReZazeroveUI/Panels/Panels.h"
#include "boot/WholeFrames.h"
#include "core/formats/Json.h"
#include "tour/Hands.h"
#include "tour/Phone.h"
#include "ui/Seen.h"

using namespace localserver::accounts;
using namespace std::chrono_literals;

namespace Tour {

// The line of a script that took a step: whoever gives up names it.
using Place = std::source_location;

// Where a finger goes: a name, a path or a text as Sight.h finds them; a node; or pixels from the screen's lower left.
struct Target {
    Target(const char* what, Place place = Place::current()) : what(what), place(place) {}
    Target(std::string what, Place place = Place::current()) : what(std::move(what)), place(place) {}
    Target(std::string_view what, Place place = Place::current()) : what(what), place(place) {}
    Target(Node& node, Place place = Place::current()) : what(node.Name()), place(place), node(&node) {}
    Target(const Seen& seen, Place place = Place::current()) : Target(seen.node, place) {}
    Target(glm::vec2 point, Place place = Place::current()) : place(place), point(point) {}

    std::string what;
    Place place;
    std::optional<Ref<Node>> node;
    std::optional<glm::vec2> point;
};

// A scripted player with his phone, for roads and for tests; README.md shows both. He steps the frames himself, so a
// script reads from top to bottom. Whatever he looks for or touches he waits for, in the game's time; when it does not
// come he throws, and says why.
class Player : public Phone {
public:
    explicit Player(const Options& options = {});
    ~Player();

    // ---- Getting there
    // From the start, through the login by touch, until the town stands.
    Player& LogInAs(const std::string& phone, Place place = Place::current());
    // Until the town stands, as after a restart. He reads the greeting of the day; any other story he leaves open.
    Player& Arrive(Place place = Place::current());
    // Not by touch, so for tests and looks. Returns when the panel has come to rest.
    Player& Open(const ReZazerove::PanelName& panel, ReZazerove::PanelData data = {}, Place place = Place::current());

    // ---- Looking: at once
    bool Has(std::string_view what) const;
    Seen operator[](const Target& target) const;
    std::vector<Seen> All(std::string_view what) const;
    glm::vec2 Middle(const Target& target) const;
    std::vector<std::string> Toasts() const;  // all since the last login
    std::string Toast() const;                // the last one

    // ---- Looking: until it is so
    Seen See(const std::string& what, double seconds = 30, Place place = Place::current());
    Player& Gone(const std::string& what, double seconds = 30, Place place = Place::current());
    // Each toast is seen once.
    Player& SeeToast(const std::string& text, double seconds = 30, Place place = Place::current());
    Player& Await(const std::string& what, const std::function<bool()>& holds, double seconds = 30,
                  Place place = Place::current());
    Player& AwaitScene(const std::string& scene, Place place = Place::current());  // loaded, and at rest
    Player& Settle(Place place = Place::current());                                // no panel moves

    // ---- Touching. He waits until a finger can meet it, and scrolls to it.
    Player& Tap(const Target& target);
    Player& TapNow(const Target& target);  // whether it is covered, locked or disabled: the second of a double tap
    Player& Hold(const Target& target, double seconds);
    Player& Type(const Target& field, std::string_view text);  // in place of what stands there
    Player& Drag(const Target& from, const Target& to, double seconds = 0.25);
    Player& DragBy(const Target& from, glm::vec2 way, double seconds = 0.25);  // in units of a 1080 x 1920 canvas
    struct Stroke {
        Target from, to;
    };
    Player& DragTogether(const std::vector<Stroke>& fingers, double seconds = 0.25);
    // Step by step, with any number of fingers.
    Player& Press(const Target& target, int finger = 0);
    Player& Slide(const Target& to, double seconds = 0.1, int finger = 0);
    Player& Lift(int finger = 0);
    Player& Key(std::string_view name);
    Player& Back() { return Key("Back"); }

    // Waits for a dialogue and taps through it, taking the first answer wherever he is asked.
    Player& ReadStory(Place place = Place::current());
    // The same with the transcript of one, which stays.
    Player& ReadTranscript(Place place = Place::current());

    // ---- What the server knows of who logged in last
    const std::string& Number() const { return number; }
    Json Account() const;  // Account()["energy"]["value"]; the names are those of localserver/State.h
    int64_t Owned(std::string_view itemCode) const;

    // ---- Judging. A complaint fails the road or the test, which goes on.
    bool Check(bool good, std::string_view what, Place place = Place::current());
    template <class Found, class Wanted>
    bool CheckEqual(const Found& found, const Wanted& wanted, std::string_view what, Place place = Place::current()) {
        return found == wanted || Check(false, fmt::format("{}: {}, not {}", what, found, wanted), place);
    }
    // Once no panel moves and a new toast can be read, as NN-name.png. A text in it that does not fit is a complaint.
    Player& Picture(const std::string& name, Place place = Place::current());
    // Lines of the log, and complaints about texts, that contain this are none.
    Player& Expect(std::string part);
    const std::vector<std::string>& Complaints() const { return complaints; }
    // The errors of the log and the texts without translation that nobody expected.
    std::vector<std::string> Surprises() const;

protected:
    std::string number;

private:
    void Listen();
    void LeaveLogin();
    void Hear(Severity severity, std::string_view line);
    bool IsExpected(std::string_view line) const;
    bool HasArrived() const;
    void JudgeFrames();
    void JudgeFrame();
    void JudgePeople();
    void WatchHands();
    glm::vec2 Reach(const Target& target);
    void Move(const std::vector<std::pair<int, glm::vec2>>& goals, double seconds);

    bool loaded = false;  // since the game started, or showed its login again
    std::map<int, glm::vec2> fingers;
    std::vector<std::string> complaints, expected;
    int pictures = 0;
    std::string newPage;
    int newFrames = 0;  // of that page, still to be looked at
    Boot::WholeFrames wholeFrames;
    std::string twice;  // who is
    double twiceSince = 0;
    bool hasToldOfTwice = false;
    HandWatch hands;

    mutable std::mutex hearing;
    std::vector<std::string> toasts, unseenToasts, surprises;
    double toastReadableAt = 0, loginToastGoneAt = 0;
    LogSink ear;
};

}  // namespace Tour
