/*
 * Lays out a comic's pages for rest and for any moment of a turn. Adopt runs once at the start and
 * wraps each page in a frame inside a clipping viewport; afterwards the frames are what moves,
 * while the authored roots stay put within them. LayoutPages and DisplayTurn both go through
 * Place, which sets the curl, visibility and position of a page together. Nothing here keeps time,
 * so the caller must supply each offset.
 */
#include "MainGame/Comic/MangaPages.h"

#include <algorithm>

#include "MainGame/Comic/MangaPageCurl.h"
#include "MainGame/Comic/UIFadeInOut.h"
#include "core/World.h"
#include "core/formats/Unicode.h"
#include "ui/Canvas.h"

namespace MainGame {
namespace {

// Switches off each node itself, not just the top one, so that panels can later be revealed one by
// one.
void HideSubtree(Node& node) {
    node.SetActive(false);
    for (Node* child : node.Children()) HideSubtree(*child);
}

void ShowWithoutFade(Node& node) {
    if (auto* fade = node.Get<UIFadeInOut>()) fade->ShowImmediately();
}

void ShowStaticSubtree(Node& node) {
    ShowWithoutFade(node);
    node.SetActive(true);
    for (Node* child : node.Children()) ShowStaticSubtree(*child);
}

void FinishRevealed(Node& node) {
    // Stops at hidden panels, whose fade is still to come when they are revealed.
    if (!node.Active()) return;
    ShowWithoutFade(node);
    for (Node* child : node.Children()) FinishRevealed(*child);
}

}  // namespace

Node& StretchFrame(std::string name, Node& parent) {
    Node& frame = parent.AddChild(std::move(name), Node::Shape::Rectangle);
    frame.Stretch();
    return frame;
}

bool MangaPages::IsBackground(const Node& node) {
    return EqualsIgnoreCase(node.Name(), "bg");
}

void MangaPages::Adopt(Node& pagesRoot, const std::vector<Node*>& roots) {
    if (roots.empty()) return;
    viewport = &StretchFrame("MangaViewport", pagesRoot);
    // The viewport takes the first page's place among its siblings, so it must be read before that
    // page moves away.
    viewport->SetPlace(roots[0]->Place());
    viewport->Add<ClipMask>();
    const Node* sharedBackground = pagesRoot.Find("bg");
    for (Node* root : roots) {
        HideSubtree(*root);
        Node& frame = StretchFrame("Page_" + root->Name(), *viewport);
        frame.SetActive(false);
        root->SetParent(frame);
        // Each page needs its own background, because it moves or curls together with its page.
        if (sharedBackground && !root->Find("bg")) {
            Node& copy = Copy(*sharedBackground, *root);
            copy.SetName("bg");
            copy.SetPlace(0);
        }
        ShowWithoutFade(*root);
        for (Node* child : root->Children())
            if (IsBackground(*child)) ShowStaticSubtree(*child);
        pages.push_back({.root = root, .frame = &frame});
    }
}

float MangaPages::PageWidth() const {
    return viewport ? std::max(viewport->Size().x, 1.0f) : 1;
}

void MangaPages::Complete(int index) {
    pages[index].completed = true;
    Root(index).EachInSubtree<UIFadeInOut>([](UIFadeInOut& fade) { fade.ShowImmediately(); });
}

void MangaPages::FinishFades() {
    for (const Page& page : pages)
        if (page.frame && page.frame->Active()) FinishRevealed(*page.root);
}

void MangaPages::LayoutPages(int current) {
    for (int i = 0; i < Count(); ++i) Place(pages[i], i == current, 0);
}

void MangaPages::DisplayTurn(int current, int target, float offset) {
    // With no page to turn to, even the curl style merely shifts the page by the offset.
    const bool valid = Has(target) && target != current, curls = valid && style == PageTurnStyle::Curl;
    const int direction = target > current ? 1 : -1;
    const float width = PageWidth();
    for (int i = 0; i < Count(); ++i)
        if (i != current)
            Place(pages[i], valid && i == target, curls ? 0 : offset + width * static_cast<float>(direction));
    Page& page = pages[current];
    if (!curls) return Place(page, true, offset);
    // The curling page has to be drawn over its neighbour, so its frame goes last, unless it is
    // there already.
    if (page.frame != viewport->Children().back()) page.frame->SetPlace(-1);
    Place(page, true, 0, {std::min(std::abs(offset) / width, 1.0f), direction, curlSegments});
}

void MangaPages::Place(Page& page, bool shown, float x, const Curl& curl) {
    // Comes before the early return, so that a page being hidden is made flat as well.
    SetPageCurl(page, curl);
    page.frame->SetActive(shown);
    if (!shown) return;
    page.root->SetActive(true);
    page.frame->SetAnchoredPosition({x, 0});
}

void MangaPages::SetPageCurl(Page& page, const Curl& curl) {
    if (!page.curlBack) {
        // A page that has never curled is flat already and needs no effects to say so.
        if (curl.progress <= 0) return;
        page.root->EachInSubtree<Graphic>(
            [&](Graphic& graphic) { page.curlEffects.emplace_back(&graphic.node.GetOrAdd<MangaPageCurlEffect>()); });
        page.curlBack = &StretchFrame("CurlBack", *page.frame).Add<MangaPageCurlBack>();
    }
    for (const auto& effect : page.curlEffects)
        if (effect) effect->SetCurl(*viewport, curl);
    page.curlBack->SetCurl(curl);
}

}  // namespace MainGame
