/*
 * Checks field access, number parsing and lookup of classes by name. The first test sets fields of
 * a described class as a reader would, through TypeInfo, ValueType and an address, and then looks
 * at the object itself. The tests share no state.
 */
#include "core/reflection/Reflect.h"

#include <gtest/gtest.h>

namespace {
using namespace engine;

// The values have gaps, so the position and the value of a name differ: Tip is the third but
// stands for 100.
enum class Layer : uint8_t { Panel, Window = 20, Tip = 100 };
DESCRIBE_ENUM(Layer, Panel, Window, Tip)

class Shop {
    std::string name = "咖啡厅";
    Layer layer = Layer::Window;
    std::vector<int> prices;
    Maybe<double> discount;
    OrderedMap<std::string> signs;
    int class_ = 3;
    // Not described, so the expected list of names leaves it out.
    int opened = 0;
    void Open() { ++opened; }
    void Rename(const std::string& text) { name = text; }
    DESCRIBE(Shop, Record, name, layer, prices, discount, signs, class_, Open, Rename)
    int Opened() const { return opened; }
    const std::string& Name() const { return name; }
};

struct Flagship : Shop {
    float floors = 2;
    DESCRIBE(Flagship, Shop, floors)
};

TEST(Reflect, ReachesPrivateInheritedFieldsAndMethodsByName) {
    Flagship shop;
    const TypeInfo& type = Flagship::StaticType();
    std::string names;
    type.EachField([&](const Field& field) { names += std::string(field.name) + " "; });
    // The base class comes first, class_ has lost its underscore, and the methods are not among
    // the fields.
    EXPECT_EQ(names, "name layer prices discount signs class floors ");
    const Field& layer = *type.FindField("layer");
    EXPECT_TRUE(layer.type().parse(layer.In(&shop), "Tip"));
    // A refused name must leave the value alone: the field still prints Tip below.
    EXPECT_FALSE(layer.type().parse(layer.In(&shop), "Cellar"));
    EXPECT_EQ(layer.type().print(layer.In(&shop)), "Tip");
    const Field& prices = *type.FindField("prices");
    EXPECT_TRUE(prices.type().element().parse(prices.type().add(prices.In(&shop), {}), "12"));
    EXPECT_EQ(prices.type().kind, Kind::List);
    type.FindMethod("Open")->call(&shop, "");
    type.FindMethod("Rename")->call(&shop, "图书馆");
    EXPECT_EQ(shop.Opened(), 1);
    EXPECT_EQ(shop.Name(), "图书馆");
    EXPECT_TRUE(type.Is(KeyOf<Shop>()));
    EXPECT_EQ(NameOf<Flagship>(), "Flagship");
}

TEST(Reflect, RefusesNumbersThatDoNotFit) {
    uint8_t small = 7;
    int32_t whole = 7;
    // Just past either end of 0 to 255, then a fraction, nothing at all, and a trailing blank.
    for (const char* text : {"256", "-1", "1.5", "", "12 "})
        EXPECT_FALSE(TypeOf<uint8_t>().parse(&small, text)) << text;
    EXPECT_TRUE(TypeOf<int32_t>().parse(&whole, "-2147483648"));
    EXPECT_FALSE(TypeOf<int32_t>().parse(&whole, "2147483648"));
    EXPECT_EQ(small, 7);
    EXPECT_EQ(whole, INT32_MIN);
}

TEST(Reflect, ANameMeansTheClassOfTheOwnModuleOrTheOnlyOne) {
    const TypeInfo cars{.name = "GamePanel"}, tiles{.name = "GamePanel"};
    TypeRegistry types;
    types.Add("Cars", cars);
    EXPECT_EQ(types.Find("Town", "GamePanel"), &cars);
    types.Add("Tiles", tiles);
    EXPECT_EQ(types.Find("Tiles", "GamePanel"), &tiles);
    // Two classes now share the name and Town owns neither, so the answer is nothing.
    EXPECT_EQ(types.Find("Town", "GamePanel"), nullptr);
    EXPECT_EQ(types.Find("Tiles", "Cars::GamePanel"), &cars);
    EXPECT_THROW(types.Add("Cars", tiles), std::logic_error);
}

}  // namespace
