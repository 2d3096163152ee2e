#pragma once

namespace engine {

// A component that can be seen through: what a timeline fades.
class Fading {
public:
    virtual void SetAlpha(float value) = 0;  // 0 to 1

protected:
    ~Fading() = default;
};

}  // namespace engine
