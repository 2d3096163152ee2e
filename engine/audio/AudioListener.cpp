/*
 * Hands the node's world position and normalized first axis to the application's Audio service at
 * each late update.
 */
#include "audio/AudioListener.h"

#include <glm/geometric.hpp>

#include "audio/Audio.h"
#include "core/Application.h"
#include "core/Node.h"

namespace engine {

void AudioListener::OnLateUpdate() {
    Application::Current().Service<Audio>().SetListener(node.WorldPosition(),
                                                        glm::normalize(glm::vec3(node.ToWorld()[0])));
}

REGISTER(AudioListener)

}  // namespace engine
