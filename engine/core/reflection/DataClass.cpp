/*
 * Links the announced records into a list that runs through the objects themselves, so they must
 * stay alive and in place.
 */
#include "core/reflection/DataClass.h"

#include "core/reflection/DataClasses.h"

namespace engine {

// A local static is ready at the first call, even when another source file announces a record
// during start-up.
static const DataClass*& First() {
    static const DataClass* first = nullptr;
    return first;
}

static std::vector<std::string_view>& Roots() {
    static std::vector<std::string_view> roots;
    return roots;
}

const std::vector<std::string_view>& DataClassRoots() {
    return Roots();
}

void DataClass::Announce() {
    Roots().push_back(root);
    next = std::exchange(First(), this);
}

const DataClass* DataClass::Find(std::string_view root) {
    const DataClass* known = First();
    while (known && known->root != root) known = known->next;
    return known;
}

}  // namespace engine
