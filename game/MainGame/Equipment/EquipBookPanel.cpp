// The book of all equipment: a section for each level, a cell for each slot, and a tip while a cell is held.
#include "MainGame/Common/NodeSearch.h"
#include "MainGame/Core/Assets/InstanceLoader.h"
#include "MainGame/Core/Assets/ScreenAssetLoaders.h"
#include "MainGame/Equipment/EquipConfigService.h"
#include "MainGame/Equipment/EquipPieceView.h"
#include "MainGame/Profile/RankLevelConfig.h"
#include "MainGame/Profile/UserDataService.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "core/Children.h"
#include "core/World.h"
#include "core/formats/Format.h"
#include "ui/Layout.h"

namespace MainGame {

// One slot of one level. A press starts a timer, and if it runs out the cell reports LongPressed
// with itself as the argument. Its panel then reads Info for the tip.
class EquipBookCell : public Element {
public:
    static constexpr double LongPressDuration = 0.4;

    void Setup(const EquipPiece& piece, const ScreenCatalogs& catalogs) {
        node.Get<EquipPieceView>()->Show(piece, catalogs.Loaded<EquipIconsSO>().get(),
                                         catalogs.Loaded<EquipFramesSO>().get());
        // Stays empty when the tables don't know the piece; the panel then shows a tip without
        // text.
        Info = EquipConfigService::Current().TryGetEquipInfo(piece.slot, *piece.level, piece.gender);
    }

    std::optional<EquipConfigInfo> Info;
    Event<EquipBookCell&> LongPressed;
    Event<> LongPressEnded;

    // The list that begins to scroll releases the press too.
    uint8_t Handles() const override { return Press | Hover; }
    bool Touched(glm::vec2 point) const override { return node.Area().Contains(point); }
    void OnPress(PointerEvent&) override {
        // A second press starts the time anew, so two timers can't both report.
        longPressRoutine.Stop();
        longPressRoutine = Start(WaitForLongPress());
    }
    void OnRelease(PointerEvent&) override { EndLongPress(); }
    void OnExit(PointerEvent&) override { longPressRoutine.Stop(); }  // an open tip stays until the finger lifts

    // LongPressEnded is sent after a short tap too, where no tip was open. Listeners must bear an
    // end without a beginning.
    void EndLongPress() {
        longPressRoutine.Stop();
        LongPressEnded();
    }

    DESCRIBE(EquipBookCell, Element)

private:
    Task WaitForLongPress() {
        // Stopping the task during this wait is what keeps a short press from opening the tip.
        co_await Seconds(LongPressDuration, Clock::Unscaled);
        LongPressed(*this);
    }

    TaskHandle longPressRoutine;
};

// One level of the book: its title, its box, a lock and a row of cells. Setup may be called again
// on the same section, which then shows other data in the same cells.
class EquipBookSection : public Component {
public:
    static constexpr bool HasRectangle = true;

    void Setup(int32_t level, int32_t gender, const ScreenCatalogs& catalogs) {
        levelTitleText->SetText(ResolveLevelTitle(level, gender));
        LoadLevelSkeletal(level, catalogs.Loaded<MELevelBoxesSO>().get());
        // The player's own level is open: at world level 3, section 3 has no lock and section 4
        // has one.
        lockRoot->SetActive(UserDataService::Current().WorldLevel() < level);
        int32_t slot = 0;
        // Slots count from 1, hence the increment before use. The order of the cells is the order
        // of the slots.
        for (const Ref<EquipBookCell>& cell : cells) cell->Setup({++slot, level, gender}, catalogs);
    }

    const std::vector<Ref<EquipBookCell>>& Cells() const { return cells; }

    DESCRIBE(EquipBookSection, Component, levelTitleText, skeletalRoot, lockRoot, cellRoot, cellPrefab)

protected:
    // The cells are made once, here, and not in Setup: the panel subscribes to them directly after
    // instantiating the section, before its first Setup.
    void OnBuilt() override {
        for (int32_t slot = 1; slot <= EquipConfigService::SlotCount; ++slot)
            cells.push_back(cellPrefab->Instantiate(*cellRoot).Get<EquipBookCell>());
    }

private:
    static std::string ResolveLevelTitle(int32_t level, int32_t gender) {
        // The rank's name goes first, then the localised name from the equipment table, and a
        // plain "Lv." with the number if neither has one.
        if (std::string rank = RankLevelConfig::Current().GetLevelName(level, gender); !rank.empty()) return rank;
        const auto named = EquipConfigService::Current().TryGetLevelInfo(level, gender);
        return named && !named->Name.empty() ? TableService::LocalizeDisplay(named->Name) : Format("Lv.{0}", level);
    }

    void LoadLevelSkeletal(int32_t level, const MELevelBoxesSO* boxes) {
        const AssetReference<Template>* box = boxes ? boxes->TryGetAssetReference(level) : nullptr;
        // A box that is there or still loading is kept, so a repeated Setup doesn't load it again.
        // Without a reference the old one is disposed of below.
        if (box && !levelBox.Released()) return;
        levelBox.Dispose();
        if (box) levelBox = boxLoader.InstantiateAsync(*box, *skeletalRoot);
    }

    Ref<Label> levelTitleText;
    Ref<Node> skeletalRoot, lockRoot, cellRoot;
    TemplateRef cellPrefab;

    std::vector<Ref<EquipBookCell>> cells;
    InstanceLoader boxLoader{{.noKey = "[EquipBookSection] 等级框引用为空，跳过加载",
                              .failed = "[EquipBookSection] 等级框加载失败: status={0} key={1}"}};
    InstanceTicket levelBox;
};

// Fills the book with sections and owns the one tip that all cells share. Sections are kept and
// set up again when the data changes.
class EquipBookPanel : public BasePanel {
public:
    DESCRIBE(EquipBookPanel, BasePanel, equipBookSectionPrefab, sectionsContainer, tipsRoot, tipsDescribeText,
             tipsBonusNameTexts, tipsBonusValueTexts)

protected:
    void OnEnter() override {
        OnCellLongPressEnded();
        shown.Open(*this, &EquipBookPanel::ApplyBook,
                   {EquipConfigService::Current(), RankLevelConfig::Current(), catalogs.Of<EquipIconsSO>(),
                    catalogs.Of<EquipFramesSO>(), catalogs.Of<MELevelBoxesSO>()});
    }

private:
    void ApplyBook() {
        // A fill spreads over several frames. An older one must end first, or both would add to
        // spawnedSections at once.
        filling.Stop();
        if (EquipConfigService::Current().IsLoaded()) filling = Start(Fill());
    }

    // From the top, and what is out of sight in later frames. The last section shows the top level once more, as the
    // other gender wears it.
    Task Fill() {
        constexpr int32_t SectionsPerFrame = 3;
        const EquipConfigService& tables = EquipConfigService::Current();
        const int32_t gender = UserDataService::Current().ResolveCurrentGender();
        // The slots may reach different levels, so the book goes up to the highest of them: maxima
        // of 8, 10 and 9 give 10.
        int32_t top = 0;
        for (int32_t slot = 1; slot <= EquipConfigService::SlotCount; ++slot)
            top = std::max(top, tables.GetMaxLevel(slot, gender));

        // With a top of 10 the places run from 0 to 11: 0 to 10 for the player's gender, and 11
        // repeats level 10 for the other.
        for (int32_t place = 0; place <= top + 1; ++place) {
            if (place == std::ssize(spawnedSections)) {
                // Places 3, 6, 9 and so on wait for a frame, but only if their section has yet to
                // be made; existing ones are set up without a pause.
                if (place > 0 && place % SectionsPerFrame == 0) co_await NextFrame();
                SpawnSection();
            }
            const int32_t wornBy = place <= top ? gender : gender == 1 ? 0 : 1;
            spawnedSections[static_cast<size_t>(place)]->Setup(std::min(place, top), wornBy, catalogs);
        }
    }

    void SpawnSection() {
        auto* section = equipBookSectionPrefab->Instantiate(*sectionsContainer).Get<EquipBookSection>();
        spawnedSections.push_back(section);
        for (const Ref<EquipBookCell>& cell : section->Cells()) {
            // Subscribed here and not in Setup, as a section is spawned once but set up many
            // times, and each further subscription would repeat the call.
            cell->LongPressed.Add({this, &EquipBookPanel::OnCellLongPressed});
            cell->LongPressEnded.Add({this, &EquipBookPanel::OnCellLongPressEnded});
        }
    }

    void OnCellLongPressed(EquipBookCell& cell) {
        const EquipConfigInfo info = cell.Info.value_or(EquipConfigInfo());
        tipsRoot->SetActive(true);
        tipsDescribeText->SetText(info.Describe);
        // Goes by the shorter of the two label lists, so bonuses beyond the rows aren't shown. The
        // parent of an unused row is switched off, which takes name and value away together.
        for (size_t row = 0; row < std::min(tipsBonusNameTexts.size(), tipsBonusValueTexts.size()); ++row) {
            const bool hasBonus = row < info.Bonuses.size();
            tipsBonusNameTexts[row]->node.Parent()->SetActive(hasBonus);
            tipsBonusNameTexts[row]->SetText(hasBonus ? info.Bonuses[row].Name : "");
            tipsBonusValueTexts[row]->SetText(hasBonus ? info.Bonuses[row].Value : "");
        }
        PositionTips(cell.node);
    }

    // On the cell's upper edge, and never out of the screen.
    void PositionTips(const Node& cell) {
        // The texts have just changed, so the layout must run before Size is read, or the tip
        // would be placed by its former size.
        Layouter::LayOutTree(*tipsRoot);
        const Node& space = *tipsRoot->Parent();
        const glm::vec2 half = tipsRoot->Size() * 0.5f;
        // Half the tip's height above the middle of the cell's upper edge, so that the tip's lower
        // edge rests on it.
        const glm::vec2 wanted = BoxIn(space, cell).At({0.5f, 1}) + glm::vec2(0, half.y);
        // Keeps the tip's middle half a tip away from each border: in a space from 0 to 1000, a
        // tip 300 wide wanted at 50 moves to 150.
        const glm::vec2 middle = glm::min(glm::max(wanted, space.Area().min + half), space.Area().max - half);
        tipsRoot->SetAnchoredPosition(middle - space.Area().Centre());
    }

    void OnCellLongPressEnded() { tipsRoot->SetActive(false); }

    TemplateRef equipBookSectionPrefab;
    Ref<Node> sectionsContainer, tipsRoot;
    Ref<Label> tipsDescribeText;
    std::vector<Ref<Label>> tipsBonusNameTexts, tipsBonusValueTexts;

    ScreenCatalogs catalogs{"EquipBookPanel"};
    ShownData shown;
    std::vector<Ref<EquipBookSection>> spawnedSections;
    TaskHandle filling;
};

REGISTER(EquipBookCell, EquipBookSection, EquipBookPanel)

}  // namespace MainGame
