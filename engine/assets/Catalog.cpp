/*
 * Turns a key into an asset from downloadable bundles, fetching those that the device lacks. A
 * request registers a state, starts a coroutine and hands back a handle; the coroutine fills the
 * state and tells those who wait. A load goes through Gather, which looks up the bundles in the
 * list, and OpenBundle, which joins an opening under way or starts one that reads the device or
 * the network. `openings` holds the bundles on their way, while `shelves` only watches the open
 * ones and does not keep them alive. The packaged list and the place for files have to be set
 * before the work of Initialise runs.
 */
#include "assets/Catalog.h"

#include <algorithm>
#include <charconv>
#include <pugixml.hpp>
#include <set>
#include <sstream>
#include <stdexcept>

#include "assets/Assets.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/Node.h"
#include "core/WorkerPool.h"
#include "core/reflection/Template.h"
#include "crypto/Crypto.h"
#include "net/Network.h"
#include "storage/Files.h"

namespace engine {

// Gives the outcomes the names that Download writes into the request's `result`.
DESCRIBE_ENUM(HttpOutcome, Success, StatusError, NoConnection, OutOfTime, BrokenBody, TooLarge)

namespace {

constexpr const char* Folder = "assets/";
constexpr const char* CatalogName = "catalog";
constexpr const char* IndexEnding = ".index";  // of what says, beside a bundle on the device, how to read it
constexpr double LongestWaitForNew = 4;        // seconds, when the device has the bundle that a new one replaces

// Compared with the catalog's hashes as plain text, so those must use the same letter case as
// crypto::Hex.
std::string HashOf(std::string_view bytes) {
    return crypto::Hex(crypto::Sha256(bytes));
}

// Splits at white space. A missing attribute reads as an empty text and so gives no words.
std::vector<std::string> Words(const char* text) {
    std::istringstream in(text);
    return {std::istream_iterator<std::string>(in), {}};
}

}  // namespace

// Made from a node of the catalog or from an index file on the device. Only List fills `needs`, so
// one that Replaced makes has none.
struct Catalog::Bundle {
    std::string name, file, hash;
    uint64_t size = 0;
    std::vector<const Bundle*> needs;  // those above it in the list, so that they never go round
    std::string index;
    std::map<std::string, std::pair<size_t, size_t>> places;  // of its files: offset and length

    // Throws when an offset or a length is not a number, which makes a catalog count as broken and
    // an index file as damaged.
    explicit Bundle(const pugi::xml_node& node)
        : name(node.attribute("name").value()),
          file(node.attribute("file").value()),
          hash(node.attribute("hash").value()),
          size(node.attribute("size").as_ullong()) {
        // With from="120 45" the file is the 45 bytes that start at byte 120. An entry without
        // exactly two words gets no place.
        for (const pugi::xml_node entry : node.children())
            if (const auto from = Words(entry.attribute("from").value()); from.size() == 2)
                places[entry.attribute("file").value()] = {std::stoull(from[0]), std::stoull(from[1])};
        // The node's own text serves twice: as the index of the shelf, and as the file beside the
        // bundle from which Replaced builds it again after the catalog has forgotten it.
        std::ostringstream text;
        node.print(text, "", pugi::format_raw);
        index = text.str();
    }
    std::shared_ptr<Shelf> Open(std::shared_ptr<const std::string> bytes) const {
        // The reader shares the bytes and has its own copy of the places, so the shelf may outlive
        // this Bundle. The one that Replaced returns is gone as soon as its opening ends.
        const auto read = [bytes, places = places](const std::string& wanted) -> std::optional<std::string> {
            const auto place = places.find(wanted);
            // Beyond the end substr would throw. A length that reaches too far is merely cut at
            // the end.
            if (place == places.end() || place->second.first > bytes->size()) return std::nullopt;
            return bytes->substr(place->second.first, place->second.second);
        };
        return std::make_shared<Shelf>(index, read);
    }
};

struct Catalog::List {
    std::string url, hash;
    std::vector<std::unique_ptr<Bundle>> bundles;
    std::map<std::string, const Bundle*, std::less<>> byKey;

    // The hash is taken of the text as it came, before parsing, so that it can be compared with
    // the one in catalog.hash.
    explicit List(const std::string& text) : hash(HashOf(text)) {
        pugi::xml_document document;
        if (const auto result = document.load_buffer(text.data(), text.size()); !result)
            throw std::runtime_error(std::string("the catalog is no XML: ") + result.description());
        const pugi::xml_node root = document.document_element();
        url = root.attribute("url").value();
        for (const pugi::xml_node node : root.children("bundle")) {
            auto bundle = std::make_unique<Bundle>(node);
            // Only the bundles read so far are searched, so a name that does not stand further up
            // adds nothing.
            for (const std::string& need : Words(node.attribute("needs").value()))
                for (const auto& other : bundles)
                    if (other->name == need) bundle->needs.push_back(other.get());
            // emplace leaves an existing entry alone: of two bundles with the same key the upper
            // one has it.
            for (const pugi::xml_node entry : node.children())
                byKey.emplace(entry.attribute("name").value(), bundle.get());
            bundles.push_back(std::move(bundle));
        }
    }

    // The key's own bundle first, then all that it needs, each once.
    std::vector<const Bundle*> For(std::string_view key) const {
        const auto found = byKey.find(key);
        if (found == byKey.end()) return {};
        // The list grows while it is walked, hence the index. If A needs B and C, and B needs C,
        // it becomes A, then A B C, and C is not added again. Gather and Take rely on the key's
        // own bundle being at the front.
        std::vector<const Bundle*> all{found->second};
        for (size_t i = 0; i < all.size(); ++i)
            for (const Bundle* need : all[i]->needs)
                if (std::find(all.begin(), all.end(), need) == all.end()) all.push_back(need);
        return all;
    }
};

// A bundle on its way, watched by all who want it.
//
//     Coming ──┬─────────────┬──► Here      its own files are open
//              └──► Standby ─┤              those of the bundle that it replaces are, meanwhile
//                            └──► Missing   it did not come, and `error` says why; what is open stays so
struct Catalog::Opening {
    enum class State { Coming, Standby, Here, Missing };
    // Standby is not over: there is a shelf to use, but the fetch still runs.
    bool IsOver() const { return state == State::Here || state == State::Missing; }

    std::shared_ptr<const List> list;  // keeps the bundle
    // Points into `list`, which must therefore be held as long as this is.
    const Bundle* bundle = nullptr;
    State state = State::Coming;
    std::shared_ptr<Shelf> shelf;      // what is open
    std::shared_ptr<Shelf> successor;  // came when the bundle before it was in use already
    std::string error;
    // Both stay 0 for a bundle that need not be downloaded, so that the sums in Gather count only
    // what comes over the net.
    uint64_t received = 0, total = 0;
};

Catalog::Catalog() = default;
Catalog::~Catalog() = default;

void Catalog::Open(std::string text) {
    try {
        // An empty text becomes an empty list, which is still a list: Initialise then succeeds. A
        // broken one leaves both pointers as they were.
        packaged = list = std::make_shared<const List>(text.empty() ? "<catalog/>" : text);
    } catch (const std::exception& error) {
        Log::Error("[Catalog] The packaged catalog is broken: {}", error.what());
    }
}

void Catalog::KeepIn(std::shared_ptr<Files> place) {
    // May be null; then nothing is kept, and each bundle that is no longer open has to be
    // downloaded again.
    files = std::move(place);
    if (files) files->Tidy("assets");
}

// ---- Operations

Catalog::StateRef Catalog::Register(const std::string& key) {
    // The states belong to the handles and the running coroutines. What has expired is swept out
    // here, so the list does not grow with each request.
    std::erase_if(states, [](const auto& state) { return state.expired(); });
    auto state = std::make_shared<Operation::State>();
    state->key = key;
    states.push_back(state);
    return state;
}

// The coroutines given to this wait one frame first, so the caller has the handle before the
// outcome is told.
Operation Catalog::Start(const StateRef& state, Task work) {
    state->task = Application::Current().Start(std::move(work));
    return Operation(state);
}

// Type, result and status are set before Tell, so whoever is told finds the state complete.
template <class Result>
void Catalog::Succeed(const StateRef& state, Result result) {
    state->type = KeyOf<Result>();
    state->result = std::make_shared<Result>(std::move(result));
    state->status = OperationStatus::Succeeded;
    Operation(state).Tell();
}

void Catalog::Fail(const StateRef& state, std::string error) {
    state->error = std::move(error);
    state->status = OperationStatus::Failed;
    Operation(state).Tell();
}

Operation Catalog::Initialise() {
    const auto state = Register(CatalogName);
    return Start(state, RunInitialise(state));
}

AssetHandle<std::vector<std::string>> Catalog::CheckForUpdates() {
    const auto state = Register(CatalogName);
    return AssetHandle<std::vector<std::string>>(Start(state, RunCheck(state)));
}

// Only the first name counts. Without names the key is empty, which RunUpdate takes as nothing to
// do.
Operation Catalog::UpdateCatalogs(const std::vector<std::string>& names) {
    const auto state = Register(names.empty() ? "" : names.front());
    return Start(state, RunUpdate(state));
}

AssetHandle<uint64_t> Catalog::DownloadSize(const std::string& key) {
    const auto state = Register(key);
    return AssetHandle<uint64_t>(Start(state, RunSize(state)));
}

Operation Catalog::DownloadDependencies(const std::string& key) {
    const auto state = Register(key);
    return Start(state, RunDependencies(state));
}

Operation Catalog::Load(const AssetType& type, const std::string& key) {
    const auto state = Register(key);
    return Start(state, RunLoad(state, type));
}

InstanceHandle Catalog::Instantiate(const std::string& key, Node& parent) {
    const auto state = Register(key);
    return InstanceHandle(Start(state, RunInstance(state, &parent)));
}

// ---- The catalog itself

std::string Catalog::KeptCatalog() const {
    // Belongs to the packaged one: a new version of the game starts with its own.
    return fmt::format("{}catalog-{}.xml", Folder, packaged ? packaged->hash.substr(0, 16) : "none");
}

// What the new list replaces stays on the device until its successor is there.
void Catalog::Use(std::shared_ptr<const List> newList) {
    list = std::move(newList);
    if (!files) return;
    // The kept catalog lies in the same folder and would otherwise be deleted with the rest.
    std::set<std::string> needed{KeptCatalog()};
    const auto need = [&](const Bundle& bundle) {
        needed.insert(Folder + bundle.file);
        needed.insert(Folder + bundle.file + IndexEnding);
    };
    for (const auto& bundle : list->bundles) {
        need(*bundle);
        // If the list names town-2 and only town-1 is whole on the device, the files of both are
        // spared, so town-1 can stand in until town-2 has come.
        if (const auto old = IsKept(*bundle) ? nullptr : Replaced(*bundle)) need(*old);
    }
    for (const std::string& name : files->List("assets"))
        if (!needed.contains(name)) files->Delete(name);
}

// Compares the size only, which is cheap enough to ask often. The hash is checked when ReadKept
// reads the file.
bool Catalog::IsKept(const Bundle& bundle) const {
    return files && files->Exists(Folder + bundle.file) && files->Size(Folder + bundle.file) == bundle.size;
}

// Finds another version of the bundle that is whole on the device, by the index file beside it.
// The caller owns the result, as no list holds it.
std::unique_ptr<const Catalog::Bundle> Catalog::Replaced(const Bundle& bundle) const {
    if (!files) return nullptr;
    for (const std::string& name : files->List("assets", bundle.name + "-*" + IndexEnding)) {
        pugi::xml_document index;
        index.load_string(files->Read(name).value_or("").c_str());
        try {
            auto old = std::make_unique<const Bundle>(index.document_element());
            // The name is compared because the pattern "town-*" also finds the index of a bundle
            // called "town-east". A file that is missing or has the wrong size does not count.
            if (old->name == bundle.name && old->file != bundle.file && IsKept(*old)) return old;
        } catch (const std::exception& damaged) {
            Log::Warning("[Catalog] {} is damaged on the device: {}", name, damaged.what());
        }
    }
    return nullptr;
}

Task Catalog::RunInitialise(StateRef state) {
    co_await NextFrame();
    if (files && files->Exists(KeptCatalog())) {
        try {
            Use(std::make_shared<const List>(files->Read(KeptCatalog()).value_or("")));
        } catch (const std::exception& error) {
            Log::Warning("[Catalog] The kept catalog is damaged, the packaged one holds: {}", error.what());
            // Otherwise the next start would stumble over it again.
            files->Delete(KeptCatalog());
        }
    }
    list ? Succeed(state, true) : Fail(state, "there is no catalog");
}

Task Catalog::RunCheck(StateRef state) {
    co_await NextFrame();
    // Nothing is known yet about this file, so it is fetched without hash or size, and its form is
    // checked below.
    const Answer answer = co_await Download("catalog.hash", "", 0, nullptr);
    if (!answer.bytes) co_return Fail(state, answer.error);
    // Takes the first word, so a file name or a line end after the hash does no harm. The member
    // stays set for RunUpdate, which therefore needs a successful check before it.
    newest = answer.bytes->substr(0, answer.bytes->find_first_of(" \r\n"));
    if (newest.size() != 64 || newest.find_first_not_of("0123456789abcdef") != newest.npos) {
        // An empty `newest` makes RunUpdate refuse, rather than ask for a file with a senseless
        // name.
        newest.clear();
        co_return Fail(state, "catalog.hash holds no hash");
    }
    std::vector<std::string> names;
    // An empty answer means that the list in use is the newest.
    if (!list || list->hash != newest) names.push_back(CatalogName);
    Succeed(state, std::move(names));
}

Task Catalog::RunUpdate(StateRef state) {
    co_await NextFrame();
    if (state->key.empty() || (list && list->hash == newest)) co_return Succeed(state, true);
    if (state->key != CatalogName || newest.empty())
        co_return Fail(state, "there is no update for \"" + state->key + "\"");
    // The first 16 digits name the file, but the whole hash has to match its content.
    const Answer answer = co_await Download("catalog-" + newest.substr(0, 16) + ".xml", newest, 0, nullptr);
    if (!answer.bytes) co_return Fail(state, answer.error);
    std::string error;
    try {
        // Parsed before it is written, so a catalog that cannot be read does not take the place of
        // the kept one.
        auto update = std::make_shared<const List>(*answer.bytes);
        // Written even if it is not taken into use below: the next RunInitialise finds it there.
        // If writing fails, the update can still serve this run.
        if (files && !files->Write(KeptCatalog(), *answer.bytes))
            Log::Warning("[Catalog] The new catalog cannot be kept on the device");
        // What is open is found through the list that it was opened by, so a late update is for the next run.
        if (openings.empty() && OpenBundles().empty()) Use(std::move(update));
    } catch (const std::exception& broken) {
        error = broken.what();
    }
    error.empty() ? Succeed(state, true) : Fail(state, error);
}

// ---- Assets

namespace {
std::string InvalidKey(const std::string& key) {
    return "InvalidKey: there is no asset \"" + key + "\"";
}
}  // namespace

// An open bundle counts even without its file, as when the disk was full.
bool Catalog::OnDevice(const Bundle& bundle) const {
    const auto shelf = shelves.find(bundle.file);
    return (shelf != shelves.end() && !shelf->second.expired()) || IsKept(bundle);
}

Task Catalog::RunSize(StateRef state) {
    co_await NextFrame();
    const auto bundles = list ? list->For(state->key) : std::vector<const Bundle*>();
    // A key that only the package has is valid too and needs 0 bytes.
    if (bundles.empty() && !Application::Current().Service<Assets>().Has(state->key))
        co_return Fail(state, InvalidKey(state->key));
    uint64_t missing = 0;
    // Bundles count whole or not at all: with 300 bytes on the device and bundles of 200 and 500
    // missing, the answer is 700.
    for (const Bundle* bundle : bundles) missing += OnDevice(*bundle) ? 0 : bundle->size;
    Succeed(state, missing);
}

// Opens the key's bundle and all that it needs, and returns their shelves, its own first. The
// result is empty if the key is only in the package. Failures are thrown, and the callers turn
// them into Fail.
TaskOf<Catalog::Shelves> Catalog::Gather(StateRef state) {
    const std::shared_ptr<const List> from = list;  // which an update may replace meanwhile
    const auto bundles = from ? from->For(state->key) : std::vector<const Bundle*>();
    if (bundles.empty() && !Application::Current().Service<Assets>().Has(state->key))
        throw std::runtime_error(InvalidKey(state->key));

    std::vector<std::shared_ptr<Opening>> all;
    // All are started before the first is waited for, so they come side by side.
    for (const Bundle* bundle : bundles) all.push_back(OpenBundle(from, *bundle));
    // Each time it is asked it also refreshes the progress of the request. Standby does not count
    // as coming, so an older bundle ends the wait.
    const auto isNoneComing = [&] {
        state->received = state->total = 0;
        for (const auto& opening : all) state->received += opening->received, state->total += opening->total;
        return std::ranges::none_of(all, [](const auto& one) { return one->state == Opening::State::Coming; });
    };
    co_await Until(isNoneComing);
    // What only the successor of an older bundle has is worth waiting for.
    const auto lacksKey = [&] { return all.front()->shelf && !all.front()->shelf->Has(state->key); };
    if (!all.empty() && lacksKey()) {
        const Bundle& bundle = *bundles.front();
        // With no opening under way, what is open under this file name lacks the key. Unless it is
        // forgotten, OpenBundle would hand out the same shelf again.
        if (!openings.contains(bundle.file)) shelves.erase(bundle.file);
        const auto own = all.front() = OpenBundle(from, bundle);
        // Here Standby is not enough, since the key is missing from the older bundle.
        co_await Until([&] { return isNoneComing() && own->IsOver(); });
        // The new shelf takes over for those who open the bundle from now on. Of several who wait
        // for one opening the first does this, and the others find `shelf` replaced already.
        if (own->successor) shelves[bundle.file] = own->shelf = std::exchange(own->successor, nullptr);
        if (lacksKey()) throw std::runtime_error(own->error);
    }
    // From here on the name means the result and hides the member map.
    Shelves shelves;
    for (const auto& opening : all) {
        // Asks for the shelf and not for the state: an opening that ended as Missing may still
        // have its older bundle open.
        if (!opening->shelf) throw std::runtime_error(opening->error);
        shelves.push_back(opening->shelf);
    }
    // Whoever keeps the first shelf keeps the needed ones open with it.
    if (shelves.size() > 1) shelves.front()->Hold({shelves.begin() + 1, shelves.end()});
    co_return shelves;
}

Task Catalog::RunDependencies(StateRef state) {
    co_await NextFrame();
    std::string error;
    Shelves held;  // until the release, so that a load that follows finds them open even when the disk is full
    try {
        held = co_await Gather(state);
    } catch (const std::exception& failed) {
        error = failed.what();
    }
    error.empty() ? Succeed(state, std::move(held)) : Fail(state, error);
}

TaskOf<std::shared_ptr<void>> Catalog::Take(StateRef state, AssetType type) {
    const Shelves open = co_await Gather(state);
    const auto package = Application::Current().Service<Assets>().Package();
    // Without bundles the key is in the package, as Gather has made sure, so the package's shelf
    // exists.
    auto asset = (open.empty() ? package : open.front())->Find(type, state->key);
    if (!asset) throw std::runtime_error(fmt::format("\"{}\" is no {}", state->key, type.name));
    co_return asset;
}

Task Catalog::RunLoad(StateRef state, AssetType type) {
    co_await NextFrame();
    std::string error;
    try {
        // The result is already untyped and its class known only at run time, so Succeed, which
        // takes the key of its argument's type, would not fit. The same fields are set by hand
        // below.
        state->result = co_await Take(state, type);
    } catch (const std::exception& failed) {
        error = failed.what();
    }
    if (!error.empty()) co_return Fail(state, error);
    state->type = type.key;
    state->status = OperationStatus::Succeeded;
    Operation(state).Tell();
}

Task Catalog::RunInstance(StateRef state, Ref<Node> parent) {
    co_await NextFrame();
    std::string error;
    Ref<Node> node;
    try {
        const auto part = std::static_pointer_cast<const Template>(co_await Take(state, AssetTypeOf<Template>()));
        // The download may have taken long, and the parent may have been destroyed meanwhile.
        if (parent && !parent->Retired())
            node = &part->Instantiate(*parent);
        else
            error = "its parent has gone";
    } catch (const std::exception& failed) {
        error = failed.what();
    }
    if (!error.empty()) co_return Fail(state, error);
    // Holds a Ref and asks it first, because the node may have gone before the undo runs.
    state->undo = [node] {
        if (node) Destroy(*node);
    };
    // The type is that of the node, though the result is a Ref to it.
    state->type = KeyOf<Node>();
    state->result = std::make_shared<Ref<Node>>(node);
    state->status = OperationStatus::Succeeded;
    Operation(state).Tell();
}

// Answers at once and starts no download. None means that the bundle is not open or has no such
// asset; the lookups set up in Assets::Open then try elsewhere.
std::shared_ptr<void> Catalog::FindOpen(const AssetType& type, std::string_view name) {
    if (!list) return nullptr;
    const auto bundle = list->byKey.find(name);
    if (bundle == list->byKey.end()) return nullptr;
    const auto shelf = shelves.find(bundle->second->file);
    const auto open = shelf == shelves.end() ? nullptr : shelf->second.lock();
    return open ? open->Find(type, name) : nullptr;
}

// ---- Bundles

std::shared_ptr<Catalog::Opening> Catalog::OpenBundle(std::shared_ptr<const List> from, const Bundle& bundle) {
    // Asked before `shelves`, which in Standby has the older bundle: only the opening knows of the
    // successor.
    if (const auto running = openings.find(bundle.file); running != openings.end()) return running->second;
    auto opening = std::make_shared<Opening>();
    opening->list = std::move(from);
    opening->bundle = &bundle;
    if (auto open = shelves[bundle.file].lock()) {
        // Already over, so it is not entered in `openings`.
        opening->shelf = std::move(open);
        opening->state = Opening::State::Here;
        return opening;
    }
    if (!OnDevice(bundle)) opening->total = bundle.size;
    // Entered before the task starts, so that a second request joins it instead of downloading the
    // same file twice.
    openings[bundle.file] = opening;
    Application::Current().Start(RunOpening(opening));  // others may share it, so it outlives the first who asked
    return opening;
}

// A bundle that is new and does not come is read as the device had it before. The new one goes on coming, for the next
// who opens it.
Task Catalog::RunOpening(std::shared_ptr<Opening> opening) {
    using enum Opening::State;
    const Bundle& bundle = *opening->bundle;
    const auto open = [&opening](const Bundle& one, const Answer& answer) -> std::shared_ptr<Shelf> {
        // Set at each call, so a successful answer also clears an earlier reason.
        opening->error = answer.error;
        try {
            return answer.bytes ? one.Open(answer.bytes) : nullptr;
        } catch (const std::exception& failed) {
            opening->error = failed.what();
            return nullptr;
        }
    };
    // Shared with Fetch, which fills it in while this coroutine waits or reads the older bundle.
    const auto own = std::make_shared<Answer>();
    const TaskHandle fetching = Application::Current().Start(Fetch(opening, own));

    const auto before = IsKept(bundle) ? nullptr : Replaced(bundle);
    // Ends early when the fetch is over, whether it succeeded or not. If the new bundle comes
    // after 2 seconds the old one is not read; if the fetch fails after 1 second, the old one is
    // read at once.
    if (before) co_await Until([&fetching] { return !fetching.Running(); }, LongestWaitForNew);
    const auto old = before && !own->bytes ? co_await ReadKept(*before) : nullptr;
    // Asked again, since the new bundle may have come while the old one was being read.
    if (old && !own->bytes) {
        Log::Warning("[Catalog] {} is not here, so {} stays in use", bundle.file, before->file);
        // The old content is entered under the new file name, because that is what the list in use
        // looks for.
        shelves[bundle.file] = opening->shelf = open(*before, {old, ""});
        if (opening->shelf) opening->state = Standby;
    }

    co_await fetching;
    const auto shelf = open(bundle, *own);
    // Assets from the older shelf may be in use, so the new one is laid aside for Gather to swap
    // in.
    if (opening->state == Standby)
        opening->successor = shelf;
    else
        shelves[bundle.file] = opening->shelf = shelf;
    opening->state = shelf ? Here : Missing;
    // Last, after the outcome is set. From now on a request finds the open shelf or starts anew.
    openings.erase(bundle.file);
}

// The bundle is taken by reference and used after the wait, so the caller has to keep it until
// this ends.
TaskOf<std::shared_ptr<const std::string>> Catalog::ReadKept(const Bundle& bundle) {
    const std::string path = Folder + bundle.file;
    if (!files || !files->Exists(path)) co_return nullptr;
    // Reading and hashing run on a worker, so the function has copies of all that it uses.
    const auto read = [files = files, path, hash = bundle.hash]() -> std::shared_ptr<const std::string> {
        auto kept = files->Read(path);
        return kept && HashOf(*kept) == hash ? std::make_shared<const std::string>(std::move(*kept)) : nullptr;
    };
    const auto kept = co_await Application::Current().Service<WorkerPool>().Compute(read);
    if (kept) co_return kept;
    Log::Warning("[Catalog] {} is damaged on the device and comes anew", bundle.file);
    // With the file gone IsKept says no, so the bundle counts as missing again.
    files->Delete(path);
    co_return nullptr;
}

Task Catalog::Fetch(std::shared_ptr<Opening> opening, std::shared_ptr<Answer> own) {
    const Bundle& bundle = *opening->bundle;
    if ((own->bytes = co_await ReadKept(bundle))) co_return;
    // Set again for a damaged copy: its size was right, so OpenBundle took it as present and left
    // the total at 0.
    opening->total = bundle.size;
    const Answer answer = co_await Download(bundle.file, bundle.hash, bundle.size, opening);
    own->error = answer.error;
    if (!answer.bytes) co_return;
    opening->received = bundle.size;
    if (files) {
        const std::string path = Folder + bundle.file;
        const auto write = [files = files, path, index = bundle.index, bytes = answer.bytes] {
            // The index goes first, and the bundle only if that worked, so a bundle written here
            // has the index by which Replaced will find it later.
            return files->Write(path + IndexEnding, index) && files->Write(path, *bytes);
        };
        const bool written = co_await Application::Current().Service<WorkerPool>().Compute(write);
        if (!written)
            Log::Warning("[Catalog] {} cannot be kept on the device and will be downloaded again", bundle.file);
        // Replaced names one older version at a time, so this goes on until none is left. It stops
        // when a file cannot be deleted, which might otherwise be found again without end.
        while (const auto old = written ? Replaced(bundle) : nullptr)
            if (!files->Delete(Folder + old->file) || !files->Delete(Folder + old->file + IndexEnding)) break;
    }
    // Set last, after the writing, and also when the writing failed: the bundle can still be used
    // from memory.
    own->bytes = answer.bytes;
}

// Tries until the content has the right hash or MayGoOn refuses. An empty hash accepts any
// content, a size of 0 leaves the usual limit, and `watched` may be null.
TaskOf<Catalog::Answer> Catalog::Download(std::string file, std::string hash, uint64_t size,
                                          std::shared_ptr<Opening> watched) {
    engine::Download download;
    HttpAnswer answer;
    std::string error;
    do {
        if (prepareDownload) co_await prepareDownload();
        const auto request = std::make_shared<CatalogRequest>();
        request->url = (list ? list->url : "") + file;
        if (transformLocation) request->url = transformLocation(request->url);
        if (announceRequest) announceRequest(request);

        HttpRequest wanted{.url = request->url, .redirects = 3};
        // An answer longer than the catalog says cannot be the right one and need not be received
        // to its end.
        if (size > 0) wanted.maxBytes = size;
        // Progress goes on from earlier attempts: with 300 bytes there before and 200 in this one,
        // the watcher sees 500, while the request counts only its own 200.
        const auto update = [request, watched, before = download.Received()](const HttpClient::Progress& now) {
            request->bytes = now.received;
            if (watched) watched->received = before + now.received;
        };
        answer = co_await engine::Fetch(download.Rest(std::move(wanted)), update);
        request->status = answer.status;
        request->result = EnumName(answer.outcome);
        request->error = answer.error;
        // Noted before Join, which takes the answer over, so this is the size of this attempt
        // alone.
        request->bytes = answer.body.size();
        request->done = true;

        answer = download.Join(std::move(answer));
        if (answer.outcome == HttpOutcome::Success) {
            auto bytes = std::make_shared<const std::string>(std::move(answer.body));
            // Hashing a large bundle would hold up the frame, so it is done on a worker.
            const auto check = [bytes, hash] { return hash.empty() || HashOf(*bytes) == hash; };
            const bool right = co_await Application::Current().Service<WorkerPool>().Compute(check);
            if (right) co_return Answer{bytes, ""};
            download.Reject(answer);
            error = file + " is not what the catalog says";
        } else {
            error = fmt::format("{}: {}", file,
                                answer.error.empty() ? fmt::format("HTTP {}", answer.status) : answer.error);
        }
        Log::Warning("[Catalog] {}", error);
    } while (co_await download.MayGoOn(answer));
    co_return Answer{nullptr, error};
}

// ---- For the tour and for tests

std::map<std::string, int> Catalog::Loads() const {
    // Counts the requests still held by key, whatever their outcome: two unreleased loads of one
    // key give 2. Those about the catalog itself appear too.
    std::map<std::string, int> loads;
    for (const auto& held : states)
        if (const auto state = held.lock(); state && !state->released) ++loads[state->key];
    return loads;
}

// Entries whose shelf has closed stay in the map and are passed over. RunUpdate also relies on
// this to see whether a new list may be used at once.
std::vector<std::string> Catalog::OpenBundles() const {
    std::vector<std::string> names;
    for (const auto& [file, shelf] : shelves)
        if (!shelf.expired()) names.push_back(file);
    return names;
}

}  // namespace engine
