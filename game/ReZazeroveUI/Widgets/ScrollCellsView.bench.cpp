/*
 * Times a vertical list of 10000 entries on a staged interface: first binding it, then scrolling
 * it a little further on each frame. It also reports the allocations per scrolled frame and how
 * many children the content holds at the end.
 */
#include "ReZazeroveUI/Widgets/ScrollCellsView.h"

#include "testing/Allocations.h"
#include "testing/Bench.h"
#include "uitesting/InterfaceStage.h"

namespace {
using namespace ReZazerove;

BENCH(cells) {
    InterfaceStage stage;
    stage.ShowText(R"(<ScrollCellsView name="list" dragDirection="垂直" ViewSize="1 8" spacing="0 24"><cellTemplate>
        <ScrollCellItem height="152"><Image style="card"><Label text="沈月华" textStyle="heading"/></Image></ScrollCellItem>
        </cellTemplate></ScrollCellsView>)");
    auto& list = stage["list"].As<ScrollCellsView>();
    std::vector<int> entries(10000);
    bench::Report("cells.bind_10000_us", bench::MicrosecondsPer(20, [&] { list.InitView(entries); }), "us");
    stage.Run(0.1);
    float line = 0;
    const auto scroll = [&] {
        // At 0.3 rows a frame another row comes in about every third frame, so the average mixes
        // frames that swap cells with frames that only move them.
        list.SetScrollIndex({0, line += 0.3f});
        stage.Frame();
    };
    bench::Report("cells.scroll_frame_us", bench::MicrosecondsPer(1000, scroll), "us");
    const auto before = AllocationCount();
    for (int frame = 0; frame < 1000; ++frame) scroll();
    bench::Report("cells.scroll_allocations", static_cast<double>(AllocationCount() - before) / 1000, "per frame");
    bench::Report("cells.made", static_cast<double>(list.Content()->Children().size()), "cells");
}

}  // namespace
