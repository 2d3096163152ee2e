#pragma once
#include "ReZazerove/Engine.h"
#include "core/Event.h"

namespace ReZazerove {

// Says when something that the player has not asked for may interrupt him in this scene. Found in the service
// container; without one it always may.
class IModalGate : public Object {
public:
    virtual bool CanShowModal() const = 0;
    Event<> ModalBecameAllowed;
};

}  // namespace ReZazerove
