#pragma once
#include <string>

#include "core/reflection/Reflect.h"

namespace engine {
class Camera;
class DirectionalLight;
class Material;
class Node;
}  // namespace engine

namespace DadaZARA {

// The facts that decide how ropes look on this device. What the renderer does not have reads "None", 0 or false.
struct RopeRenderSnapshot {
    std::string reason, capturedUtc;
    bool isEditor = false, isDebugBuild = false;
    std::string platform, operatingSystem, deviceModel, graphicsDevice, graphicsVersion;
    int graphicsShaderLevel = 30;
    std::string colorSpace = "Gamma";
    int qualityLevel = 0;
    std::string qualityName = "?", qualityPipeline = "None", currentPipeline = "None", currentPipelineType = "None";
    int qualityAntiAliasing = 0;
    std::string materialName, materialSource = "none";
    bool materialIsAsset = false;
    std::string shaderName;
    bool shaderSupported = false;
    int shaderPassCount = 0, shaderRenderQueue = 0;
    std::string materialKeywords;
    bool keyLightPresent = false;
    std::string keyLightType = "None", keyLightShadows = "None";
    float keyLightIntensity = 0;
    bool renderSettingsSun = false;
    std::string ambientMode, cameraName = "None";
    bool cameraAllowMsaa = false;
    int cameraPixelWidth = 0, cameraPixelHeight = 0;
    std::string note;

    DESCRIBE(RopeRenderSnapshot, engine::Record, reason, capturedUtc, isEditor, isDebugBuild, platform, operatingSystem,
             deviceModel, graphicsDevice, graphicsVersion, graphicsShaderLevel, colorSpace, qualityLevel, qualityName,
             qualityPipeline, currentPipeline, currentPipelineType, qualityAntiAliasing, materialName, materialSource,
             materialIsAsset, shaderName, shaderSupported, shaderPassCount, shaderRenderQueue, materialKeywords,
             keyLightPresent, keyLightType, keyLightShadows, keyLightIntensity, renderSettingsSun, ambientMode,
             cameraName, cameraAllowMsaa, cameraPixelWidth, cameraPixelHeight, note)
};

namespace RopeRenderDiagnostics {
inline constexpr std::string_view FileName = "dadazara-render-a1.json";

// Each may be none.
struct Subject {
    const engine::Material* material = nullptr;
    const engine::Camera* camera = nullptr;
    const engine::DirectionalLight* keyLight = nullptr;
    const engine::Node* worldRoot = nullptr;
};

bool Available();
RopeRenderSnapshot Capture(std::string reason, const Subject& subject);
// Writes the file and a line of the log. Only a run's first call counts, also when the gate is shut then.
void ReportOnce(std::string reason, const Subject& subject);
}  // namespace RopeRenderDiagnostics

}  // namespace DadaZARA
