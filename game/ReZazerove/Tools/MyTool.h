#pragma once
#include <algorithm>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "ReZazerove/Engine.h"

namespace engine {
class Node;
class Random;
}  // namespace engine

namespace ReZazerove {

// Takes out the elements at `indices`, which ascend. One that is out of order, and all behind it, are ignored.
template <class T>
void RemoveAt(std::vector<T>& list, std::span<const int> indices) {
    size_t kept = 0, next = 0;
    for (size_t i = 0; i < list.size(); ++i) {
        if (next < indices.size() && indices[next] == static_cast<int>(i))
            ++next;
        else if (kept++ != i)
            list[kept - 1] = std::move(list[i]);
    }
    list.erase(list.begin() + static_cast<std::ptrdiff_t>(kept), list.end());
}

// A value with others below it, which it owns.
template <class T>
struct MyTreeNode {
    explicit MyTreeNode(T value) : value(std::move(value)) {}
    T value;
    std::vector<std::unique_ptr<MyTreeNode>> children;
    MyTreeNode* parent = nullptr;

    MyTreeNode& AddChild(std::unique_ptr<MyTreeNode> child) {
        child->parent = this;
        return *children.emplace_back(std::move(child));
    }
    // None when it is no child of this node.
    std::unique_ptr<MyTreeNode> RemoveChild(MyTreeNode& child) {
        auto place =
            std::find_if(children.begin(), children.end(), [&](const auto& own) { return own.get() == &child; });
        if (place == children.end()) return nullptr;
        auto removed = std::move(*place);
        children.erase(place);
        removed->parent = nullptr;
        return removed;
    }
};

// The first below `root`, not `root` itself, depth first; inactive ones included.
Node* FindFirstDescendantByName(const Node& root, std::string_view targetName);

// For what no seed decides: another course in each run.
Random& Luck();

// 12345 in Chinese numerals: 一万二千三百四十五. Negative numbers are 零.
std::string IntegerToCN(int value);

// Comma-separated text. Blank lines are left out; line breaks inside quotes are not supported.
namespace CSVReader {
std::vector<std::string> GetLines(std::string_view csvText);
std::optional<std::vector<std::string>> TryGetLines(std::string_view csvText);  // none without a line
std::vector<std::string> SplitCsvLine(std::string_view line);                   // "" inside quotes is one quote
}  // namespace CSVReader

}  // namespace ReZazerove
