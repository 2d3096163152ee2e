/*
 * Walks the chosen roads, each in a forked process of its own, several at a time, and prints a
 * verdict for each. Scripts link themselves into a list before main; Walk picks from it, prepares
 * a folder and forks, and WalkHere plays the road there. Only the files in that folder and the
 * exit status come back to the parent. So the folder has to be emptied before the fork, and Report
 * may read it only after the process has ended.
 */
#include "tour/Tour.h"

#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <cstring>
#include <fstream>
#include <thread>

#include "graphics/Bitmap.h"
#include "tour/Album.h"
#include "tour/Road.h"

// The tour itself starts no application and no thread, so it can fork. A road's process leaves all that there is to
// tell in its folder; one that crashes takes nobody with it.
namespace Tour {

namespace fs = std::filesystem;
using Watch = std::chrono::steady_clock;

namespace {

const fs::path Folder = "build/tour";
// Nothing handles the alarm in this code, so it ends the process by SIGALRM, which Report calls
// "hangs".
constexpr unsigned LongestRoad = 30 * 60;  // seconds on the wall, for a road that hangs
constexpr size_t ComplaintsShown = 8;

// No names means all roads. A name that fits none throws before any folder is deleted or any
// process started.
std::vector<const Script*> Choose(const std::vector<std::string>& names) {
    const auto means = [](std::string_view name, const Script* road) {
        // A star at the end asks for a beginning: "tall*" takes "tall-phone", and "*" alone takes
        // every road.
        return name.ends_with('*') ? road->name.starts_with(name.substr(0, name.size() - 1)) : road->name == name;
    };
    std::vector<const Script*> roads = Script::All(Script::Kind::Road);
    for (const std::string& name : names)
        if (std::none_of(roads.begin(), roads.end(), [&](const Script* road) { return means(name, road); }))
            throw std::invalid_argument("there is no road " + name + "; ./play --tour --list names them");
    std::erase_if(roads, [&](const Script* road) {
        return !names.empty() &&
               std::none_of(names.begin(), names.end(), [&](auto& name) { return means(name, road); });
    });
    return roads;
}

// A walk in another language or shape keeps its pictures beside those of the usual one.
fs::path FolderOf(const Script& road, const Wishes& wishes) {
    // "tall-phone" in "en" at 1080 by 2400 becomes "tall-phone.en.1080x2400".
    std::string name(road.name);
    if (!wishes.language.empty()) name += "." + wishes.language;
    if (wishes.screen) name += fmt::format(".{}x{}", wishes.screen->x, wishes.screen->y);
    return Folder / name;
}

std::vector<std::string> Play(const Script& road, const Options& options) {
    Player player(options);
    // Declared after the player, whose clock it reads, and therefore gone before him.
    const LogSink writer([&](Severity severity, std::string_view line) {
        const char* mark = severity == Severity::Error ? "error: " : severity == Severity::Warning ? "warning: " : "";
        fmt::print(stderr, "{:8.2f}  {}{}\n", player.Now(), mark, line);
    });
    std::vector<std::string> complaints;
    try {
        road.play(player);
        player.Close();  // what goes wrong at the end counts, too
    } catch (const std::exception& error) {
        complaints.emplace_back(error.what());
        // The road may have failed when no application exists, and then there is no screen to
        // save.
        if (Application::Exists()) SavePng(player.Screenshot(), options.pictures + "/stuck.png");
    }
    // His own complaints go in front, as they came before the exception that ended the road.
    complaints.insert(complaints.begin(), player.Complaints().begin(), player.Complaints().end());
    for (const std::string& line : player.Surprises()) complaints.push_back("in the log: " + line);
    return complaints;
}

// Runs in the child and must not return, or the child would go on with the loop in Walk and fork
// roads itself.
[[noreturn]] void WalkHere(const Script& road, const Wishes& wishes, const fs::path& folder) {
    // When the tour is killed, its roads go with it instead of playing on unattended.
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    alarm(LongestRoad);
    if (!std::freopen((folder / Album::LogFile).c_str(), "w", stderr)) std::exit(1);
    // Unbuffered, so that the lines before a crash are in the log.
    std::setvbuf(stderr, nullptr, _IONBF, 0);
    // Standard output goes to the same log, or the road's prints would mix with the tour's report.
    dup2(STDERR_FILENO, STDOUT_FILENO);

    Options options = road.options;
    options.pictures = folder;
    options.judgesFrames = options.watchesHands = true;
    // What was asked for on this walk overrides the road's own options, and those hold where
    // nothing was asked.
    options.screen = wishes.screen.value_or(options.screen);
    if (!wishes.language.empty()) options.language = wishes.language;
    // Play catches what the script throws; this is for the rest, such as a player who cannot be
    // constructed.
    try {
        for (const std::string& complaint : Play(road, options)) Album::Complain(folder, complaint);
    } catch (const std::exception& error) {
        Album::Complain(folder, error.what());
    }
    // Zero even with complaints, which are in the folder by now. Any other status is thus left to
    // mean a crash or a failure at exit.
    std::exit(0);
}

struct Walker {
    fs::path folder;
    Watch::time_point start;
};

// Prints its line. False when it has complaints.
bool Report(const Walker& walker, int status) {
    // The bad end is written down as one more complaint, so the reading below counts it and the
    // road fails even if it had none of its own.
    if (status != 0) {
        const std::string how = !WIFSIGNALED(status) ? "crashed or leaked"
                                : WTERMSIG(status) == SIGALRM
                                    ? "hangs"
                                    : fmt::format("crashed ({})", strsignal(WTERMSIG(status)));
        Album::Complain(walker.folder, "the game " + how);
    }
    const std::vector<std::string> complaints = Album::Complaints(walker.folder);
    fmt::print("{:6} {:32} {:5.1f} s  {} pictures\n", complaints.empty() ? "ok" : "FAILED",
               walker.folder.filename().string(), std::chrono::duration<double>(Watch::now() - walker.start).count(),
               Album::Pictures(walker.folder).size());
    // Of 11 complaints 8 are printed, followed by "and 3 more".
    for (size_t i = 0; i < std::min(complaints.size(), ComplaintsShown); ++i)
        fmt::print("         {}\n", complaints[i]);
    if (complaints.size() > ComplaintsShown) fmt::print("         and {} more\n", complaints.size() - ComplaintsShown);
    if (!complaints.empty()) fmt::print("         {}\n", (walker.folder / Album::LogFile).string());
    return complaints.empty();
}

}  // namespace

// Constant initialization sets this before any Script is constructed. The order of constructors
// across source files is not fixed, and a later reset would lose those already linked.
static constinit const Script* latest = nullptr;

// Puts itself at the head of the list and keeps the former head as `next`. The list holds bare
// addresses, so a script has to live as long as the program, as the static ones of the macros do.
Script::Script(Kind kind, std::string_view name, void (*play)(Player&), Options options)
    : kind(kind), name(name), play(play), options(std::move(options)), next(std::exchange(latest, this)) {}

std::vector<const Script*> Script::All(Kind kind) {
    std::vector<const Script*> all;
    for (const Script* script = latest; script; script = script->next)
        if (script->kind == kind) all.push_back(script);
    std::sort(all.begin(), all.end(), [](const Script* one, const Script* other) { return one->name < other->name; });
    // Finds equal names only because they are neighbours after sorting. A road and a look may
    // share a name, since each kind is checked by itself.
    const auto twice = std::adjacent_find(
        all.begin(), all.end(), [](const Script* one, const Script* other) { return one->name == other->name; });
    if (twice != all.end()) throw std::logic_error("two scripts are called " + std::string((*twice)->name));
    return all;
}

bool Walk(const std::vector<std::string>& names, const Wishes& wishes) {
    const std::vector<const Script*> roads = Choose(names);
    // Only a full walk in the usual language and shape clears everything; any other keeps the
    // folders of roads it does not walk.
    if (names.empty() && wishes.language.empty() && !wishes.screen) fs::remove_all(Folder);
    // hardware_concurrency may return 0 when the number is unknown, hence at least one.
    const size_t jobs = wishes.jobs > 0 ? wishes.jobs : std::max(1u, std::thread::hardware_concurrency());
    std::map<pid_t, Walker> walkers;
    int passed = 0, failed = 0;
    // Starts roads while there is room, then waits for one to end. With three roads and two jobs:
    // two forks, a wait, the third fork, two more waits.
    for (auto next = roads.begin(); next != roads.end() || !walkers.empty();) {
        // Text still in the buffer would be copied by fork and written a second time by the child.
        std::fflush(stdout);
        if (next != roads.end() && walkers.size() < jobs) {
            const Script& road = **next++;
            const fs::path folder = FolderOf(road, wishes);
            // Complaints left from an earlier walk would otherwise count against this one.
            fs::remove_all(folder);
            fs::create_directories(folder);
            const pid_t process = fork();
            if (process < 0) throw std::runtime_error(std::string("cannot start a road: ") + std::strerror(errno));
            if (process == 0) WalkHere(road, wishes, folder);
            // The process id leads back to the folder once wait names whoever ended first. An id
            // not in the map, such as -1 from an interrupted wait, extracts nothing, and the loop
            // simply goes round again.
            walkers[process] = {folder, Watch::now()};
        } else if (int status = 0; const auto walker = walkers.extract(wait(&status))) {
            ++(Report(walker.mapped(), status) ? passed : failed);
        }
    }
    fmt::print("The pictures are in {}\n{} passed, {} failed\n", Album::WriteIndex(Folder).string(), passed, failed);
    return failed == 0;
}

void ListRoads() {
    for (const Script* road : Script::All(Script::Kind::Road)) fmt::print("{}\n", road->name);
}

}  // namespace Tour
