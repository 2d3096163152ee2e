#pragma once
#include <cstdint>
#include <glm/vec3.hpp>

// Functions whose last bit differs from one maths library to the next, written once for all processors: boards,
// levels and ropes must come out the same everywhere. Sums, products and std::sqrt are exact enough by standard.
// Errors stay within a few units of the last place.
namespace engine::Maths {

inline constexpr double Pi = 3.141592653589793;

double Exp(double x);
double Log(double x);  // natural; -infinity for 0, NaN below
double Sin(double x);  // radians; loses digits as |x| grows beyond a million
double Cos(double x);
double Atan2(double y, double x);

double RoundHalfEven(double x);
// For values that have gone through a few steps of single precision.
bool Approximately(float a, float b);

// Smooth 2D noise (Perlin's), 0 to 1, 0.5 at whole numbers. It never repeats.
float Noise(double x, double y);

// Hue, saturation and value, like red, green and blue, go from 0 to 1.
glm::vec3 HsvToRgb(glm::vec3 hsv);
glm::vec3 RgbToHsv(glm::vec3 rgb);

}  // namespace engine::Maths
