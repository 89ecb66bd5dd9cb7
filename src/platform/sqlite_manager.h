#pragma once
#include <memory>
#include <string>
#include <vector>

#include "engine/script/value.h"
#include "platform/chat_record.h"

/// The player's chat history in a SQLite database, and tables of other records
/// for the scripts. A record class has a table of its name with a column for
/// each saved field, in order of its description; the field "id" is the key,
/// which the database gives out. Values only ever travel bound to a statement,
/// never inside its text. Lifetime: the scripts make it; the database is open
/// as long as they hold it. Threads: main thread. Errors: what the
/// database refuses is thrown, with its reason. Example:
///     local store = ZQ.Mgr.SQliteManager()
///     store:CreateTable(ZQ.Mgr.ChatRecord)
///     store:ExecuteSql("delete from ChatRecord where rolename = ?", name)
struct sqlite3;
struct sqlite3_stmt;

namespace ZQ::Mgr {

class SQliteManager final : public engine::Counted {
public:
    using RecordType = const engine::Type*;
    using Record = engine::Ptr<engine::Counted>;
    static constexpr const char* DB_NAME = "orvanedata.db";
    static constexpr const char* SQLITE_STR = "sqlite";

    /// Opens the store in the data folder; the first time it begins as a copy of
    /// the package's own. A damaged one is put aside, with an error line.
    SQliteManager();
    ~SQliteManager() override;

    /// One statement without rows; gives the number of rows changed. The values
    /// are bound to its question marks.
    int32_t ExecuteSql(const std::string& sqlStr, const std::vector<engine::Value>& values = {});
    /// Makes the table, or adds the columns that it lacks. Gives the number of
    /// statements that took.
    int32_t CreateTable(RecordType type);
    int32_t DropTable(RecordType type);
    /// The record gets its new id.
    int32_t Insert(engine::Counted& obj);
    int32_t InsertOrReplace(engine::Counted& obj);
    /// All or none.
    int32_t InsertAll(const std::vector<Record>& luatable);
    int32_t Delete(const engine::Value& primaryKey, RecordType type);
    int32_t DeleteAll(RecordType type);
    int32_t Update(engine::Counted& obj);
    int32_t UpdateAll(const std::vector<Record>& objtable);
    Record Find(const engine::Value& primaryKey, RecordType type);

    std::vector<engine::Ptr<ChatRecord>> FindAllChatRecord();
    /// The player's oldest records with the other player, or of the channel.
    std::vector<engine::Ptr<ChatRecord>> FindRecordsByGbIdOrChannelID(int64_t mygbId, int64_t gbid, int64_t channelID,
                                                                      int32_t cnt);
    /// Deletes the oldest records of a conversation beyond `limit`, from
    /// whichever side they were stored. True when any went.
    bool CheckChatRecordLimit(int64_t mygbId, int64_t gbid, int64_t channelID, int32_t limit);

private:
    class Statement;
    class Transaction;
    /// False when the file is damaged.
    bool Open();
    /// Puts the damaged file aside and makes the same tables in a new one.
    void BeginAnew();
    /// Runs it, and once more in a new file when the store turns out to be
    /// damaged.
    template <class F>
    auto Mending(F&& run);
    int32_t Run(const std::string& sql, const std::vector<engine::Value>& values);
    std::vector<Record> Select(RecordType type, const std::string& rest, const std::vector<engine::Value>& values);
    std::vector<Record> SelectNow(RecordType type, const std::string& rest, const std::vector<engine::Value>& values);
    std::vector<engine::Ptr<ChatRecord>> SelectChat(const std::string& rest, const std::vector<engine::Value>& values);

    sqlite3* _connection = nullptr;
    std::string path_;
    std::vector<RecordType> tables_;  // as they were asked for
    bool beginning_ = false;
};

}  // namespace ZQ::Mgr
