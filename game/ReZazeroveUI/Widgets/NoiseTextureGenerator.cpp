/*
 * Fills a bitmap with smooth grey noise, keeps it as a texture, and shows it on an image or writes
 * it out as a PNG. GenerateNoiseTexture has to come first: without a texture, applying does
 * nothing and saving returns false. A newly generated texture reaches the image only through
 * ApplyToImage.
 */
#include "ReZazeroveUI/Widgets/NoiseTextureGenerator.h"

#include <algorithm>
#include <cmath>

#include "core/Log.h"
#include "core/Now.h"
#include "core/formats/Time.h"
#include "core/maths/Maths.h"
#include "graphics/Texture.h"
#include "storage/Files.h"

namespace ReZazerove {

void NoiseTextureGenerator::GenerateNoiseTexture() {
    Bitmap bitmap({std::max(1, width), std::max(1, height)}, 4);
    // The scale is spread over the whole size, so more pixels refine the same pattern: at scale 20
    // and width 256 each pixel moves 20 / 256, about 0.078, through the noise.
    const glm::vec2 step = glm::vec2(scale) / glm::vec2(bitmap.size);
    for (int y = 0; y < bitmap.size.y; ++y)
        for (int x = 0; x < bitmap.size.x; ++x) {
            const glm::vec2 place = offset + step * glm::vec2(x, y);
            const auto grey = static_cast<uint8_t>(std::lround(Maths::Noise(place.x, place.y) * 255));
            // Rows are filled from the last to the first as the noise's y grows.
            bitmap.Set(x, bitmap.size.y - 1 - y, {grey, grey, grey, 255});
        }
    noiseTexture = Texture::FromBitmap(bitmap, {.wrap = Texture::Wrap::Repeat});
}

void NoiseTextureGenerator::ApplyToImage() {
    if (targetImage && noiseTexture) targetImage->SetTexture(noiseTexture);
}

void NoiseTextureGenerator::GenerateNewNoise() {
    GenerateNoiseTexture();
    ApplyToImage();
}

bool NoiseTextureGenerator::SaveTexture(Files& data) const {
    const int64_t now = UtcNow();
    return SaveTextureToFile(data, "NoiseTexture_" + DateTime::At(now, TimeZone::Local).Format("yyyyMMddHHmmss"));
}

bool NoiseTextureGenerator::SaveTextureToFile(Files& data, const std::string& fileName) const {
    const std::string name = fileName + ".png";
    if (!noiseTexture || !data.Write(name, EncodePng(noiseTexture->Read()))) return false;
    Log::Info("Texture saved to: {}", data.Path(name).value_or(name));
    return true;
}

REGISTER(NoiseTextureGenerator)

}  // namespace ReZazerove
