// Draws pictures and packs them into textures.
//
// Phones show the 1080-wide canvas at 1.1 to 1.5 pixels a unit. Pictures of the interface are drawn at 1.5, so they are
// only ever made smaller, which costs no sharpness; backgrounds are soft enough for 1.0 at half the memory. One size
// serves every phone.
//
// Textures are packed in blocks as phones' GPUs read them (engine/graphics/PackedPicture.h): of 6 x 6 pixels, and
// smaller ones where the eye would see that. Transparent edges are cut off. A border of two pixels repeats the edge, so
// that filtering never catches a neighbour and pieces that touch on a board show no seam.
#include "contentbuild/Textures.h"

#include <astcenc.h>
#include <fmt/format.h>
#include <zlib.h>

#define STB_RECT_PACK_IMPLEMENTATION
#define STBRP_STATIC
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-function"
#include <stb/stb_rect_pack.h>
#pragma GCC diagnostic pop

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <set>

namespace content {
namespace fs = std::filesystem;
namespace {

constexpr int PageSize = 2048;  // every phone with OpenGL ES 3 takes it
constexpr int Border = 2;
constexpr double InterfaceDensity = 1.5;
constexpr double LargestInAtlas = 700;  // canvas units

struct Sprite {
    std::vector<std::string> names;  // the bare name and the first colour show the same
    Picture picture;
    double density = 1;
    Image image;
    int left = 0, top = 0, right = 0, bottom = 0;  // what is left of the image after trimming
    int page = 0, x = 0, y = 0;

    int Width() const { return right - left; }
    int Height() const { return bottom - top; }
};

void Trim(Sprite& sprite) {
    const Image& image = sprite.image;
    sprite.right = image.width;
    sprite.bottom = image.height;
    if (!sprite.picture.slice.empty()) return;

    int left = image.width, top = image.height, right = 0, bottom = 0;
    for (int y = 0; y < image.height; ++y) {
        for (int x = 0; x < image.width; ++x) {
            if (image.pixels[size_t(y) * image.width + x] >> 24 == 0) continue;
            left = std::min(left, x), right = std::max(right, x + 1);
            top = std::min(top, y), bottom = std::max(bottom, y + 1);
        }
    }
    // One clear pixel stays around soft edges: their filtering needs it.
    sprite.left = std::max(0, std::min(left, right) - 1), sprite.top = std::max(0, std::min(top, bottom) - 1);
    sprite.right = std::min(image.width, right + 1), sprite.bottom = std::min(image.height, bottom + 1);
}

void Paste(const Sprite& sprite, Image& page) {
    for (int y = -Border; y < sprite.Height() + Border; ++y) {
        for (int x = -Border; x < sprite.Width() + Border; ++x) {
            const int toX = sprite.x + x, toY = sprite.y + y;
            if (toX < 0 || toY < 0 || toX >= page.width || toY >= page.height) continue;
            const int fromX = sprite.left + std::clamp(x, 0, sprite.Width() - 1);
            const int fromY = sprite.top + std::clamp(y, 0, sprite.Height() - 1);
            page.pixels[size_t(toY) * page.width + toX] =
                sprite.image.pixels[size_t(fromY) * sprite.image.width + fromX];
        }
    }
}

// Fills pages one after the other and returns their sizes.
std::vector<Image> Pack(std::vector<Sprite>& sprites) {
    std::vector<stbrp_rect> waiting;
    for (size_t i = 0; i < sprites.size(); ++i) {
        waiting.push_back({int(i), sprites[i].Width() + 2 * Border, sprites[i].Height() + 2 * Border, 0, 0, 0});
    }
    std::vector<Image> pages;
    while (!waiting.empty()) {
        std::vector<stbrp_node> nodes(PageSize);
        stbrp_context context;
        stbrp_init_target(&context, PageSize, PageSize, nodes.data(), PageSize);
        stbrp_pack_rects(&context, waiting.data(), int(waiting.size()));
        Image page;
        std::vector<stbrp_rect> left;
        for (const stbrp_rect& place : waiting) {
            if (!place.was_packed) {
                left.push_back(place);
                continue;
            }
            Sprite& sprite = sprites[place.id];
            sprite.page = int(pages.size()), sprite.x = place.x + Border, sprite.y = place.y + Border;
            page.width = std::max(page.width, (place.x + place.w + 3) / 4 * 4);
            page.height = std::max(page.height, (place.y + place.h + 3) / 4 * 4);
        }
        if (left.size() == waiting.size()) {
            throw std::runtime_error(fmt::format("\"{}\" is too large for an atlas", sprites[left[0].id].names[0]));
        }
        page.pixels.resize(size_t(page.width) * page.height);
        pages.push_back(std::move(page));
        waiting = std::move(left);
    }
    for (const Sprite& sprite : sprites) Paste(sprite, pages[sprite.page]);
    return pages;
}

// ---- Packing into blocks

// A page as textures keep theirs: bottom row first.
class Packer {
public:
    explicit Packer(const Image& image) : size{image.width, image.height} {
        for (int y = image.height; y-- > 0;)
            pixels.insert(pixels.end(), &image.pixels[size_t(y) * image.width],
                          &image.pixels[size_t(y + 1) * image.width]);
    }

    struct Packed {
        std::string header, blocks;
        std::string File() const { return header + Deflated(blocks); }
        // What it changes in another one, as PackedPicture::Over takes it.
        std::string ChangeOf(const Packed& first) const {
            std::string change = blocks;
            for (size_t i = 0; i < change.size(); ++i) change[i] = char(change[i] ^ first.blocks[i]);
            return header + Deflated(change);
        }
    };
    Packed Pack() {
        int side = LargestBlock;
        std::string blocks = BlocksOf(side);
        while (side > SmallestBlock && LargestFault() > VisibleFault) blocks = BlocksOf(--side);
        return {HeaderFor(side), std::move(blocks)};
    }

private:
    static constexpr int LargestBlock = 6, SmallestBlock = 4, Patch = 16;
    static constexpr double VisibleFault = 65;  // mean square of a patch: 30 dB

    std::string BlocksOf(int side) {
        astcenc_config config;
        // More effort would bring 51 decibels in place of 50, for twice the time and a larger package.
        astcenc_config_init(ASTCENC_PRF_LDR, side, side, 1, ASTCENC_PRE_MEDIUM, 0, &config);
        astcenc_context* made = nullptr;
        if (astcenc_context_alloc(&config, 1, &made) != ASTCENC_SUCCESS)
            throw std::runtime_error("the packer of textures does not start");
        const std::unique_ptr<astcenc_context, decltype(&astcenc_context_free)> context(made, astcenc_context_free);
        const size_t columns = (size.width + side - 1) / side, rows = (size.height + side - 1) / side;
        std::string blocks(columns * rows * 16, '\0');
        auto* bytes = reinterpret_cast<uint8_t*>(blocks.data());
        constexpr astcenc_swizzle BlueFirst{ASTCENC_SWZ_B, ASTCENC_SWZ_G, ASTCENC_SWZ_R, ASTCENC_SWZ_A};
        const auto picture = [this](void*& first) {
            return astcenc_image{unsigned(size.width), unsigned(size.height), 1, ASTCENC_TYPE_U8, &first};
        };
        void* from = pixels.data();
        astcenc_image source = picture(from);
        if (astcenc_compress_image(made, &source, &BlueFirst, bytes, blocks.size(), 0) != ASTCENC_SUCCESS)
            throw std::runtime_error("a texture cannot be packed");
        unpacked.resize(pixels.size());
        void* to = unpacked.data();
        astcenc_image result = picture(to);
        astcenc_decompress_image(made, bytes, blocks.size(), &result, &BlueFirst, 0);
        return blocks;
    }

    // Of all patches of the page the worst, as a mean square of its channels.
    double LargestFault() const {
        double largest = 0;
        for (int top = 0; top < size.height; top += Patch) {
            for (int left = 0; left < size.width; left += Patch) {
                int sum = 0;
                for (int y = top; y < std::min(top + Patch, size.height); ++y)
                    for (int x = left; x < std::min(left + Patch, size.width); ++x)
                        sum += Fault(size_t(y) * size.width + x);
                largest = std::max(largest, double(sum) / (4 * Patch * Patch));
            }
        }
        return largest;
    }
    int Fault(size_t place) const {
        int sum = 0;
        for (int shift = 0; shift < 32; shift += 8) {
            const int difference = int(pixels[place] >> shift & 255) - int(unpacked[place] >> shift & 255);
            sum += difference * difference;
        }
        return sum;
    }

    std::string HeaderFor(int side) const {
        std::string header{'\x13', '\xAB', '\xA1', '\x5C', char(side), char(side), 1};
        for (const int length : {size.width, size.height, 1})
            for (int shift = 0; shift < 24; shift += 8) header += char(length >> shift);
        return header;
    }
    static std::string Deflated(const std::string& bytes) {
        uLongf length = compressBound(bytes.size());
        std::string result(length, '\0');
        compress2(reinterpret_cast<Bytef*>(result.data()), &length, reinterpret_cast<const Bytef*>(bytes.data()),
                  bytes.size(), Z_BEST_COMPRESSION);
        result.resize(length);
        return result;
    }

    struct {
        int width, height;
    } size;
    std::vector<uint32_t> pixels, unpacked;
};

std::string Numbers(std::initializer_list<double> values) {
    return fmt::format("{}", fmt::join(values, " "));
}

// ---- Solid parts: whatever lies below one need not be drawn

struct Area {
    int left = 0, top = 0, right = 0, bottom = 0;
};

// Where each pixel of a side begins once the picture is as large as a window: the middle of a nine-slice is stretched.
std::vector<double> Stretched(int length, double density, double firstCorner, double lastCorner, bool sliced) {
    constexpr double Window = 600;
    const int from = int(firstCorner * density), to = std::max(from + 1, int(length - lastCorner * density));
    std::vector<double> begins{0};
    for (int at = 0; at < length; ++at)
        begins.push_back(begins.back() + (sliced && at >= from && at < to ? 1 + Window / (to - from) : 1));
    return begins;
}

// The largest rectangle without a pixel that lets anything through, row by row: over each pixel stands a column of
// solid ones, and the best rectangle that ends in this row is as high as the lowest column that it takes in.
Area LargestSolid(const Image& image, const std::vector<double>& x, const std::vector<double>& y) {
    Area best;
    double largest = 0;
    std::vector<int> tops(image.width + 1, 0);
    for (int row = 0; row < image.height; ++row) {
        std::vector<std::pair<int, int>> open;  // rising columns: where such a rectangle begins, and its top
        for (int column = 0; column <= image.width; ++column) {
            const bool isEnd = column == image.width;
            if (isEnd || image.pixels[size_t(row) * image.width + column] >> 24 < 255) tops[column] = row + 1;
            int left = column;
            while (!open.empty() && open.back().second <= tops[column]) {
                const auto [from, top] = open.back();
                const double size = (x[column] - x[from]) * (y[row + 1] - y[top]);
                if (size > largest) largest = size, best = {from, top, column, row + 1};
                left = from;
                open.pop_back();
            }
            open.push_back({left, tops[column]});
        }
    }
    return best;
}

std::optional<Area> SolidPart(const Sprite& sprite) {
    const Image& image = sprite.image;
    constexpr uint32_t Nearly = 250;  // drawings round their edges
    if (std::ranges::all_of(image.pixels, [](uint32_t pixel) { return pixel >> 24 >= Nearly; }))
        return Area{0, 0, image.width, image.height};

    const std::vector<double>& slice = sprite.picture.slice;
    const bool sliced = !slice.empty();
    const auto corner = [&](int side) { return sliced ? slice[side] : 0; };
    Area part = LargestSolid(image, Stretched(image.width, sprite.density, corner(0), corner(2), sliced),
                             Stretched(image.height, sprite.density, corner(1), corner(3), sliced));
    constexpr int Block = 6, Least = 64;  // a packed block may spread what shows through at an edge
    part = {part.left + Block, part.top + Block, part.right - Block, part.bottom - Block};
    const bool holdsMiddle = part.left <= corner(0) * sprite.density && part.top <= corner(1) * sprite.density &&
                             image.width - part.right <= corner(2) * sprite.density &&
                             image.height - part.bottom <= corner(3) * sprite.density;
    const bool isWorthIt = part.right - part.left >= Least && part.bottom - part.top >= Least;
    return (sliced ? holdsMiddle : isWorthIt) ? std::optional(part) : std::nullopt;
}

void Describe(const Sprite& sprite, const std::string& name, const std::string& texture, pugi::xml_node index) {
    const auto [width, height] = std::pair(double(sprite.image.width), double(sprite.image.height));
    // Canvas units a pixel; the drawing was stretched to whole pixels.
    const double across = sprite.picture.width / width, down = sprite.picture.height / height;
    pugi::xml_node node = index.append_child("sprite");
    node.append_attribute("name") = name.c_str();
    node.append_attribute("texture") = texture.c_str();
    node.append_attribute("at") =
        Numbers({double(sprite.x), double(sprite.y), double(sprite.Width()), double(sprite.Height())}).c_str();
    node.append_attribute("size") = Numbers({sprite.picture.width, sprite.picture.height}).c_str();
    if (sprite.Width() != width || sprite.Height() != height) {
        node.append_attribute("trim") = Numbers({sprite.left * across, sprite.top * down,
                                                 (width - sprite.right) * across, (height - sprite.bottom) * down})
                                            .c_str();
    }
    if (!sprite.picture.slice.empty()) {
        node.append_attribute("slice") = fmt::format("{}", fmt::join(sprite.picture.slice, " ")).c_str();
        node.append_attribute("bleed") = fmt::format("{}", fmt::join(sprite.picture.bleed, " ")).c_str();
    }
    if (sprite.picture.tintable) node.append_attribute("tint") = true;
    if (const auto solid = SolidPart(sprite))
        node.append_attribute("solid") = Numbers({solid->left * across, solid->top * down,
                                                  (width - solid->right) * across, (height - solid->bottom) * down})
                                             .c_str();
}

std::string Flat(std::string name) {
    std::replace(name.begin(), name.end(), '/', '-');
    return name;
}

void Paint(Sprite& sprite) {
    sprite.image = Draw(sprite.picture.svg, int(std::ceil(sprite.picture.width * sprite.density)),
                        int(std::ceil(sprite.picture.height * sprite.density)));
    Trim(sprite);
}

// Alone on its texture: no border to keep others away.
Image PageOf(const Sprite& sprite) {
    Image page{sprite.Width(), sprite.Height(), {}};
    page.pixels.resize(size_t(page.width) * page.height);
    Paste(sprite, page);
    return page;
}

pugi::xml_node DescribeTexture(const std::string& texture, const std::string& file, const Image& page,
                               pugi::xml_node index) {
    pugi::xml_node node = index.append_child("texture");
    node.append_attribute("name") = texture.c_str();
    node.append_attribute("file") = file.c_str();
    node.append_attribute("size") = Numbers({double(page.width), double(page.height)}).c_str();
    return node;
}

// A texture for each of one drawing's variants. Most differ in a small place, such as the face, so only the first is
// packaged whole.
void MakeVariants(std::vector<Sprite> sprites, const fs::path& package, pugi::xml_node index) {
    std::string firstFile;
    Packer::Packed first;
    for (Sprite& sprite : sprites) {
        Paint(sprite);
        const Image page = PageOf(sprite);
        const Packer::Packed packed = Packer(page).Pack();
        const std::string texture = Flat(sprite.names[0]), file = fmt::format("textures/{}.astc", texture);
        pugi::xml_node node = DescribeTexture(texture, file, page, index);
        const std::string whole = packed.File(),
                          change = packed.header == first.header ? packed.ChangeOf(first) : whole;
        if (change.size() < whole.size()) node.append_attribute("over") = firstFile.c_str();
        WriteFile(package / file, change.size() < whole.size() ? change : whole);
        if (firstFile.empty()) firstFile = file, first = packed;
        for (const std::string& called : sprite.names) Describe(sprite, called, texture, index);
    }
}

void MakeTextures(const std::string& name, std::vector<Sprite> sprites, const fs::path& package, pugi::xml_node index) {
    for (Sprite& sprite : sprites) Paint(sprite);
    std::vector<Image> pages;
    if (sprites.size() == 1)
        pages.push_back(PageOf(sprites[0]));
    else
        pages = Pack(sprites);
    for (size_t i = 0; i < pages.size(); ++i) {
        const std::string texture = pages.size() == 1 ? name : fmt::format("{}-{}", name, i + 1);
        const std::string file = fmt::format("textures/{}.astc", texture);
        WriteFile(package / file, Packer(pages[i]).Pack().File());
        DescribeTexture(texture, file, pages[i], index);
        for (const Sprite& sprite : sprites) {
            for (const std::string& called : sprite.names) {
                if (sprite.page == int(i)) Describe(sprite, called, texture, index);
            }
        }
    }
}

// Hands out the pictures of the art folder to textures, each picture once.
class TexturePlan {
public:
    TexturePlan(Studio& studio, const fs::path& art) : studio(studio) {
        for (const fs::path& file : FilesBelow(art))
            if (const fs::path kind = file.extension(); kind == ".png" || kind == ".jpg" || kind == ".jpeg")
                throw Mistake(file.string() + ":1: error: pictures are drawn as SVG; this one would not be seen");
            else if (kind == ".svg")
                left.insert(file.lexically_relative(art).replace_extension().generic_string());
    }

    // The first line that names a picture takes it.
    void Follow(const Document& list) {
        for (const pugi::xml_node line : list.Root().children()) {
            const std::string_view kind = line.name();
            const std::vector<std::string> files = Named(Words(list.Text(line, "pictures")));
            const double density = list.Number(line, "density", 1);
            if (kind == "figures") {
                for (const std::string& file : files) AddPieces(file, density);
            } else if (kind == "atlas") {
                Add(list.Text(line, "name"), Take(files, density));
            } else if (kind == "single") {
                for (const std::string& file : files) AddVariants(file, density);
            } else if (kind == "parts") {
                for (const std::string& file : files) left.erase(file);
            } else {
                list.Fail(line, fmt::format("<{}> is none of atlas, single, parts and figures", kind));
            }
        }
    }

    // What no line has named shares an atlas with the others of its folder; a large picture stays alone.
    void GroupRestByFolder() {
        std::map<std::string, std::vector<Sprite>> folders;
        for (const std::string& file : Named({"*"}))
            for (Sprite& sprite : Take({file}, InterfaceDensity)) {
                if (std::max(sprite.picture.width, sprite.picture.height) <= LargestInAtlas) {
                    folders[fs::path(file).parent_path().generic_string()].push_back(std::move(sprite));
                    continue;
                }
                sprite.density = 1;
                AddAlone(std::move(sprite));
            }
        for (auto& [folder, sprites] : folders) Add("folder-" + Flat(folder), std::move(sprites));
    }

    std::vector<Job> jobs;

private:
    std::vector<std::string> Named(const std::vector<std::string>& patterns) const {
        std::vector<std::string> files;
        for (const std::string& file : left)
            if (std::any_of(patterns.begin(), patterns.end(), [&](auto& pattern) { return Matches(pattern, file); }))
                files.push_back(file);
        return files;
    }

    std::vector<Sprite> Take(const std::vector<std::string>& files, double density) {
        std::vector<Sprite> sprites;
        for (const std::string& file : files) {
            left.erase(file);
            for (const auto& [name, drawn] : studio.Variants(file)) {
                Picture picture = studio.Compose(drawn);
                if (!sprites.empty() && sprites.back().picture.svg == picture.svg)
                    sprites.back().names.push_back(name);
                else
                    sprites.push_back({{name}, std::move(picture), density, {}});
            }
        }
        return sprites;
    }

    void AddPieces(const std::string& file, double density) {
        std::vector<Sprite> pieces;
        for (const std::string& name : studio.Pieces(file))
            pieces.push_back({{name}, studio.Compose(name), density, {}});
        Add(Flat(file) + "-pieces", std::move(pieces));
    }

    void AddVariants(const std::string& file, double density) {
        std::vector<Sprite> sprites = Take({file}, density);
        if (sprites.size() == 1) return AddAlone(std::move(sprites[0]));
        Job job = JobFor("variants " + Flat(file), sprites, "variants 2\n");
        job.make = [sprites = std::move(sprites)](const fs::path& package, pugi::xml_node index) {
            MakeVariants(sprites, package, index);
        };
        jobs.push_back(std::move(job));
    }

    void AddAlone(Sprite sprite) {
        const std::string name = Flat(sprite.names[0]);
        Add(name, {std::move(sprite)}, "backgrounds 2\n");
    }

    void Add(const std::string& name, std::vector<Sprite> sprites, const char* version = "textures 3\n") {
        if (sprites.empty()) return;
        Job job = JobFor("texture " + name, sprites, version);
        job.make = [name, sprites = std::move(sprites)](const fs::path& package, pugi::xml_node index) {
            MakeTextures(name, sprites, package, index);
        };
        jobs.push_back(std::move(job));
    }

    // A change of how textures are made needs another version.
    static Job JobFor(const std::string& name, const std::vector<Sprite>& sprites, const char* version) {
        Job job{name, version, {}, true};
        for (const Sprite& sprite : sprites) {
            job.source += fmt::format("{} {} {} {} {}\n{}\n", fmt::join(sprite.names, " "), sprite.density,
                                      sprite.picture.tintable, fmt::join(sprite.picture.slice, " "),
                                      fmt::join(sprite.picture.bleed, " "), sprite.picture.svg);
        }
        return job;
    }

    Studio& studio;
    std::set<std::string> left;
};

}  // namespace

std::vector<Job> TextureJobs(Studio& studio, const fs::path& art) {
    TexturePlan plan(studio, art);
    // A folder's own list has the first word.
    for (const fs::path& file : FilesBelow(art))
        if (file.filename() == "art.xml" && file != art / "art.xml") plan.Follow(Document(file));
    plan.Follow(Document(art / "art.xml"));
    plan.GroupRestByFolder();
    return std::move(plan.jobs);
}

}  // namespace content
