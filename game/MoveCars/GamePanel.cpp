/*
 * Connects the car park's items and its collection to the shared panels. An item's key chooses the
 * action on DrawBoard, whose answer decides whether the item is refused. The other way round, the
 * board's count of pending turns fades a mask in and out. The collection is filled from the
 * configured skins.
 */
#include "MiniGames/Panels/MiniGamePanelBase.h"
#include "MoveCars/DrawBoard.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "ui/Motion.h"

namespace MoveCars {

class GamePanel : public MiniGamePanelBase {
public:
    static constexpr std::string_view ItemKeyDeleteCar = "删除赛车", ItemKeyFlipCar = "翻转赛车",
                                      ItemKeyShuffleCar = "刷新赛车";
    DESCRIBE(GamePanel, MiniGamePanelBase, drawBoard, reverseMask, maskFadeDuration, maskTargetAlpha)

protected:
    bool ReportFailOnLeave() const override { return false; }
    bool ReturnStartByEvent() const override { return false; }

    void OnStart() override {
        if (!itemButtons) Log::Warning("[中央车站GamePanel] itemButtons 未拖入，道具点击不会生效。");
        if (!drawBoard) return;
        drawBoard->ReverseSelectionChanged.Add({this, &GamePanel::OnReverseSelectionChanged});
    }

    void OnItemUsedByKey(const std::string& key) override {
        if (!drawBoard) return Log::Warning("[中央车站GamePanel] drawBoard 未配置，忽略道具使用 key='{}'。", key);
        // Unknown keys must be turned away here, because the choice below treats whatever is
        // neither delete nor flip as a shuffle.
        if (key != ItemKeyDeleteCar && key != ItemKeyFlipCar && key != ItemKeyShuffleCar)
            return Log::Warning("[中央车站GamePanel] 未知道具 key='{}'，忽略。", key);
        const bool hasActed = key == ItemKeyDeleteCar ? drawBoard->ReleaseCar(3)
                              : key == ItemKeyFlipCar ? drawBoard->ReverseCar()
                                                      : drawBoard->ShuffleCars();
        if (!hasActed) UseItemPanel::Refuse(key);
    }

private:
    void OnReverseSelectionChanged(int32_t remaining) {
        const bool shows = remaining > 0;
        // Only a switch between some turns and none starts a fade: of the counts 3, 2, 1, 0 the
        // first and the last do. The mask is tested first, so maskVisible stays as it was when
        // there is none.
        if (!reverseMask || !Changes(maskVisible, shows)) return;
        // The old fade is stopped before its opposite starts, so the two do not work on the alpha
        // together.
        maskFade.Kill();
        reverseMask->node.SetActive(true);
        // Completion reads maskVisible rather than assuming a direction: the node stays active
        // after fading in and is switched off after fading out.
        maskFade = FadeTo(*reverseMask, shows ? maskTargetAlpha : 0, maskFadeDuration)
                       .SetEase(Ease::Linear)
                       .OnCompleted(this, [this] { reverseMask->node.SetActive(maskVisible); });
    }

    Ref<DrawBoard> drawBoard;
    Ref<Image> reverseMask;
    float maskFadeDuration = 0.3f, maskTargetAlpha = 0.6f;
    Tween maskFade;
    bool maskVisible = false;
};

class CollectionPanel : public CollectionPanelBase {
public:
    DESCRIBE(CollectionPanel, CollectionPanelBase, skinSystem)

protected:
    std::vector<Entry> Entries() const override {
        std::vector<Entry> all;
        // Without a skin configuration the collection is empty.
        if (const auto skins = skinSystem.Get())
            for (const SkinInfo& skin : skins->skinInfos) all.push_back({skin.icon, skin.title});
        return all;
    }

private:
    ConfigLink<SkinSystem_SO> skinSystem;
};

REGISTER(GamePanel, CollectionPanel)

}  // namespace MoveCars
