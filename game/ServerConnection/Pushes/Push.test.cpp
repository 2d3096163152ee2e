/*
 * Checks how pushes are routed to parsers, how facts are stamped with their session and how
 * repeated or outdated events are refused. The route tests share one small parser, and a listener
 * on the signal bus records the facts that really get published. Tests that publish create the
 * Application before the listener, so it is also destroyed after it.
 */
#include <gtest/gtest.h>

#include "ServerConnection/Pushes/DedupLedger.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "ServerConnection/Pushes/PushRouteRegistry.h"
#include "core/Application.h"

namespace ReZazerove {
namespace {

// Can end in each of the three outcomes: no scene id gives Invalidate, 0 gives Drop, anything else
// a fact. It reads both spellings of the key.
ParseResult<SceneUnlockFact> ParseScene(const Json& data, const Json&, DomainEventMeta& meta) {
    auto sceneId = data.FirstValue({"sceneId", "scene_id"}).To<int32_t>();
    if (!sceneId) return Invalidate{"no scene"};
    if (*sceneId == 0) return Drop{"nothing"};
    // Set just on the way to a fact, to show that a parser's change to `meta` reaches the
    // listener.
    meta.entityVersion = 5;
    return SceneUnlockFact{.sceneId = *sceneId};
}

struct Ear : Object {
    Ear() { SignalBus::Subscribe(this, &Ear::OnScene); }
    void OnScene(const SceneUnlockFact& fact) { heard.push_back(fact); }
    std::vector<SceneUnlockFact> heard;
};

}  // namespace

TEST(PushRoutes, DeliverWhatTheParserIsSureOf) {
    Application application;
    Ear ear;
    PushRouteRegistry routes;
    routes.Register("SCENE", ParseScene, {.expectedDomains = {DomainId::Scene}});
    // The reference points into the registry's vector, so no route may be registered while it is
    // in use.
    const PushRoute& route = *routes.Resolve("SCENE", Json(), Json());
    DomainEventMeta meta{.eventId = "e1"};
    EXPECT_EQ(route.deliver(Json::Of({{"scene_id", "7"}}), Json(), meta).outcome, ParseOutcome::Ok);
    EXPECT_EQ(route.deliver(Json::Of({{"sceneId", 0}}), Json(), meta).outcome, ParseOutcome::Drop);
    EXPECT_EQ(route.deliver(Json(), Json(), meta).text, "no scene");
    // Text that is no number makes the conversion throw, and `deliver` lets the JsonError through
    // to its caller.
    EXPECT_THROW(route.deliver(Json::Of({{"sceneId", "x"}}), Json(), meta), JsonError);
    // Of the four deliveries above only the first yields a fact; the others must publish nothing.
    ASSERT_EQ(ear.heard.size(), 1u);
    EXPECT_EQ(ear.heard[0].sceneId, 7);
    EXPECT_EQ(ear.heard[0].meta.eventId, "e1");
    EXPECT_EQ(ear.heard[0].meta.entityVersion, 5) << "the parser knows best";
}

TEST(PushRoutes, GoByActionAndEventType) {
    PushRouteRegistry routes;
    routes.Register("A", ParseScene, {.expectedDomains = {DomainId::Chat}});
    routes.Register("A", ParseScene, {.eventType = "E"});
    routes.Register("B", ParseScene, {.eventType = "E", .expectedDomains = {DomainId::Chat}, .isDebugOnly = true});
    const Json e = Json::Of({{"eventType", "E"}}), other = Json::Of({{"eventType", "F"}}),
               null = Json::Of({{"eventType", nullptr}});
    // Taken after the last successful Register, since adding a route can move the vector's
    // elements and leave such pointers dangling.
    const PushRoute *any = &routes.Routes()[0], *special = &routes.Routes()[1];
    EXPECT_EQ(routes.Resolve("A", e, Json()), special);
    // A null event type in the data counts as absent, so the "E" in the headers decides.
    EXPECT_EQ(routes.Resolve("A", null, e), special);
    EXPECT_EQ(routes.Resolve("A", other, e), any) << "the data has the first word";
    EXPECT_EQ(routes.Resolve("A", Json(), Json()), any);
    // B has a route for "E" alone and no general one to fall back on.
    EXPECT_EQ(routes.Resolve("B", other, Json()), nullptr);
    EXPECT_FALSE(routes.IsKnownAction("a"));
    EXPECT_THROW(routes.Register("A", ParseScene, {}), std::logic_error);
    // The action is a full-width space, which counts as blank too.
    EXPECT_THROW(routes.Register("　", ParseScene, {}), std::invalid_argument);

    // Only the second route of A has no domains. It alone is reported, though the message names
    // just the action.
    EXPECT_EQ(routes.Validate(), std::vector<std::string>{"路由 action=A 未声明预期订阅域"});
    const DomainId started[] = {DomainId::Mail};
    // Chat is missing for the first route of A. The second expects no domain, and B is skipped
    // because it is for debugging.
    EXPECT_EQ(routes.FindSubscriptionGaps(started),
              std::vector<std::string>{"路由 action=A 的预期订阅域 Chat 未初始化"});
}

TEST(DomainFacts, BelongToTheirSession) {
    Application application;
    Ear ear;
    SessionGeneration::Bump();
    PublishFact(SceneUnlockFact{.sceneId = 1});
    const DomainEventMeta& meta = ear.heard.at(0).meta;
    // "cmd-" and 32 more characters.
    EXPECT_EQ(meta.eventId.size(), 36u);
    EXPECT_TRUE(meta.eventId.starts_with("cmd-"));
    EXPECT_EQ(meta.source, EventSource::Command);
    EXPECT_TRUE(meta.IsCurrentSession());
    // The recorded fact does not change; it turns stale because the current generation has moved
    // past the one it carries.
    SessionGeneration::Bump();
    EXPECT_FALSE(meta.IsCurrentSession());
}

TEST(DedupLedger, AppliesEachEventOnce) {
    using enum DedupResult;
    DedupLedger<std::string> ledger(2);
    struct Step {
        const char* key;
        std::optional<int64_t> version;
        DedupResult result;
    };
    // The steps build on each other in a ledger of size 2. Version 4 is stale after 5, but another
    // 5 under a new key is not. A known key is a duplicate even without a version. Once "c" and
    // "d" have been applied, "a" has left the window and is applied again.
    for (const Step& step : std::vector<Step>{{"a", 5, Applied},
                                              {"b", 4, StaleVersion},
                                              {"a", 5, Duplicate},
                                              {"c", 5, Applied},
                                              {"c", {}, Duplicate},
                                              {"d", {}, Applied},
                                              {"a", {}, Applied}}) {
        EXPECT_EQ(ledger.TryApply(step.key, step.version), step.result) << step.key;
    }
    EXPECT_EQ(ledger.TryApply("e", 4), StaleVersion) << "a new window keeps the highest version";
    ledger.Clear();
    // Clearing forgets the highest version as well as the keys, or version 1 would be stale here.
    EXPECT_EQ(ledger.TryApply("a", 1), Applied);
    EXPECT_THROW(DedupLedger<int>(0), std::out_of_range);
}

}  // namespace ReZazerove
