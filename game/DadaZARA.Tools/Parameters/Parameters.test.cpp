/*
 * Checks both parameter tables against the rules that callers rely on. The first two tests build a
 * stage with a host and a world, turn values through the rows, and read the results back through
 * the same rows. The last test needs no stage, because the content table is plain data.
 */
#include "DadaZARA.Scene/TestScene.h"
#include "DadaZARA.Tools/Parameters/RopeContentParameterCatalog.h"
#include "DadaZARA.Tools/Parameters/RopeParamCatalog.h"
#include "core/formats/Format.h"

namespace DadaZARA {
namespace {

using RopeParamCatalog::All;

const RopeParam& Param(std::string_view label) {
    return *std::ranges::find(All(), label, &RopeParam::Label);
}

struct Owners {
    engine::Stage stage;
    // These initialisers call Part, which uses the stage, so the stage must stay declared above
    // them.
    RopeDemoBootstrap& host = Part<RopeDemoBootstrap>();
    RopeWorld& world = Part<RopeWorld>();

    template <class T>
    T& Part() {
        engine::Node& node = stage.Scene().AddChild("part");
        node.SetActive(false);
        return node.Add<T>();
    }
    std::vector<float> Values() {
        std::vector<float> values;
        for (const RopeParam& param : All()) values.push_back(param.Get(&host, &world));
        return values;
    }
};

TEST(RopeParamCatalog, EachRowTurnsItsOwnValueAndNoOther) {
    ASSERT_EQ(All().size(), 50u);
    Owners owners;
    for (size_t row = 0; row < All().size(); ++row) {
        const RopeParam& param = All()[row];
        // All values are read before and after the change, so a row wired to another row's field
        // shows up as a difference.
        std::vector<float> expected = owners.Values();
        const float before = expected[row];
        // The wanted value must pass the clamp unchanged. An Int that starts at 14 with a maximum
        // of 12 is therefore expected at 12, not at 13.
        const float wanted = param.Kind == RopeParamKind::Toggle ? 1 - before
                             : param.Kind == RopeParamKind::Int  ? std::min(before - 1, param.Max)
                                                                 : before - (param.Max - param.Min) / 100;
        if (param.Kind != RopeParamKind::ReadOnly) expected[row] = wanted;
        param.Set(&owners.host, &owners.world, wanted);
        EXPECT_EQ(owners.Values(), expected) << param.Label;

        param.Set(nullptr, nullptr, wanted);
        EXPECT_EQ(param.Get(nullptr, nullptr), 0) << param.Label;
        EXPECT_NE(param.GetText(nullptr, nullptr), "") << param.Label;
    }
}

TEST(RopeParamCatalog, AValueIsRoundedAndClampedAndItsOwnerHasTheLastWord) {
    Owners owners;
    // The cases run in order on the same owners: NAN leaves the 12 that 30 was clamped to. 7 lies
    // within the row's 6 to 36, yet the world keeps 26.
    const std::tuple<const char*, float, const char*> cases[] = {
        {"网格半径", 2.5f, "2"},  {"网格半径", 3.5f, "4"},
        {"网格半径", 30, "12"},   {"网格半径", NAN, "12"},
        {"允许休眠", 0.49f, "0"}, {"允许休眠", 0.5f, "1"},
        {"截面边数", 16, "12"},   {"重力 Y", -INFINITY, "-9.81"},
        {"吸附进入", 7, "26"},    {"固定 FOV", 1, "40°（只读研发常量）"}};
    for (const auto& [label, value, text] : cases) {
        Param(label).Set(&owners.host, &owners.world, value);
        EXPECT_EQ(Param(label).GetText(&owners.host, &owners.world), text) << label << " " << value;
    }
}

TEST(RopeContentParameterCatalog, KeysAreUniqueAndDefaultsLieInTheirRanges) {
    namespace Catalog = RopeContentParameterCatalog;
    ASSERT_EQ(Catalog::All().size(), 51u);
    for (const RopeContentParam& param : Catalog::All()) {
        // If two rows shared a key, Find would return the first and this would fail at the second.
        EXPECT_EQ(Catalog::Find(param.Name), &param);
        // A numeric default that does not parse becomes NAN, which lies in no range.
        EXPECT_TRUE(param.InRange(static_cast<float>(engine::ParseDouble(param.DefaultValue).value_or(NAN))))
            << param.Name;
    }
    EXPECT_EQ(Catalog::Find("Content.Mode"), nullptr);
    const RopeContentParam& columns = *Catalog::Find(Catalog::NameColumns);
    EXPECT_FALSE(columns.InRange(65) || columns.InRange(NAN));
    EXPECT_EQ(columns.Clamp(0), 1);
    EXPECT_EQ(columns.Clamp(NAN), 0);
}

}  // namespace
}  // namespace DadaZARA
