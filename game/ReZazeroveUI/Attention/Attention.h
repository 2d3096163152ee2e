#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "ReZazerove/Engine.h"
#include "core/Task.h"

namespace ReZazerove {

// Who has the player's attention. Whoever wants it by himself waits here, for his turn and for a calm moment. He has it
// for as long as he keeps his turn; a task that is stopped with its scene or its player lets go by itself.
//
//     const Attention::Turn turn = co_await Attention::Current().Take({"first meeting", Attention::Rank::Story});
//     co_await Play(story);
//
// Fetch first, then take, then show in the same frame: nobody is to wait for somebody else's server.
class Attention : public Object {
public:
    // The highest for whom it is the moment goes first, and of equals who came first.
    enum class Rank : uint8_t {
        Guide,     // leads the player away, so only from a hub at rest
        Story,     // is told over whatever the player has opened
        PopUp,     // rewards, new friends, news from the server
        Question,  // nothing goes on without its answer: also in a round, and in a scene that could not open
    };
    struct Wish {
        std::string who;  // for the log
        Rank rank;
        std::function<bool()> when = {};  // what else he needs, judged in the frame in which he would begin
        double calmSeconds = 0;           // for so long without a break
    };
    using Turn = std::shared_ptr<const void>;

    static Attention& Current();
    [[nodiscard]] TaskOf<Turn> Take(Wish wish);

    // At once, on top of whoever has it: for what covers the screen, or is begun by the player. A tutorial lets pop-ups
    // come between its steps.
    enum class Lets : uint8_t { Nobody, PopUps };
    [[nodiscard]] Turn Seize(std::string who, Lets lets = Lets::Nobody);

    // Nothing lies over the screen, and no pop-up waits that could come now. A tutorial's next step waits for this;
    // what may be dropped asks it, and tries again later.
    bool IsClear() const;

private:
    struct Waiting;
    struct Holding;
    bool IsMomentFor(Waiting& one) const;
    bool MayComeOnTop(Rank rank) const;
    Waiting* Next();

    std::vector<Waiting*> line;                                 // the first goes first
    mutable std::vector<std::weak_ptr<const Holding>> holders;  // in any order: each must let the next one come
};

}  // namespace ReZazerove
