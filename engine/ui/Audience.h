#pragma once

namespace engine {

// Where nobody watches, as in tests, only a picture that is taken needs pixels: packaged pictures are decoded when they
// are drawn instead of when they are loaded, and glyphs wait for Interface::drawsAllGlyphs. Sounds are decoded
// only while an output plays them. A service.
struct Audience {
    bool watches = true;
    // He would see a frame that is late. So workers decode pictures and sounds, and each comes when it is ready.
    bool isLive = false;
};

}  // namespace engine
