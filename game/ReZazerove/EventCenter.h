#pragma once
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "ReZazerove/Engine.h"
#include "core/Event.h"
#include "core/reflection/Reflect.h"

namespace ReZazerove {

enum class MyEventType : int32_t {
    Message,
    GameStart,
    GameWin,
    GameOver,
    GamePause,
    GameResume,
    SelectObject,
    GameConfigChanged,
    GetPlayerInfoSuccess
};
DESCRIBE_ENUM(MyEventType, Message, GameStart, GameWin, GameOver, GamePause, GameResume, SelectObject,
              GameConfigChanged, GetPlayerInfoSuccess)

// Events by name, with one argument or none: how mini-games, the panels that they share and the scenes' sessions talk.
// For everything else there is the signal bus.
//
//     EventCenter::Add(MyEventType::GameStart, {this, &Board::Restart});
//     EventCenter::Add<int>("SelectGrid", {this, &Board::OnCarTapped});
//     EventCenter::Trigger("SelectGrid", 3);
//
// The argument's exact type is part of the address. A listener that is added twice runs twice; one whose owner has
// ended does not run. Main thread only.
class EventCenter {
public:
    // A fixed event or a name of one's own; MyEventType::GameStart is "GameStart".
    struct Name {
        Name(MyEventType type);
        Name(std::string_view text) : text(text) {}
        Name(const std::string& text) : text(text) {}
        Name(const char* text) : text(text) {}
        std::string_view text;
    };

    static void Add(const Name& name, Delegate<void()> listener);
    template <class T>
    static void Add(const Name& name, std::type_identity_t<Delegate<void(const T&)>> listener) {
        auto* list = Find<T>(name);
        if (!list)
            list = static_cast<ListOf<T>*>(Of(name).byArgument.emplace_back(std::make_unique<ListOf<T>>()).get());
        list->listeners.Add(std::move(listener));
    }

    // Takes out the latest equal listener.
    static void Remove(const Name& name, const Delegate<void()>& listener);
    template <class T>
    static void Remove(const Name& name, const std::type_identity_t<Delegate<void(const T&)>>& listener) {
        if (auto* list = Find<T>(name)) list->listeners.Remove(listener);
    }
    // All listeners of the name, whatever their argument.
    static void Remove(const Name& name);

    static void Trigger(const Name& name);
    // An event that has listeners, but none for this type of argument, is a mistake and is reported.
    template <class T>
    static void Trigger(const Name& name, const T& argument) {
        auto* list = Find<T>(name);
        if (!list || list->Count() == 0) return ReportMismatch(name, NameOf<T>());
        list->listeners.Raise([&] { ReportError(name, NameOf<T>()); }, argument);
    }
    static void Trigger(const Name& name, const char* text) { Trigger(name, std::string(text)); }

    static void Clear();

    // The same under the older names, which take texts only.
    static void AddListener(std::string_view key, Delegate<void()> listener) { Add(key, std::move(listener)); }
    template <class T>
    static void AddListener(std::string_view key, std::type_identity_t<Delegate<void(const T&)>> listener) {
        Add<T>(key, std::move(listener));
    }
    static void RemoveListener(std::string_view key, const Delegate<void()>& listener) { Remove(key, listener); }
    template <class T>
    static void RemoveListener(std::string_view key, const std::type_identity_t<Delegate<void(const T&)>>& listener) {
        Remove<T>(key, listener);
    }
    static void RemoveListener(std::string_view key) { Remove(key); }
    static void TriggerEvent(std::string_view key, const auto&... argument) { Trigger(key, argument...); }
    static void RemoveAllEvents() { Clear(); }

private:
    struct AnyList {
        AnyList(const void* type, std::string_view argument) : type(type), argument(argument) {}
        virtual ~AnyList() = default;
        virtual void Clear() = 0;
        virtual size_t Count() const = 0;
        const void* type;
        std::string_view argument;
    };
    template <class T>
    struct ListOf final : AnyList {
        ListOf() : AnyList(KeyOf<T>(), FullNameOf<T>()) {}
        void Clear() override { listeners.Clear(); }
        size_t Count() const override { return listeners.Count(); }
        Event<const T&> listeners;
    };
    // Lists stay when they are empty: they may be running.
    struct Entry {
        Event<> plain;
        std::vector<std::unique_ptr<AnyList>> byArgument;
    };

    static Entry& Of(const Name& name);
    template <class T>
    static ListOf<T>* Find(const Name& name) {
        for (auto& list : Of(name).byArgument)
            if (list->type == KeyOf<T>()) return static_cast<ListOf<T>*>(list.get());
        return nullptr;
    }
    static void ReportMismatch(const Name& name, std::string_view argument);
    static void ReportError(const Name& name, std::string_view argument);

    std::map<std::string, Entry, std::less<>> events;
};

}  // namespace ReZazerove
