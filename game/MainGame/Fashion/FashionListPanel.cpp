// The wardrobe, below the profile's figure: a tap tries an outfit on there, and only the button asks the server.
#include "MainGame/Common/ListFace.h"
#include "MainGame/Common/WaitsFor.h"
#include "MainGame/Core/Assets/ScreenAssetLoaders.h"
#include "MainGame/Fashion/FashionDataService.h"
#include "MainGame/Fashion/FashionListCell.h"
#include "MainGame/Profile/MePanel.h"
#include "MainGame/Profile/UserDataService.h"
#include "ReZazerove/Contracts/PanelType.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Panels/Panels.h"
#include "core/World.h"

namespace MainGame {

// Serves both the cells of the list and the large detail. It runs again on the same parts at each
// refresh, so whatever an earlier outfit set has to be overwritten or undone. `icons` may be null
// while its catalogue is loading.
void FashionListCell::Setup(const FashionConfigInfo& outfit, const FashionIconsSO* icons) {
    fashionId = outfit.ID;
    nameText->SetText(outfit.Name);
    // Falls back to the label's own colour, kept in OnBuilt; otherwise the colour of the outfit
    // shown before would remain.
    nameText->SetColor(outfit.NameColor.value_or(defaultNameColor));
    if (describeText) describeText->SetText(outfit.Describe);
    // Frame is clamped to the list: with five sprites, 7 gives the last one (4) and -1 gives 0. An
    // empty list is kept out because size() - 1 would wrap around.
    if (!frameSprites.empty())
        frameImage->SetSprite(
            frameSprites[std::min(static_cast<size_t>(std::max(outfit.Frame, 0)), frameSprites.size() - 1)]);
    // With Star at 3, the children at places 0, 1 and 2 are on and the one at place 3 is off.
    if (starsRoot)
        for (Node* star : starsRoot->Children()) star->SetActive(star->Place() < outfit.Star);

    const UserData* wearer = UserDataService::Current().Profile();
    // Asked without the random fallback, so an outfit reserved for other players yields no icon
    // name here.
    const std::string icon =
        icons && wearer ? icons->GetSprite(outfit.GetIconName(wearer->IdentityCode, wearer->Phone)) : "";
    iconImage->SetSprite(icon);
    // Without a sprite the image is switched off, and a later refresh that finds one switches it
    // on again.
    iconImage->SetEnabled(!icon.empty());
}

std::vector<FashionConfigInfo> OwnFashions() {
    const FashionConfigService& table = FashionConfigService::Current();
    const int32_t gender = UserDataService::Current().ResolveCurrentGender();
    std::vector<FashionConfigInfo> outfits;
    for (const int32_t id : table.GetAllFashionIds())
        if (auto outfit = table.TryGetFashionInfo(id, gender)) outfits.push_back(std::move(*outfit));
    return outfits;
}

// The list, the detail and both buttons are painted by Refresh, which `shown` is given on entering
// together with the data it depends on. A tap only sets chosenFashionId and publishes a preview
// signal. Wearing goes through FashionDataService, and the page closes once the change has
// succeeded.
class FashionListPanel : public BasePanel {
public:
    DESCRIBE(FashionListPanel, BasePanel, cellPrefab, cellContent, detail, btnOk, btnPlay, loadingRoot, face, OnClickOk,
             OnClickPlay)

protected:
    void OnEnter() override {
        if (MePanel* mirror = Mirror()) mirror->SetFashionListOverlay(true);
        WaitsFor(*btnOk, FashionDataService::Current().changes);
        // Forgets the choice of an earlier visit, so the page opens on the worn outfit. This has
        // to happen before Refresh reads it.
        chosenFashionId.reset();
        shown.Open(*this, &FashionListPanel::Refresh,
                   {FashionDataService::Current(), FashionConfigService::Current(), catalogs.Of<FashionIconsSO>(),
                    catalogs.Of<EquipAndFashionGuideVideosSO>()});
    }

    void OnUpdate() override { loadingRoot->SetActive(IsMirrorLoading()); }

    void OnExit() override {
        StopTasks();
        // Carries no id, unlike the signal of a tap, and so withdraws the preview. It goes out
        // before the mirror is told to release what is not current.
        SignalBus::Publish(FashionPreviewSignal{});
        if (MePanel* mirror = Mirror()) {
            mirror->ReleaseNonCurrentFashionCache();
            mirror->SetFashionListOverlay(false);
        }
    }

private:
    // The panel is looked up once and remembered; while it is not found, each call looks again.
    MePanel* Mirror() {
        if (!profile) profile = Panels::Get<MePanel>(PanelType::MePanel);
        return profile.Get();
    }
    // Reads the remembered panel without looking it up, so it answers false until Mirror has found
    // one.
    bool IsMirrorLoading() const { return profile && profile->IsFashionLoading(); }

    static std::optional<int32_t> WornFashionId() { return FashionDataCache::Current().CurrentFashionId(); }
    // The tapped outfit goes before the worn one. With neither the id is 0, for which Outfit finds
    // nothing unless the table has such a row.
    int32_t SelectedFashionId() const { return chosenFashionId.value_or(WornFashionId().value_or(0)); }

    static std::optional<FashionConfigInfo> Outfit(int32_t fashionId) {
        return FashionConfigService::Current().TryGetFashionInfo(fashionId,
                                                                 UserDataService::Current().ResolveCurrentGender());
    }

    // All of it must hold: the server has told what is worn, the level is reached (OpenLevel 20
    // admits 20 and above), the outfit is not reserved for others, and it has a figure or a film.
    bool CanWearSelected() const {
        const std::optional<FashionConfigInfo> outfit = Outfit(SelectedFashionId());
        const UserData* wearer = UserDataService::Current().Profile();
        return outfit && wearer && WornFashionId() && wearer->WorldLevel() >= outfit->OpenLevel &&
               outfit->IsWearableBy(wearer->Phone) && (outfit->HasSkeletal() || outfit->HasVideo());
    }

    // Guide films are found by OpenLevel and not by id, so outfits that open at the same level
    // share one.
    bool HasGuideVideoForSelected() const {
        const std::optional<FashionConfigInfo> outfit = Outfit(SelectedFashionId());
        const auto films = catalogs.Loaded<EquipAndFashionGuideVideosSO>();
        return outfit && films && films->TryResolveVideoReference(outfit->OpenLevel);
    }

    void BuildList() {
        // The member is emptied before the nodes are destroyed, so it holds no reference to a cell
        // that is going away.
        for (const Ref<FashionListCell>& cell : std::exchange(spawnedCells, {})) Destroy(cell->node);
        for (const FashionConfigInfo& outfit : OwnFashions()) {
            Node& cell = cellPrefab->Instantiate(*cellContent);
            // The id is captured by value, because `outfit` lives only as long as the loop.
            cell.Get<Button>()->clicked.Add({this, [this, id = outfit.ID] { OnCellClicked(id); }});
            // No icons are needed yet: Refresh sets every new cell up again right after this, with
            // whatever catalogue has loaded.
            spawnedCells.emplace_back(cell.Get<FashionListCell>())->Setup(outfit, nullptr);
        }
        Log::Info("[FashionListPanel] 时装列表渲染完成: 共 {0} 个（玩家等级={1}, 性别={2}）", spawnedCells.size(),
                  UserDataService::Current().WorldLevel(),
                  UserDataService::Current().ResolveCurrentGender() == 1 ? "男" : "女");
    }

    void Refresh() {
        // Cells are spawned only for a fresh showing; otherwise the existing ones are repainted in
        // place, as after a tap.
        if (shown.IsAnew()) BuildList();
        const auto icons = catalogs.Loaded<FashionIconsSO>();
        for (const Ref<FashionListCell>& cell : spawnedCells) {
            // Looked up again by id instead of being kept in the cell, so the texts and gender are
            // those of the moment. A cell whose id is no longer found stays as it was.
            const std::optional<FashionConfigInfo> outfit = Outfit(cell->FashionId());
            if (!outfit) continue;
            cell->Setup(*outfit, icons.get());
            cell->SetSelected(outfit->ID == SelectedFashionId());
            // Compares with an optional: until the server has answered, no cell is checked, not
            // even one with id 0.
            cell->SetChecked(outfit->ID == WornFashionId());
            // The lock tells only of the level. An outfit reserved for other players looks open
            // here and is held back by CanWearSelected.
            cell->SetLocked(UserDataService::Current().WorldLevel() < outfit->OpenLevel);
        }
        if (const auto outfit = Outfit(SelectedFashionId())) RefreshDetail(*outfit, icons.get());

        // Nothing tapped and nothing known to be worn means there is no outfit to show; a tap ends
        // that even before the server has answered.
        const bool isMirrorEmpty = !chosenFashionId && !WornFashionId();
        face->Show({&FashionConfigService::Current(), &FashionDataService::Current()},
                   spawnedCells.empty() || isMirrorEmpty);

        btnOk->SetInteractable(CanWearSelected());
        btnPlay->SetInteractable(HasGuideVideoForSelected());
        const auto state = [](const Button& button) { return button.interactable ? "可用" : "置灰"; };
        Log::Info("[FashionListPanel] 穿戴按钮{0}: fashionId={1}, 玩家等级={2}", state(*btnOk), SelectedFashionId(),
                  UserDataService::Current().WorldLevel());
        Log::Info("[FashionListPanel] 播放按钮{0}: fashionId={1}", state(*btnPlay), SelectedFashionId());
    }

    void RefreshDetail(const FashionConfigInfo& outfit, const FashionIconsSO* icons) {
        detail->Setup(outfit, icons);
        Log::Info("[FashionListPanel] 详情刷新: fashionId={0}, name={1}, frame={2}, star={3}", outfit.ID, outfit.Name,
                  outfit.Frame, outfit.Star);
    }

    // A locked one can be tried on too.
    void OnCellClicked(int32_t fashionId) {
        // While the mirror is loading a tap changes nothing, so the selection and the preview stay
        // together.
        if (IsMirrorLoading())
            return Log::Info("[FashionListPanel] 时装资源加载中，点击无效: fashionId={0}", fashionId);
        // Set before Refresh, which finds the selection through SelectedFashionId.
        chosenFashionId = fashionId;
        Refresh();
        Log::Info("[FashionListPanel] 选中时装: fashionId={0}（本地预览 MePanel，不请求服务器）", fashionId);
        SignalBus::Publish(FashionPreviewSignal{fashionId});
    }

    void OnClickOk() {
        const int32_t id = SelectedFashionId();
        // The button's state dates from the last Refresh, so the conditions are tested again on
        // present data.
        if (!CanWearSelected())
            return Log::Info("[FashionListPanel] 当前选中时装不可穿戴，忽略点击: fashionId={0}", id);
        // CanWearSelected has made sure that a worn id is known, so this compares two real ids.
        // The server is asked only if they differ.
        if (id != WornFashionId()) return static_cast<void>(Start(Wear(id)));
        Log::Info("[FashionListPanel] 选中的时装与当前穿戴一致（fashionId={0}），无需更换", id);
        ClosePage();
    }

    Task Wear(int32_t fashionId) {
        const auto changed = co_await FashionDataService::Current().ChangeFashion(fashionId).truth;
        // ChangeFashion has already told the player of the failure. The page stays open with the
        // choice kept, so the button can be pressed again.
        if (!changed) co_return;
        // The record is there after a success: SendChange builds one if the server sent none.
        Log::Info("[FashionListPanel] 时装更换成功: fashionId={0}，关闭面板", changed.data->fashionId);
        PlaySound("shimmer");
        ClosePage();
    }

    void OnClickPlay() {
        const std::optional<FashionConfigInfo> outfit = Outfit(SelectedFashionId());
        if (!outfit)
            return Log::Warning("[FashionListPanel] 播放引导视频失败：选中时装配置未命中 fashionId={0}",
                                SelectedFashionId());
        Log::Info("[FashionListPanel] 播放引导视频: fashionId={0}, OpenLevel={1}", outfit->ID, outfit->OpenLevel);
        // Passes the same OpenLevel by which HasGuideVideoForSelected looked for the film, not the
        // outfit's id.
        Panels::Load(PanelType::FashionShowVideoPanel, outfit->OpenLevel);
    }

    TemplateRef cellPrefab;
    Ref<Node> cellContent, loadingRoot;
    Ref<ListFace> face;  // in the mirror
    Ref<FashionListCell> detail;
    Ref<Button> btnOk, btnPlay;

    ScreenCatalogs catalogs{"FashionListPanel"};
    ShownData shown;
    Ref<MePanel> profile;
    // In the order of OwnFashions, rebuilt as a whole by BuildList; each cell carries its own
    // fashion id, so nothing relies on its position.
    std::vector<Ref<FashionListCell>> spawnedCells;
    std::optional<int32_t> chosenFashionId;  // none: the worn one
};

REGISTER(FashionListCell, FashionListPanel)

}  // namespace MainGame
