/*
 * Gathers notices of change into one pending drawing of a screen. Each source hooks the drawer to
 * its own notice; Open draws at once, and later notices mark a drawing as due and queue Settle for
 * the timers' phase. isDue and hasNewLooks carry what was heard from the notice to Draw.
 */
#include "MainGame/Core/ShownData.h"

#include "MainGame/Core/AuthorityFetch.h"
#include "MainGame/Core/Signals.h"
#include "MainGame/Core/Tables/TableService.h"
#include "ReZazeroveUI/Localization/LocalizationSignals.h"

namespace MainGame {

ShownData::Source::Source(Event<>& changed)
    : follow([&changed](ShownData& shown) { changed.AddOnce({&shown, &ShownData::DrawSoon}); }) {}

ShownData::Source::Source(DataCache& cache) : Source(cache.CacheUpdated) {}

ShownData::Source::Source(AuthorityFetch& data)
    : follow([&data](ShownData& shown) {
          // Listens before it asks, so that a change which EnsureLoaded brings about at once is
          // not missed.
          data.CacheChanged.AddOnce({&shown, &ShownData::DrawSoon});
          data.EnsureLoaded();
      }) {}

// Needs no subscription of its own, because Open listens to TableArrivedSignal.
ShownData::Source::Source(TableService& table) : follow([&table](ShownData&) { table.EnsureLoaded(); }) {}

ShownData::Source::Source(UserDataService&)
    : follow([](ShownData& shown) { SignalBus::Subscribe(&shown, &ShownData::On<UserDataChangedSignal>); }) {}

void ShownData::Open(Component& itsScreen, Delegate<void()> itsDrawing, std::initializer_list<Source> sources) {
    screen = &itsScreen;
    draw = std::move(itsDrawing);
    SignalBus::Subscribe(this, &ShownData::OnNewLooks<LocalizationLanguageChangedSignal>);
    SignalBus::Subscribe(this, &ShownData::OnNewLooks<TableArrivedSignal>);
    for (const Source& source : sources) Follow(source);
    hasNewLooks = true;
    Draw();
}

// The timers' phase comes after whatever brings data, and before the layout.
void ShownData::DrawSoon() {
    if (isDue || !screen || !screen->Running()) return;
    isDue = true;
    Application::Current().phases.timers.Add({this, &ShownData::Settle});
}

void ShownData::Settle() {
    if (isDue) Draw();
}

void ShownData::Draw() {
    // Takes the queued Settle back, so a drawing made early is not repeated by the timers.
    if (std::exchange(isDue, false)) Application::Current().phases.timers.Remove({this, &ShownData::Settle});
    if (!screen->Running()) return;
    // Comes after the check for a running screen: a hidden one keeps hasNewLooks for its next
    // drawing.
    isAnew = std::exchange(hasNewLooks, false);
    draw();
    isAnew = false;
}

}  // namespace MainGame
