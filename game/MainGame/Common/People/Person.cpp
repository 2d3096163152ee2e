#include "MainGame/Common/People/Person.h"

namespace MainGame {

REGISTER(Person)

}  // namespace MainGame
