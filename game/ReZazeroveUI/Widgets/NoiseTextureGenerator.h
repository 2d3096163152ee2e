#pragma once
#include <string>

#include "ReZazerove/Engine.h"
#include "ui/widgets/Image.h"

namespace engine {
class Files;
}

namespace ReZazerove {

// Smooth grey clouds for the raw image beside it.
class NoiseTextureGenerator : public Component {
public:
    static constexpr bool HasRectangle = true;
    int width = 256, height = 256;
    float scale = 20;  // how many hills fit across
    glm::vec2 offset{0};
    Ref<RawImage> targetImage;

    void GenerateNoiseTexture();
    void ApplyToImage();
    void GenerateNewNoise();
    // As a PNG file in the application's data folder, under a name of its own.
    bool SaveTexture(Files& data) const;
    bool SaveTextureToFile(Files& data, const std::string& fileName) const;
    const std::shared_ptr<Texture>& NoiseTexture() const { return noiseTexture; }
    DESCRIBE(NoiseTextureGenerator, Component, width, height, scale, offset, targetImage, GenerateNewNoise)

private:
    std::shared_ptr<Texture> noiseTexture;
};

}  // namespace ReZazerove
