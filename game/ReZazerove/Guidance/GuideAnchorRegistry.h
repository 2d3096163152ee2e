#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "ReZazerove/Engine.h"
#include "core/Event.h"
#include "core/Node.h"

namespace ReZazerove {

// What an anchor does, for those who look for a way through the game.
enum class AnchorSemanticType : int32_t { None, Close, PageOpener, SceneOpener };
DESCRIBE_ENUM(AnchorSemanticType, None, Close, PageOpener, SceneOpener)

// Something on the screen that tutorials and hints can point at, by id ("BagPanel.point.close").
class IGuideAnchor {
public:
    virtual ~IGuideAnchor() = default;
    virtual const std::string& AnchorId() const = 0;
    virtual AnchorSemanticType SemanticType() const = 0;
    virtual const std::string& OpenerTarget() const = 0;  // the panel key or scene that it leads to
    virtual Node& Target() = 0;
    virtual bool TryInvokeTarget() = 0;  // taps it from code; false when it takes no taps
};

// The anchors on the screen. Of two with one id the later counts.
class GuideAnchorRegistry {
public:
    // `owner` is the object that the anchor is part of.
    static void Register(Object& owner, IGuideAnchor& anchor);
    static void Unregister(IGuideAnchor& anchor);  // no effect on a later one with its id

    static IGuideAnchor* TryGet(std::string_view anchorId);
    // Both in the order of registration; ordinary anchors have no semantic type and are in the first list only.
    static std::vector<std::string> EnumerateIds();
    static std::vector<std::string> GetAnchorsBySemantic(AnchorSemanticType type);

    static void NotifyClicked(const std::string& anchorId);

    static Event<const std::string&>& OnAnchorRegistered() { return Own().registered; }
    static Event<const std::string&>& OnAnchorUnregistered() { return Own().unregistered; }
    static Event<const std::string&>& OnAnchorClicked() { return Own().clicked; }

private:
    struct Entry {
        Ref<IGuideAnchor> anchor;
        uint64_t order;
    };
    static GuideAnchorRegistry& Own();
    std::vector<std::string> Ids(const std::function<bool(IGuideAnchor&)>& wanted) const;

    std::map<std::string, Entry, std::less<>> anchors;
    uint64_t registrations = 0;
    Event<const std::string&> registered, unregistered, clicked;
};

}  // namespace ReZazerove
