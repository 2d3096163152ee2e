#pragma once
#include <memory>
#include <string>
#include <vector>

#include "core/Event.h"
#include "graphics/Sprite.h"
#include "motion/Figure.h"
#include "ui/Graphic.h"

namespace engine {

// A drawn figure that moves, fitted into its rectangle and standing on its lower edge:
//
//     <FigureView figure="people/xiaoman" animation="出场" next="待机"/>
class FigureView : public Graphic {
public:
    std::string figure;
    std::string animation;  // none: what the figure itself starts with
    bool loop = true;
    std::string next;      // loops after `animation`, which then plays once
    float speed = 1;       // 0 freezes
    bool scaled = false;   // stands still in a paused game
    bool flipped = false;  // left and right change places
    std::string clothes;   // a picture in place of the figure's own "body"; counts from the next SetFigure

    void SetFigure(const std::string& name);
    // Another figure, with everything it plays. None shows nothing.
    void SetFigure(std::shared_ptr<const FigureData> data);
    void SetSpeed(float value);

    // Once. For all else there is Player.
    void Play(const std::string& name);
    void PlayLoop(const std::string& name);
    // None without a figure. Changes show by themselves.
    Figure* Player() {
        Stir();
        return player.get();
    }
    // An animation came to its end; one that loops, each time round.
    Event<const std::string&> completed;

    // All that it may show, none for what is lost.
    const std::vector<SpriteRef>& Pictures() const { return pictures; }

    Wish WishFor(int axis) override;
    DESCRIBE(FigureView, Graphic, figure, animation, loop, next, speed, scaled, flipped, clothes, Play, PlayLoop)

protected:
    void OnBuilt() override;
    void OnEnabled() override { Animate(); }
    void Build(DrawMesh& mesh) override;
    std::shared_ptr<Material> UsualMaterial(size_t piece) const override;
    bool OnAnimate(float seconds) override;

private:
    struct Stand {         // how the drawing lies in the rectangle
        glm::vec2 corner;  // its upper left
        glm::vec2 scale;
        glm::vec2 operator()(glm::vec2 point) const { return corner + point * scale; }
    };
    Stand Standing() const;
    void Stir() {
        calm = false;
        Animate();
    }
    void AddPart(int part, const Sprite& picture, const Stand& stand, DrawMesh& mesh) const;
    void Tell(const std::string& name) { completed(name); }

    std::shared_ptr<Figure> player;
    std::vector<SpriteRef> pictures;  // as the player counts them
};

}  // namespace engine
