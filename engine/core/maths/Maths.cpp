#include "core/maths/Maths.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>

#include "core/maths/Random.h"

// Each function brings its argument into a small interval, where a short power series is as good as the number
// format, and undoes the change exactly. Only additions, multiplications, divisions and exact library functions
// (floor, fmod, ldexp, frexp) are used, and the compiler may not fuse them.
namespace engine::Maths {

namespace {

constexpr double Infinity = std::numeric_limits<double>::infinity();
constexpr double Ln2High = 0x1.62e42fee00000p-1, Ln2Low = 0x1.a39ef35793c76p-33;
// A quarter turn in three pieces; the first two have room for a factor of up to 2^20.
constexpr double QuarterHigh = 0x1.921fb544p+0, QuarterMiddle = 0x1.0b4611a6p-34, QuarterLow = 0x1.3198a2e037073p-69;

// 1 + x/1 (1 + x/2 (1 + x/3 …
template <int Terms>
double ExponentialSeries(double x) {
    double sum = 1;
    for (int n = Terms; n > 0; --n) sum = 1 + sum * x / n;
    return sum;
}

double SineSeries(double x) {
    double sum = 1, square = x * x;
    for (int n = 16; n > 0; n -= 2) sum = 1 - sum * square / (n * (n + 1));
    return x * sum;
}

double CosineSeries(double x) {
    double sum = 1, square = x * x;
    for (int n = 17; n > 0; n -= 2) sum = 1 - sum * square / (n * (n + 1));
    return sum;
}

// The sine of an angle that is `quarters` quarter turns ahead of x.
double Wave(double x, int quarters) {
    if (!std::isfinite(x)) return std::numeric_limits<double>::quiet_NaN();
    if (std::fabs(x) > 1e6) x = std::fmod(x, 2 * Pi);
    double turns = std::floor(x * (2 / Pi) + 0.5);
    double rest = ((x - turns * QuarterHigh) - turns * QuarterMiddle) - turns * QuarterLow;
    switch ((static_cast<int>(turns) + quarters) & 3) {
        case 0:
            return SineSeries(rest);
        case 1:
            return CosineSeries(rest);
        case 2:
            return -SineSeries(rest);
        default:
            return -CosineSeries(rest);
    }
}

// 0 ≤ x ≤ 1: the nearest eighth is known, the rest is small.
double ArcTangent(double x) {
    constexpr double Eighths[] = {0,
                                  0.12435499454676144,
                                  0.24497866312686414,
                                  0.35877067027057225,
                                  0.46364760900080615,
                                  0.5585993153435624,
                                  0.6435011087932844,
                                  0.7188299996216245,
                                  0.7853981633974483};
    int eighth = static_cast<int>(x * 8 + 0.5);
    double known = eighth / 8.0, rest = (x - known) / (1 + x * known), square = rest * rest, sum = 0;
    for (int n = 15; n > 0; n -= 2) sum = 1.0 / n - sum * square;
    return Eighths[eighth] + rest * sum;
}

}  // namespace

double Exp(double x) {
    if (std::isnan(x)) return x;
    if (x > 709.782712893384) return Infinity;
    if (x < -745.2) return 0;
    double twos = std::floor(x / 0.6931471805599453 + 0.5);
    return std::ldexp(ExponentialSeries<14>((x - twos * Ln2High) - twos * Ln2Low), static_cast<int>(twos));
}

double Log(double x) {
    if (std::isnan(x) || x < 0) return std::numeric_limits<double>::quiet_NaN();
    if (x == 0) return -Infinity;
    if (std::isinf(x)) return x;
    int twos;
    double part = std::frexp(x, &twos);  // 0.5 to 1
    if (part < 0.7071067811865476) part *= 2, --twos;
    double ratio = (part - 1) / (part + 1), square = ratio * ratio, sum = 0;
    for (int n = 21; n > 1; n -= 2) sum = (sum + 1.0 / n) * square;
    return twos * Ln2High + (2 * ratio + (2 * ratio * sum + twos * Ln2Low));
}

double Sin(double x) {
    return Wave(x, 0);
}
double Cos(double x) {
    return Wave(x, 1);
}

double Atan2(double y, double x) {
    if (std::isnan(x) || std::isnan(y)) return std::numeric_limits<double>::quiet_NaN();
    double across = std::fabs(x), up = std::fabs(y), angle;
    if (up == 0)
        angle = 0;
    else if (across == up)
        angle = Pi / 4;  // also when both are infinite
    else
        angle = up < across ? ArcTangent(up / across) : Pi / 2 - ArcTangent(across / up);
    if (std::signbit(x)) angle = Pi - angle;
    return std::copysign(angle, y);
}

double RoundHalfEven(double x) {
    double below = std::floor(x), part = x - below;
    if (part < 0.5 || (part == 0.5 && std::fmod(below, 2) == 0)) return below;
    return below + 1;
}

bool Approximately(float a, float b) {
    return std::fabs(a - b) <
           std::max(1e-6f * std::max(std::fabs(a), std::fabs(b)), 8 * std::numeric_limits<float>::denorm_min());
}

float Noise(double x, double y) {
    // Each whole point has a slope in one of eight directions; between the points the four slopes around blend.
    auto slope = [](int64_t column, int64_t row, double dx, double dy) {
        constexpr double Half = 0.7071067811865476;
        constexpr double Directions[8][2] = {{1, 0},  {Half, Half},   {0, 1},  {-Half, Half},
                                             {-1, 0}, {-Half, -Half}, {0, -1}, {Half, -Half}};
        uint64_t hash = Random::Mix(Random::Mix(static_cast<uint64_t>(column)) ^ static_cast<uint64_t>(row));
        const auto& direction = Directions[hash >> 61];
        return direction[0] * dx + direction[1] * dy;
    };
    if (!(std::fabs(x) < 1e15 && std::fabs(y) < 1e15)) return 0.5f;
    double left = std::floor(x), bottom = std::floor(y), dx = x - left, dy = y - bottom;
    auto column = static_cast<int64_t>(left), row = static_cast<int64_t>(bottom);
    auto ease = [](double t) { return t * t * t * (t * (t * 6 - 15) + 10); };
    auto blend = [](double from, double to, double t) { return from + (to - from) * t; };
    double low = blend(slope(column, row, dx, dy), slope(column + 1, row, dx - 1, dy), ease(dx));
    double high = blend(slope(column, row + 1, dx, dy - 1), slope(column + 1, row + 1, dx - 1, dy - 1), ease(dx));
    // Four slopes of length 1 reach ±√½ at most.
    return static_cast<float>(std::clamp(0.5 + blend(low, high, ease(dy)) * 0.7071067811865476, 0.0, 1.0));
}

glm::vec3 HsvToRgb(glm::vec3 hsv) {
    float sector = (hsv.x - std::floor(hsv.x)) * 6, value = hsv.z;
    // Each colour is full for two sixths of the circle around its own place, and fades in one.
    auto channel = [&](float place) {
        float distance = std::fabs(sector - place);
        distance = std::min(distance, 6 - distance);
        return value * (1 - hsv.y * std::clamp(distance - 1, 0.0f, 1.0f));
    };
    return {channel(0), channel(2), channel(4)};
}

glm::vec3 RgbToHsv(glm::vec3 rgb) {
    float high = std::max({rgb.x, rgb.y, rgb.z}), range = high - std::min({rgb.x, rgb.y, rgb.z});
    if (high <= 0 || range <= 0) return {0, 0, high};
    float sector = high == rgb.x   ? (rgb.y - rgb.z) / range
                   : high == rgb.y ? 2 + (rgb.z - rgb.x) / range
                                   : 4 + (rgb.x - rgb.y) / range;
    return {(sector < 0 ? sector + 6 : sector) / 6, range / high, high};
}

}  // namespace engine::Maths
