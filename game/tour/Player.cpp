/*
 * Plays the game as a person would: finds things by name, waits until they can be touched, moves
 * fingers and reads toasts. Waiting goes through RunUntil and touching through Press, Move and
 * Lift, so the game's time passes only in frames. A step that cannot be done ends in GiveUp, which
 * throws; a flaw that does not stop the player is collected by Check as a complaint. Meanwhile
 * Hear gathers toasts and errors from the log, and the judges look on after each frame. Listen
 * ties all this to the running Application and has to be repeated for each new one.
 */
#include "tour/Player.h"

#include <algorithm>
#include <filesystem>

#include "MainGame/Session/PreloadSignals.h"
#include "MainGame/Story/FriendStoryPlayer.h"
#include "MainGame/Story/Playback/IStoryPlaybackController.h"
#include "ReZazerove/Contracts/IStoryModule.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazerove/SignalBus.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"
#include "core/Changes.h"
#include "device/TestDevice.h"
#include "graphics/Bitmap.h"
#include "tour/FrameTimes.h"
#include "tour/Sight.h"
#include "ui/Interface.h"
#include "ui/widgets/Image.h"
#include "ui/widgets/ScrollView.h"
#include "ui/widgets/TextField.h"
#include "ui/widgets/Toggle.h"

namespace Tour {

using namespace ReZazerove;

namespace {

const std::string LoginScene = "LoadingScene";
constexpr double Patience = 30, ToastRises = 0.5, ToastStays = 2.7;  // seconds

// Longer frames while nobody looks: the longest that tweens still follow.
class Hurry {
public:
    // Hurries may be nested, as when LogInAs calls Arrive and that calls ReadStory: each one puts
    // back what it found, so the outermost restores the usual length, also when a step throws.
    explicit Hurry(Phone& phone) : phone(phone), usual(std::exchange(phone.frameSeconds, 0.05)) {}
    ~Hurry() { phone.frameSeconds = usual; }

private:
    Phone& phone;
    double usual;
};

bool IsBeingGreeted() {
    const auto* stories = ServiceContainer::Find<MainGame::IStoryPlaybackController>();
    return stories && stories->CurrentStoryId() == MainGame::FriendStoryPlayer::DailyReminder;
}

// His steps stand in the log between the game's lines.
void Note(std::string_view step, std::string_view what) {
    Log::Info("▶ {} {}", step, what);
}

// A target that carries a node is not searched for by name. The result may be null.
Node* NodeOf(const Target& target) {
    return target.node ? target.node->Get() : Find(target.what);
}

// For messages of failure, so it must work before there is a UIManager too. Each key brings its
// own leading space, and so does " none".
std::string OpenPanels() {
    const UIManager* panels = UIManager::Instance();
    std::string keys;
    for (const auto layer : {UILayerType::Global, UILayerType::Window, UILayerType::Panel})
        for (const std::string& key : panels ? panels->GetActiveKeys(layer) : std::vector<std::string>())
            keys += " " + key;
    return keys.empty() ? " none" : keys;
}

// Turns the caller's place into a prefix such as "Shop.cpp:42: ", without the folders.
std::string Named(const Place& place) {
    return fmt::format("{}:{}: ", std::filesystem::path(place.file_name()).filename().string(), place.line());
}

[[noreturn]] void GiveUp(const Place& place, const std::string& why) {
    throw std::runtime_error(fmt::format("{}{} (in {}; panels:{})", Named(place), why,
                                         Application::Current().scenes.Active(), OpenPanels()));
}

// Goes from the coarsest reason to the finest and gives the first that applies. A null node is
// allowed and means that nothing was found.
std::string WhyOutOfReach(Node* node) {
    if (!node) return "is not there";
    if (!IsVisible(*node)) return "cannot be seen";
    if (LockedAt(*node)) return "lies in a panel that is locked or covered";
    if (const Control* control = node->InAncestors<Control>(); control && !control->Interactable())
        return "is disabled";
    const Node* top = Application::Current().Service<Interface>().pointers.TopAt(MiddleOf(*node));
    return top ? "lies under " + top->Name() : "is out of sight";
}

void ScrollTo(Node& node) {
    if (!node.HasRect() || LockedAt(node)) return;
    // From the inside out, since views can be nested: each one that can scroll and hides the
    // middle of the node is moved.
    for (Node* above = node.Parent(); above; above = above->Parent())
        if (auto* view = above->Get<ScrollView>(); view && view->canScroll && !view->Lets(MiddleOf(node)))
            view->ScrollTo(node);
}

}  // namespace

Player::Player(const Options& options)
    : Phone(options), ear([this](Severity severity, std::string_view line) { Hear(severity, line); }) {
    // Phone's constructor has already started the game, and the ear was not there yet; what was
    // logged until then is caught up on here.
    for (const LogCapture::Line& line : log.Lines()) Hear(line.severity, line.text);
    restarted = [this] { Listen(); };
    Listen();
}

// While his ears are still there.
Player::~Player() {
    Close();
}

// Everything is subscribed in the name of the current Application. A restart makes another, so
// this runs again, and what was known of the old game, its loading and the fingers on it, is
// forgotten.
void Player::Listen() {
    loaded = false;
    fingers.clear();
    SignalBus::Subscribe<MainGame::LoadingFinishedSignal>({&App(), [this](const auto&) { LeaveLogin(); }});
    // Coming back to the login scene means that loading must finish anew; other scenes leave the
    // flag as it is.
    App().scenes.loaded.Add({&App(), [this](const std::string& scene) { loaded &= scene != LoginScene; }});
    // The UIManager may not exist yet, and JudgeFrames uses it at once.
    if (options.judgesFrames) UIManager::WhenReady({&App(), [this] { JudgeFrames(); }});
    if (options.watchesHands) App().Service<FrameTimes>().measured.Add({&App(), [this](double) { WatchHands(); }});
}

// A page that comes in pieces is seen by whoever opens it, but in no picture of a screen at rest. After a tap a frame
// may be kept back for its pictures, for as long as that is bearable. A page that comes by itself has had the time to
// fetch them first: a slow phone would show it without.
void Player::JudgeFrames() {
    constexpr int FirstFrames = 3;
    constexpr double Answer = 1;  // seconds after a touch
    struct Unasked {
        std::string page;
        double touchedAt = 0;
    };
    // Shared, because the two listeners outlive this call and pass the page from one to the other.
    const auto unasked = std::make_shared<Unasked>();
    const auto notice = [this, unasked](const std::string& panel, bool isVisible) {
        if (!isVisible) return;
        // A page that becomes visible takes the place of the one before, even if that had frames
        // left to judge.
        newPage = panel, newFrames = FirstFrames;
        const auto* page = Panels::Get(panel);
        const bool isCovered = SceneTransitionManager::Instance()->IsLoading();
        // After a touch at 10.0 s a page at 10.8 s is taken as its answer, one at 11.2 s has come
        // by itself. What appears behind a scene's transition is not judged here.
        if (page && page->Layer() == UILayerType::Panel && !isCovered && Now() > unasked->touchedAt + Answer)
            unasked->page = panel;
    };
    const auto judge = [this, unasked](double) {
        if (!Ui().pointers.All().empty()) unasked->touchedAt = Now();
        // Taken out as it is read, so a page is judged in one frame only: the first that is
        // measured after it became visible.
        if (const std::string page = std::exchange(unasked->page, {}); !page.empty()) {
            const std::string fault = page + " comes by itself before its pictures";
            // The glance comes first, so the list of expected faults is searched only if there are
            // holes.
            Check(Glance().holes == 0 || IsExpected(fault), fault);
        }
        JudgeFrame(), JudgePeople();
    };
    UIManager::Instance()->OnPanelVisibilityChanged.Add({&App(), notice});
    App().Service<FrameTimes>().measured.Add({&App(), judge});
}

// While they change places, both may be seen for a moment.
void Player::JudgePeople() {
    constexpr double TimeToStepBack = 0.6;
    const bool isStory = Panels::IsPresent(PanelType::StoryDialogPanel);
    // The clock starts again whenever the name changes, also when it becomes empty, so only one
    // unbroken spell of more than 0.6 s counts.
    if (Changes(twice, isStory ? SeenTwice() : "")) twiceSince = Now();
    if (!twice.empty() && !hasToldOfTwice && Now() > twiceSince + TimeToStepBack)
        hasToldOfTwice = !Check(false, twice + " talks and stands on the page below");
}

void Player::JudgeFrame() {
    if (newFrames == 0) return;
    // Counted down even if the frame is then excused, so a page is watched for three frames and no
    // longer.
    --newFrames;
    const FrameStatistics frame = Glance();
    const bool isPressed = std::ranges::any_of(
        Ui().pointers.All(), [](const auto& finger) { return finger.phase < Pointers::Phase::Ended; });
    // MayShow stands first so that it is asked about each of these frames, pressed or not. While a
    // finger is still down, holes are forgiven.
    if (wholeFrames.MayShow(frame) && !isPressed)
        Check(frame.holes == 0, fmt::format("{} is first shown with holes", newPage));
}

// Its toasts are nobody's business in the town.
void Player::LeaveLogin() {
    loaded = true;
    const std::lock_guard lock(hearing);
    toasts.clear();
    unseenToasts.clear();
    // A toast heard at 10.0 s can be read from 10.5 s and is gone at 13.2 s; HasArrived waits for
    // that.
    loginToastGoneAt = toastReadableAt + ToastStays;
}

void Player::Hear(Severity severity, std::string_view line) {
    constexpr std::string_view ToastLine = "ShowToast: ";
    const std::lock_guard lock(hearing);
    if (line.starts_with(ToastLine)) {
        // Kept twice: toasts holds all since the login for Toasts and Toast, while SeeToast uses
        // up the unseen ones.
        unseenToasts.push_back(toasts.emplace_back(line.substr(ToastLine.size())));
        toastReadableAt = Now() + ToastRises;
    }
    // Only English tells: in Chinese a text that is translated already looks like a key.
    const bool untranslated = line.starts_with("[Localization] 缺词条（当前 en-US");
    // Stored without asking what is expected. Surprises sorts that out when it is called, so
    // Expect may also come after the line.
    if (severity == Severity::Error || untranslated) surprises.emplace_back(line);
}

// ---- Getting there

Player& Player::LogInAs(const std::string& phone, Place place) {
    const Hurry hurry(*this);
    See("LoginPanel", Patience, place);
    Run(0.3);  // who is remembered gets in by himself
    // Without the field the game has let a remembered player in. That is accepted if no number is
    // known yet or if it is the same one.
    if (Has("LoginPanel/phone")) {
        const Target agree("LoginPanel/agree", place);
        Type({"LoginPanel/phone", place}, phone);
        // A tap turns the toggle over, so one that is already on must be left alone.
        if (!(*this)[agree].As<Toggle>().On()) Tap(agree);
        Tap({"LoginPanel/login", place});
    } else if (!number.empty() && number != phone) {
        GiveUp(place, number + " has not logged out");
    }
    number = phone;
    return Arrive(place);
}

Player& Player::Arrive(Place place) {
    const Hurry hurry(*this);
    Await("the town stands", [this] { return HasArrived(); }, 60, place);
    // A greeting may start shortly after the arrival. Half a second is given to it, and the result
    // does not matter: the next line looks for itself.
    RunUntil([] { return MainGame::StoryTriggerQueue::Current().IsIdle() || IsBeingGreeted(); }, 0.5);
    if (IsBeingGreeted()) ReadStory(place);
    return Settle(place);
}

// The signal alone is not enough: the last toast of the login must have left, no loading page may
// stand in the world, and another scene must be active.
bool Player::HasArrived() const {
    if (!loaded || Now() < loginToastGoneAt || App().world.First<ISceneLoadingPage>()) return false;
    return App().scenes.Active() != LoginScene;
}

Player& Player::Open(const PanelName& panel, PanelData data, Place place) {
    Note("open", panel.key);
    // Panels need a UIManager. While there is none the game is still starting, and the login panel
    // shows that it is ready.
    if (!UIManager::Instance()) See("LoginPanel", Patience, place);
    Panels::Load(panel, std::move(data));
    return Await(panel.key + " opens", [&] { return Panels::IsPresent(panel); }, Patience, place).Settle(place);
}

Player& Player::ReadStory(Place place) {
    const Hurry hurry(*this);
    const auto isOver = [] { return !Panels::IsPresent(PanelType::StoryDialogPanel); };
    Await("a story begins", [&] { return !isOver(); }, Patience, place);  // not the last one, on its way out
    for (const double deadline = Now() + 10 * Patience; !isOver();) {
        if (Now() > deadline) GiveUp(place, "the story does not end");
        // A choice goes before the tap to continue, and it is always the first one. Tap waits
        // until the choice can be touched; TapNow goes straight to the middle of the other without
        // that test.
        Has("StoryDialogPanel/choice") ? Tap({All("StoryDialogPanel/choice")[0].node, place})
                                       : TapNow({"StoryDialogPanel/continue", place});
        RunUntil(isOver, 0.1);
    }
    return *this;
}

Player& Player::ReadTranscript(Place place) {
    const auto isOver = [] { return !ServiceContainer::Find<IStoryModule>()->Owner(); };
    Await("a transcript begins", [&] { return Has("StoryReviewPanel") && !isOver(); }, Patience, place);
    while (!isOver()) {
        Await("a question or the end", [&] { return isOver() || Has("StoryReviewPanel/choice"); }, 90, place);
        // Waits until the choice has gone, or the next round would find the same question and
        // answer it twice.
        if (!isOver())
            Tap({All("StoryReviewPanel/choice")[0].node, place}).Gone("StoryReviewPanel/choice", Patience, place);
    }
    return *this;
}

// ---- Looking

bool Player::Has(std::string_view what) const {
    return !FindAll(what).empty();
}

// Looks at once and does not wait; See is the one that waits.
Seen Player::operator[](const Target& target) const {
    Node* node = NodeOf(target);
    if (!node) GiveUp(target.place, target.what + " is not there");
    return Seen(*node);
}

std::vector<Seen> Player::All(std::string_view what) const {
    std::vector<Seen> all;
    for (Node* node : FindAll(what)) all.emplace_back(*node);
    return all;
}

// Unlike Reach this neither waits nor scrolls, nor asks whether a finger could get there.
glm::vec2 Player::Middle(const Target& target) const {
    if (target.point) return *target.point;
    Node* node = NodeOf(target);
    if (!node) GiveUp(target.place, target.what + " is not there");
    return MiddleOf(*node);
}

std::vector<std::string> Player::Toasts() const {
    const std::lock_guard lock(hearing);
    return toasts;
}

std::string Player::Toast() const {
    const std::lock_guard lock(hearing);
    return toasts.empty() ? "" : toasts.back();
}

Seen Player::See(const std::string& what, double seconds, Place place) {
    Note("see", what);
    Node* node = nullptr;
    // Searched anew in each frame, as the node may appear or be replaced meanwhile. The last one
    // found, or null, tells GiveUp what is wrong.
    if (!RunUntil([&] { return (node = Find(what)) && IsVisible(*node); }, seconds))
        GiveUp(place, what + " " + WhyOutOfReach(node));
    return Seen(*node);
}

Player& Player::Gone(const std::string& what, double seconds, Place place) {
    return Await(what + " goes away", [&] { return !Has(what); }, seconds, place);
}

Player& Player::AwaitScene(const std::string& scene, Place place) {
    const auto stands = [&] {
        return App().scenes.Active() == scene && !SceneTransitionManager::Instance()->IsLoading();
    };
    return Await(scene + " stands", stands, Patience, place).Settle(place);
}

Player& Player::SeeToast(const std::string& text, double seconds, Place place) {
    Note("see the toast", text);
    // Works on a copy, because Says may write to the log, and Hear would then need the lock that
    // is held here.
    const auto isShown = [&] {
        std::unique_lock lock(hearing);
        const std::vector<std::string> unseen = unseenToasts;
        lock.unlock();  // reading may write to the log
        const auto it =
            std::find_if(unseen.begin(), unseen.end(), [&](const auto& toast) { return Says(toast, text); });
        if (it == unseen.end()) return false;
        lock.lock();
        // Lines heard meanwhile were added at the end, so the position still fits. Older toasts go
        // along with the one found: of A, B and C, seeing B leaves only C, so toasts have to be
        // asked for in their order.
        unseenToasts.erase(unseenToasts.begin(), unseenToasts.begin() + (it - unseen.begin()) + 1);
        return true;
    };
    if (!RunUntil(isShown, seconds))
        GiveUp(place, fmt::format("no toast says \"{}\"; the last was \"{}\"", text, Toast()));
    return *this;
}

Player& Player::Await(const std::string& what, const std::function<bool()>& holds, double seconds, Place place) {
    Note("wait until", what);
    if (!RunUntil(holds, seconds)) GiveUp(place, fmt::format("waited {} s in vain until {}", seconds, what));
    return *this;
}

Player& Player::Settle(Place place) {
    const auto still = [this] {
        bool moves = false;
        for (Node* root : {&App().world.Scene(), &App().world.Persistent()})
            root->EachInSubtree<AbstractBasePanel>(
                [&](const AbstractBasePanel& panel) { moves |= panel.Running() && panel.IsPlayingAnimation(); });
        return !moves;
    };
    // One frame in any case, so that movements which the last step set off have begun before
    // anybody asks whether something moves.
    Frame();
    if (!RunUntil(still, Patience)) GiveUp(place, "a panel does not come to rest");
    return *this;
}

// ---- Touching

glm::vec2 Player::Reach(const Target& target) {
    // A bare point is taken as it is, without waiting or a test of what lies there.
    if (target.point) return *target.point;
    Note("touch", target.what);
    std::optional<glm::vec2> point;
    // Tried again in each frame: scrolling may need time, and a panel on its way in may not be
    // touchable yet.
    const auto met = [&] {
        Node* node = NodeOf(target);
        if (node) ScrollTo(*node);
        return node && (point = TouchPoint(*node));
    };
    if (!RunUntil(met, Patience)) GiveUp(target.place, target.what + " " + WhyOutOfReach(NodeOf(target)));
    return *point;
}

Player& Player::Tap(const Target& target) {
    // Press and Lift run a frame each, so the game sees the finger down before it sees it go.
    return Press(target).Lift();
}

Player& Player::TapNow(const Target& target) {
    // As a point the target passes through Reach untested, so what covers it gets the tap.
    return Tap(Middle(target));
}

Player& Player::Hold(const Target& target, double seconds) {
    Press(target).Run(seconds);
    return Lift();
}

Player& Player::Type(const Target& field, std::string_view text) {
    Tap(field);
    Keyboard& keyboard = Ui().keyboard;
    if (!keyboard.Focus()) GiveUp(field.place, field.what + " takes no text");
    keyboard.Press(EditKey::SelectAll);
    // The selected text is replaced by typing. Typing nothing would leave it there, hence the
    // Backspace for an empty text.
    text.empty() ? keyboard.Press(EditKey::Backspace) : keyboard.Type(text);
    Frame();
    return *this;
}

Player& Player::Drag(const Target& from, const Target& to, double seconds) {
    return Press(from).Slide(to, seconds).Lift();
}

Player& Player::DragBy(const Target& from, glm::vec2 way, double seconds) {
    // The way is given for a screen of 1080x1920 and scaled by the geometric mean of both sides.
    // On 540x960 a way of 200 becomes 100; on 1920x1080 the shares multiply to 1 and it stays 200.
    const glm::vec2 start = Reach(from), shares = Ui().Screen() / glm::vec2(1080, 1920);
    return Drag(start, start + way * std::sqrt(shares.x * shares.y), seconds);
}

Player& Player::DragTogether(const std::vector<Stroke>& strokes, double seconds) {
    std::vector<std::pair<int, glm::vec2>> goals;
    // All starts and goals are found before the first finger goes down, because Reach may run
    // frames. Then all touch within the same frame.
    for (const Stroke& stroke : strokes) {
        const int finger = static_cast<int>(goals.size());
        fingers[finger] = Reach(stroke.from);
        goals.emplace_back(finger, Middle(stroke.to));
    }
    for (const auto& [finger, goal] : goals) Ui().pointers.Down(finger, fingers[finger]);
    Frame();
    Move(goals, seconds);
    // extract gives the finger's last place and takes it off the list in one step.
    for (const auto& [finger, goal] : goals) Ui().pointers.Up(finger, fingers.extract(finger).mapped());
    Frame();
    return *this;
}

Player& Player::Press(const Target& target, int finger) {
    const glm::vec2 point = Reach(target);
    // The place is remembered for Move and Lift; the finger stays down until one of its Lifts.
    Ui().pointers.Down(finger, fingers[finger] = point);
    Frame();
    return *this;
}

Player& Player::Slide(const Target& to, double seconds, int finger) {
    Move({{finger, Middle(to)}}, seconds);
    return *this;
}

void Player::Move(const std::vector<std::pair<int, glm::vec2>>& goals, double seconds) {
    // Each frame covers an equal part of what is left: from 0 to 90 in three frames goes 90/3,
    // 60/2 and 30/1, so the last step ends on the goal without gathering errors. However short the
    // time, there is one frame. The finger must be down, or at() throws.
    for (long left = std::max(1L, std::lround(seconds / frameSeconds)); left > 0; --left) {
        for (const auto& [finger, goal] : goals) {
            glm::vec2& place = fingers.at(finger);
            place += (goal - place) / static_cast<float>(left);
            Ui().pointers.Move(finger, place);
        }
        Frame();
    }
}

Player& Player::Lift(int finger) {
    Ui().pointers.Up(finger, fingers.at(finger));
    fingers.erase(finger);
    Frame();
    return *this;
}

Player& Player::Key(std::string_view name) {
    Note("press", name);
    Device().keys.Press(name);
    // A frame between pressing and releasing, or the game might never see the key down.
    Frame();
    Device().keys.Release(name);
    Frame();
    return *this;
}

// ---- The server

Json Player::Account() const {
    std::string error;
    // Throws if the server's answer is no JSON; the account is that of the number last logged in.
    return ParseJson(server.Account(number), error).value();
}

int64_t Player::Owned(std::string_view itemCode) const {
    // An item that is not in the bag counts as 0.
    return Account()["bag"][itemCode].To<int64_t>().value_or(0);
}

// ---- Judging

bool Player::Check(bool good, std::string_view what, Place place) {
    // Unlike GiveUp this lets the run go on: the complaint is kept, noted in the log and the
    // result handed back.
    if (good) return true;
    Note("complain:", complaints.emplace_back(Named(place) + std::string(what)));
    return false;
}

// The dark that a story or a window has left still fades.
static bool IsDusk() {
    const UIManager* panels = UIManager::Instance();
    const Node* dusk = panels ? panels->WindowLayer().Find("dusk") : nullptr;
    return dusk && dusk->Get<Image>()->color.alpha > 0;
}

Player& Player::Picture(const std::string& name, Place place) {
    Settle(place);
    // The result is not looked at: if the dark stays for all that time, the picture is taken with
    // it.
    RunUntil([] { return !IsDusk(); }, Patience);
    // Until the last toast has risen. If that is past, the time is negative and no frame runs.
    Run(toastReadableAt - Now());
    const std::string file = fmt::format("{:02}-{}.png", ++pictures, name);
    Note("picture", file);
    std::filesystem::create_directories(options.pictures);
    if (!SavePng(Screenshot(), options.pictures + "/" + file)) complaints.push_back(file + " cannot be written");
    for (const std::string& misfit : TextsThatDoNotFit()) {
        // Complaints begin with the name of their picture, so only their ends are compared. A
        // misfit seen in several pictures is reported with the first.
        const auto again = [&](const std::string& complaint) { return complaint.ends_with(misfit); };
        if (!IsExpected(misfit) && std::none_of(complaints.begin(), complaints.end(), again))
            complaints.push_back(file + ": " + misfit);
    }
    return *this;
}

// With a picture of the moment.
void Player::WatchHands() {
    for (const std::string& fault : hands.Look(Now())) {
        if (IsExpected(fault)) continue;
        // Named after the game's time, such as "hand-12.3.png", so the picture can be matched with
        // the moment in the run.
        const std::string file = fmt::format("hand-{:.1f}.png", Now());
        std::filesystem::create_directories(options.pictures);
        SavePng(Screenshot(), options.pictures + "/" + file);
        Note("complain:", complaints.emplace_back(file + ": " + fault));
    }
}

Player& Player::Expect(std::string part) {
    expected.push_back(std::move(part));
    return *this;
}

bool Player::IsExpected(std::string_view line) const {
    // Any part of the line is enough. An empty part is found in every line and would excuse them
    // all.
    return std::any_of(expected.begin(), expected.end(),
                       [&](const auto& part) { return line.find(part) != line.npos; });
}

std::vector<std::string> Player::Surprises() const {
    const std::lock_guard lock(hearing);
    std::vector<std::string> lines;
    for (const std::string& line : surprises)
        if (!IsExpected(line) && std::find(lines.begin(), lines.end(), line) == lines.end()) lines.push_back(line);
    return lines;
}

}  // namespace Tour
