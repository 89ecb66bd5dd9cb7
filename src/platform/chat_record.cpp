#include "platform/chat_record.h"

#include "core/utility/format.h"
#include "engine/script/describe.h"

namespace ZQ::Mgr {

std::string ChatRecord::ToString() const {
    return Utility::Format(
        "[ChatRecord: Id={0}, mygbId ={1} gbId={2}, channelType={3}, channelID={4}, rolename={5}, school={6}, "
        "headFrame={7}, text={8}, "
        "voiceText={9}, time={10}, vip={11}, level={12}, serverId={13}, careerLevel={14}, topLevel={15}, "
        "hunterLevel={16}, "
        "warGodBlessId={17}]",
        id, mygbId, gbId, channelType, channelID, rolename, school, headFrame, text, voiceText, time, vip, level,
        serverId, careerLevel, topLevel, hunterLevel, warGodBlessId);
}

// The table's columns, in this order.
#define COLUMN(name) type.Field<&ChatRecord::name>(#name)
DESCRIBE(ChatRecord) {
    type.Base<engine::Counted>();
    type.Summary("A chat message in the chat store.");
    type.Constructor<>();
    COLUMN(id), COLUMN(mygbId), COLUMN(gbId), COLUMN(channelType), COLUMN(channelID), COLUMN(rolename), COLUMN(school);
    COLUMN(headFrame), COLUMN(text), COLUMN(voiceText), COLUMN(time), COLUMN(vip), COLUMN(level), COLUMN(serverId);
    COLUMN(careerLevel), COLUMN(topLevel), COLUMN(hunterLevel), COLUMN(warGodBlessId);
    type.Methods<&ChatRecord::ToString>();
}
#undef COLUMN

}  // namespace ZQ::Mgr
