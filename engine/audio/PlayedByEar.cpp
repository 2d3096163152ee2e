/*
 * Asks the audio service for prompt sound while the component is enabled, and withdraws that when
 * disabled.
 */
#include "audio/PlayedByEar.h"

#include "audio/Audio.h"
#include "core/Application.h"

namespace engine {

void PlayedByEar::OnEnabled() {
    Application::Current().Service<Audio>().SetPrompt(true);
}

void PlayedByEar::OnDisabled() {
    Application::Current().Service<Audio>().SetPrompt(false);
}

REGISTER(PlayedByEar)

}  // namespace engine
