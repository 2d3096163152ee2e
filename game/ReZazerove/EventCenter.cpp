/*
 * Keeps all events in the application's EventCenter service, so the static calls share one map.
 * Adding, removing and triggering reach a name's entry through Of, which makes it when it is
 * missing. What a listener throws goes to the log together with the event's name.
 */
#include "ReZazerove/EventCenter.h"

#include "core/Application.h"
#include "core/Log.h"

namespace ReZazerove {

EventCenter::Name::Name(MyEventType type) {
    for (const auto& [name, value] : EnumNames(type))
        if (value == static_cast<int64_t>(type)) text = name;
}

EventCenter::Entry& EventCenter::Of(const Name& name) {
    auto& events = Application::Current().Service<EventCenter>().events;
    // The map compares with string_view directly; a string is built only for a new name. Map
    // entries keep their address, so the reference outlasts later additions.
    auto entry = events.find(name.text);
    return entry != events.end() ? entry->second : events[std::string(name.text)];
}

void EventCenter::Add(const Name& name, Delegate<void()> listener) {
    Of(name).plain.Add(std::move(listener));
}

void EventCenter::Remove(const Name& name, const Delegate<void()>& listener) {
    Of(name).plain.Remove(listener);
}

void EventCenter::Remove(const Name& name) {
    auto& entry = Of(name);
    entry.plain.Clear();
    for (auto& list : entry.byArgument) list->Clear();
}

void EventCenter::Trigger(const Name& name) {
    Of(name).plain.Raise([&] { Log::Error("EventCenter: 事件 '{}' 的监听器抛出异常: {}", name.text, CaughtError()); });
}

void EventCenter::Clear() {
    // Remove finds each name present and inserts nothing, so the map does not change under this
    // loop.
    for (auto& [name, entry] : Application::Current().Service<EventCenter>().events) Remove(name);
    Log::Info("All events cleared");
}

void EventCenter::ReportMismatch(const Name& name, std::string_view argument) {
    std::string registered;
    for (const auto& list : Of(name).byArgument)
        if (list->Count() > 0) registered += (registered.empty() ? "" : ", ") + std::string(list->argument);
    if (registered.empty()) return;  // nobody listens
    Log::Error("EventCenter: 事件 '{}' 触发时参数类型 {} 不匹配，已注册的类型: [{}]", name.text, argument, registered);
}

void EventCenter::ReportError(const Name& name, std::string_view argument) {
    Log::Error("EventCenter: 事件 '{}'<{}> 的监听器抛出异常: {}", name.text, argument, CaughtError());
}

}  // namespace ReZazerove
