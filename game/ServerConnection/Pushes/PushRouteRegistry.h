#pragma once
#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "ReZazerove/SignalBus.h"
#include "ServerConnection/Pushes/DomainEvents.h"
#include "core/formats/Json.h"

// Which push means what. Each action of the server has a parser that reads its payload and says how sure it is:
//
//     ParseResult<SceneUnlockFact> ParseSceneUnlock(const Json& data, const Json& headers, DomainEventMeta& meta) {
//         auto sceneId = data.FirstValue({"sceneId", "scene_id"}).To<int32_t>();
//         if (!sceneId) return Invalidate("PLAYER_SCENE_UNLOCKED 缺少 sceneId");
//         return SceneUnlockFact{.sceneId = *sceneId};
//     }
//
//     routes.Register("PLAYER_SCENE_UNLOCKED", ParseSceneUnlock,
//                     {.consistency = ConsistencyKind::Snapshot, .expectedDomains = {DomainId::Scene}});
namespace ReZazerove {

enum class ParseOutcome : int32_t {
    Ok,          // here is a fact
    Invalidate,  // something has changed, but not told well enough: the expected domains are read again
    Drop,        // nothing to do
};

struct Invalidate {
    std::string hint;
};
struct Drop {
    std::string reason;
};

template <class TFact>
struct ParseResult {
    ParseResult(TFact fact) : outcome(ParseOutcome::Ok), fact(std::move(fact)) {}
    ParseResult(Invalidate why) : outcome(ParseOutcome::Invalidate), text(std::move(why.hint)) {}
    ParseResult(Drop why) : outcome(ParseOutcome::Drop), text(std::move(why.reason)) {}

    ParseOutcome outcome;
    TFact fact{};
    std::string text;
};

// `data` and `headers` are objects or nothing. The parser may change `meta`; the fact gets it afterwards. JsonError
// counts as Invalidate.
template <class TFact>
using PushParser = ParseResult<TFact> (*)(const Json& data, const Json& headers, DomainEventMeta& meta);

// For readers of the table; nothing acts on it.
enum class ConsistencyKind : int32_t { Snapshot, Delta, Invalidate };

struct PushRoute {
    struct Options {
        std::string eventType;  // empty: every frame of the action that no other route takes
        ConsistencyKind consistency = ConsistencyKind::Invalidate;
        std::vector<DomainId> expectedDomains;
        bool isDebugOnly = false;
    };
    struct Result {
        ParseOutcome outcome;
        std::string text;
    };

    std::string action;
    Options options;
    // Parses, and publishes the fact when there is one.
    std::function<Result(const Json& data, const Json& headers, DomainEventMeta& meta)> deliver;
};

class PushRouteRegistry {
public:
    // Throws for a blank action and for one that is taken.
    template <class TFact>
    void Register(std::string_view action, PushParser<TFact> parser, PushRoute::Options options) {
        auto deliver = [parser](const Json& data, const Json& headers, DomainEventMeta& meta) {
            ParseResult<TFact> result = parser(data, headers, meta);
            if (result.outcome == ParseOutcome::Ok) {
                result.fact.meta = meta;
                SignalBus::Publish(result.fact);
            }
            return PushRoute::Result{result.outcome, std::move(result.text)};
        };
        Add({std::string(action), std::move(options), deliver});
    }

    // By the event type in the data, else in the headers. None for an unknown action.
    const PushRoute* Resolve(std::string_view action, const Json& data, const Json& headers) const;
    bool IsKnownAction(std::string_view action) const;
    std::vector<std::string> RegisteredActions() const;              // each once
    const std::vector<PushRoute>& Routes() const { return routes; }  // in order of registration
    void Reset() { routes.clear(); }

    // What is wrong with the table; a session does not start with it.
    std::vector<std::string> Validate() const;
    // Which routes expect a domain that this session has not started.
    std::vector<std::string> FindSubscriptionGaps(std::span<const DomainId> initializedDomains) const;

private:
    void Add(PushRoute route);
    const PushRoute* Find(std::string_view action, std::string_view eventType) const;
    std::vector<PushRoute> routes;  // some twenty
};

}  // namespace ReZazerove
