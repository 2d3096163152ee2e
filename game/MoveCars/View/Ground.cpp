#include "MoveCars/View/Ground.h"

#include "core/Children.h"

namespace MoveCars {

void LayGround(Node& ground, const std::vector<TemplateRef>& layers, const BoardPreset& preset,
               const std::function<glm::vec2(glm::ivec2 bay)>& middleOf) {
    for (size_t i = 0; i < layers.size(); ++i) {
        Node& layer =
            i < ground.Children().size() ? *ground.Children()[i] : ground.AddChild("layer", Node::Shape::Rectangle);
        size_t used = 0;
        for (int cell = 0; cell < preset.rows * preset.cols; ++cell) {
            const glm::ivec2 bay{cell % preset.cols, cell / preset.cols};
            if (preset.GetCell(bay.y, bay.x) != 1) continue;
            Node& tile = used < layer.Children().size() ? *layer.Children()[used] : layers[i]->Instantiate(layer);
            tile.SetAnchoredPosition(middleOf(bay));
            ++used;
        }
        DestroyChildren(layer, used);
    }
}

}  // namespace MoveCars
