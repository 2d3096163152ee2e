#pragma once
#include <functional>
#include <vector>

#include "ReZazerove/Engine.h"
#include "core/Log.h"
#include "core/Node.h"
#include "core/World.h"

namespace ReZazerove {

// What a pool hands out again and again.
class IMyPoolObject {
public:
    virtual ~IMyPoolObject() = default;
    virtual void Reset() = 0;  // each time before it is handed out
};

// Components on nodes that are made once and used over and over: list cells, pieces, effects. T is an IMyPoolObject.
// Idle ones are switched off and stay where they are; the last one released is the first to come back.
template <class T>
class MyObjectPool {
public:
    explicit MyObjectPool(std::function<T&()> make, size_t maxSize = 100) : make(std::move(make)), maxSize(maxSize) {}
    // Copies of `original`'s node below `parent`.
    MyObjectPool(T& original, Node& parent, size_t maxSize = 100)
        : MyObjectPool(
              [original = Ref<T>(&original), parent = Ref<Node>(&parent)]() -> T& {
                  return *Copy(original->node, *parent).template Get<T>();
              },
              maxSize) {}

    T& Get() {
        // Some may have ended with their parent.
        while (!idle.empty() && !idle.back().Any().Live()) idle.pop_back();
        T& member = idle.empty() ? make() : *idle.back();
        if (!idle.empty()) idle.pop_back();
        member.Reset();
        member.node.SetActive(true);
        return member;
    }

    // Beyond `maxSize` idle members it is destroyed instead.
    void Release(T& member) {
        for (const auto& other : idle)
            if (other == &member) return Log::Warning("[MyObjectPool] {} 重复归还，已忽略", member.node.Name());
        member.node.SetActive(false);
        if (idle.size() < maxSize)
            idle.push_back(&member);
        else
            Destroy(member.node);
    }

    // Destroys the idle ones; those in use stay with their owners.
    void Clear() {
        for (const auto& member : idle)
            if (member) Destroy(member->node);
        idle.clear();
    }

private:
    std::function<T&()> make;
    size_t maxSize;
    std::vector<Ref<T>> idle;
};

}  // namespace ReZazerove
