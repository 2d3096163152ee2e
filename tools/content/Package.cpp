/*
 * Runs the content jobs and lays out the package that ships with the game and the bundles that are
 * downloaded. RunJobs spreads the jobs over threads, skips those whose note in the workshop still
 * fits, shares costly results through a store, and joins the entries into one index. CheckRemote
 * holds the remote lists against that index. WritePackage then moves entries out of a copy of the
 * index into bundles, writes the catalog, links what is left into the package, and deletes files
 * there that nobody asked for.
 */
#include "contentbuild/Package.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <map>
#include <mutex>
#include <set>
#include <sstream>
#include <thread>

#include "contentbuild/Source.h"

namespace content {
namespace fs = std::filesystem;
namespace {

std::string AsText(const pugi::xml_node node) {
    std::ostringstream out;
    node.print(out, "  ", pugi::format_indent);
    return out.str();
}

// True if each entry that names a file still has it below the workshop. Entries without a file,
// and a job that made no entries, pass.
bool HasFiles(const pugi::xml_node entries, const fs::path& workshop) {
    const auto lost = [&](const pugi::xml_node entry) {
        return entry.attribute("file") && !fs::exists(workshop / entry.attribute("file").value());
    };
    return std::none_of(entries.begin(), entries.end(), lost);
}

// Both folders show the same file; a copy only where the disk cannot do that.
void Link(const fs::path& from, const fs::path& to) {
    std::error_code failed;
    // If "to" does not exist yet, this reports an error and returns false, and the work goes on
    // below.
    if (fs::equivalent(from, to, failed)) return;
    fs::create_directories(to.parent_path());
    // A hard link cannot be made over an existing file.
    fs::remove(to);
    fs::create_hard_link(from, to, failed);
    if (failed) fs::copy_file(from, to);
}

// Makes real copies, unlike Link, so that the store and the workshop do not share their files.
void CopyFiles(const pugi::xml_node entries, const fs::path& from, const fs::path& to) {
    for (const pugi::xml_node entry : entries.children())
        if (const pugi::xml_attribute file = entry.attribute("file"))
            WriteFile(to / file.value(), ReadFile(from / file.value()));
}

// Held while a job runs, so that another checkout waits for its result instead of making it too.
class FileLock {
public:
    // flock waits until the lock is free. It belongs to this opening of the file, so it holds off
    // other threads as well as other processes, and closing the descriptor gives it back. If the
    // file cannot be opened, the job runs without a lock.
    explicit FileLock(const fs::path& file) : descriptor(open(file.c_str(), O_CREAT | O_RDWR | O_CLOEXEC, 0644)) {
        if (descriptor >= 0) flock(descriptor, LOCK_EX);
    }
    // A copy would close the same descriptor a second time.
    FileLock(const FileLock&) = delete;
    ~FileLock() {
        if (descriptor >= 0) close(descriptor);
    }

private:
    int descriptor;
};

void Make(const Job& job, const std::string& hash, const fs::path& workshop, pugi::xml_document& answer) {
    // RunJob may have loaded an outdated note into it. The hash set below is what the next run
    // compares with its source.
    answer.reset();
    pugi::xml_node entries = answer.append_child("made");
    entries.append_attribute("hash") = hash.c_str();
    job.make(workshop, entries);
}

// Fetches the result from the store or makes it and puts it there. The folder's name covers the
// job's name and its source, so a changed source looks in another folder and the list needs no
// check of its hash.
void TakeOrMake(const Job& job, const std::string& hash, const fs::path& workshop, const fs::path& store,
                pugi::xml_document& answer) {
    const fs::path kept = store / Hash(job.name + hash).substr(0, 32), list = kept / "made.xml";
    fs::create_directories(kept);
    const FileLock lock(kept / "lock");
    // Looked up only under the lock: whoever had to wait finds the result that the other one has
    // just stored.
    if (answer.load_file(list.c_str()) && HasFiles(answer.document_element(), kept))
        return CopyFiles(answer.document_element(), kept, workshop);
    Make(job, hash, workshop, answer);
    CopyFiles(answer.document_element(), workshop, kept);
    // Written after the files, so a folder where the work broke off has no list and is not taken
    // for a result.
    WriteFile(list, AsText(answer.document_element()));
}

// Deletes the files below the folder whose relative path is not wanted. After each one it climbs
// up and removes folders that have become empty, until it meets one that still holds something.
void RemoveOthers(const fs::path& folder, const std::set<std::string>& wanted) {
    for (const fs::path& file : FilesBelow(folder)) {
        if (wanted.contains(file.lexically_relative(folder).generic_string())) continue;
        fs::remove(file);
        for (fs::path empty = file.parent_path(); fs::is_empty(empty); empty = empty.parent_path()) fs::remove(empty);
    }
}

// Hashed because a job's name can hold spaces, slashes and Chinese, which do not suit a file name.
std::string NoteOf(const Job& job) {
    return Hash(job.name).substr(0, 16) + ".xml";
}

// What an earlier run remembers of a job: the hash of its source and its entries in the index. False when
// that is still good.
bool RunJob(const Job& job, const fs::path& workshop, const fs::path& store, pugi::xml_document& answer) {
    const fs::path file = workshop / "made" / NoteOf(job);
    const std::string hash = Hash(job.source);
    const bool known = answer.load_file(file.c_str()) && answer.document_element().attribute("hash").value() == hash;
    if (known && HasFiles(answer.document_element(), workshop)) return false;
    fs::remove(file);  // from here on the files are no longer what it says, also if this ends halfway

    // Without a store, or for a cheap job, the result stays in this workshop only.
    if (job.costly && !store.empty())
        TakeOrMake(job, hash, workshop, store, answer);
    else
        Make(job, hash, workshop, answer);
    // Comes last: a note says that the files it lists are there.
    WriteFile(file, AsText(answer.document_element()));
    return true;
}

}  // namespace

pugi::xml_document RunJobs(const std::vector<Job>& jobs, const fs::path& workshop, const fs::path& store) {
    std::set<std::string> notes;
    for (const Job& job : jobs) notes.insert(NoteOf(job));
    RemoveOthers(workshop / "made", notes);  // a job of another name may write over their files
    // One slot for each job, sized before the threads start. A worker writes only to the slot of
    // the job it has drawn, so the answers need no lock.
    std::vector<pugi::xml_document> answers(jobs.size());
    std::atomic<size_t> next = 0, done = 0;
    std::set<std::string> mistakes;
    std::mutex lock;
    const auto work = [&] {
        // The atomic counter gives each job to exactly one worker. A failed job does not stop the
        // others, so one run tells the mistakes of all jobs.
        for (size_t i = next++; i < jobs.size(); i = next++) {
            try {
                const bool made = RunJob(jobs[i], workshop, store, answers[i]);
                // Counts jobs that were still up to date too, so the printed numbers may skip
                // some.
                const size_t count = ++done;
                if (!made) continue;
                fmt::print("[{}/{}] Content {}\n", count, jobs.size(), jobs[i].name);
                std::fflush(stdout);
            } catch (const Mistake& mistake) {
                const std::lock_guard hold(lock);
                mistakes.insert(mistake.what());
            } catch (const std::exception& error) {
                const std::lock_guard hold(lock);
                mistakes.insert(fmt::format("{}: {}", jobs[i].name, error.what()));
            }
        }
    };
    // hardware_concurrency may return 0 where the number is unknown, hence at least one.
    std::vector<std::thread> workers(std::clamp(std::thread::hardware_concurrency(), 1u, 16u));
    for (std::thread& worker : workers) worker = std::thread(work);
    for (std::thread& worker : workers) worker.join();
    if (!mistakes.empty()) throw Mistake(fmt::format("{}", fmt::join(mistakes, "\n")));

    pugi::xml_document index;
    pugi::xml_node package = index.append_child("package");
    // In the order of the jobs, not in that of their completion, so the index does not depend on
    // how the threads ran.
    for (const pugi::xml_document& answer : answers) {
        for (const pugi::xml_node entry : answer.document_element().children()) package.append_copy(entry);
    }
    return index;
}

// A star stands for any run of characters, slashes and the empty run included; without one the
// texts must be equal. For "a*c" and "abc" it first tries "c" against "bc", then "c" against "c",
// which fits.
bool Matches(std::string_view pattern, std::string_view text) {
    const size_t star = pattern.find('*');
    if (star == pattern.npos) return pattern == text;
    if (!text.starts_with(pattern.substr(0, star))) return false;
    for (size_t skip = star; skip <= text.size(); ++skip) {
        if (Matches(pattern.substr(star + 1), text.substr(skip))) return true;
    }
    return false;
}

namespace {

// Puts files together into the one that is downloaded.
class Bundle {
public:
    Bundle(pugi::xml_node catalog, const fs::path& workshop)
        : workshop(workshop), node(catalog.append_child("bundle")) {}

    // Moves an entry from the index into the bundle, so what stays in the index ships with the
    // game. An empty address keeps the name.
    void Take(pugi::xml_node entry, const std::string& address) {
        pugi::xml_node copy = node.append_copy(entry);
        if (!address.empty()) copy.attribute("name") = address.c_str();
        if (const pugi::xml_attribute file = copy.attribute("file")) {
            const std::string content = ReadFile(workshop / file.value());
            // Where the file lies in the bundle: its offset, then its length. If the first file
            // has 300 bytes and the second 50, they get "0 300" and "300 50".
            copy.append_attribute("from") = fmt::format("{} {}", bytes.size(), content.size()).c_str();
            bytes += content;
        }
        entry.parent().remove_child(entry);
    }

    // The name carries the hash: a changed bundle is another file, and caches on the way never mix the two.
    void Close(const std::string& name, const std::string& needs, const fs::path& remote,
               std::set<std::string>& files) {
        const std::string hash = Hash(bytes), file = fmt::format("{}-{}.bundle", name, hash.substr(0, 16));
        // Each attribute is put in front of the others, so in the catalog they read name, file,
        // hash, size, needs.
        node.prepend_attribute("needs") = needs.c_str();
        node.prepend_attribute("size") = bytes.size();
        node.prepend_attribute("hash") = hash.c_str();
        node.prepend_attribute("file") = file.c_str();
        node.prepend_attribute("name") = name.c_str();
        WriteFile(remote / file, bytes);
        files.insert(file);
    }

private:
    const fs::path& workshop;
    pugi::xml_node node;
    std::string bytes;
};

// "tables/*" with "Assets/*.xml" turns "tables/Items" into "Assets/Items.xml".
std::string Address(const std::string& pattern, std::string address, const std::string& name) {
    const size_t star = address.find('*'), from = pattern.find('*');
    if (star == address.npos || from == pattern.npos) return address;
    return address.replace(star, 1, name.substr(from, name.size() + 1 - pattern.size()));
}

void TakeAll(const Document& list, pugi::xml_node line, pugi::xml_node index, Bundle& bundle) {
    const std::string pattern = list.Text(line, "name");
    // Gathered first and taken afterwards, because Take removes entries from the index that the
    // loop walks through.
    std::vector<pugi::xml_node> taken;
    std::set<std::string> textures;  // go with the pictures on them
    for (const pugi::xml_node entry : index.children(line.name())) {
        if (!Matches(pattern, entry.attribute("name").value())) continue;
        taken.push_back(entry);
        if (entry.attribute("texture")) textures.insert(entry.attribute("texture").value());
    }
    for (const pugi::xml_node entry : taken) {
        bundle.Take(entry, Address(pattern, line.attribute("address").value(), entry.attribute("name").value()));
    }
    for (const std::string& texture : textures) {
        // The pictures of this line are gone from the index by now, so one that still names the
        // texture would stay behind without it.
        if (const auto left = index.find_child_by_attribute("sprite", "texture", texture.c_str())) {
            list.Fail(line, fmt::format("\"{}\" shares a texture with these pictures", left.attribute("name").value()));
        }
        const pugi::xml_node node = index.find_child_by_attribute("texture", "name", texture.c_str());
        const char* file = node.attribute("file").value();
        // A texture and its variants are tied by "over", which holds the file of the other. Taking
        // one alone would part them.
        if (node.attribute("over") || index.find_child_by_attribute("texture", "over", file))
            list.Fail(line, fmt::format("\"{}\" is packaged together with its other variants", texture));
        bundle.Take(node, {});
    }
}

void AddBundles(const Document& list, pugi::xml_node entries, pugi::xml_node bundles, const fs::path& workshop,
                const fs::path& remote, std::set<std::string>& downloads) {
    for (const pugi::xml_node line : list.Root().children("bundle")) {
        for (const std::string& need : Words(line.attribute("needs").value())) {
            // Bundles of earlier lists count as well, since the lists fill the same catalog. A
            // bundle is added only after this check, so it can need neither itself nor a later
            // one, and there are no circles.
            const bool above = bundles.find_child_by_attribute("bundle", "name", need.c_str());
            if (!above) list.Fail(line, fmt::format("there is no bundle \"{}\" above", need));
        }
        Bundle bundle(bundles, workshop);
        for (const pugi::xml_node wish : line.children()) TakeAll(list, wish, entries, bundle);
        bundle.Close(list.Text(line, "name"), line.attribute("needs").value(), remote, downloads);
    }
}

// remote.xml and the lists beside it.
std::vector<fs::path> ListsOf(const fs::path& remoteList) {
    // For "remote.xml" these are the files below the folder "remote". The main list goes first, so
    // its bundles stand above the others.
    std::vector<fs::path> lists = FilesBelow(fs::path(remoteList).replace_extension());
    lists.insert(lists.begin(), remoteList);
    return lists;
}

// Looks at the names after the addresses have replaced them, across all bundles and kinds.
// Textures are left out.
void CheckNames(const Document& list, const pugi::xml_node entries) {
    std::set<std::string> seen;
    for (const pugi::xml_node bundle : entries.children()) {
        for (const pugi::xml_node entry : bundle.children()) {
            const std::string name = entry.attribute("name").value();
            if (std::string_view(entry.name()) != "texture" && !seen.insert(name).second) {
                list.Fail(list.Root(), fmt::format("two remote assets are called \"{}\"", name));
            }
        }
    }
}

}  // namespace

void CheckRemote(const fs::path& remoteList, const pugi::xml_document& index) {
    Document::Elements known{{"remote", {"url"}}, {"bundle", {"name", "needs"}}};
    // Each kind of asset in the index may stand as a line in a bundle, so the permitted elements
    // follow from the index.
    for (const pugi::xml_node entry : index.document_element()) known[entry.name()] = {"name", "address"};
    Mistakes mistakes;
    std::set<pugi::xml_node> taken;
    std::set<std::string> bundles;
    for (const fs::path& file : ListsOf(remoteList)) {
        const Document list(file);
        mistakes.None([&] { list.Expect(list.Root(), known); });
        // A list without a url passes here by the default; WritePackage reads the url from the
        // main list alone.
        if (const std::string url = list.Root().attribute("url").as_string("http://");
            !url.starts_with("http://") && !url.starts_with("https://"))
            mistakes.Add(list.Complaint(list.Root(), "url must begin with http:// or https://"));
        for (const pugi::xml_node bundle : list.Root().children("bundle")) {
            if (const std::string name = list.Text(bundle, "name"); !bundles.insert(name).second)
                mistakes.Add(list.Complaint(bundle, fmt::format("another bundle above is called \"{}\", too", name)));
            for (const pugi::xml_node line : bundle.children()) {
                const std::string pattern = list.Text(line, "name");
                // found counts what matches, left what no earlier line has taken. Of two equal
                // lines that match three tables, the second has found 3 and left 0 and is
                // reported; a line that overlaps only in part is fine.
                int found = 0, left = 0;
                for (const pugi::xml_node entry : index.document_element().children(line.name())) {
                    if (!Matches(pattern, entry.attribute("name").value())) continue;
                    ++found;
                    left += taken.insert(entry).second;
                }
                if (left == 0)
                    mistakes.Add(list.Complaint(line, fmt::format("there is no {} \"{}\"{}", line.name(), pattern,
                                                                  found ? " that no line above has taken" : "")));
            }
        }
    }
    mistakes.Throw();
}

void WritePackage(const pugi::xml_document& made, const fs::path& remoteList, const fs::path& workshop,
                  const fs::path& package) {
    const fs::path remote = package / "remote";
    const Document list(remoteList);
    pugi::xml_document index, catalog;
    // A copy, because bundling cuts entries out of it and the caller's index must stay whole.
    index.reset(made);
    const pugi::xml_node entries = index.document_element();

    // Paths below "remote" that the cleaning at the end must spare.
    std::set<std::string> downloads{"catalog.hash"};
    pugi::xml_node bundles = catalog.append_child("catalog");
    bundles.append_attribute("url") = list.Text(list.Root(), "url").c_str();
    for (const fs::path& file : ListsOf(remoteList))
        AddBundles(Document(file), entries, bundles, workshop, remote, downloads);
    CheckNames(list, bundles);
    // Each round removes the entry it has handled, so the loop always takes the first and ends
    // when none is left.
    while (const pugi::xml_node download = entries.child("download")) {
        const std::string name = download.attribute("file").value();
        Link(workshop / name, remote / name);
        downloads.insert(name);
        download.parent().remove_child(download);
    }

    // The catalog's name carries its hash too, while "catalog.hash" keeps its name and tells which
    // catalog is the current one. It is written after the catalog, so it does not name a file that
    // is not there yet.
    const std::string text = AsText(bundles), hash = Hash(text),
                      file = fmt::format("catalog-{}.xml", hash.substr(0, 16));
    WriteFile(remote / file, text);
    WriteFile(remote / "catalog.hash", hash + "\n");
    downloads.insert(file);

    std::set<std::string> packaged{"index.xml", "catalog.xml"};
    WriteFile(package / "catalog.xml", text);
    WriteFile(package / "index.xml", AsText(entries));
    for (const pugi::xml_node entry : entries.children()) {
        const std::string name = entry.attribute("file").value();
        // Several entries may name the same file, which is then linked once.
        if (!name.empty() && packaged.insert(name).second) Link(workshop / name, package / name);
    }
    for (const std::string& download : downloads) packaged.insert("remote/" + download);
    // Runs after everything is written, when the list of files to keep is complete.
    RemoveOthers(package, packaged);
}

}  // namespace content
