/*
 * Puts one server connection together and logs what came of it. The members are built in the order
 * of the header, signer before http, http before session, session before longConnection, because
 * each is handed to a later one. The constructor body then gives signer its settings, and
 * Registered finds the finished object in the service container.
 */
#include "ServerConnection/ServerBridgeRoot.h"

#include <stdexcept>

#include "ReZazerove/ServiceContainer.h"
#include "ReZazerove/Tools/LogWords.h"
#include "core/Log.h"
#include "core/reflection/DataClass.h"

namespace ReZazerove {

REGISTER_DATA(ServerURLProfileSO)

ServerBridgeRoot::ServerBridgeRoot(ServerURLProfileSO serverUrl, std::shared_ptr<IServerAuthProvider> authProvider,
                                   std::shared_ptr<IServerSessionPersistence> sessionPersistence,
                                   std::shared_ptr<ILongConnectionTransport> transport)
    : session(http, std::move(serverUrl), std::move(authProvider), std::move(sessionPersistence)),
      longConnection(session, signer, std::move(transport)) {
    // serverUrl has been moved into session by now, so the profile is read back from there.
    const ServerURLProfileSO& profile = session.ServerUrlEndPoint();
    signer.Configure(profile.requestSignatureEnabled, profile.requestSignatureSecret);
    // An empty address is logged, and construction goes on with it.
    if (profile.httpUrl.empty()) Log::Error("ServerBridgeRoot: 未配置 ServerURL，将使用空配置初始化");
    std::string push = longConnection.EffectiveConnectUrl();
    Log::Info("[ServerBridgeRoot] 网络基础设施装配完成: httpBaseUrl={}, longConnectionConfigured={}", profile.httpUrl,
              TrueOrFalse(!push.empty()));
    // The signature is logged as on or off; its secret stays out of the log.
    Log::Info("[ServerBridgeRoot] 当前服务器: {}（来源: {}）\n  http={}\n  ws={}\n  signature={}", profile.name,
              profile.source, profile.httpUrl, push.empty() ? "<未配置>" : push,
              TrueOrFalse(profile.requestSignatureEnabled));
}

ServerBridgeRoot& ServerBridgeRoot::Registered() {
    auto* root = ServiceContainer::Find<ServerBridgeRoot>();
    if (!root) throw std::logic_error("ServerBridgeRoot 尚未注册到 ServiceContainer.Default");
    return *root;
}

}  // namespace ReZazerove
