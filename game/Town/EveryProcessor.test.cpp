// One seed gives one board, and one number one text, on every processor: levels are proved once and remade from their
// seeds on each phone. These sums were taken on x86-64; run this on another processor, and it says what differs there.
// A sum that changes here means that boards of stored seeds have changed, too.
#include <gtest/gtest.h>

#include "FindNiuniu/Rules/CowGenerator.h"
#include "Golf/Rules/Landscape.h"
#include "MatchArrow/Rules/Generator.h"
#include "MoveCars/Rules/Levels.h"
#include "WaterSort/Rules/Generator.h"
#include "core/formats/Format.h"
#include "core/maths/Maths.h"
#include "physics/Physics.h"
#include "terrain/Terrain.h"
#include "testing/Stage.h"

namespace Town {
namespace {
using namespace engine;

// A running 64-bit FNV-1a hash over the bytes of all that is added. Order counts, so the same
// items in another order give another sum.
class Sum {
public:
    // Numbers go in by their bytes in memory, not rounded, so a difference in the last bit of a
    // double already changes the sum. The width of the type counts too: an int32_t 1 adds four
    // bytes, an int64_t 1 adds eight.
    template <class Number>
        requires std::is_arithmetic_v<Number> || std::is_enum_v<Number>
    void Add(Number number) {
        Add(std::string_view(reinterpret_cast<const char*>(&number), sizeof number));
    }
    void Add(glm::ivec2 cell) { Add(cell.x), Add(cell.y); }
    void Add(glm::vec3 point) { Add(point.x), Add(point.y), Add(point.z); }
    void Add(std::string_view bytes) {
        // The cast matters: char is signed on some processors and unsigned on others, and without
        // it a byte above 0x7F would be widened with its sign on the former and give another sum
        // there.
        for (const char byte : bytes) value = (value ^ static_cast<uint8_t>(byte)) * 0x100000001B3;
    }
    // Only the items are added, not how many there are: {1} and {2, 3} give the same sum as {1, 2}
    // and {3}.
    template <class Item>
    void Add(const std::vector<Item>& items) {
        for (const Item& item : items) Add(item);
    }
    uint64_t value = 0xCBF29CE484222325;
};

void AddMaths(Sum& sum) {
    Random random(1);
    for (int i = 0; i < 20000; ++i) {
        // The first draw goes to x and the second to y, as declarators are evaluated from left to
        // right.
        const double x = (random.Real() - 0.5) * 200, y = random.Real() * 3;
        for (const double value : {Maths::Exp(x), Maths::Log(y), Maths::Sin(x), Maths::Cos(x), Maths::Atan2(x, y)})
            sum.Add(value);
        sum.Add(Maths::Noise(x, y));
        sum.Add(Maths::HsvToRgb({y / 3, 0.7f, 0.9f}));
    }
}

void AddTexts(Sum& sum) {
    Random random(2);
    for (int i = 0; i < 5000; ++i) {
        const double value = (random.Real() - 0.5) * Maths::Exp(random.Range(-40, 40));
        // The float form is a case of its own: the shortest text that gives back a float mostly
        // has fewer digits than that of the double it came from.
        for (const std::string& text : {Shortest(value), Shortest(static_cast<float>(value)), General(value, 9),
                                        FormatNumber(value, "0.##"), FormatNumber(value, "N1")}) {
            sum.Add(text);
            // Reading is summed as well as writing. A text that cannot be read back counts as 0
            // rather than ending the run.
            sum.Add(ParseDouble(text).value_or(0));
        }
    }
}

void AddArrows(Sum& sum) {
    for (const int32_t seed : {1, 2, 20260528}) {
        const auto made = MatchArrow::ArrowBoardGenerator::Generate({.width = 24, .height = 30, .seed = seed});
        // Lines are taken in the order in which the board holds them, so the same picture with its
        // lines stored in another order also counts as a change.
        for (const auto& line : made.board.Lines())
            for (const auto& cell : line.cells) sum.Add(cell.x), sum.Add(cell.y);
        sum.Add(made.report.SolveOrder);
    }
}

void AddDrinks(Sum& sum) {
    // All fifty boards run into one sum, so a mismatch tells that some board differs, but not
    // which seed made it.
    for (int32_t seed = 1; seed <= 50; ++seed)
        sum.Add(WaterSort::WaterSortBoardGenerator::Generate(
                    {.totalBottleCount = 10, .filledBottleCount = 8, .emptyBottleCount = 2, .drinkTypeCount = 8}, seed)
                    .board.GetStateKey());
}

void AddCars(Sum& sum) {
    MoveCars::BoardPreset preset;
    preset.Resize(12, 10);
    for (uint64_t seed = 1; seed <= 50; ++seed) {
        // Each seed starts its own generator, so the draws for one lot do not shift those for the
        // next.
        Random random(seed);
        const MoveCars::Lot lot = MoveCars::PackCars(preset, {}, random);
        for (int car = 0; car < lot.Total(); ++car)
            sum.Add(lot[car].gridPos), sum.Add(lot[car].direction), sum.Add(lot[car].length);
    }
}

void AddCows(Sum& sum) {
    // One generator serves all four sizes, so a difference at size 5 can carry on into the larger
    // ones.
    Random random(3);
    for (int size = 5; size <= 8; ++size) {
        const auto puzzle = FindNiuniu::CowGenerator::TryGenerate(size, random, 2000);
        // A size for which no puzzle comes out adds nothing to the sum.
        if (!puzzle) continue;
        sum.Add(puzzle->field.RegionOf);
        sum.Add(puzzle->cows);
        sum.Add(puzzle->rating.irregularity);
    }
}

void AddLand(Sum& sum) {
    const Golf::IslandPlan plan = [] {
        Golf::IslandPlan island;
        island.fairways = {{{{60, 80, 20}, {150, 160, 25}, {230, 200, 18}}}};
        island.hills = {{{{100, 120, 12}}}};
        island.bunkers = {{{{140, 170, 6}}}};
        island.trees = 40;
        return island;
    }();
    const Golf::Landscape made(plan, {0.3f, 0.2f});
    // The factors scatter the points over a square of 300 by 300: step 10 looks at (70, 110). They
    // repeat after 300 steps.
    for (int step = 0; step < 2000; ++step)
        sum.Add(made.land->HeightAt({static_cast<float>(step * 37 % 300), static_cast<float>(step * 11 % 300)}));
    for (const auto& tree : made.trees) sum.Add(tree.foot), sum.Add(tree.scale);
    sum.Add(std::string_view(reinterpret_cast<const char*>(made.marks.pixels.data()), made.marks.pixels.size()));
}

// The physics library comes compiled: only this shows whether its build fuses multiplications and additions.
void AddBounces(Sum& sum) {
    Stage stage;
    // The ground is nearly flat: sine times cosine stays within -1 and 1, so heights lie between
    // 0.08 and 0.12.
    Samples<float> heights({101, 101});
    for (int row = 0; row <= 100; ++row)
        for (int column = 0; column <= 100; ++column)
            heights.At(column, row) =
                0.1f + 0.02f * static_cast<float>(Maths::Sin(column * 0.3) * Maths::Cos(row * 0.2));
    Node& land = stage.Scene().AddChild("land");
    land.Add<Terrain>().Show(std::make_shared<TerrainData>(glm::vec3(100), heights, std::vector<std::string>{"grass"},
                                                           Samples<float>({2, 2}, 1, 1)),
                             nullptr);
    auto& ground = land.Add<TerrainCollider>();
    ground.bounce = 0.6f, ground.rollingResistance = 0.1f;
    stage.Scene().AddChild("simulation").Add<Simulation>();
    auto& ball = stage.Scene().AddChild("ball").Add<Rigidbody>();
    // The same ball is thrown three times, with place and velocity set anew: speed 3 gives (3, -3,
    // 1).
    for (const float speed : {3.0f, 11.0f, 25.0f}) {
        ball.Teleport({30.3f, 20, 40.7f});
        ball.SetVelocity({speed, -speed, speed / 3});
        // Column 3 of the matrix is the ball's place in the world. Adding it after each frame
        // catches paths that part on the way, even if they end at the same spot.
        for (int frame = 0; frame < 300; ++frame) stage.Frame(), sum.Add(glm::vec3(ball.node.ToWorld()[3]));
    }
}

TEST(EveryProcessor, MakesTheSameOfTheSameSeeds) {
    const LogSink quiet([](Severity, std::string_view) {}, LogSink::Output::Replaced);
    // Each stored sum belongs to exactly the seeds, counts and order of Add calls in its function.
    // Whoever changes one of these has to take that sum anew.
    const struct {
        const char* what;
        void (*add)(Sum&);
        uint64_t stored;
    } cases[] = {
        {"maths", AddMaths, 8537894115113864068u},   {"texts", AddTexts, 7563601250619253326u},
        {"arrows", AddArrows, 5653068401790994239u}, {"drinks", AddDrinks, 13058868286653593621u},
        {"cars", AddCars, 16252590529443987126u},    {"cows", AddCows, 12033550021492987511u},
        {"land", AddLand, 15239650800282585456u},    {"bounces", AddBounces, 5784592157920980210u},
    };
    for (const auto& [what, add, stored] : cases) {
        // A fresh sum for each case, and EXPECT rather than ASSERT, so one mismatch neither spoils
        // nor hides the others, and all that differ are named in one run.
        Sum sum;
        add(sum);
        EXPECT_EQ(sum.value, stored) << what;
    }
}

}  // namespace
}  // namespace Town
