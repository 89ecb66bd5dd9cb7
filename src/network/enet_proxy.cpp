/*
 * Forwards each call to a table of functions, taken from a shared library that is loaded on first
 * use or from a replacement set with `Use`. Each operation fetches the table once and keeps that
 * pointer for both its null check and its call, so a `Use` on another thread can't pull it away in
 * between. When there is no table, the operation returns a value that its caller can treat as
 * failure or as nothing to do.
 */
#include "network/enet_proxy.h"

#include <dlfcn.h>

#include <atomic>
#include <filesystem>

#include "network/detail/log.h"

namespace ZQ::Network {

// The table's field gives the function type, and `dlsym` returns a bare address. Nothing compares
// the two, so a signature changed in the table must match the library's.
template <class F>
static bool Find(void* library, const char* name, F*& entry) {
    entry = reinterpret_cast<F*>(dlsym(library, name));
    if (!entry) LogFault("enet.so has no \"{}\"; there is no reliable UDP", name);
    return entry != nullptr;
}

/// Null when the library is missing or incomplete.
static const EnetProxy::Library* LoadEnet() {
    std::error_code error;
    const auto folder = std::filesystem::read_symlink("/proc/self/exe", error).parent_path();
    // Its symbols stay its own: the system has a library of the same name.
    void* handle = dlopen((folder / "enet.so").c_str(), RTLD_NOW | RTLD_LOCAL);
    // `RTLD_NOW` makes a library with unresolved functions fail here, not at some later call.
    if (!handle) {
        LogFault("there is no reliable UDP: {}", dlerror());
        return nullptr;
    }
    // Static, because its address is handed out for the rest of the process. The handle is never
    // closed for the same reason: the entries point into the library.
    static EnetProxy::Library found;
    // The chain stops at the first missing entry, so one line is logged and the half-filled table
    // is not given out.
    const bool complete = Find(handle, "initialize", found.initialize) &&
                          Find(handle, "connect_server", found.connect_server) && Find(handle, "tick", found.tick) &&
                          Find(handle, "send_data_reliable", found.send_data_reliable) &&
                          Find(handle, "send_data_unreliable", found.send_data_unreliable) &&
                          Find(handle, "free_data", found.free_data) && Find(handle, "close_peer", found.close_peer) &&
                          Find(handle, "set_peer_time_out", found.set_peer_time_out) &&
                          Find(handle, "get_network_delay", found.get_network_delay) &&
                          Find(handle, "set_kcp_enable", found.set_kcp_enable);
    return complete ? &found : nullptr;
}

static std::atomic<const EnetProxy::Library*> enetInstead{nullptr};

static const EnetProxy::Library* Enet() {
    // Asked before the static below, so that with a replacement in place the real library isn't
    // even loaded.
    if (const auto* instead = enetInstead.load()) return instead;
    // Runs once, even with several threads arriving together. A failure is kept too: there is no
    // second attempt and no second error line.
    static const EnetProxy::Library* const library = LoadEnet();
    return library;
}

// Only the pointer is stored, so the table must outlive every call that may still use it.
void EnetProxy::Use(const Library* library) {
    enetInstead = library;
}

void EnetProxy::Initialize() {
    if (const auto* enet = Enet()) enet->initialize();
}
EnetProxy::Peer EnetProxy::ConnectServer(const std::string& host, uint32_t port) {
    const auto* enet = Enet();
    return enet ? enet->connect_server(host.c_str(), port) : nullptr;
}
// Without a library the result 0 ends a loop that drains events; the three outputs are then left
// unwritten.
int32_t EnetProxy::Tick(Peer* peer, void** payload, uint32_t* length) {
    const auto* enet = Enet();
    return enet ? enet->tick(peer, payload, length) : 0;
}
int32_t EnetProxy::SendDataReliable(Peer peer, const uint8_t* data, uint32_t length) {
    const auto* enet = Enet();
    return enet ? enet->send_data_reliable(peer, data, length) : -1;
}
int32_t EnetProxy::SendDataUnreliable(Peer peer, const uint8_t* data, uint32_t length) {
    const auto* enet = Enet();
    return enet ? enet->send_data_unreliable(peer, data, length) : -1;
}
int32_t EnetProxy::FreeData(void* payload) {
    const auto* enet = Enet();
    return enet ? enet->free_data(payload) : -1;
}
void EnetProxy::ClosePeer(Peer peer) {
    if (const auto* enet = Enet()) enet->close_peer(peer);
}
void EnetProxy::SetEnetTimeout(Peer peer, uint32_t limit, uint32_t minimum, uint32_t maximum) {
    if (const auto* enet = Enet()) enet->set_peer_time_out(peer, limit, minimum, maximum);
}
// 0 also stands for a missing library, so it doesn't prove a fast connection.
uint32_t EnetProxy::GetNetworkDelay(Peer peer) {
    const auto* enet = Enet();
    return enet ? enet->get_network_delay(peer) : 0;
}
void EnetProxy::SetKcpEnable(int32_t enable) {
    if (const auto* enet = Enet()) enet->set_kcp_enable(enable);
}

}  // namespace ZQ::Network
