#pragma once
#include <string_view>
#include <vector>

#include "ReZazerove/Engine.h"
#include "assets/Operation.h"

namespace MainGame {
using namespace ReZazerove;

// A screen part that was asked for. Copies name the same one.
class InstanceTicket : public InstanceHandle {
public:
    using InstanceHandle::InstanceHandle;
    bool Released() const { return !Valid() || Status() == OperationStatus::Failed; }
    bool IsReady() const { return Result() != nullptr; }
    engine::Node* Result() const { return Node(); }
    void Dispose() { Release(); }  // takes it away, or keeps it from coming
};

// Builds screen parts of the remote catalog below a parent, and takes them away with its owner.
class InstanceLoader : public Object {
public:
    // For the log; `failed` is filled with the status and the key.
    struct Warnings {
        std::string_view noKey, failed;
    };
    explicit InstanceLoader(Warnings warnings) : warnings(warnings) {}
    ~InstanceLoader() override { ReleaseAll(); }

    // One of the two is called, and none after a release; `onFailed` at once for a reference without a key.
    InstanceTicket InstantiateAsync(const AssetReference<Template>& reference, Node& parent,
                                    Delegate<void(InstanceTicket)> onReady = {}, Delegate<void()> onFailed = {});
    void ReleaseInstance(const Node& instance);
    void ReleaseAll();

private:
    void Finish(InstanceTicket ticket, const Delegate<void(InstanceTicket)>& onReady,
                const Delegate<void()>& onFailed) const;

    Warnings warnings;
    std::vector<InstanceTicket> tickets;
};

// The frames around portraits.
using AvatarFrameTicket = InstanceTicket;
class AvatarFrameAssetLoader : public InstanceLoader {
public:
    AvatarFrameAssetLoader();
};

// The notices that run across the screen.
using MarqueeTicket = InstanceTicket;
class WorldNoticeMarqueeAssetLoader : public InstanceLoader {
public:
    WorldNoticeMarqueeAssetLoader();
};

}  // namespace MainGame
