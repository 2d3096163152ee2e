#pragma once

namespace engine {
class Application;
}

namespace Boot {

// Makes the components of the first scene known to it.
void AddBootComponents(engine::Application& application);

}  // namespace Boot
