/*
 * Joins the network core to the engine and the scripts. Creation sets the keys, starts the network
 * thread and registers HandOver to run after each frame; deliveries then leave as facade messages.
 * The description at the end lists what scripts can call.
 */
#include "network/network_manager.h"

#include "core/facade.h"
#include "core/utility/settings.h"
#include "engine/base/log.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace ZQ::Network {

void NetworkManager::WhenCreated() {
    const engine::Json& keys = Utility::ClientSettings::Get().all["network"];
    // Set before Start, because the network thread reads the keys without a lock.
    SetRsaKeys(keys["clientPrivateKey"].Text(), keys["serverPublicKey"].Text());
    Start();

    engine::World& world = engine::World::Current();
    handOver_ = world.At(engine::Stage::AfterFrame, [this, &world] {
        if (Core::Facade::instance())
            HandOver(world.clock.realDelta);
        else
            engine::Error("Facade.instance 没初始化");
    });
    // WhenDestroyed doesn't take this callback back, so it tests a Ref instead of using a bare
    // this.
    world.AddBusy([self = engine::Ref<NetworkManager>(this)] { return self && self->HasConnection(); });
}

void NetworkManager::WhenDestroyed() {
    // The callback holds this, so it goes before the rest is torn down.
    engine::World::Current().RemoveAt(handOver_);
    Stop();
}

bool NetworkManager::HasListener() {
    return Core::Facade::instance() != nullptr;
}

void NetworkManager::SendEvent(const std::string& name, int32_t body) {
    // HandOver asks HasListener right before a delivery, so the instance isn't null here.
    Core::Facade::instance()->SendMessageCommand(name, body);
}

void NetworkManager::SendServerData(const uint8_t* address, int32_t size, int32_t code) {
    // The address lies in m_RecvBuffer, a copy that the next packet overwrites.
    Core::Facade::instance()->SendMessageCommand(NET_SERVER_DATA, const_cast<uint8_t*>(address), size, code);
}

// A function pointer carries no default arguments, so the wrappers fill in what a script leaves
// out.
static void ConnectFromScript(NetworkManager& manager, const std::string& ip, uint32_t port,
                              std::optional<bool> useTcp) {
    manager.ConnectServer(ip, port, useTcp.value_or(manager.usingTCP));
}
static void SendFromScript(NetworkManager& manager, std::string_view message, std::optional<bool> isEncrpty) {
    manager.SendPackedDataReliable(message, isEncrpty.value_or(true));
}
static bool UsingTcp(NetworkManager& manager) {
    return manager.usingTCP;
}
static void SetUsingTcp(NetworkManager& manager, bool value) {
    manager.usingTCP = value;
}

DESCRIBE(NetworkManager) {
    type.Base<Core::UIPage>();
    type.Summary("The connection to the game server.");
    type.Method<&ConnectFromScript>("ConnectServer");
    type.Method<&SendFromScript>("SendPackedDataReliable");
    type.Methods<&NetworkManager::ClosePeer, &NetworkManager::SetAesPriviteKey, &NetworkManager::SetKcpEnable,
                 &NetworkManager::GetNetworkDelay>();
    type.Property<&UsingTcp, &SetUsingTcp>("usingTCP");
}

}  // namespace ZQ::Network
