/*
 * Asks the Catalog service to build screen parts below a parent and keeps a ticket for each
 * request until it is released or has failed. Finish turns the end of a request into one of the
 * two callbacks and logs failures. The two loaders at the end add only their texts.
 */
#include "MainGame/Core/Assets/InstanceLoader.h"

#include "assets/Catalog.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/formats/Format.h"

namespace MainGame {

InstanceTicket InstanceLoader::InstantiateAsync(const AssetReference<Template>& reference, Node& parent,
                                                Delegate<void(InstanceTicket)> onReady, Delegate<void()> onFailed) {
    if (!reference.HasValidKey()) {
        Log::Warning(warnings.noKey);
        onFailed();
        return {};
    }
    // Tickets that failed or lost their node go here, or the list would grow with each request.
    // Those still on their way stay.
    std::erase_if(tickets, [](const InstanceTicket& ticket) {
        return ticket.Released() || (ticket.Done() && !ticket.IsReady());
    });
    const InstanceTicket ticket(Application::Current().Service<Catalog>().Instantiate(reference.key, parent));
    // Listed before the listener is attached, so that a callback that releases the instance finds
    // its ticket however early it runs.
    tickets.push_back(ticket);
    ticket.WhenDone({this, [=, this](const Operation& done) { Finish(InstanceTicket(done), onReady, onFailed); }});
    return ticket;
}

void InstanceLoader::Finish(InstanceTicket ticket, const Delegate<void(InstanceTicket)>& onReady,
                            const Delegate<void()>& onFailed) const {
    if (ticket.IsReady()) return onReady(ticket);
    // The owner's text is filled first and passed on as an argument, so braces in a key or an
    // error are not read as placeholders.
    Log::Warning("{}: {}", Format(warnings.failed, EnumName(ticket.Status()), ticket.Key()), ticket.Error());
    onFailed();
}

void InstanceLoader::ReleaseInstance(const Node& instance) {
    // The loop variable is a copy, but copies name the same instance. A part still on its way has
    // no node and cannot match.
    for (InstanceTicket ticket : tickets)
        if (ticket.Result() == &instance) return ticket.Dispose();
}

void InstanceLoader::ReleaseAll() {
    for (InstanceTicket& ticket : std::exchange(tickets, {})) ticket.Dispose();
}

AvatarFrameAssetLoader::AvatarFrameAssetLoader()
    : InstanceLoader({.noKey = "[AvatarFrameAssetLoader] 框引用为空或资源键非法，跳过实例化",
                      .failed = "[AvatarFrameAssetLoader] 框预制体实例化失败 status={0} key={1}"}) {}

WorldNoticeMarqueeAssetLoader::WorldNoticeMarqueeAssetLoader()
    : InstanceLoader({.noKey = "[MarqueeAssetLoader] prefabRef 为空或资源键非法，跳过实例化",
                      .failed = "[MarqueeAssetLoader] 跑马灯预制体实例化失败 status={0}"}) {}

}  // namespace MainGame
