/*
 * Keeps the player's place in each story chain and ends chains. Checkpoint moves the place forward
 * or refuses with the place that counts, and Progress reports it. CompleteNode ends the chain
 * through FinishStory, which other rules can call as well and which brings the friend and the
 * letters that hang on the story. ReachNode stands apart: it touches no chain and only lets tasks
 * count a node.
 */
#include <algorithm>

#include "localserver/rules/Rules.h"

// How far a player is in the story chains.
namespace localserver {

namespace {

// Adds the chain when the player has none of that id, so even a request that is then refused may
// leave an entry. Progress goes through the list itself and adds nothing.
Chain& ChainOf(Player& player, const std::string& id) {
    for (Chain& chain : player.chains)
        if (chain.id == id) return chain;
    Chain& chain = player.chains.emplace_back();
    chain.id = id;
    return chain;
}

json::value Progress(Call& call) {
    json::array completed, inProgress;
    for (const Chain& chain : call.player.chains) {
        if (call.Has("chainId") && chain.id != call.Text("chainId")) continue;
        if (chain.completed) {
            completed.push_back(json::value(chain.id));
        } else {
            inProgress.push_back({{"chainId", chain.id},
                                  {"configId", chain.id},
                                  {"configVersion", chain.version},
                                  {"currentStepId", chain.step},
                                  {"currentNodePath", chain.node},
                                  {"currentLineIndex", chain.line},
                                  {"canRestart", true},
                                  {"sourceType", "chain"},
                                  {"revision", chain.revision}});
        }
    }
    return {{"serverTime", call.world.Now()},
            {"activeManifestVersion", 1},
            {"completedChains", std::move(completed)},
            {"inProgress", std::move(inProgress)},
            {"pendingRewards", json::array()}};
}

// Business codes tell the game what to do with its own cursor: 4002 start the chain again, 4005 go back to the line
// given, 4006 the chain is over.
json::value Checkpoint(Call& call) {
    Chain& chain = ChainOf(call.player, call.Text("chainId"));
    const int version = static_cast<int>(call.Integer("configVersion")),
              line = static_cast<int>(call.Integer("lineIndex", -1));
    if (chain.completed) throw Refusal{"StoryMessages.CHAIN_COMPLETED", {}, nullptr, 4006};
    // Only an older version is refused; a newer one replaces the stored one and the place is kept.
    if (version < chain.version)
        throw Refusal{"StoryMessages.VERSION_OUTDATED", {}, {{"authoritativeConfigVersion", chain.version}}, 4002};
    // Has to be worked out before step and node are overwritten below.
    const bool sameNode = chain.step == call.Text("stepId") && chain.node == call.Text("nodePath");
    if (sameNode && line > Count(chain.line) + 1)
        throw Refusal{"StoryMessages.LINE_OUT_OF_ORDER", {}, {{"authoritativeLineIndex", chain.line}}, 4005};
    chain.version = version;
    chain.step = call.Text("stepId");
    chain.node = call.Text("nodePath");
    // Without a line, the same node keeps its line and a new one starts at 0; otherwise the line
    // of the old node would be held against the new one.
    if (line >= 0 || !sameNode) chain.line = std::max(line, 0);
    return {{"authoritativeStepId", chain.step},    {"authoritativeNodePath", chain.node},
            {"authoritativeLineIndex", chain.line}, {"revision", ++chain.revision},
            {"grantedRewards", json::array()},      {"idempotentHit", false}};
}

// One completed node ends the whole chain, after which Checkpoint refuses with 4006. A repeated
// call brings no second friend and lists the node only once, but still raises the revision.
json::value CompleteNode(Call& call) {
    FinishStory(call.world, call.player, call.Text("chainId"));
    // Fetched only after FinishStory, which may itself have added the chain to the list.
    Chain& chain = ChainOf(call.player, call.Text("chainId"));
    chain.version = static_cast<int>(call.Integer("configVersion"));
    chain.node = call.Text("nodePath");
    if (std::find(chain.nodes.begin(), chain.nodes.end(), chain.node) == chain.nodes.end())
        chain.nodes.push_back(chain.node);
    return {{"authoritativeStepId", chain.step},
            {"authoritativeNodePath", chain.node},
            {"completedNodes", ToJson(chain.nodes)},
            {"revision", ++chain.revision},
            {"idempotentHit", false}};
}

json::value ReachNode(Call& call) {
    // The node travels as the scene of the event. The tasks are read afterwards, so the answer
    // shows what it changed in them.
    Happened(call.world, call.player, {.event = "evt.story.node", .scene = call.Text("node")});
    json::array tasks;
    for (const Task& task : call.player.tasks) tasks.push_back(TaskView(call.world, task));
    return tasks;
}

}  // namespace

std::span<const Endpoint> StoryEndpoints() {
    static constexpr Endpoint table[] = {
        {"GET", "/game/story/progress", "chainId s?", Progress},
        {"POST", "/game/story/progress/checkpoint",
         "chainId s, storyId s?, configVersion i, stepId s, nodePath s?, lineIndex i?, fromNode s?, choiceKey s?, "
         "toNode s?, eventType s, clientEventId s",
         Checkpoint, EachCounts},
        {"POST", "/game/story/node/complete", "chainId s, storyId s?, nodePath s, configVersion i, clientEventId s",
         CompleteNode, "idempotentHit"},
        {"POST", "/game/story/node", "node s", ReachNode},
    };
    return table;
}

void FinishStory(World& world, Player& player, const std::string& story) {
    Chain& chain = ChainOf(player, story);
    // Makes the end of a story count once, however often it is reported.
    if (chain.completed) return;
    chain.completed = true;
    // A story that no row of Friends names gives an empty code and brings nobody.
    if (const std::string code = world.tables.Find("Friends", "Story", story).Text("FriendCode"); !code.empty()) {
        // The relation is made before the event is told, so that whoever counts it finds the
        // friend there.
        Befriend(world, player, code);
        Happened(world, player, {.event = "evt.friend.made", .friendCode = code});
    }
    // Comes last, so that letters can depend on the finished story and on the new friend.
    DeliverMails(world, player);
}

}  // namespace localserver
