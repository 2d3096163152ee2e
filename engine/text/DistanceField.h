#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include <glm/vec2.hpp>

namespace engine {

// Turns a closed outline into a picture whose bytes say how far each pixel's centre lies from the edge.
// The same object draws glyph after glyph and keeps its memory.
class DistanceField {
public:
    // What a byte means: EdgeValue on the edge, 0 at `outside` pixels from it or farther, 255 at `inside` within.
    struct Reach {
        float outside = 8;
        float inside = 4;
        float EdgeValue() const { return 255 * outside / (outside + inside); }
    };

    void Begin(int width, int height);

    // Outlines run through pixel space: (0, 0) is the picture's lower left corner, y points up. Curves are cut into
    // lines that stay within a twentieth of a pixel.
    void MoveTo(glm::vec2 point);
    void LineTo(glm::vec2 point);
    void QuadraticTo(glm::vec2 control, glm::vec2 point);
    void CubicTo(glm::vec2 control1, glm::vec2 control2, glm::vec2 point);

    // Writes the picture, first row on top, into `pixels`, whose rows are `stride` bytes apart.
    void Draw(Reach reach, std::uint8_t* pixels, int stride);

private:
    struct Line {
        glm::vec2 from, to;
    };

    void Close();
    void AddDistances(const Line& line, float reach);
    void AddCrossings(const Line& line);

    int width = 0, height = 0, rowLength = 0;
    glm::vec2 start{0}, pen{0};
    std::vector<Line> lines;
    std::vector<float> distances;         // squared, per pixel
    std::vector<std::int16_t> crossings;  // change of the winding number on the way from the left
};

}  // namespace engine
