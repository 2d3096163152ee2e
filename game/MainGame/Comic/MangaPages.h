#pragma once
#include <vector>

#include "MainGame/Comic/PageFold.h"
#include "core/Node.h"

namespace MainGame {

class MangaPageCurlBack;
class MangaPageCurlEffect;

enum class PageTurnStyle : int32_t { Slide, Curl };
DESCRIBE_ENUM(PageTurnStyle, Slide, Curl)

// The pages of a comic, and how they lie at any moment of a turn. Time and input are the player's business.
//
//     pages root ─┬─ bg                                     copied into every page that has none of its own
//                 └─ MangaViewport ─── Page_one ─┬─ one     the authored page
//                    (clips)                     └─ CurlBack
class MangaPages {
public:
    // Moves these children of `pagesRoot` into frames, with all that is on them hidden but their backgrounds.
    void Adopt(Node& pagesRoot, const std::vector<Node*>& roots);
    PageTurnStyle style = PageTurnStyle::Slide;
    int curlSegments = 20;

    int Count() const { return static_cast<int>(pages.size()); }
    bool Has(int index) const { return index >= 0 && index < Count(); }
    Node* Viewport() const { return viewport.Get(); }
    float PageWidth() const;  // at least 1
    Node& Root(int index) const { return *pages[index].root; }

    // Every panel of the page has been revealed; from then on it shows whole at once.
    bool Completed(int index) const { return Has(index) && pages[index].completed; }
    void Complete(int index);
    void FinishFades();  // of the panels that show

    void LayoutPages(int current);  // flat and in place
    // The current page has moved by `offset` towards `target`, which need not exist.
    void DisplayTurn(int current, int target, float offset);

    static bool IsBackground(const Node& node);

private:
    struct Page {
        Ref<Node> root, frame;
        bool completed = false;
        std::vector<Ref<MangaPageCurlEffect>> curlEffects;  // these and the back come with the page's first curl
        Ref<MangaPageCurlBack> curlBack;
    };
    void Place(Page& page, bool shown, float x, const Curl& curl = {});
    void SetPageCurl(Page& page, const Curl& curl);

    std::vector<Page> pages;
    Ref<Node> viewport;
};

// A new rectangle that fills its parent.
Node& StretchFrame(std::string name, Node& parent);

}  // namespace MainGame
