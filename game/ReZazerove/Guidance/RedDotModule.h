#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "ReZazerove/GameModule.h"
#include "ReZazerove/Guidance/RedDotTree.h"

namespace ReZazerove {

struct RedDotChangedSignal {
    std::string nodeKey;  // as it was set, not what is above it
    int32_t count;
};

// The counts behind all red dots of the game; see RedDotTree for paths and sums. They start at 0 in every run and are
// set by those who know: the mail service "Mail", daily chat "Message/" and the relation's id …
class IRedDotModule : public IGameModule {
public:
    virtual int GetCount(std::string_view nodeKey) const = 0;
    virtual void SetCount(std::string_view nodeKey, int count) = 0;  // also publishes RedDotChangedSignal
    void MarkRead(std::string_view nodeKey) { SetCount(nodeKey, 0); }
    // `callback` hears the present count at once, then every change.
    virtual void RegisterObserver(std::string_view nodeKey, Delegate<void(int)> callback) = 0;
    virtual void UnregisterObserver(std::string_view nodeKey, const Delegate<void(int)>& callback) = 0;
};

class RedDotModule final : public IRedDotModule {
public:
    ModuleMetadata Metadata() const override { return ModuleMetadata::Of<RedDotModule>().Provides<IRedDotModule>(); }
    void OnInit(IServiceContainer& container) override;
    void OnExitGame() override;
    void OnDestroyModule() override;

    int GetCount(std::string_view nodeKey) const override;
    void SetCount(std::string_view nodeKey, int count) override;
    void RegisterObserver(std::string_view nodeKey, Delegate<void(int)> callback) override;
    void UnregisterObserver(std::string_view nodeKey, const Delegate<void(int)>& callback) override;

private:
    std::unique_ptr<RedDotTree> tree;  // between OnInit and OnDestroyModule
};

}  // namespace ReZazerove
