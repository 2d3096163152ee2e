/*
 * Draws textures on a small surface and checks the colours at a few points, a letter for each.
 * Quarters does it for a whole texture, and FourColours gives a picture whose quarters all differ,
 * so that one which is upside down or mirrored gives other letters. Tests with a worker wait until
 * the pool is idle before they look at his result, or hold the only worker back to catch a texture
 * that isn't decoded yet.
 */
#include "graphics/Texture.h"

#include <gtest/gtest.h>
#include <webp/encode.h>

#include "core/Log.h"
#include "core/WorkerPool.h"
#include "graphics/TestSurface.h"

namespace engine {
namespace {

class TextureTest : public testing::Test, protected TestSurface {
protected:
    // The four quarters of the texture, drawn over the whole surface: lower left, lower right, upper left, upper right.
    std::string Quarters(const std::shared_ptr<Texture>& texture) {
        item.SetTexture(texture);
        list.Begin();
        list.Draw(item);
        list.End();
        return Colors(Frame(), {{8, 8}, {56, 8}, {8, 56}, {56, 56}});
    }
    static Bitmap FourColours() {
        Bitmap bitmap({4, 4}, Red);  // upper left
        // Red and green above blue and white, which Quarters reads as "bwrg".
        for (int y = 0; y < 4; ++y)
            for (int x = 0; x < 4; ++x)
                if (x > 1 || y > 1) bitmap.Set(x, y, x > 1 ? y > 1 ? White : Green : Blue);
        return bitmap;
    }
    static std::string WebP(const Bitmap& bitmap) {
        uint8_t* bytes = nullptr;
        // Lossless, so that what is read back can be compared byte for byte.
        const size_t size =
            WebPEncodeLosslessRGBA(bitmap.pixels.data(), bitmap.size.x, bitmap.size.y, bitmap.size.x * 4, &bytes);
        std::string file(reinterpret_cast<char*>(bytes), size);
        WebPFree(bytes);
        return file;
    }
    DrawItem item = Square(64);
    const Texture::Options Nearest{.filter = Texture::Filter::Nearest};
};

TEST_F(TextureTest, StandsUprightFromEverySource) {
    const Bitmap bitmap = FourColours();
    EXPECT_EQ(Quarters(Texture::FromBitmap(bitmap, Nearest)), "bwrg");
    EXPECT_EQ(Quarters(Texture::FromFile("png", EncodePng(bitmap), Nearest)), "bwrg");
    EXPECT_EQ(Quarters(Texture::FromFile("webp", WebP(bitmap), Nearest)), "bwrg");

    EXPECT_EQ(Texture::FromBitmap(bitmap, Nearest)->Read().pixels, bitmap.pixels);
    EXPECT_EQ(Texture::FromFile("webp", WebP(bitmap), Nearest)->Read().pixels, bitmap.pixels);
    const Bitmap sheer({1, 1}, Color{200, 100, 0, 128});
    EXPECT_NEAR(Texture::FromBitmap(sheer)->Read().At(0, 0).red, 200, 1);

    const auto target = std::make_shared<RenderTexture>(glm::ivec2(64, 64), Nearest);  // takes what was drawn last
    Frame([&] {
        renderer.SetTarget(target.get());
        renderer.DrawOverlay(list);
    });
    EXPECT_EQ(Quarters(target), "bwrg");
}

TEST_F(TextureTest, TakesWritesToPartsBeforeAndAfterItIsShown) {
    const Bitmap bitmap = FourColours();
    for (const auto& texture :
         {Texture::FromBitmap(bitmap, Nearest), Texture::FromFile("png", EncodePng(bitmap), Nearest)})
        for (const bool shown : {false, true}) {
            if (shown) Quarters(texture);
            // Red goes in before the texture has been drawn, blue after, so the second write must
            // also reach a texture that is already on the GPU.
            texture->Write({2, 0}, Bitmap({2, 2}, shown ? Blue : Red));  // upper right
            EXPECT_EQ(Quarters(texture), shown ? "bwrb" : "bwrr");
        }
    const auto texture = Texture::FromBitmap(bitmap);
    EXPECT_THROW(texture->Write({3, 0}, Bitmap({2, 2}, Red)), std::out_of_range);
    EXPECT_THROW(texture->Write({0, -1}, Bitmap({2, 2}, Red)), std::out_of_range);
}

TEST_F(TextureTest, AppearsWhenAWorkerHasDecodedIt) {
    WorkerPool workers(1);
    std::atomic<bool> mayBegin = false;
    // Keeps the only worker busy, so that neither of the two textures is decoded by him until
    // mayBegin is set.
    workers.Run([&] { mayBegin.wait(false); });
    const auto file = [] { return WebP(Bitmap({4, 4}, Green)); };
    const auto shown = Texture::DecodedBy(workers, "shown", file, {4, 4});
    const auto written = Texture::DecodedBy(workers, "written", file, {4, 4});
    // Write doesn't wait for him: it reads and decodes the file on this thread, then puts blue
    // over it.
    written->Write({0, 0}, Bitmap({4, 4}, Blue));
    EXPECT_EQ(Quarters(written), "bbbb");
    EXPECT_EQ(Quarters(shown), "....");
    EXPECT_TRUE(renderer.WouldDiffer(list, false)) << "a screen at rest must be drawn again for it";

    mayBegin = true;
    mayBegin.notify_one();
    while (workers.Busy()) std::this_thread::yield();
    EXPECT_EQ(Quarters(shown), "gggg");
    EXPECT_EQ(Quarters(written), "bbbb") << "the worker's result comes too late for it";
}

TEST_F(TextureTest, LeavesTheGpuWhenItIsGoneAndComesBackByAWorker) {
    WorkerPool workers(1);
    // Noise, so that the file is worth keeping; each takes a third of the room for those that are gone.
    const std::string file = WebP(Bitmap({2304, 2304}, Green));
    const auto open = [&] { return Texture::DecodedBy(workers, "page", [&] { return file; }, {2304, 2304}); };
    // Whether showing it took an upload. The pixels of one page are 2304 x 2304 x 4 bytes, about
    // 21 MB, so they go far beyond the limit here.
    const auto uploads = [&](const std::shared_ptr<Texture>& texture) {
        while (workers.Busy()) std::this_thread::yield();
        EXPECT_EQ(Quarters(texture), "gggg");
        return cost.uploadedBytes > 1'000'000;
    };
    const auto first = open(), second = open(), third = open(), fourth = open(), fifth = open();
    for (const auto& texture : {first, second, third, fourth, fifth}) EXPECT_TRUE(uploads(texture));
    EXPECT_FALSE(uploads(fourth)) << "the last ones stay";
    // Drawing it asks for it again: this frame shows nothing, and the next check waits for the
    // worker.
    EXPECT_EQ(Quarters(first), "....") << "the first has left, and is decoded again";
    EXPECT_TRUE(uploads(first));

    // What lies hidden below a page is still there.
    DrawItem town = Square(64), page = Square(64, Blue);
    town.SetTexture(second);
    page.SetSolid(Rect::Around({0, 0}, {64, 64}));
    list.SetScreen({64, 64});
    list.Begin();
    list.Draw(town);
    list.Draw(page);
    list.End();
    Frame();
    // The town's texture may have left by now, too, so frames are drawn until the worker has
    // brought it back.
    page.SetAlpha(0);
    while (Colors(Frame(), {{32, 32}}) != "g") std::this_thread::yield();
    page.SetAlpha(1);
    DrawItem window = Square(8);
    list.Begin();
    list.Draw(town);
    list.Draw(page);
    list.Draw(window);
    list.End();
    // Five other textures are drawn while the page covers the town, enough to push out what counts
    // as gone. The town is in the list all the time, so its texture has to stay.
    for (const auto& texture : {third, fourth, fifth, open(), open()}) {
        window.SetTexture(texture);
        while (workers.Busy()) std::this_thread::yield();
        Frame();
    }
    page.SetAlpha(0);
    window.SetAlpha(0);
    // A single frame, without a loop as above: had the texture left, it would be missing here.
    EXPECT_EQ(Colors(Frame(), {{32, 32}}), "g");
}

TEST_F(TextureTest, ShowsAStandInForABrokenPicture) {
    const std::string png = EncodePng(FourColours());
    const std::string webp = WebP(FourColours());
    LogCapture log;
    // Nothing at all, no picture, and files cut in the middle, after 20 bytes and just before the
    // end.
    for (const std::string& file : {std::string(), std::string("nonsense"), png.substr(0, png.size() / 2),
                                    webp.substr(0, 20), webp.substr(0, webp.size() - 8)}) {
        log.Clear();
        const auto texture = Texture::FromFile("people/yian", file);
        EXPECT_TRUE(texture->IsStandIn());
        EXPECT_EQ(log.Count(Severity::Error, "people/yian"), 1u);
        EXPECT_NE(Quarters(texture), "....");
    }
}

TEST_F(TextureTest, ShowsAStandInForAPictureThatItsWorkerCannotGet) {
    WorkerPool workers(1);
    LogCapture log;
    const auto read = []() -> std::string { throw std::runtime_error("the disk is gone"); };
    const auto texture = Texture::DecodedBy(workers, "people/yian", read, {4, 4});
    while (workers.Busy()) std::this_thread::yield();
    EXPECT_FALSE(texture->IsOnItsWay());
    // Drawing comes before IsStandIn: the flag sits in the worker's result until HoldPixels takes
    // it over.
    EXPECT_NE(Quarters(texture), "....");
    EXPECT_TRUE(texture->IsStandIn());
    EXPECT_EQ(log.Count(Severity::Error, "people/yian"), 1u);
    EXPECT_EQ(log.Count(Severity::Error, "the disk is gone"), 1u);
}

TEST_F(TextureTest, DrawsIntoATextureThatIsShownInTheSameFrame) {
    RenderTexture* target = new RenderTexture({16, 16});
    const std::shared_ptr<Texture> shown(target);
    DrawList inner(pool);
    // The mask covers the target from y = 8 upwards, so red shows in the upper half and the
    // cleared blue in the lower.
    DrawItem small = Square(16, Red, At(8, 8)), half = Square(16, Green, At(8, 16)), screen = Square(64);
    screen.SetTexture(shown);
    inner.Begin();
    inner.PushMask(half);  // needs its own stencil
    inner.Draw(small);
    inner.PopMask();
    inner.End();
    list.Begin();
    list.Draw(screen);
    list.End();
    const auto frame = [&] {
        return Colors(Frame([&] {
                          renderer.SetTarget(target);
                          renderer.Clear(Blue);
                          renderer.DrawOverlay(inner);
                          renderer.SetTarget(nullptr);
                          renderer.DrawOverlay(list);
                      }),
                      {{32, 16}, {32, 48}});
    };
    EXPECT_EQ(frame(), "br");
    // List units are the target's pixels, so red now reaches only to 16 from the lower left
    // corner. Both points are looked at one to one and fall on blue.
    target->Resize({64, 64});
    EXPECT_EQ(frame(), "bb") << "the same object has four times the width now";
}

TEST_F(TextureTest, SurvivesTheLossOfTheContext) {
    const Bitmap bitmap = FourColours();
    const auto written = Texture::FromBitmap(bitmap, Nearest);
    // A write leaves no file to go back to, so this one must return from its pixels alone.
    written->Write({0, 0}, Bitmap({2, 2}, Blue));
    const auto file = Texture::FromFile("png", EncodePng(bitmap), Nearest);
    const auto target = std::make_shared<RenderTexture>(glm::ivec2(16, 16));
    DrawItem left = Square(32, White, At(16, 32)), right = Square(32, White, At(48, 32)),
             top = Square(8, White, At(32, 60));
    DrawItem unseen = Square(60);
    left.SetTexture(written);
    right.SetTexture(file);
    top.SetTexture(target);
    list.Begin();
    for (const DrawItem* item : {&left, &right, &top}) list.Draw(*item);
    list.End();
    // The target is filled again in each frame, as its contents don't outlive the context.
    const auto frame = [&] {
        return Frame([&] {
            renderer.SetTarget(target.get());
            renderer.Clear(Green);
            renderer.SetTarget(nullptr);
            renderer.DrawOverlay(list);
        });
    };
    const Bitmap before = frame();
    EXPECT_EQ(Colors(before, {{8, 40}, {40, 40}, {56, 40}, {32, 60}}), "brgg");

    window.RecreateContext();
    {
        // An item made before the loss is destroyed after it, which must not disturb what is drawn
        // next.
        auto goneMeanwhile = std::move(unseen);
    }
    EXPECT_EQ(frame().pixels, before.pixels);
    // The frame before has uploaded everything again; this one must find it all there.
    frame();
    EXPECT_EQ(cost.uploads, 0u);
}

}  // namespace
}  // namespace engine
