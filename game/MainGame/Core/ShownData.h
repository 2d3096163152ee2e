#pragma once
#include <functional>
#include <initializer_list>

#include "MainGame/MainGame.h"
#include "core/Event.h"

namespace engine {
class Component;
}

namespace MainGame {

class AuthorityFetch;
class DataCache;
class TableService;
class UserDataService;

// Keeps what a screen shows true for as long as it is open. It belongs to the screen, which opens it with all that its
// drawing reads:
//
//     void OnEnter() override {
//         shown.Open(*this, &RankPanel::Render, {RankDataService::Current(), RankLevelConfig::Current()});
//     }
//
// That draws at once, and again in each frame in which any of it has changed, or the language, or a table has come late
// that nobody names here. A hidden screen draws
// nothing; the next Open catches up. A screen with parts that are costly to draw has one for each.
class ShownData : public Object {
public:
    // A service or a table is asked for what it lacks. A cache or an event is only listened to.
    class Source {
    public:
        Source(AuthorityFetch& data);
        Source(TableService& table);
        Source(UserDataService& player);
        Source(DataCache& cache);
        Source(Event<>& changed);
        explicit Source(std::function<void(ShownData&)> follow) : follow(std::move(follow)) {}

    private:
        friend class ShownData;
        std::function<void(ShownData&)> follow;
    };

    template <class Screen, class Base>
    void Open(Screen& itsScreen, void (Base::*itsDrawing)(), std::initializer_list<Source> sources) {
        Open(itsScreen, {&itsScreen, itsDrawing}, sources);
    }

    // One more, of a screen whose base class has opened it.
    void Follow(const Source& source) { source.follow(*this); }

    void DrawSoon();  // before this frame is drawn
    void Settle();    // at once, if it is due: for whoever is about to look at the screen
    // Within a drawing that also has to renew what the data has left as it was: the first, and after a change of
    // language or a table's arrival.
    bool IsAnew() const { return isAnew; }

private:
    void Open(Component& itsScreen, Delegate<void()> itsDrawing, std::initializer_list<Source> sources);
    void Draw();
    template <class Signal>
    void On(const Signal&) {
        DrawSoon();
    }
    template <class Signal>
    void OnNewLooks(const Signal&) {
        hasNewLooks = true;
        DrawSoon();
    }

    Ref<Component> screen;
    Delegate<void()> draw;
    bool isDue = false, hasNewLooks = false, isAnew = false;
};

}  // namespace MainGame
