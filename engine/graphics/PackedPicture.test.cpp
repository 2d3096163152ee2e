/*
 * Tests packed pictures with files that are put together by hand. FileOf writes the header and the
 * blocks; the fixture draws such a file over a background and reads the frame back, so that what
 * the renderer shows from blocks can be compared with what Unpack gives. The tests without the
 * fixture need no window: they hand files to In and Over and look at the bytes, or at whether
 * there is a result.
 */
#include "graphics/PackedPicture.h"

#include <gtest/gtest.h>

#include "core/maths/Random.h"
#include "graphics/TestSurface.h"

namespace engine {
namespace {

// A file whose blocks are not compressed, as deflating allows.
std::string FileOf(int side, glm::ivec2 size, const std::string& blocks) {
    // The header takes 16 bytes: four that mark the kind, the block's sides with a depth of 1, and
    // three lengths of 24 bits each, lowest byte first.
    std::string file{'\x13', '\xAB', '\xA1', '\x5C', char(side), char(side), 1};
    for (const int length : {size.x, size.y, 1})
        for (int shift = 0; shift < 24; shift += 8) file += static_cast<char>(length >> shift);
    // A stored piece gives its length in 16 bits, so the blocks may take 65535 bytes at most. The
    // complement after it is the format's own check.
    const auto length = static_cast<uint16_t>(blocks.size()), inverse = static_cast<uint16_t>(~length);
    file += "\x78\x01\x01";
    for (const uint16_t number : {length, inverse})
        file += static_cast<char>(number), file += static_cast<char>(number >> 8);
    return file + blocks + std::string(4, '\0');
}

struct PackedPictureTest : testing::Test, protected TestSurface {
    PackedPictureTest() : TestSurface(true) {}
    Bitmap Shown(const std::shared_ptr<Texture>& texture, Color background) {
        DrawItem item = Square(64), back = Square(64, background);
        item.SetTexture(texture);
        list.Begin();
        list.Draw(back);
        list.Draw(item);
        list.End();
        return Frame([&] { renderer.DrawOverlay(list); });
    }
};

// Random bits make blocks of every kind, and broken ones.
TEST_F(PackedPictureTest, ABlockOfAnyKindIsUnpackedAsTheGpuReadsIt) {
    Random random(1);
    for (int round = 0; round < 60; ++round) {
        // Rounded up, since blocks at the edge may stick out: 64 pixels take 16 blocks of 4, 13 of
        // 5 or 11 of 6.
        const int side = 4 + round % 3, across = (64 + side - 1) / side;
        std::string blocks;
        for (int i = 0; i < across * across; ++i) {
            uint64_t halves[2] = {random.Next(), random.Next()};
            if (round % 4 == 0) halves[0] &= ~uint64_t(3 << 11);  // more of those with one part
            if ((halves[0] & 0x1FF) == 0x1FC) ++halves[0];        // one colour: drivers disagree about the broken ones
            blocks.append(reinterpret_cast<const char*>(halves), sizeof halves);
        }
        const std::string file = FileOf(side, {64, 64}, blocks);
        // Undecoded leaves the blocks for the GPU, while FromFile unpacks them at once.
        const auto packed = Texture::Undecoded(file, {64, 64}), plain = Texture::FromFile("plain", file);
        // On black only the colours count; on white a wrong alpha shows as well, since it lets
        // through more or less of the background.
        for (const Color background : {Color(0, 0, 0), Color(255, 255, 255)}) {
            const Bitmap one = Shown(packed, background), other = Shown(plain, background);
            int worst = 0;
            for (size_t i = 0; i < one.pixels.size(); ++i)
                worst = std::max(worst, std::abs(one.pixels[i] - other.pixels[i]));
            EXPECT_LE(worst, 2) << "blocks of " << side << ", round " << round;
        }
    }
}

TEST_F(PackedPictureTest, TakesWritesAndSurvivesTheLossOfTheContext) {
    // A block of the one-colour kind, as its low nine bits are 0x1FC. Its last eight bytes are
    // red, green, blue and alpha with 16 bits each.
    const std::string red = {'\xFC', '\xFD', '\xFF', '\xFF', '\xFF', '\xFF', '\xFF', '\xFF',
                             '\xFF', '\xFF', '\0',   '\0',   '\0',   '\0',   '\xFF', '\xFF'};
    const auto texture = Texture::Undecoded(FileOf(4, {4, 4}, red), {4, 4});
    const auto colors = [&] { return Colors(Shown(texture, Green), {{8, 8}, {56, 56}}); };
    EXPECT_EQ(colors(), "rr");
    EXPECT_EQ(texture->Read().At(0, 0), Red);
    window.RecreateContext();
    EXPECT_EQ(colors(), "rr");
    // The rest of the block has to stay red, so the write must unpack it first.
    texture->Write({2, 0}, Bitmap({2, 2}, Blue));  // upper right
    EXPECT_EQ(colors(), "rb");
}

TEST(PackedPicture, OneOfManyIsPutTogetherFromTheFirstAndItsChanges) {
    constexpr glm::ivec2 Size{6 * 80, 6 * 60};  // more than one piece of a deflated file holds
    Random random(7);
    std::string first, change, wanted;
    for (int i = 0; i < 80 * 60 * 16; ++i) {
        first += static_cast<char>(random.Next());
        change += static_cast<char>(i % 100 == 0 ? random.Next() : 0);
        wanted += static_cast<char>(first.back() ^ change.back());
    }
    const auto file = [](glm::ivec2 size, const std::string& blocks) {
        // The first file is made by hand from small pieces, since FileOf knows only one.
        std::string made = FileOf(6, size, "").substr(0, PackedPicture::HeaderSize) + "\x78\x01";
        for (size_t from = 0; from < blocks.size(); from += 32000) {
            const std::string piece = blocks.substr(from, 32000);
            // 76800 bytes make pieces of 32000, 32000 and 12800; only the last is marked as final.
            made += static_cast<char>(from + 32000 >= blocks.size());
            for (const size_t number : {piece.size(), ~piece.size()})
                made += static_cast<char>(number), made += static_cast<char>(number >> 8);
            made += piece;
        }
        return made + std::string(4, '\0');
    };
    const auto together = PackedPicture::In(PackedPicture::Over(file(Size, first), file(Size, change)));
    ASSERT_TRUE(together);
    EXPECT_EQ(std::string(reinterpret_cast<const char*>(&together->blocks[0]), wanted.size()), wanted);
    EXPECT_EQ(PackedPicture::Over(file(Size, first), file({6, 6}, std::string(16, 'x'))), "");
    EXPECT_EQ(PackedPicture::Over("", file(Size, change)), "");
}

TEST(PackedPicture, ABrokenFileIsNone) {
    const std::string file = FileOf(6, {12, 6}, std::string(32, 'x'));
    EXPECT_TRUE(PackedPicture::In(file));
    // In turn: cut within the header; 17 of the 32 bytes of blocks left; 13 pixels across, which
    // need three blocks where there are two; no block side; no width.
    for (const std::string& broken : {file.substr(0, 10), file.substr(0, 40), FileOf(6, {13, 6}, std::string(32, 'x')),
                                      FileOf(0, {12, 6}, std::string(32, 'x')), FileOf(6, {0, 6}, "")})
        EXPECT_FALSE(PackedPicture::In(broken));
}

}  // namespace
}  // namespace engine
