/*
 * Checks which message the Lua scripts get for each kind of server list, which address is asked
 * for it, and how an IP address is looked up in the white list. The fixture lets a Lua function
 * collect messages in the table told; Told serves a list, clears that table and starts the
 * download, and Heard runs frames and returns what was collected.
 */
#include "update/server_list_updater.h"
#include "update/update_world.h"

namespace ZQ::Mgr {
using Utility::PUtilState;

class ServerLists : public UpdateWorld {
protected:
    ServerLists() {
        updater.updaterHandler = handler;
        Configure(R"("serverListURL":")" + server.Address() + R"(/list.json","getipUrl":")" + server.Address() +
                  R"(/ip","configUrl":")" + server.Address() + R"(/switch")");
        Web("ip", "1.2.3.4");
        game.StartScripts(R"(told = {}
            zq = {onMessageOld = function(name, body) table.insert(told, name .. (body and ":" .. tostring(body) or "")) end}
            ZQ.AppFacade.instance:RegisterLuaCommand({"SERVER_LIST_LOADED", "SERVER_LIST_DLOAD_ERR",
                "SERVER_LIST_DLOAD_EMPTY", "SERVER_LIST_DLOAD_DISABLE", "SWITCH_CONFIG_LOAD_SUCCESS"}))");
        Run(handler->Initialize(nullptr));
        // Forgotten here so that the updater has to ask for it; the count of 1 after four lists
        // shows that it is then kept.
        PUtilState::myIp.clear();
    }
    /// What the scripts have heard when the server's list is this text.
    std::string Told(const std::string& list) {
        Web("list.json", list);
        game.Lua().DoString("told = {}");
        updater.StartDownloadList();
        return Heard();
    }
    std::string Heard() {
        // Runs all 300 rounds even after a message has come, so that a second or late one is seen
        // too.
        for (int i = 0; i < 300; ++i) {
            game.Frames(1, 0.02);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return game.Lua().DoString("return table.concat(told, ' ')")[0].Text();
    }
    ServerListUpdater& updater = *ServerListUpdater::instance();
};

TEST_F(ServerLists, TellTheScriptsWhatCame) {
    EXPECT_EQ(Told("[]"), "SERVER_LIST_DLOAD_EMPTY");
    EXPECT_EQ(Told(R"({"serverlist":{},"whiteip":""})"), "SERVER_LIST_DLOAD_DISABLE");
    // A list that cannot be parsed produces no message at all.
    EXPECT_EQ(Told("{broken"), "");
    EXPECT_EQ(Told(R"({"serverlist":{"g":[{"name":"n","port":7}]},"whiteip":"11.2.3.45,1.2.3.4","notices":"u"})"),
              "SERVER_LIST_LOADED");
    EXPECT_EQ(updater.servDict["g"][0].port, 7);
    EXPECT_TRUE(updater.isWhiteIp);
    EXPECT_EQ(PUtilState::noticeUrl, "u");
    EXPECT_EQ(server.Count("/ip"), 1);
    engine::Delete(web.path + "/list.json");
    game.Lua().DoString("told = {}");
    updater.StartDownloadList();
    EXPECT_EQ(Heard(), "SERVER_LIST_DLOAD_ERR");

    Web("switch", "on");
    // The argument is not the address used: "on" comes from the configured configUrl.
    game.Lua().DoString("told = {}; ZQ.Mgr.SwitchConfigUpdater.instance:StartDownload('elsewhere')");
    EXPECT_EQ(Heard(), "SWITCH_CONFIG_LOAD_SUCCESS:on");
}

TEST_F(ServerLists, AddressesFollowChannelAndSwitch) {
    auto address = [&] {
        return engine::Replace(updater.AddParam2ServerListUrl(updater.updaterHandler->serverListURL()),
                               server.Address(), "");
    };
    EXPECT_THAT(address(), testing::StartsWith("/list.json?openid=&pid="));
    PUtilState::channelId = 12;
    handler->_serverListSwitch = 0;
    // With switch 0 the channel number goes before the extension.
    EXPECT_EQ(address(), "/list12.json");
    // Channel 12 has no entry, so the one for -1 applies; x has no equals sign and is skipped.
    PUtilState::tipVer = R"({"specifiedChannel":"3=_a|x|-1=_b"})";
    EXPECT_EQ(address(), "/list_b.json");
    PUtilState::tipVer.clear();
}

TEST(WhiteList, NamesWholeAddresses) {
    EXPECT_TRUE(ServerListUpdater::IsListed("5.6.7.8, 1.2.3.4;", "1.2.3.4"));
    EXPECT_FALSE(ServerListUpdater::IsListed("11.2.3.4 1.2.3.45", "1.2.3.4"));
    EXPECT_FALSE(ServerListUpdater::IsListed("1.2.3.4", ""));
}
}  // namespace ZQ::Mgr
