/*
 * Plays the scene that shows the player what they own. One coroutine leads it through the stages:
 * the entrance, the list of outfits and equipment, the flight to the top, and the wait for a tap.
 * The stage also decides what other calls may do: data that arrives redraws the list during
 * Showing alone, and a tap closes the panel in Done alone. The nodes made for the list are kept in
 * belongings, from which the flight takes them and ClearBelongings destroys them.
 */
#include "MainGame/Common/People/CharacterDisplay.h"
#include "MainGame/Core/Assets/ScreenAssetLoaders.h"
#include "MainGame/Core/Signals.h"
#include "MainGame/Equipment/EquipConfigService.h"
#include "MainGame/Equipment/EquipDataService.h"
#include "MainGame/Equipment/EquipPieceView.h"
#include "MainGame/Fashion/FashionDataService.h"
#include "MainGame/Fashion/FashionListCell.h"
#include "MainGame/MainGame.h"
#include "MainGame/Profile/UserDataService.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "core/World.h"
#include "motion/Figure.h"
#include "motion/NodeTweens.h"
#include "ui/Layout.h"
#include "ui/widgets/FigureView.h"

namespace MainGame {

// The player's character steps in, outfits and equipment appear and fly into the portrait; then a tap ends it.
class EquipAndFashionSkeletalPanel : public BasePanel {
    using Self = EquipAndFashionSkeletalPanel;

public:
    DESCRIBE(EquipAndFashionSkeletalPanel, BasePanel, character, debutAnimation, idleAnimation,
             scrollViewFallbackDelaySeconds, cellPrefab, cellContent, equipPrefab, equipsRoot, topRoot, tipsRoot,
             flyStartDelaySeconds, flyStartIntervalSeconds, flyDurationSeconds, fashionCellRetainLimit, OnBlankClicked)

protected:
    void OnEnter() override {
        tipsRoot->SetActive(false);
        // Opened before the sequence starts, so data can load during the entrance. ShowBelongings
        // ignores calls until the stage is Showing.
        shown.Open(*this, &Self::ShowBelongings,
                   {FashionDataService::Current(), EquipDataService::Current(), FashionConfigService::Current(),
                    EquipConfigService::Current(), catalogs.Of<FashionIconsSO>(), catalogs.Of<EquipIconsSO>()});
        Start(PlayIntroSequenceRoutine());
    }

    void OnExit() override {
        // The sequence has to stop before its nodes are destroyed. The stage goes back to Debut
        // for the next opening.
        StopTasks();
        stage = Stage::Debut;
        ClearBelongings();
        character->ReleaseAll();
        SignalBus::Publish(OnboardingPanelClosedSignal{PanelKey()});
    }

private:
    enum class Stage { Debut, Showing, Flying, Done };

    Task PlayIntroSequenceRoutine() {
        const TaskHandle debut = Start(PlaySkeletal());
        // Whichever ends first lets the list appear: the entrance, or this wait of 3 seconds by
        // default. A character that fails to load thus cannot hold up the guide.
        const Tween patience = Tween::Wait(*this, std::max(scrollViewFallbackDelaySeconds, 0.f));
        while (debut.Running() && patience.Running()) co_await NextFrame();

        stage = Stage::Showing;
        // Called by hand, since data that came during the entrance was ignored and may not change
        // again.
        ShowBelongings();
        PlayUISound("reward");
        co_await Seconds(flyStartDelaySeconds, Clock::Unscaled);

        // Set before the flight, because a redraw from now on would destroy nodes that are moving.
        stage = Stage::Flying;
        co_await FlyNodesToTop();
        ClearBelongings();

        stage = Stage::Done;
        tipsRoot->SetActive(true);
        Log::Info("[EquipAndFashionSkeletalPanel] tips 已显示，点击空白处可关闭并进入下一步");
    }

    // Ends with the entrance.
    Task PlaySkeletal() {
        if (const UserData* profile = UserDataService::Current().Profile())
            character->SetCharacter(profile->IdentityCode);
        while (!character->SkeletalInstance()) co_await NextFrame();
        auto* view = character->SkeletalInstance()->InSubtree<FigureView>();
        Figure* figure = view ? view->Player() : nullptr;
        const auto debut = figure ? figure->Play(debutAnimation, {.blend = 0}) : nullptr;
        // Queued behind the entrance, so the character goes on moving while the list is shown.
        if (figure) figure->Queue(idleAnimation, {.loops = true});
        // Ending at once lets the list appear without waiting out the fallback delay.
        if (!debut)
            co_return Log::Warning("[EquipAndFashionSkeletalPanel] 未找到出场动画 {}，直接显示列表", debutAnimation);
        co_await Seconds(debut->animation->seconds, Clock::Unscaled);
    }

    void ShowBelongings() {
        const UserData* profile = UserDataService::Current().Profile();
        if (stage != Stage::Showing || !profile) return;
        // Each call builds the list anew, so what an earlier call made must go first or it would
        // stand there twice.
        ClearBelongings();
        for (const FashionConfigInfo& outfit : OwnFashions()) {
            // An owned outfit stays out until both conditions are met: one with OpenLevel 5 is not
            // shown at world level 4.
            if (profile->WorldLevel() < outfit.OpenLevel || profile->TutorialCompleted < outfit.TutorialCompleted)
                continue;
            auto& cell = *belongings.emplace_back(&cellPrefab->Instantiate(*cellContent))->Get<FashionListCell>();
            const bool isWorn = outfit.ID == FashionDataCache::Current().CurrentFashionId();
            cell.Setup(outfit, catalogs.Loaded<FashionIconsSO>().get());
            cell.SetSelected(isWorn);
            cell.SetChecked(isWorn);
        }
        const int32_t gender = UserDataService::Current().ResolveCurrentGender();
        // All six slots get a piece, also those whose level is 0 or not known yet.
        for (int32_t slot = 1; slot <= EquipConfigService::SlotCount; ++slot) {
            auto& piece = *belongings.emplace_back(&equipPrefab->Instantiate(*equipsRoot))->Get<EquipPieceView>();
            piece.Show({slot, EquipDataCache::Current().GetSlotLevel(slot), gender},
                       catalogs.Loaded<EquipIconsSO>().get());
        }
    }

    void ClearBelongings() {
        for (const Ref<Node>& thing : std::exchange(belongings, {})) Destroy(thing.Get());
    }

    Tween FlyNodesToTop() {
        // The new nodes need their places before they leave their parents, since the flight starts
        // from there.
        Layouter::LayOutTree(node);
        // With ten outfits and a limit of 6, the last four are destroyed. The loop counts on
        // Destroy taking the child out of its parent at once.
        while (std::ssize(cellContent->Children()) > std::max(fashionCellRetainLimit, 0))
            Destroy(cellContent->Children().back());

        // Keeps a zero or negative setting from giving the tweens no duration.
        const float seconds = std::max(flyDurationSeconds, 0.01f);
        float start = 0;
        Sequence flight;
        for (const Ref<Node>& thing : belongings) {
            // Outfits cut off above are still listed in belongings, but their references are empty
            // by now. They take up no turn in the flight.
            if (!thing || !thing->ActiveInTree()) continue;
            // Moved out of the list's containers and under the panel itself, so the containers'
            // layout no longer places it.
            thing->SetParent(node, true);
            flight.Insert(start, MoveToWorld(*thing, topRoot->WorldPosition(), seconds).SetEase(Ease::InQuad));
            flight.Insert(start, ScaleTo(*thing, 0, seconds).SetEase(Ease::Linear));
            // By default the starts lie 0.1 seconds apart. Six outfits and six pieces make twelve:
            // the last starts at 1.1 seconds and arrives at 1.6.
            start += std::max(flyStartIntervalSeconds, 0.f);
        }
        return flight;
    }

    void OnBlankClicked() {
        if (stage == Stage::Done) ClosePage();
    }

    Ref<CharacterDisplay> character;
    std::string debutAnimation = "debut", idleAnimation = "idle";
    float scrollViewFallbackDelaySeconds = 3;  // the longest wait for the entrance
    TemplateRef cellPrefab, equipPrefab;
    Ref<Node> cellContent, equipsRoot, topRoot, tipsRoot;
    float flyStartDelaySeconds = 0.5f, flyStartIntervalSeconds = 0.1f, flyDurationSeconds = 0.5f;
    int32_t fashionCellRetainLimit = 6;  // of the outfits, so many fly

    ScreenCatalogs catalogs{"EquipAndFashionSkeletalPanel"};
    ShownData shown;
    Stage stage = Stage::Debut;
    std::vector<Ref<Node>> belongings;  // outfits, then equipment
};

REGISTER(EquipAndFashionSkeletalPanel)

}  // namespace MainGame
