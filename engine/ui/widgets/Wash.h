#pragma once
#include "ui/Graphic.h"

namespace engine {

// Lays a colour over the picture beside it, which keeps its outline: a veil without a layer of its own.
//
//     <Image sprite="places/cafe-inside" fit="cover" Wash.color="board-veil"/>
class Wash : public MeshModifier {
public:
    Paint color;  // its alpha says how much of the picture it covers
    void Modify(DrawMesh& mesh, size_t piece) override;
    bool Bends() const override { return false; }
    DESCRIBE(Wash, MeshModifier, color)
};

}  // namespace engine
