#pragma once

namespace engine {
class Application;
}

namespace ReZazerove {

// Makes known what the start-up scene is built of.
void AddBootstrapComponents(engine::Application& application);

}  // namespace ReZazerove
