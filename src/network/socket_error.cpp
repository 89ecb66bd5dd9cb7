/*
 * Translates errno values into Windows Sockets error numbers with a readable name, so ECONNREFUSED
 * becomes 10061, "ConnectionRefused".
 */
#include "network/socket_error.h"

#include <cerrno>

namespace ZQ::Network {

SocketError SocketErrorOf(int error) {
    switch (error) {
        // EWOULDBLOCK has the same value on Linux; a case of its own would be a duplicate and not
        // compile.
        case EAGAIN:
            return {10035, "WouldBlock"};
        case EMSGSIZE:
            return {10040, "MessageSize"};
        case EADDRNOTAVAIL:
            return {10049, "AddressNotAvailable"};
        case ENETDOWN:
            return {10050, "NetworkDown"};
        case ENETUNREACH:
            return {10051, "NetworkUnreachable"};
        case ENETRESET:
            return {10052, "NetworkReset"};
        case ECONNABORTED:
            return {10053, "ConnectionAborted"};
        case ECONNRESET:
            return {10054, "ConnectionReset"};
        case ENOBUFS:
            return {10055, "NoBufferSpaceAvailable"};
        case ENOTCONN:
            return {10057, "NotConnected"};
        // Raised by sending on a connection whose sending side is already shut.
        case EPIPE:
            return {10058, "Shutdown"};
        case ETIMEDOUT:
            return {10060, "TimedOut"};
        case ECONNREFUSED:
            return {10061, "ConnectionRefused"};
        case EHOSTDOWN:
            return {10064, "HostDown"};
        case EHOSTUNREACH:
            return {10065, "HostUnreachable"};
        // Takes in 0 as well, so a success passed in also comes out as an error.
        default:
            return {-1, "SocketError"};
    }
}

}  // namespace ZQ::Network
