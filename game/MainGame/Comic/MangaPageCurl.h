#pragma once
#include <vector>

#include "MainGame/Comic/PageFold.h"
#include "ui/Graphic.h"

namespace MainGame {

// Bends the graphic beside it with its page, whatever kind it is. When a turn begins, the graphic's pieces are cut into
// strips along the fold, once; after that a frame only moves and shades their corners, and allocates nothing.
class MangaPageCurlEffect : public MeshModifier {
public:
    // `page` is the rectangle that turns. A progress of 0 makes the graphic flat again.
    void SetCurl(Node& page, const Curl& curl);

    void Modify(DrawMesh& mesh, size_t piece) override;
    bool Bends() const override { return Turning(); }
    DESCRIBE(MangaPageCurlEffect, MeshModifier)

protected:
    void OnLateUpdate() override;
    void OnEnabled() override { CutAgain(); }
    void OnDisabled() override { CutAgain(); }

private:
    struct Piece {
        std::vector<DrawVertex> source;  // cut, and still flat
        DrawMesh deformed;
    };
    bool Turning() const { return curl.progress > 0 && viewport; }
    glm::mat4 ToPage() const;
    void CutAgain();
    void Cut(const DrawMesh& mesh, Piece& piece) const;
    void Deform(Piece& piece) const;

    Ref<Node> viewport;
    Curl curl;
    std::vector<Piece> pieces;
    bool dirty = false;
};

// The reverse of a turning page, as far as it shows: plain, warm paper. It fills the page, and stands above its
// content.
class MangaPageCurlBack : public Graphic {
public:
    void SetCurl(const Curl& curl);  // active only while the progress is above 0
    DESCRIBE(MangaPageCurlBack, Graphic)

protected:
    void Build(DrawMesh& mesh) override;

private:
    Curl curl;
};

}  // namespace MainGame
