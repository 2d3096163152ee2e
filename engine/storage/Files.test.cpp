/*
 * Checks that files and preferences survive failures, and that names stay inside their folder. The
 * crash tests run `Files` on `TestDisk`, which changes a `Platter` in memory and refuses chosen
 * operations; `AfterPowerCut` then derives what a restart could find, and a second `Files` reads
 * that. The other tests use a real temporary folder. A `Platter` has to outlive the disks that
 * refer to it, as it holds the state that is looked at afterwards.
 */
#include "storage/Files.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <map>
#include <set>

#include "core/Log.h"
#include "storage/Preferences.h"

namespace engine {
namespace {

// `mkdtemp` writes the final name over the X's in place, hence the string of its own that can be
// changed. The destructor removes the folder with all that the test left in it.
struct TemporaryFolder {
    TemporaryFolder() {
        std::string name = (std::filesystem::temp_directory_path() / "files.XXXXXX").string();
        path = ::mkdtemp(name.data());
    }
    ~TemporaryFolder() { std::filesystem::remove_all(path); }
    std::string path;
};

// What a disk holds, once as programs see it and once as it would be found after a power cut.
struct Platter {
    struct File {
        // `seen` is what a program reads now, `safe` what the last flush of the file secured.
        std::string seen, safe;
    };
    using Names = std::map<std::string, std::shared_ptr<File>>;  // a folder is a name without a file
    // Both maps may point to the same `File`, so a name can be safe while its bytes are not, and
    // the other way round. The data folder is there from the start, even after a power cut.
    Names seen{{"/data", nullptr}}, safe{{"/data", nullptr}};

    // The file system may have written more than it had to: names, bytes, both or neither.
    Platter AfterPowerCut(bool keepNames, bool keepBytes) const {
        // Names and bytes are chosen apart, since a file system may write either first. With names
        // kept and bytes not, a file renamed without a flush shows up empty, which is the case the
        // flush before the renaming prevents.
        Platter left;
        left.seen.clear();
        for (const auto& [name, file] : keepNames ? seen : safe) {
            if (!file) {
                left.seen[name] = nullptr;
                continue;
            }
            std::string bytes = keepBytes ? file->seen : file->safe;
            // New `File` objects cut the tie to the platter before the cut, so that writes into
            // one outcome don't show in another.
            left.seen[name] = std::make_shared<File>(File{bytes, bytes});
        }
        // After a restart, all that is found is on the disk already.
        left.safe = left.seen;
        return left;
    }
};

// Counts the operations that change something and refuses one of them, or that one and all later ones.
class TestDisk : public Disk {
public:
    explicit TestDisk(Platter& platter) : platter(platter) {}
    // The number of the operation to refuse, counted from 0; a negative one refuses nothing.
    int failAt = -1;
    bool powerCut = false;
    int operations = 0;

    Status Look(const std::string& path) override {
        auto found = platter.seen.find(path);
        if (found == platter.seen.end()) return {};
        return {.kind = found->second ? Kind::File : Kind::Folder,
                .size = found->second ? found->second->seen.size() : 0};
    }
    // `at` throws for a name that is missing, and a folder has no file to read; `Files::Read`
    // calls `Look` first and gets here with files only.
    std::optional<std::string> Read(const std::string& path) override { return platter.seen.at(path)->seen; }
    std::optional<std::vector<std::string>> List(const std::string&) override { return std::vector<std::string>(); }

    bool Write(const std::string& path, std::string_view bytes) override {
        // The name appears even when the write is refused, as a real file is made before its first
        // byte is written.
        auto& file = platter.seen[path];
        if (!file) file = std::make_shared<Platter::File>();
        bool done = Allowed();
        // A refused write leaves the first half behind: of the 19 bytes of "new and larger town",
        // 9 stay.
        file->seen = done ? bytes : bytes.substr(0, bytes.size() / 2);
        return done;
    }
    bool Flush(const std::string& path) override {
        if (!Allowed()) return false;
        if (auto file = platter.seen.at(path)) {
            file->safe = file->seen;
            return true;
        }
        // Only direct children count: flushing "/data" secures "/data/saves" but not
        // "/data/saves/town.json".
        auto isIn = [&](const auto& entry) { return entry.first.substr(0, entry.first.rfind('/')) == path; };
        // The old names go first, so that deleted and renamed ones vanish from `safe` too;
        // `copy_if` alone would only add.
        std::erase_if(platter.safe, isIn);
        std::copy_if(platter.seen.begin(), platter.seen.end(), std::inserter(platter.safe, platter.safe.end()), isIn);
        return true;
    }
    bool Rename(const std::string& from, const std::string& to) override {
        if (!Allowed()) return false;
        // The `File` moves along with its bytes, flushed or not. `safe` keeps the old names until
        // the folder is flushed.
        platter.seen[to] = platter.seen.at(from);
        platter.seen.erase(from);
        return true;
    }
    bool Delete(const std::string& path) override { return Allowed() && platter.seen.erase(path) == 1; }
    bool MakeFolder(const std::string& path) override {
        if (!Allowed()) return false;
        platter.seen[path] = nullptr;
        return true;
    }
    bool SetWrittenAt(const std::string&, std::int64_t) override { return Allowed(); }
    std::string LastError() override { return "test"; }

private:
    bool Allowed() {
        int now = operations++;
        // With `failAt` 2, operations 0 and 1 pass. A power cut refuses 2 and all that follow, the
        // cleaning up included; a plain failure refuses 2 alone, so the temporary file can still
        // be deleted.
        return failAt < 0 || (powerCut ? now < failAt : now != failAt);
    }
    Platter& platter;
};

}  // namespace

TEST(Files, KeepsTheOldOrTheNewContentWhateverStepFails) {
    LogCapture quiet;
    const std::string name = "saves/town.json";
    for (bool powerCut : {false, true}) {
        // The number of steps is found on the way: a failed write raises `steps` above its own
        // operations, so the loop goes on until a write succeeds with nothing refused. Here the
        // four operations of a replacement fail as steps 0 to 3, and step 4 is the write that
        // succeeds.
        for (int step = 0, steps = 1; step < steps; ++step) {
            Platter platter;
            auto disk = std::make_unique<TestDisk>(platter);
            TestDisk& hand = *disk;
            Files files("/data", std::move(disk));
            // The first write also makes the folder "saves", so the one under test has only the
            // file to replace.
            ASSERT_TRUE(files.Write(name, "old town"));
            hand.operations = 0;
            hand.failAt = step;
            hand.powerCut = powerCut;
            bool written = files.Write(name, "new and larger town");
            steps = std::max(steps, hand.operations + (written ? 0 : 1));

            if (!written && !powerCut) {
                EXPECT_FALSE(platter.seen.contains("/data/" + name + ".tmp"))
                    << "step " << step << ": it fills the disk";
            }
            // The platter as it is stands for a program that ends while the system runs on.
            std::vector<Platter> outcomes{platter};
            if (powerCut) {
                // Bit 0 of `kept` keeps the names and bit 1 the bytes, which gives all four
                // mixtures.
                for (int kept = 0; kept < 4; ++kept) outcomes.push_back(platter.AfterPowerCut(kept & 1, kept & 2));
            }
            for (Platter& outcome : outcomes) {
                Files later("/data", std::make_unique<TestDisk>(outcome));
                std::string content = later.Read(name).value_or("lost");
                // Once `Write` has returned true, the old content is no longer accepted, not even
                // after the harshest cut.
                EXPECT_TRUE(content == "new and larger town" || (!written && content == "old town"))
                    << "step " << step << (powerCut ? ", power cut: " : ": ") << content;
                EXPECT_TRUE(later.Write(name, "next")) << "a crash must not block the next write";
            }
        }
    }
}

TEST(Files, SurvivesAPowerCutOnceWritten) {
    Platter platter;
    Files files("/data", std::make_unique<TestDisk>(platter));
    ASSERT_TRUE(files.Write("new/folder/file", "content"));
    // Nothing unflushed is kept, so this passes only if each new folder's name was flushed into
    // its parent as well.
    Platter left = platter.AfterPowerCut(false, false);
    EXPECT_EQ(Files("/data", std::make_unique<TestDisk>(left)).Read("new/folder/file"), "content");
}

TEST(Files, NeverLeavesItsFolder) {
    LogCapture quiet;
    TemporaryFolder folder;
    Files files(folder.path + "/data/");
    ASSERT_TRUE(files.Write("inside", "in"));
    std::ofstream(folder.path + "/outside") << "out";
    using namespace std::string_view_literals;
    // The `sv` literals keep the null byte in "inside\0.png"; taken as a C string it would end
    // there and be the allowed name "inside".
    for (std::string_view name : {""sv, ".."sv, "../outside"sv, "a/../../outside"sv, "/etc/passwd"sv, "./inside"sv,
                                  "a//b"sv, "..\\outside"sv, "inside\0.png"sv, "a/"sv, "inside.tmp"sv}) {
        EXPECT_FALSE(files.Read(name)) << name;
        EXPECT_FALSE(files.Write(name, "x")) << name;
        EXPECT_FALSE(files.Delete(name)) << name;
        EXPECT_FALSE(files.Rename("inside", name)) << name;
        // The slash turns even the empty name into one that is refused; an empty folder by itself
        // would list the data folder.
        EXPECT_TRUE(files.List(std::string(name) + "/").empty()) << name;
    }
    // The link leads to the folder above the data. Were it followed when deleted, "outside" would
    // be gone.
    std::filesystem::create_directory_symlink(folder.path, folder.path + "/data/link");
    EXPECT_TRUE(files.Delete("link"));
    EXPECT_TRUE(std::filesystem::exists(folder.path + "/outside"));
}

TEST(Files, ListsDatesAndDeletesOnTheRealDisk) {
    TemporaryFolder folder;
    Files files(folder.path);
    std::string bytes("\0\xFF\n", 3);
    for (const char* name : {"cache/b-2.png", "cache/a-10.png", "cache/notes.txt", "cache/deep/a-1.png", "top"}) {
        ASSERT_TRUE(files.Write(name, bytes));
    }
    using Names = std::vector<std::string>;
    EXPECT_EQ(files.List("cache", "*-*.png"), (Names{"cache/a-10.png", "cache/b-2.png"}));
    // "?" stands for exactly one byte, so the two digits of "a-10.png" don't fit.
    EXPECT_EQ(files.List("cache", "?-?.png"), Names{"cache/b-2.png"});
    // The folder "cache/deep" is left out, and so is the file in it.
    EXPECT_EQ(files.List("cache").size(), 3u);
    EXPECT_EQ(files.List(""), Names{"top"});
    EXPECT_EQ(files.Read("top"), bytes);
    EXPECT_EQ(files.Size("top"), 3u);
    EXPECT_TRUE(files.SetWrittenAt("top", 1'700'000'000'123));
    // Where `file_time_type` starts to count is up to the library, so the age is compared, not the
    // date itself.
    const auto written = std::filesystem::last_write_time(folder.path + "/top").time_since_epoch();
    const auto now = std::filesystem::file_time_type::clock::now().time_since_epoch();
    EXPECT_GT(now - written, std::chrono::years(2)) << "that was in 2023";
    std::ofstream(folder.path + "/cache/cut.png.tmp") << "half";
    files.Tidy("cache");
    EXPECT_FALSE(std::filesystem::exists(folder.path + "/cache/cut.png.tmp"));
    EXPECT_EQ(files.List("cache").size(), 3u);
    EXPECT_TRUE(files.Delete("cache"));
    EXPECT_FALSE(files.Exists("cache/deep/a-1.png"));
    EXPECT_TRUE(files.Delete("cache")) << "gone is gone";
}

TEST(Preferences, ComeBackAfterTheSaveAndNotBefore) {
    TemporaryFolder folder;
    Files files(folder.path);
    Preferences preferences(files);
    // Holds a real line feed and tab next to a backslash followed by "n", which must come back as
    // two characters.
    preferences.Set("LocalData", "line\n\ttab \\n {\"名\":\"小满\"}");
    preferences.Set("played", 1);
    preferences.Set("lowest", INT32_MIN);
    ASSERT_TRUE(preferences.Save());
    preferences.Set("played", 2);

    Preferences next(files);
    EXPECT_EQ(next.Text("LocalData"), "line\n\ttab \\n {\"名\":\"小满\"}");
    EXPECT_EQ(next.Integer("played"), 1);
    EXPECT_EQ(next.Integer("lowest"), INT32_MIN);
    EXPECT_EQ(next.Integer("LocalData", 7), 7) << "a text is no integer";
    next.Delete("played");
    ASSERT_TRUE(next.Save());
    EXPECT_EQ(Preferences(files).Integer("played", -1), -1);
}

TEST(Preferences, KeepADamagedFileAside) {
    TemporaryFolder folder;
    Files files(folder.path);
    Preferences preferences(files);
    preferences.Set("first", 1);
    preferences.Set("second", 2);
    ASSERT_TRUE(preferences.Save());
    std::string whole = *files.Read("preferences");
    // Tries each shorter length, from the empty file up to the one that lacks just its last byte.
    // Every damaged round moves the file aside, and the next `Write` puts a new one in its place.
    for (std::size_t length = 0; length < whole.size(); ++length) {
        LogCapture log;
        ASSERT_TRUE(files.Write("preferences", whole.substr(0, length)));
        Preferences damaged(files);
        // Only the line feed after the last line may be missing.
        bool isWhole = length == whole.size() - 1;
        // 0 is expected even where the line of "first" was complete: a damaged file gives none of
        // its values.
        EXPECT_EQ(damaged.Integer("first"), isWhole ? 1 : 0) << length;
        EXPECT_EQ(log.Count(Severity::Error, "damaged"), isWhole ? 0u : 1u);
        if (!isWhole) {
            EXPECT_EQ(files.Read("preferences.damaged"), whole.substr(0, length));
        }
    }
}

}  // namespace engine
