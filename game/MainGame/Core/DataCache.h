#pragma once
#include "MainGame/MainGame.h"
#include "core/Event.h"
#include "core/Task.h"

namespace MainGame {

// What the client holds of one domain of the player's state: the server's last word, and local patches on top. Screens
// read it and listen; only the domain's service writes it.
class DataCache : public Object {
public:
    bool IsLoaded() const { return isLoaded; }  // the server has spoken since the last Clear
    bool IsDirty() const { return isDirty; }    // it may differ from the server
    Event<> CacheUpdated;
    Task AwaitChange(double limitSeconds);  // until it is raised, for whatever reason

    void MarkLoaded() { isLoaded = true, isDirty = false; }
    void MarkDirty() { isDirty = true; }
    void NotifyChanged() { CacheUpdated(); }

    // Empties it, and says so, so that open screens empty themselves.
    void Clear() {
        ClearSilently();
        NotifyChanged();
    }
    void ClearSilently() {
        DropData();
        isLoaded = false, isDirty = true;
    }

protected:
    virtual void DropData() {}

private:
    bool isLoaded = false, isDirty = false;
};

}  // namespace MainGame
