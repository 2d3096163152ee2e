#include <fmt/format.h>

#include "graphics/TestSurface.h"
#include "testing/Allocations.h"
#include "testing/Bench.h"

namespace {
using namespace engine;

// A busy screen: a thousand graphics of one to a hundred quads, every tenth with a texture of its own. The picture is
// tiny, so that the figures tell what preparing and sending costs, not what filling pixels does without a GPU.
struct BusyScreen : TestSurface {
    std::vector<DrawItem> items;
    DrawMesh mesh;

    BusyScreen() {
        const auto common = Texture::Solid({}), rare = Texture::Solid({});
        for (int at = 0; at < 1000; ++at) {
            DrawItem& item = items.emplace_back(pool);
            Fill(at % 10 ? 1 : 100);
            item.SetMesh(mesh);
            item.SetTexture(at % 10 ? common : rare);
        }
        Record();
    }
    void Fill(int quads) {
        mesh.Clear();
        for (int at = 0; at < quads; ++at) mesh.AddQuad({{at, 0}, {at + 1, 1}}, {{0, 0}, {1, 1}});
    }
    void Record() {
        list.Begin();
        for (const DrawItem& item : items) list.Draw(item);
        list.End();
    }
    void Draw() {
        renderer.BeginFrame(0);
        renderer.DrawOverlay(list);
        cost = renderer.EndFrame();
    }
    void Measure(std::string_view name, const std::function<void()>& change) {
        for (int warm = 0; warm < 3; ++warm) change(), Draw();
        const size_t before = AllocationCount();
        change();
        Draw();
        const size_t allocations = AllocationCount() - before;
        bench::Report(fmt::format("graphics.{}_us", name), bench::MicrosecondsPer(50, [&] { change(), Draw(); }), "us");
        bench::Report(fmt::format("graphics.{}_allocations", name), double(allocations), "count");
        bench::Report(fmt::format("graphics.{}_sent", name), double(cost.uploadedBytes), "bytes");
    }
};

BENCH(graphics) {
    BusyScreen screen;
    float shift = 0;
    screen.Measure("still", [] {});
    bench::Report("graphics.draw_calls", screen.cost.drawCalls, "count");
    screen.Measure("all_move", [&] {
        shift += 0.01f;
        for (DrawItem& item : screen.items) item.SetPlacement(TestSurface::At(shift, shift));
    });
    screen.Measure("one_text_changes", [&] {
        screen.Fill(100);
        screen.items[500].SetMesh(screen.mesh);
    });
    screen.Measure("new_order", [&] { screen.Record(); });
}

}  // namespace
