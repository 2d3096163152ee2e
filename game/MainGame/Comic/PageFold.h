#pragma once
#include <array>
#include <span>

#include "MainGame/MainGame.h"
#include "core/maths/Box.h"
#include "graphics/DrawList.h"

namespace MainGame {

// How far a page has turned.
struct Curl {
    float progress = 0;  // 0 flat, 1 wholly folded over
    int direction = 1;   // +1 to the next page: it rolls to the left
    int segments = 20;   // strips that the page is cut into; used as 8 to 32
    bool operator==(const Curl&) const = default;
};

// A page that is rolled round a cylinder which lies a little aslant, so that the upper corner lifts first. Everything
// depends on one number, a point's distance across the fold lines; seen from the edge of the page:
//
//            ______________            beyond the roll: flat again, face down, 2 R above the page
//                          `.
//                            )  R      on the roll, which is half a circle
//     _____________________.´
//     0                    F           L      the fold F runs from L to -π R as the page turns
class PageFold {
public:
    PageFold(const Box& page, const Curl& curl);

    float Project(glm::vec2 point) const;
    float Span() const { return span; }  // L
    int Strips() const { return strips; }
    float TopOfRoll() const;  // from here on the back of the page shows

    struct Bent {
        glm::vec3 position;
        float facing;  // 1 face up, 0 on edge, -1 face down
    };
    bool Lifts(glm::vec2 point) const { return Project(point) > fold; }
    Bent Bend(glm::vec3 point) const;

private:
    glm::vec2 origin, across;  // the lower corner at which distances begin, and the way in which they grow
    float span, radius, fold;
    int strips;
};

// A convex piece of a mesh. A triangle that is cut to a rectangle and then to a strip has nine corners at most.
class Polygon {
public:
    Polygon() = default;
    Polygon(std::initializer_list<DrawVertex> corners);
    std::span<const DrawVertex> Corners() const { return {corners.data(), count}; }

    // The part where `measure` of the position lies from `least` to `most`. Colours and texture places are cut along.
    template <class Measure>
    Polygon Between(float least, float most, const Measure& measure) const {
        return Where([&](glm::vec3 at) { return measure(at) - least; }).Where([&](glm::vec3 at) {
            return most - measure(at);
        });
    }

private:
    // Sutherland and Hodgman: the part where `inside` is not negative.
    template <class Inside>
    Polygon Where(const Inside& inside) const {
        Polygon kept;
        for (size_t i = 0; i < count; ++i) {
            const DrawVertex &previous = corners[(i + count - 1) % count], &current = corners[i];
            const float before = inside(previous.position), now = inside(current.position);
            if ((before >= 0) != (now >= 0)) kept.Add(Interpolate(previous, current, before / (before - now)));
            if (now >= 0) kept.Add(current);
        }
        return kept;
    }
    static DrawVertex Interpolate(const DrawVertex& from, const DrawVertex& to, float share);
    void Add(const DrawVertex& corner) {
        if (count < corners.size()) corners[count++] = corner;
    }

    std::array<DrawVertex, 10> corners;
    size_t count = 0;
};

}  // namespace MainGame
