#pragma once

namespace engine {
class Application;
}

namespace ReZazerove {

// Makes the framework's components known to screens and scenes.
void AddFrameworkComponents(engine::Application& application);

}  // namespace ReZazerove
