#pragma once
#include <algorithm>
#include <string>

#include "graphics/Sprite.h"
#include "ui/Graphic.h"

namespace engine {

enum class PictureFit : uint8_t { Stretch, Contain, Cover, Native };
enum class FillFrom : uint8_t { None, Left, Right, Top, Bottom, Clockwise, Counterclockwise };
DESCRIBE_ENUM(PictureFit, Stretch, Contain, Cover, Native)
DESCRIBE_ENUM(FillFrom, None, Left, Right, Top, Bottom, Clockwise, Counterclockwise)

// A picture by name. Nine-slices stretch their middle and let their shadow reach outside of the rectangle. Without a
// picture it is a plain rectangle.
class Image : public Graphic {
public:
    Image() { hit = true; }
    std::string sprite;
    PictureFit fit = PictureFit::Stretch;
    FillFrom fillFrom = FillFrom::None;
    float fill = 1;
    bool flipped = false;  // left and right change places

    void SetSprite(const std::string& name);
    void SetSprite(SpriteRef value);
    // Shown in place of the sprite until it is taken away again.
    void SetOverride(SpriteRef value);
    const SpriteRef& Shown() const { return overriding ? overriding : shown; }
    const SpriteRef& Own() const { return shown; }
    void SetFill(float amount);
    void TakeNativeSize();

    Wish WishFor(int axis) override;
    DESCRIBE(Image, Graphic, sprite, fit, fillFrom, fill, flipped)

protected:
    void OnBuilt() override;
    void Build(DrawMesh& mesh) override;
    std::shared_ptr<Material> UsualMaterial(size_t) const override;

    struct Piece {
        Rect place, uv, solid;
    };
    // Where the sprite's texels go.
    Piece Placed(const Sprite& picture) const;

private:
    void Changed(const SpriteRef& before);
    SpriteRef shown, overriding;
};

// Cut to a circle: portraits. With `fill` below 1 to a slice of it, which grows anticlockwise from the right. Touches
// meet what is left.
class CircleImage : public Image {
public:
    int segements = 60;  // of the whole circle, 3 at least: a triangle, a hexagon …
    bool Touched(glm::vec2 point) const override;
    DESCRIBE(CircleImage, Image, segements)

protected:
    void Build(DrawMesh& mesh) override;

private:
    float Step() const { return 1 / static_cast<float>(std::max(3, segements)); }  // of a turn
};

// A texture that no index knows: a video's frames, a camera's view, something made in code.
class RawImage : public Graphic {
public:
    RawImage() { hit = true; }
    PictureFit fit = PictureFit::Stretch;
    void SetTexture(std::shared_ptr<Texture> value);
    const std::shared_ptr<Texture>& GetTexture() const { return texture; }

    Wish WishFor(int axis) override;
    DESCRIBE(RawImage, Graphic, fit)

protected:
    void Build(DrawMesh& mesh) override;

private:
    std::shared_ptr<Texture> texture;
};

// Everything below shows only on the picture of this node.
class ShapeMask : public Element {
public:
    bool Lets(glm::vec2 point) const override;
    void Record(Painter& painter) override;
    void RecordAfter(Painter& painter) override;
    DESCRIBE(ShapeMask, Element)

private:
    bool open = false;
};

}  // namespace engine
