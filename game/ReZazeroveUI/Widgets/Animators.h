#pragma once
#include <string>
#include <vector>

#include "ReZazerove/Engine.h"
#include "ui/widgets/Image.h"

// Pictures that turn, flip or fade without any code of their screen.
namespace ReZazerove {

// Turns its node for ever, with the game's time.
class RotateObj : public Component {
public:
    bool enableRotate = true;
    bool worldSpace = false;          // about the world's axes instead of its own
    glm::vec3 rotateSpeed{0, 0, 45};  // degrees a second about x, y and z
    DESCRIBE(RotateObj, Component, enableRotate, worldSpace, rotateSpeed)

protected:
    void OnUpdate() override;
};

enum class SortingMode : int32_t { AdditiveOrder, NameAscending, NameDescending, NativeSize, ReverseOrder };
DESCRIBE_ENUM(SortingMode, AdditiveOrder, NameAscending, NameDescending, NativeSize, ReverseOrder)

// A flip-book: shows the pictures of a folder one after another on the image beside it.
class SpriteAniPlayer : public Component {
public:
    static constexpr bool HasRectangle = true;
    std::string targetAtlas;  // "fx/flame/"
    float frameRate = 12;     // pictures a second, at least 1
    bool playOnStart = true, loop = true;
    SortingMode sortingMode = SortingMode::NameAscending;

    void Play();
    void Pause() { isPlaying = false; }
    void Stop();
    void SetFrame(int frameIndex);
    void ResetAnimation();
    void ReloadAtlas(const std::string& newAtlas, SortingMode newSortingMode);
    int CurrentFrame() const { return currentFrameIndex; }
    int TotalFrames() const { return static_cast<int>(cachedSprites.size()); }
    bool IsPlaying() const { return isPlaying; }
    DESCRIBE(SpriteAniPlayer, Component, targetAtlas, frameRate, playOnStart, loop, sortingMode, Play, Pause, Stop)

protected:
    void OnCreated() override;
    void OnUpdate() override;

private:
    void Initialize();
    std::vector<SpriteRef> cachedSprites;
    float frameTimer = 0;
    int currentFrameIndex = 0;
    bool isPlaying = false;
};

// Fades several pictures together, wherever they stand. Each keeps its own share.
class SpriteGroup : public Component, public Fading {
public:
    std::vector<Ref<Graphic>> spriteRenderers;
    float Alpha() const { return alpha; }
    void SetAlpha(float value) override;
    DESCRIBE(SpriteGroup, Component, spriteRenderers, alpha)

protected:
    void OnCreated() override;

private:
    std::vector<float> alphas;
    float alpha = 1;
};

}  // namespace ReZazerove
