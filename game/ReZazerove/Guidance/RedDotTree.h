#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "ReZazerove/Engine.h"
#include "core/Event.h"

namespace ReZazerove {

// Counts what a player has not seen, by "/"-separated path ("Message/417").
// A change is added to every path above it, so a badge only ever reads its own. Set leaves: a count that is set on an
// inner path stands apart from those below it until they change.
class RedDotTree {
public:
    int GetCount(std::string_view path) const;  // 0 where nothing was ever set; the sum of all for ""
    void SetCount(std::string_view path, int value);
    void MarkRead(std::string_view path) { SetCount(path, 0); }

    // Listeners of the path hear its new count after a change there or below, then those above it hear theirs.
    void AddListener(std::string_view path, Delegate<void(int)> callback);
    void RemoveListener(std::string_view path, const Delegate<void(int)>& callback);
    void RemoveAllListeners(std::string_view path);

    std::vector<std::string> GetChildKeys(std::string_view path) const;  // in the order of their first use
    void Clear();

private:
    struct Node {
        std::string key;
        Node* parent = nullptr;
        std::vector<std::unique_ptr<Node>> children;
        std::unordered_map<std::string_view, Node*> byKey;
        int count = 0;
        Event<int> listeners;
    };
    const Node* FindNode(std::string_view path) const;  // none for a path with an empty part
    Node& GetOrCreateNode(std::string_view path);       // passes over empty parts

    Node root{.key = "Root"};
    int notifying = 0;
    std::vector<std::unique_ptr<Node>> cleared;  // kept while a listener of theirs may be running
};

}  // namespace ReZazerove
