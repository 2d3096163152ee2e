#include "core/reflection/DataClass.h"

namespace engine {

static const DataClass*& First() {
    static const DataClass* first = nullptr;
    return first;
}

void DataClass::Announce() {
    next = std::exchange(First(), this);
}

const DataClass* DataClass::Find(std::string_view root) {
    const DataClass* known = First();
    while (known && known->root != root) known = known->next;
    return known;
}

}  // namespace engine
