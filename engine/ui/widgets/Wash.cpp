/*
 * Paints each vertex in one opaque colour and passes the colour's alpha separately, as 0 to 1.
 */
#include "ui/widgets/Wash.h"

namespace engine {

void Wash::Modify(DrawMesh& mesh, size_t) {
    for (DrawVertex& vertex : mesh.vertices) {
        vertex.color = color.WithAlpha(255);
        vertex.uv2.y = static_cast<float>(color.alpha) / 255;  // see UI/Mixed
    }
}

REGISTER(Wash)

}  // namespace engine
