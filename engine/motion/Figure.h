#pragma once
#include <glm/mat3x2.hpp>
#include <glm/vec2.hpp>
#include <glm/vec4.hpp>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/Event.h"
#include "motion/FigureData.h"

namespace engine {

// How a figure stands at one moment.
struct FigurePose {
    struct Bone {
        glm::vec2 shift{0};
        float turn = 0;
        glm::vec2 scale{1};
    };
    struct Part {
        int picture = 0;  // index into Figure::Pictures; -1: none
        glm::vec4 color{1};
    };
    std::vector<Bone> bones;
    std::vector<Part> parts;
};

// One playing of an animation. Keep it to hear of it.
struct FigurePlay {
    const FigureAnimation* animation = nullptr;
    bool loops = false;
    float time = 0;
    Event<> completed;  // came to its end; when it loops, each time round
};

// A figure at play.
class Figure {
public:
    explicit Figure(std::shared_ptr<const FigureData> data);

    const FigureData& Data() const { return *data; }

    struct Options {
        bool loops = false;
        float blend = 0.2f;  // seconds over which the present pose goes over into the new one
    };
    // In place of what it plays and has in its queue. None, with a line in the log, if there is no such animation.
    std::shared_ptr<FigurePlay> Play(std::string_view animation, Options options);
    std::shared_ptr<FigurePlay> Play(std::string_view animation) { return Play(animation, {}); }
    // Behind what it plays, at the end of its present round.
    std::shared_ptr<FigurePlay> Queue(std::string_view animation, Options options);

    float speed = 1;  // 0 freezes
    void Advance(float seconds);
    // Whether time changes anything at present.
    bool Moving() const;
    // Whether it only goes round in what it does already.
    bool Idling() const;
    Event<const std::string&> completed;  // as FigurePlay's, for all animations

    // ---- The present pose, the parts in drawing order

    // Full names; a part's picture is an index.
    const std::vector<std::string>& Pictures() const { return pictures; }
    const FigurePose& Pose() const { return pose; }
    // Where a point of the part's picture is now, in the drawing. Both count from the upper left corner, y down.
    glm::vec2 Place(int part, glm::vec2 point) const;

private:
    struct Channels {  // an animation with its names looked up
        std::vector<int> bones, parts;
        std::vector<std::vector<int>> pictures;
    };
    struct Waiting {
        std::shared_ptr<FigurePlay> play;
        float blend;
    };

    int PictureIndex(const std::string& name);
    std::shared_ptr<FigurePlay> MakePlay(std::string_view animation, const Options& options) const;
    void Begin(std::shared_ptr<FigurePlay> next, float seconds);
    void AdvancePlay(float seconds);
    void Apply();
    void Update();

    std::shared_ptr<const FigureData> data;
    std::vector<std::string> pictures;
    std::vector<Channels> channels;  // by animation
    std::vector<int> parents, partBone;
    std::shared_ptr<FigurePlay> play;
    std::vector<Waiting> queue;
    float blended = 0, blend = 0;
    FigurePose rest, pose, from;        // from: the pose that is being left
    std::vector<glm::mat3x2> matrices;  // by bone: from the drawing at rest to now
};

}  // namespace engine
