/*
 * Checks the local storage against a backend in memory that tells written from flushed, and then
 * against real files. A restart is played by making the storage anew over the same phone or
 * folder: what was not flushed is gone. The tests cover sharing and copying of records, damaged
 * text, wrong types, a full disk, other threads and a disk that stops at any step of a save.
 */
#include "ReZazerove/Storage/LocalStorage.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <thread>

#include "core/Log.h"
#include "core/formats/Json.h"
#include "storage/Files.h"
#include "storage/Preferences.h"
#include "testing/Stage.h"

namespace ReZazerove {
namespace {

struct Settings : Record {
    bool music = true;
    float volume = 1;
    DESCRIBE(Settings, Record, music, volume)
};
// Shares the member `music` with Settings, so it can read the same record as another type.
struct Other : Record {
    bool music = true;
    DESCRIBE(Other, Record, music)
};

// The disk of one phone: storage that is made again finds what was flushed.
struct Phone {
    // `seen` is what the running backend reads and writes; `safe` is what a restart finds.
    std::map<std::string, std::string, std::less<>> seen, safe;
    bool full = false;
    int flushes = 0;
};
class TestStorage : public IDataStorage {
public:
    // Starting drops whatever was saved but not flushed.
    explicit TestStorage(Phone& phone) : phone(phone) { phone.seen = phone.safe; }
    std::string Load(std::string_view key) override {
        return phone.seen.contains(key) ? phone.seen.find(key)->second : "";
    }
    void Save(std::string_view key, std::string_view value) override { phone.seen[std::string(key)] = value; }
    void Delete(std::string_view key) override { phone.seen.erase(std::string(key)); }
    bool Flush() override {
        ++phone.flushes;
        // On a full phone the change stays in `seen`, so a later flush can still bring it over.
        if (!phone.full) phone.safe = phone.seen;
        return !phone.full;
    }
    int32_t LoadInt(std::string_view key, int32_t value) override {
        return phone.seen.contains(key) ? std::stoi(Load(key)) : value;
    }
    void SaveInt(std::string_view key, int32_t value) override { Save(key, std::to_string(value)); }
    bool DeleteAll() override { return phone.seen.clear(), Flush(); }

private:
    Phone& phone;
};

// The order of the members counts: `storage` is made last, since its backend refers to `phone` and
// its loading may log, and it is destroyed first.
struct LocalStorageTest : testing::Test {
    Stage stage;
    Phone phone;
    LogCapture log;
    std::unique_ptr<ILocalStorage> storage = Start();
    std::unique_ptr<ILocalStorage> Start() {
        return std::make_unique<LocalStorage>(std::make_unique<TestStorage>(phone));
    }
};

TEST_F(LocalStorageTest, KeepsRecordsAcrossRestartsAsTheyWereSaved) {
    auto settings = storage->GetData<Settings>("Settings");
    EXPECT_TRUE(settings->music);
    // Asking for a missing record has already stored the default.
    EXPECT_TRUE(storage->IsDirty());
    settings->music = false;
    EXPECT_EQ(storage->GetData<Settings>("Settings"), settings);
    EXPECT_TRUE(storage->SaveData("Settings", settings));
    settings->volume = 0;  // changed later and never saved
    storage->SaveData<Settings>("Gone", nullptr);
    // The read stores a default in the other name space and returns a copy; the change to it is
    // lost, as the restart below shows.
    storage->GetLocalData<Settings>("Settings")->music = false;  // another value, and only a copy
    EXPECT_TRUE(storage->SetInt("welcome", 1));
    // SetInt flushed the backend but not the records, so the default stored by the line before is
    // still waiting.
    storage->FlushToDisk();
    EXPECT_FALSE(storage->IsDirty());
    // The volume is 1, as it was when saved, although the live object says 0 by now.
    EXPECT_EQ(phone.safe["PlayerData"], R"({"Gone":"null","Settings":"{\"music\":false,\"volume\":1}"})");

    storage = Start();
    EXPECT_FALSE(storage->GetData<Settings>("Settings")->music);
    EXPECT_EQ(storage->GetData<Settings>("Settings")->volume, 1);
    EXPECT_TRUE(storage->GetLocalData<Settings>("Settings")->music);
    EXPECT_EQ(storage->GetData<Settings>("Gone"), nullptr);
    EXPECT_EQ(storage->GetInt("welcome"), 1);
    EXPECT_TRUE(storage->DeleteKey("welcome"));
    EXPECT_EQ(storage->GetInt("welcome", 7), 7);
    // Reading stored records and changing flags leave the mark alone.
    EXPECT_FALSE(storage->IsDirty());
}

TEST_F(LocalStorageTest, NeverOverwritesWhatItCannotRead) {
    // The text has 12 characters, hence the error at column 13. The name "PlayerData.damaged" is
    // taken, so it moves on to "PlayerData.damaged2".
    phone.safe = {{"PlayerData", "{\"Settings\":"},
                  {"PlayerData.damaged", "older"},
                  {"LocalData", R"({"Settings":"{\"music\":[]}","Fine":"{}"})"}};
    storage = Start();
    EXPECT_EQ(log.Count(Severity::Error, "反序列化 PlayerData 失败: line 1, column 13: the text ends too early"), 1u);
    EXPECT_TRUE(storage->GetLocalData<Settings>("Settings")->music);
    EXPECT_EQ(log.Count(Severity::Error,
                        "反序列化Key: Settings 对应的数据失败: music: true or false is expected, not a list"),
              1u);
    // The refused record is renamed now, when something takes its place, and not when it was read.
    storage->SaveData("Settings", std::make_shared<Settings>(), StorageSpace::LocalData);
    EXPECT_EQ(phone.safe["PlayerData.damaged"], "older");
    EXPECT_EQ(phone.safe["PlayerData.damaged2"], "{\"Settings\":");
    EXPECT_NE(phone.safe["LocalData"].find(R"("Settings.damaged":"{\"music\":[]}")"), std::string::npos);
}

TEST_F(LocalStorageTest, AReaderOfTheWrongTypeLeavesTheRecordWhereItIs) {
    storage->SaveData("Settings", std::make_shared<Settings>(Settings{{}, false}));
    storage = Start();
    // An object is no number, so the caller gets its 7 and the record is marked as refused.
    EXPECT_EQ(*storage->GetData<int32_t>("Settings", std::make_shared<int32_t>(7)), 7);
    // This read succeeds and clears the suspicion: the save below replaces the record without
    // putting it aside.
    auto settings = storage->GetData<Settings>("Settings");
    EXPECT_FALSE(settings->music);
    storage->SaveData("Settings", settings);
    EXPECT_EQ(phone.safe["PlayerData"].find("damaged"), std::string::npos);
}

TEST_F(LocalStorageTest, TriesAgainWhenTheDiskWasFull) {
    phone.full = true;
    EXPECT_FALSE(storage->SaveData("Settings", std::make_shared<Settings>()));
    EXPECT_TRUE(storage->IsDirty());
    // The flag is in the backend's memory, but the result speaks for the disk.
    EXPECT_FALSE(storage->SetInt("welcome", 1));
    phone.full = false;
    EXPECT_TRUE(storage->FlushToDisk());
    EXPECT_FALSE(storage->IsDirty());
}

TEST_F(LocalStorageTest, ReportsAnotherTypeAndRefusesOtherThreads) {
    storage->GetData<Settings>("Settings")->music = false;
    // The unsaved false is only in the live object; the text still says true.
    EXPECT_TRUE(storage->GetData<Other>("Settings")->music);  // as it was saved
    EXPECT_EQ(log.Count(Severity::Warning, "类型不匹配: 无法将缓存对象转换为 "), 1u);
    std::jthread([&] {
        // Without a default there is nothing to hand back, so the result is null and no record is
        // made.
        EXPECT_EQ(storage->GetData<Settings>("New"), nullptr);
        EXPECT_FALSE(storage->SetInt("welcome", 1));
    }).join();
    EXPECT_EQ(log.Count(Severity::Error, "只能在主线程调用"), 2u);
    EXPECT_EQ(storage->GetInt("welcome"), 0);
}

TEST_F(LocalStorageTest, IsMadeOverTheBackendOfAnId) {
    auto folder = std::filesystem::temp_directory_path() / "localstorage.test";
    std::filesystem::remove_all(folder);
    // The second round opens the folder that the first one left: "seen" is then 1 and the music
    // off.
    for (bool first : {true, false}) {
        Files files(folder.string());
        Preferences preferences(files);
        // The factory refers to this round's preferences, so it must be registered again to
        // replace the one whose preferences are gone.
        DataStorageRegistry::Register(std::make_shared<PreferenceStorageFactory>(preferences));
        auto made = DataStorageRegistry::Create("preferences");
        EXPECT_EQ(made->GetInt("seen"), first ? 0 : 1);
        EXPECT_EQ(made->GetData<Settings>("Settings")->music, first);
        made->SetInt("seen", 1);
        auto settings = std::make_shared<Settings>();
        settings->music = false;
        made->SaveData("Settings", settings);
    }
    EXPECT_THROW(DataStorageRegistry::Create("cloud"), std::logic_error);
    std::filesystem::remove_all(folder);
}

// The real disk, which from one change on does nothing more, as when the phone dies.
struct DyingDisk : Disk {
    explicit DyingDisk(int changesLeft) : changesLeft(changesLeft) {}
    int changesLeft;
    std::unique_ptr<Disk> real = SystemDisk();
    // Counts down on each change, even after the end. With 2 left two changes succeed and the
    // third fails; reading costs nothing.
    bool Alive() { return changesLeft-- > 0; }

    Status Look(const std::string& path) override { return real->Look(path); }
    std::optional<std::string> Read(const std::string& path) override { return real->Read(path); }
    std::optional<std::vector<std::string>> List(const std::string& folder) override { return real->List(folder); }
    bool Write(const std::string& path, std::string_view bytes) override {
        bool alive = Alive();
        // The count is -1 only at the change that dies. If that is a write, the first half of the
        // bytes still lands, 5 of 10; later writes leave nothing.
        if (alive || changesLeft == -1) real->Write(path, alive ? bytes : bytes.substr(0, bytes.size() / 2));
        return alive;
    }
    bool Flush(const std::string& path) override { return Alive() && real->Flush(path); }
    bool Rename(const std::string& from, const std::string& to) override { return Alive() && real->Rename(from, to); }
    bool Delete(const std::string& path) override { return Alive() && real->Delete(path); }
    bool MakeFolder(const std::string& path) override { return Alive() && real->MakeFolder(path); }
    bool SetWrittenAt(const std::string& path, int64_t time) override {
        return Alive() && real->SetWrittenAt(path, time);
    }
    std::string LastError() override { return "the battery is empty"; }
};

TEST_F(LocalStorageTest, ADyingPhoneLosesTheLastChangeAtMost) {
    auto folder = std::filesystem::temp_directory_path() / "localstorage.dying.test";
    // One run of the app: opens the folder, notes the volume found there, and tries to save
    // another. Returns the volume found and whether the save was reported as done.
    auto save = [&](int changesLeft, float volume) {
        Files files(folder.string(), std::make_unique<DyingDisk>(changesLeft));
        Preferences preferences(files);
        LocalStorage saving(std::make_unique<PreferenceStorage>(preferences));
        auto settings = saving.GetData<Settings>("Settings");
        float found = settings->volume;
        settings->volume = volume;
        return std::pair(found, saving.SaveData("Settings", settings));
    };
    std::filesystem::remove_all(folder);
    ASSERT_TRUE(save(100, 0.5f).second);
    bool saved = false;
    // Dies one change later in each round, until a save gets through; the bound of 20 keeps a save
    // that never succeeds from looping for ever.
    for (int changes = 0; !saved; ++changes) {
        ASSERT_LT(changes, 20);
        // With 100 changes the disk outlives the save, so each round starts from 0.5.
        float before = save(100, 0.5f).first;
        EXPECT_TRUE(before == 0.5f || before == 0.25f);
        saved = save(changes, 0.25f).second;
        float after = save(100, 0.5f).first;
        // A reported success must be found again. After a failure either value will do, since the
        // disk may have died just after the new one was in place, but never a third, such as the
        // default of 1.
        EXPECT_TRUE(after == 0.25f || (after == 0.5f && !saved)) << "dying after " << changes << " changes";
    }
    EXPECT_EQ(log.Count(Severity::Error, "damaged"), 0u);
    std::filesystem::remove_all(folder);
}

}  // namespace
}  // namespace ReZazerove
