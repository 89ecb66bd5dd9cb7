#pragma once
#include <cstdint>
#include <string_view>

namespace ZQ::Network {

/// The number and name under which the scripts know a socket error, for a value of errno.
struct SocketError {
    int32_t code;
    std::string_view name;
};
SocketError SocketErrorOf(int error);

}  // namespace ZQ::Network
