/*
 * Gives a chat record its text form and describes the class to the scripts. Both lists name the
 * same eighteen fields in the same order and are kept by hand, so a new field has to be added to
 * the format text, to its arguments and to the described fields.
 */
#include "platform/chat_record.h"

#include "core/utility/format.h"
#include "engine/script/describe.h"

namespace ZQ::Mgr {

std::string ChatRecord::ToString() const {
    // The numbers in braces are positions in the argument list, counted from 0: {17} takes
    // warGodBlessId, the eighteenth. A field put in the middle shifts the number of each one
    // behind it.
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
DESCRIBE(ChatRecord) {
    type.Base<engine::Counted>();
    type.Summary("A chat message in the chat store.");
    type.Constructor<>();
    type.Fields<&ChatRecord::id, &ChatRecord::mygbId, &ChatRecord::gbId, &ChatRecord::channelType,
                &ChatRecord::channelID, &ChatRecord::rolename, &ChatRecord::school, &ChatRecord::headFrame,
                &ChatRecord::text, &ChatRecord::voiceText, &ChatRecord::time, &ChatRecord::vip, &ChatRecord::level,
                &ChatRecord::serverId, &ChatRecord::careerLevel, &ChatRecord::topLevel, &ChatRecord::hunterLevel,
                &ChatRecord::warGodBlessId>();
    type.Methods<&ChatRecord::ToString>();
}

}  // namespace ZQ::Mgr
