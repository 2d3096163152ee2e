#pragma once
#include <glm/vec2.hpp>
#include <string>
#include <vector>

// Changes how the game is drawn while it runs. Values are brought into their range; each change writes a line to the
// log.
namespace DebugConsoles {

namespace DebugGraphicsTweaker {
std::string GetCurrentPipelineName();
std::string GetColorSpace();

void SetMSAA(int level);  // the nearest of 0, 2, 4 and 8
int GetCurrentMSAA();
void SetAnisotropicFiltering(bool enable);
void SetTextureQuality(int level);  // 0: full size; 3: an eighth

const std::vector<glm::ivec2>& GetResolutions();  // as they were when first asked for
void SetResolution(int index, bool fullscreen);
void SetDisplayMode(int mode);  // a DisplayMode
void SetVSync(int count);
void SetTargetFrameRate(int fps);  // negative: as many as the display shows
int GetTargetFrameRate();

void SetCameraHDR(bool enable);
bool GetCameraHDR();  // false without a main camera
}  // namespace DebugGraphicsTweaker

namespace DebugGraphicsTweakerPipeline {
void SetRenderScale(float scale);  // 0.1 to 2, in hundredths
float GetRenderScale();
void SetPipelineHdr(bool enable);

// The effects are those of the first volume that is found; the consoles' screen brings one.
void InitializeVolume();
void SetBloom(bool enable, float intensity);
void SetMotionBlur(bool enable, float intensity);
void SetChromaticAberration(bool enable, float intensity);
void SetVignette(bool enable, float intensity);
void ResetPipelineDefaults();
}  // namespace DebugGraphicsTweakerPipeline

}  // namespace DebugConsoles
