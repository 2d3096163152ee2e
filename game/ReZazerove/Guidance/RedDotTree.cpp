/*
 * Keeps counts in a tree of nodes, one per part of a path, where each node's count includes the
 * changes made below it. SetCount creates the nodes it needs, adds the difference up to the root
 * and then calls the listeners along the same way. Listeners may change or clear the tree
 * meanwhile, which is why Clear can hand nodes to `cleared` instead of freeing them.
 */
#include "ReZazerove/Guidance/RedDotTree.h"

#include <algorithm>
#include <iterator>
#include "core/formats/Scan.h"

namespace ReZazerove {

const RedDotTree::Node* RedDotTree::FindNode(std::string_view path) const {
    const Node* node = &root;
    // Taking the last part would leave nothing after the slash, so the loop couldn't notice the
    // empty part. One in the middle fails by itself, as no node has an empty key.
    if (path.ends_with('/')) return nullptr;
    while (node && !path.empty()) {
        auto child = node->byKey.find(engine::TakeUntil(path, '/'));
        node = child == node->byKey.end() ? nullptr : child->second;
    }
    return node;
}

RedDotTree::Node& RedDotTree::GetOrCreateNode(std::string_view path) {
    Node* node = &root;
    while (!path.empty()) {
        auto key = engine::TakeUntil(path, '/');
        if (key.empty()) continue;
        if (auto known = node->byKey.find(key); known != node->byKey.end()) {
            node = known->second;
            continue;
        }
        Node* child = node->children.emplace_back(std::make_unique<Node>(std::string(key), node)).get();
        // The map's key is a view into the node's own string, not into `path`. The node lives on
        // the heap, so the view holds when `children` grows.
        node->byKey.emplace(child->key, child);
        node = child;
    }
    return *node;
}

int RedDotTree::GetCount(std::string_view path) const {
    const Node* node = FindNode(path);
    return node ? node->count : 0;
}

void RedDotTree::SetCount(std::string_view path, int value) {
    if (path.empty()) return;
    Node& changed = GetOrCreateNode(path);
    // With "Message/417" at 2 and "Message/9" at 1, "Message" stands at 3. Setting 417 to 5 adds
    // 3, which makes "Message" 6.
    int delta = value - changed.count;
    if (delta == 0) return;
    // All sums are finished before the first listener runs, so none reads a half-updated tree.
    for (Node* node = &changed; node; node = node->parent) node->count += delta;
    ++notifying;
    size_t clearedBefore = cleared.size();  // a listener that clears the tree ends this round
    for (Node* node = &changed; node && cleared.size() == clearedBefore; node = node->parent)
        node->listeners(node->count);
    // Listeners may call SetCount themselves; only the outermost round frees the cleared nodes, as
    // the outer ones still stand on them.
    if (--notifying == 0) cleared.clear();
}

void RedDotTree::AddListener(std::string_view path, Delegate<void(int)> callback) {
    if (callback && !path.empty()) GetOrCreateNode(path).listeners.Add(std::move(callback));
}

void RedDotTree::RemoveListener(std::string_view path, const Delegate<void(int)>& callback) {
    if (auto* node = const_cast<Node*>(FindNode(path)); node && !path.empty()) node->listeners.Remove(callback);
}

void RedDotTree::RemoveAllListeners(std::string_view path) {
    if (auto* node = const_cast<Node*>(FindNode(path))) node->listeners.Clear();
}

std::vector<std::string> RedDotTree::GetChildKeys(std::string_view path) const {
    std::vector<std::string> keys;
    if (const Node* node = FindNode(path))
        for (const auto& child : node->children) keys.push_back(child->key);
    return keys;
}

void RedDotTree::Clear() {
    // Moving the top nodes takes everything below them along. Outside a round they are freed at
    // once.
    if (notifying) std::move(root.children.begin(), root.children.end(), std::back_inserter(cleared));
    root.children.clear();
    root.byKey.clear();
    root.listeners.Clear();
    root.count = 0;
}

}  // namespace ReZazerove
