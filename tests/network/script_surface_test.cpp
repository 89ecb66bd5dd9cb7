#include "support/script_surface.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

/// What the scripts call by name must be there under exactly these names.
namespace ZQ::Network {

TEST(ScriptSurface, TheConnection) {
    EXPECT_THAT(MissingFromList(R"(
ZQ.Network.NetworkManager: ConnectServer SendPackedDataReliable ClosePeer SetAesPriviteKey SetKcpEnable
    GetNetworkDelay usingTCP)"),
                testing::IsEmpty());
}

}  // namespace ZQ::Network
