#pragma once
#include <vector>

#include "MainGame/Core/Arriving.h"
#include "MainGame/MainGame.h"
#include "core/Component.h"

namespace MainGame {

// Stands in the place of a list of which nothing is to be seen: the sign of waiting, that it has not arrived, with
// "重试", or the words for an empty one, which are what the screen's file puts into it. The drawing says last
//
//     face->Show(RankDataService::Current(), rows.empty());
class ListFace : public Component {
public:
    static constexpr bool HasRectangle = true;

    // What has come some other way is shown, whatever `list` says.
    void Show(Arriving& list, bool isEmpty) { Show(std::vector{&list}, isEmpty); }
    void Show(std::vector<Arriving*> itsParts, bool isEmpty);  // made of several; services, which outlive a screen

    // For a button that needs the list: what has not arrived is asked for, and the player reads that it is on its way.
    bool MustWait();

    DESCRIBE(ListFace, Component)

private:
    Arrival Where() const;
    void Update();
    void AskAgain();

    std::vector<Arriving*> parts;
    bool isEmpty = false;
    Ref<Node> sign, late;
};

}  // namespace MainGame
