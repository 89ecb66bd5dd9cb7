#pragma once
#include "core/ui_page.h"
#include "network/network_core.h"

namespace ZQ::Network {

/// The connection to the game server as the scripts know it: `ZQ.FrameworkFacade.netManager`. What it receives reaches
/// them after each frame's updates as the facade messages NET_CONNECTED, NET_DISCONNECTED (with the error's number) and
/// NET_SERVER_DATA (with a raw body that can be read until the call returns).
/// The RSA keys come from "settings.json": {"network": {"clientPrivateKey": "...", "serverPublicKey": "..."}}.
class NetworkManager : public Core::UIPage, public NetworkCore {
public:
    NetworkManager() = default;

    void WhenCreated() override;
    void WhenDestroyed() override;

protected:
    bool HasListener() override;
    void SendEvent(const std::string& name, int32_t body) override;
    void SendServerData(const uint8_t* address, int32_t size, int32_t code) override;

private:
    int handOver_ = 0;
};

}  // namespace ZQ::Network
