/*
 * Checks the framework's foundations: service lookup, the signal bus and event centre, module
 * order, singletons and logging. Listeners and modules in these tests append to one shared string,
 * so a single comparison shows who ran, how often and in what order. LogCapture holds the lines
 * that were logged; several are matched by their Chinese text, so rewording a message breaks a
 * test here. Tests of application-wide state open a Stage first, while the module tests bring
 * their own container.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "ReZazerove/EventCenter.h"
#include "ReZazerove/GameModule.h"
#include "ReZazerove/PersistentServices.h"
#include "ReZazerove/SignalBus.h"
#include "ReZazerove/Tools/DebugLogger.h"
#include "core/Log.h"
#include "testing/Stage.h"

namespace ReZazerove {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

struct ISound {
    virtual ~ISound() = default;
};
struct Speaker : ISound {};

TEST(ServiceContainer, FindsAServiceOnlyUnderItsOwnType) {
    Stage stage;
    // Without a default container Find answers null, but Default throws.
    EXPECT_EQ(ServiceContainer::Find<ISound>(), nullptr);
    EXPECT_THROW(ServiceContainer::Default(), std::logic_error);
    ServiceContainer::SetDefault(std::make_shared<ServiceContainer>());
    auto& container = ServiceContainer::Default();
    try {
        container.ResolveOrThrow<ISound>();
        FAIL();
    } catch (const std::logic_error& error) {
        EXPECT_THAT(error.what(), HasSubstr("::ISound 未注册。已注册: [<空>]"));
    }
    auto first = std::make_shared<Speaker>(), second = std::make_shared<Speaker>();
    container.Register<ISound>(first);
    // A second registration under the same type replaces the first, which is why the count below
    // is 1 and not 2.
    container.Register<ISound>(second);
    EXPECT_EQ(ServiceContainer::Find<ISound>(), second.get());
    // The object is a Speaker, but it was registered as ISound and is found only as that.
    EXPECT_EQ(container.Resolve<Speaker>(), nullptr);
    EXPECT_THROW(container.Register(std::shared_ptr<ISound>()), std::invalid_argument);
    EXPECT_EQ(container.GetRegisteredTypes().size(), 1u);
    try {
        container.ResolveOrThrow<Speaker>();
        FAIL();
    } catch (const std::logic_error& error) {
        EXPECT_THAT(error.what(), HasSubstr("[ISound]"));
    }
}

struct Radio : Component {
    DESCRIBE(Radio, Component)
};

TEST(ServiceContainer, AServiceOnANodeEndsWithIt) {
    Stage stage;
    ServiceContainer container;
    Node& node = stage.Scene().AddChild("radio");
    // Registered by plain pointer: the node owns the radio, not the container.
    container.Register(&node.Add<Radio>());
    EXPECT_TRUE(container.IsRegistered<Radio>());
    Destroy(node);
    // The node is gone after this frame, and the container must then answer null although nobody
    // unregistered the radio.
    stage.Frame();
    EXPECT_EQ(container.Resolve<Radio>(), nullptr);
}

struct Rain {
    int drops;
};

// Writes its name and the number it was given. The string is held by reference, so tests declare
// it before their listeners.
struct Listener : Object {
    Listener(std::string name, std::string& heard) : name(std::move(name)), heard(heard) {}
    void OnRain(const Rain& rain) { heard += name + std::to_string(rain.drops) + " "; }
    void OnNumber(const int& number) { heard += name + std::to_string(number) + " "; }
    void OnStart() { heard += name + " "; }
    std::string name;
    std::string& heard;
};

// Rain{1} reaches a, then b's lambda, which publishes Rain{2} inside the first signal. That one
// already sees the changed list: a2, b2 and no c. Back in the first signal c is still called,
// since it was on the list when that began, hence "a1 a2 b2 c1 ".
TEST(SignalBus, CallsEachListenerOnceInOrderAndReportsTheBrokenOnes) {
    Stage stage;
    LogCapture log;
    std::string heard;
    Listener a("a", heard), b("b", heard), c("c", heard);
    auto dead = std::make_unique<Listener>("x", heard);
    SignalBus::Subscribe(&a, &Listener::OnRain);
    SignalBus::Subscribe(dead.get(), &Listener::OnRain);
    SignalBus::Subscribe<Rain>({&b, [&](const Rain& rain) {
                                    if (rain.drops == 1) {  // these count from the next signal on
                                        SignalBus::Unsubscribe(&c, &Listener::OnRain);
                                        SignalBus::Subscribe(&b, &Listener::OnRain);
                                        SignalBus::Publish(Rain{2});
                                    }
                                    throw std::runtime_error("wet");
                                }});
    SignalBus::Subscribe(&c, &Listener::OnRain);
    // The same listener again: it must not lead to a second a1.
    SignalBus::Subscribe(&a, &Listener::OnRain);
    // The owner ends while still subscribed; the missing x1 shows that it is passed over.
    dead = nullptr;
    SignalBus::Publish(Rain{1});
    EXPECT_EQ(heard, "a1 a2 b2 c1 ");
    // The lambda throws once for each of the two signals, and the listeners behind it still run.
    EXPECT_EQ(log.Count(Severity::Error, "SignalBus<Rain> 监听器执行异常: wet"), 2u);
    SignalBus::ClearAll();
    SignalBus::Publish(Rain{3});
    EXPECT_EQ(heard, "a1 a2 b2 c1 ");
}

TEST(EventCenter, AddressesByNameAndArgument) {
    Stage stage;
    LogCapture log;
    std::string heard;
    Listener a("a", heard), b("b", heard);
    EventCenter::Add("GameStart", {&a, &Listener::OnStart});
    // The enum value and the text are one address, and an equal listener counts twice, so the
    // plain trigger gives "a a ".
    EventCenter::Add(MyEventType::GameStart, {&a, &Listener::OnStart});
    EventCenter::Add<int>("GameStart", {&b, &Listener::OnNumber});
    EventCenter::Trigger(MyEventType::GameStart);
    EventCenter::Trigger("GameStart", 3);
    EXPECT_EQ(heard, "a a b3 ");
    // Takes out one of the two equal listeners, so the next trigger adds a single a.
    EventCenter::Remove("GameStart", {&a, &Listener::OnStart});
    EventCenter::Trigger("GameStart");
    EXPECT_EQ(heard, "a a b3 a ");
    // The text travels as std::string. Only int has listeners under this name, so the call is
    // reported and nobody hears it.
    EventCenter::Trigger("GameStart", "three");
    EXPECT_THAT(log.Lines().back().text, HasSubstr("'GameStart' 触发时参数类型 basic_string"));
    EXPECT_THAT(log.Lines().back().text, HasSubstr("已注册的类型: [int]"));
    log.Clear();
    EventCenter::Trigger("Nobody", 1);
    // Afterwards the int list is still there but empty. Triggering with 4 must then be as silent
    // as a name that nobody ever used.
    EventCenter::Remove("GameStart");
    EventCenter::Trigger("GameStart");
    EventCenter::Trigger("GameStart", 4);
    EXPECT_EQ(heard, "a a b3 a ");
    EXPECT_TRUE(log.Lines().empty());
}

struct IWater {};
struct IFlour {};
struct IBread {};

struct Steps {
    std::string text;
    bool breadBurns = false;
};
// A module whose needs are template arguments, so that a test can write its dependency graph as
// types. Provides only declares the service; nothing here registers one.
template <class Provided, class... Required>
struct Maker : IGameModule {
    Maker(std::string name, Steps& steps) : name(std::move(name)), steps(steps) {}
    ModuleMetadata Metadata() const override {
        auto metadata = ModuleMetadata::Of<Maker>().template Provides<Provided>();
        ((metadata = std::move(metadata).template Requires<Required>()), ...);
        metadata.name = name;
        return metadata;
    }
    void OnInit(IServiceContainer&) override {
        // Noted before the throw, so a failed start still shows its place in the order.
        steps.text += name + " ";
        if (steps.breadBurns && name == "bread") throw std::runtime_error("burnt");
    }
    void OnEnterGame() override { steps.text += "+" + name + " "; }
    void OnExitGame() override { steps.text += "-" + name + " "; }
    std::string name;
    Steps& steps;
};

// Bread is given first but needs flour, so it starts last. Water lies in the container beforehand
// and passes the check; flour is declared but never registered, which gives the one complaint.
// Bread's failed start does not keep it from entering and leaving the game, and modules leave in
// the order in which they started, not in reverse.
TEST(GameModules, StartInTheOrderOfWhatTheyNeed) {
    LogCapture log;
    Steps steps{.breadBurns = true};
    ServiceContainer container;
    container.Register(std::make_shared<IWater>());
    GameModules modules;
    modules.Start({std::make_shared<Maker<IBread, IFlour, IWater>>("bread", steps),
                   std::make_shared<Maker<ISound>>("music", steps), std::make_shared<Maker<IFlour>>("flour", steps)},
                  container);
    modules.EnterGame();
    modules.Exit();
    EXPECT_EQ(steps.text, "music flour bread +music +flour +bread -music -flour -bread ");
    EXPECT_EQ(log.Count(Severity::Error, "[Bootstrap] 模块依赖校验失败:\n  - 模块 bread 依赖服务 IFlour 未注册"), 1u);
    EXPECT_EQ(log.Count(Severity::Error, "模块 Init 异常: bread -> burnt"), 1u);
}

TEST(GameModules, ACircleIsNamedAndKeepsTheGivenOrder) {
    LogCapture log;
    Steps steps;
    // Music needs the service it provides itself. That is no circle: the warning names bread and
    // flour alone.
    auto sorted = GameModules::TopoSortModules({std::make_shared<Maker<IBread, IFlour>>("bread", steps),
                                                std::make_shared<Maker<ISound, ISound>>("music", steps),
                                                std::make_shared<Maker<IFlour, IBread>>("flour", steps)});
    EXPECT_EQ(sorted[0]->Metadata().name, "bread");
    EXPECT_EQ(log.Count(Severity::Warning, "涉及模块: bread, flour。"), 1u);
}

struct Jukebox : Singleton<Jukebox> {
    int awakened = 0;
    void OnAwake() override { ++awakened; }
    DESCRIBE(Jukebox, Singleton<Jukebox>)
};

TEST(Singleton, OneStaysWhenScenesChange) {
    Stage stage;
    Jukebox& own = stage.Scene().AddChild("town").AddChild("jukebox").Add<Jukebox>();
    Node& second = stage.Scene().AddChild("second");
    Jukebox& late = second.Add<Jukebox>();
    EXPECT_EQ(Jukebox::Instance(), &own);
    // The late one never awakes, and its whole node is gone after the next frame.
    EXPECT_EQ(late.awakened, 0);
    Ref<Node> gone(&second);
    stage.Frame();
    EXPECT_FALSE(gone);
    // The first one sat two levels down in the old scene and still outlives it, without awaking
    // again.
    stage.application.world.ReplaceScene("next");
    EXPECT_EQ(Jukebox::Instance(), &own);
    EXPECT_EQ(own.awakened, 1);

    Destroy(own.node);
    stage.Frame();
    // With none left, asking for the instance makes one, on a node named after the type beneath
    // the persistent root.
    Jukebox* made = Jukebox::Instance();
    ASSERT_NE(made, nullptr);
    EXPECT_EQ(made->node.Name(), "Jukebox");
    EXPECT_EQ(made->node.Parent(), &PersistentServices::Root());
    stage.application.Quit();
    // After the application has quit, asking no longer makes a new one.
    EXPECT_EQ(Jukebox::Instance(), nullptr);
}

TEST(DebugLogger, TheLevelHoldsForEverybody) {
    LogCapture log;
    for (auto [level, lines] :
         {std::pair(LogLevel::Info, 3u), {LogLevel::Warning, 2u}, {LogLevel::Error, 1u}, {LogLevel::Off, 0u}}) {
        Stage stage;
        log.Clear();
        DebugLogger::SetLevel(level);
        DebugLogger::Log("a");
        // Written to the engine's log directly, and the level must filter it too: at Warning b and
        // c remain, at Error only c.
        engine::Log::Warning("b");
        DebugLogger::LogError("c");
        EXPECT_EQ(log.Lines().size(), lines);
    }
    Stage stage;
    // The last round left the level at Off; a new Stage starts at Verbose again.
    EXPECT_EQ(DebugLogger::Level(), LogLevel::Verbose);
}

TEST(DebugLogger, ABackendTakesEverybodysLinesUntilItsApplicationEnds) {
    struct Notebook : ILogger {
        std::string lines;
        void Log(std::string_view line) override { lines.append("info ").append(line); }
        void LogWarning(std::string_view line) override { lines.append("warning ").append(line); }
        void LogError(std::string_view line) override { lines.append("error ").append(line); }
    };
    const auto notebook = std::make_shared<Notebook>();
    LogCapture log;
    {
        Stage stage;
        DebugLogger::SetBackend(notebook);
        // Null does not take the notebook away: b and c below still reach it.
        DebugLogger::SetBackend(nullptr);
        DebugLogger::SetLevel(LogLevel::Warning);
        DebugLogger::Log("a ");
        engine::Log::Warning("b ");
        DebugLogger::LogError("c ");
    }
    // The application has ended, so d no longer reaches the notebook.
    DebugLogger::LogError("d ");
    EXPECT_EQ(notebook->lines, "warning b error c ");
}

TEST(NewPlatformDebugLog, WritesOnlyWhenSwitchedOn) {
    LogCapture log;
    {
        Stage stage;
        // Not switched on yet: x must leave no line, which is why exactly one is expected below.
        NewPlatformDebugLog::Warn("WS", "x");
        NewPlatformDebugLog::SetEnabled(true);
        NewPlatformDebugLog::Warn("WS", "y");
        EXPECT_EQ(NewPlatformDebugLog::NextRequestId(), 1);
    }
    ASSERT_EQ(log.Lines().size(), 1u);
    EXPECT_EQ(log.Lines()[0].text, "[NewPlatformDebug][WS] y");
    EXPECT_FALSE(NewPlatformDebugLog::Enabled());
    // Lengths count UTF-16 units: each Chinese character is 1, the emoji 2 and "town" 4, which
    // makes 8. A limit of 3 would split the emoji, so it is dropped whole.
    EXPECT_EQ(NewPlatformDebugLog::Truncate("小镇😀town", 4), "小镇😀...<截断 共8字符>");
    EXPECT_EQ(NewPlatformDebugLog::Truncate("小镇😀", 3), "小镇...<截断 共4字符>");
    EXPECT_EQ(NewPlatformDebugLog::Truncate("小镇😀", 4), "小镇😀");
}

}  // namespace
}  // namespace ReZazerove
