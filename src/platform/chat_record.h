#pragma once
#include <cstdint>
#include <string>

#include "engine/base/object.h"

/// One chat message as the chat store keeps it, and as the scripts fill and read it.
namespace ZQ::Mgr {

class ChatRecord final : public engine::Counted {
public:
    int32_t id = 0;      // of the row; 0 until it is stored
    int64_t mygbId = 0;  // the player who owns the record
    int64_t gbId = 0;    // a player of the conversation
    int32_t channelType = 0;
    int64_t channelID = 0;  // between two players: the other one
    std::string rolename;   // from here on: of the sender
    int32_t school = 0, headFrame = 0;
    std::string text, voiceText;
    int64_t time = 0;  // orders the records
    int32_t vip = 0, level = 0, serverId = 0, careerLevel = 0, topLevel = 0, hunterLevel = 0, warGodBlessId = 0;

    std::string ToString() const;
};

}  // namespace ZQ::Mgr
