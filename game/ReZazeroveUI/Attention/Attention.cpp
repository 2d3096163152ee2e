/*
 * Hands out the player's attention by rank, order of arrival and calm. Take puts a Waiting into
 * the line and polls until Next picks it, then goes through Seize, which can also be called
 * directly and asks nobody. The turn that Seize returns is the sole lasting owner of its Holding;
 * the list of holders keeps weak pointers, so dropping the turn frees the place without a further
 * call.
 */
#include "ReZazeroveUI/Attention/Attention.h"

#include <algorithm>

#include "ReZazerove/Contracts/IModalGate.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Attention/Backstage.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"
#include "core/Log.h"
#include "core/Now.h"

namespace ReZazerove {

struct Attention::Holding {
    std::string who;
    Lets lets;
};

// Stands in the line behind its rank for as long as it lives.
struct Attention::Waiting {
    Waiting(std::vector<Waiting*>& line, Wish wanted) : line(line), wish(std::move(wanted)) {
        // Goes in before the first of lower rank, which keeps equals in order of arrival. With
        // Question, PopUp, Guide in line, a new PopUp lands between PopUp and Guide.
        line.insert(std::ranges::find_if(line, [this](Waiting* one) { return one->wish.rank < wish.rank; }), this);
    }
    // The line keeps this object's address, which a copy would not be entered under.
    Waiting(const Waiting&) = delete;
    ~Waiting() { std::erase(line, this); }

    std::vector<Waiting*>& line;
    Wish wish;
    double calmSince = Now(Clock::Unscaled);
};

// Changes of scene count for all; the scene's own word for all but questions.
static bool IsSceneCalm(Attention::Rank rank) {
    const SceneTransitionManager* scenes = SceneTransitionManager::Instance();
    const UIManager* panels = UIManager::Instance();
    // Must come before the loading check, since backstage the loading page still covers the scene.
    if (rank == Attention::Rank::Story && Backstage::IsOpen()) return true;
    if (!scenes || scenes->IsLoading() || (panels && panels->IsClearingLayers())) return false;
    const IModalGate* gate = ServiceContainer::Find<IModalGate>();
    return rank == Attention::Rank::Question || !gate || gate->CanShowModal();
}

Attention& Attention::Current() {
    return Application::Current().Service<Attention>();
}

TaskOf<Attention::Turn> Attention::Take(Wish wish) {
    // Lives in the task's own frame, so stopping the task takes it out of the line.
    Waiting mine(line, std::move(wish));
    // Nobody is chosen for the next frame: a tap may come first.
    co_await Until([&] { return Next() == &mine; });
    co_return Seize(mine.wish.who);
}

Attention::Turn Attention::Seize(std::string who, Lets lets) {
    Log::Info("[Attention] {}", who);
    const auto turn = std::make_shared<const Holding>(std::move(who), lets);
    holders.push_back(turn);
    return turn;
}

bool Attention::IsClear() const {
    // A pop-up still waiting for its condition or its seconds of calm does not count here.
    return MayComeOnTop(Rank::PopUp) && std::ranges::none_of(line, [this](Waiting* one) {
               return one->wish.rank >= Rank::PopUp && IsMomentFor(*one);
           });
}

Attention::Waiting* Attention::Next() {
    const auto next = std::ranges::find_if(line, [this](Waiting* one) { return IsMomentFor(*one); });
    return next == line.end() ? nullptr : *next;
}

bool Attention::IsMomentFor(Waiting& one) const {
    const Wish& wish = one.wish;
    const bool suits = MayComeOnTop(wish.rank) && IsSceneCalm(wish.rank) && (!wish.when || wish.when());
    // Each poll that does not suit starts the calm again. With calmSeconds 0.4, trouble at 10.0
    // puts the moment at 10.4 at the earliest.
    if (!suits) one.calmSince = Now(Clock::Unscaled);
    return suits && Now(Clock::Unscaled) - one.calmSince >= one.wish.calmSeconds;
}

bool Attention::MayComeOnTop(Rank rank) const {
    // Expired holders go first, so that lock below does not yield null. With no holders left the
    // test holds for all ranks, Guide included.
    std::erase_if(holders, [](const auto& holder) { return holder.expired(); });
    return std::ranges::all_of(
        holders, [rank](const auto& holder) { return rank >= Rank::PopUp && holder.lock()->lets == Lets::PopUps; });
}

}  // namespace ReZazerove
