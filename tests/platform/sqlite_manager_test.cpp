/*
 * Tests the chat record store against a real SQLite file in the game's folder. Most tests create
 * the table, insert records through Message and read them back. Setting store to null closes the
 * database, so a test can replace or damage the file and open it again. The file is thus the only
 * state shared by two stores, and the game's log tells what happened while opening.
 */
#include "platform/sqlite_manager.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "support/game_test.h"
#include "support/script_surface.h"

namespace ZQ::Mgr {
using testing::ElementsAre;

struct ChatStoreTest : testing::Test {
    engine::Ptr<ChatRecord> Message(int64_t mine, int64_t player, int64_t channel, int64_t time,
                                    const std::string& text = "hi") {
        auto record = engine::Make<ChatRecord>();
        record->mygbId = mine, record->gbId = player, record->channelID = channel, record->time = time,
        record->text = text;
        // Insert writes the new row's key back into the record, which is why callers can read the
        // id from the result.
        store->Insert(*record);
        return record;
    }
    std::vector<int64_t> Times(const std::vector<engine::Ptr<ChatRecord>>& records) {
        std::vector<int64_t> times;
        for (auto& record : records) times.push_back(record->time);
        return times;
    }
    GameTest game;
    const engine::Type* chat = &engine::TypeFor<ChatRecord>();
    // Declared after game, so it is opened once the game's folder exists and closed before the
    // game goes away.
    engine::Ptr<SQliteManager> store = engine::Make<SQliteManager>();
};

TEST_F(ChatStoreTest, ScriptsReachEveryMember) {
    EXPECT_THAT(MissingForScripts(
                    {{"ZQ.Mgr.SQliteManager",
                      {"()", "ExecuteSql", "CreateTable", "DropTable", "Insert", "InsertOrReplace", "InsertAll",
                       "Delete", "DeleteAll", "Update", "UpdateAll", "Find", "FindAllChatRecord",
                       "FindRecordsByGbIdOrChannelID", "CheckChatRecordLimit"}},
                     {"ZQ.Mgr.ChatRecord",
                      {"()",       "id",          "mygbId",   "gbId",        "channelType",   "channelID", "rolename",
                       "school",   "headFrame",   "text",     "voiceText",   "time",          "vip",       "level",
                       "serverId", "careerLevel", "topLevel", "hunterLevel", "warGodBlessId", "ToString"}}}),
                testing::IsEmpty());
}

TEST_F(ChatStoreTest, RecordsComeBackAfterARestart) {
    store->CreateTable(chat);
    // Quotes, a second statement and characters beyond ASCII must come back unchanged, which holds
    // only if the text is bound as a value and never pasted into the SQL.
    const std::string text = "Robert'); drop table ChatRecord;-- \"“你好”\" 😀";
    // 9007199254740993 is 2 to the power of 53 plus 1. A double can't hold it, so a detour through
    // one would return a number that is smaller by 1.
    int32_t id = Message(9007199254740993, 2, 3, 4, text)->id;
    EXPECT_EQ(id, 1);
    // Closed in a step of its own, because a plain assignment would open the new store while the
    // old one still holds the file.
    store = nullptr;
    store = engine::Make<SQliteManager>();
    engine::Ptr<engine::Counted> found = store->Find(id, chat);
    auto* record = dynamic_cast<ChatRecord*>(found.Get());
    ASSERT_TRUE(record);
    EXPECT_EQ(record->text, text);
    EXPECT_EQ(record->mygbId, 9007199254740993);
    EXPECT_FALSE(store->Find(77, chat));

    record->text = "changed";
    EXPECT_EQ(store->Update(*record), 1);
    EXPECT_EQ(store->FindAllChatRecord().at(0)->text, "changed");
    EXPECT_EQ(store->Delete(id, chat), 1);
    // The result is the number of rows touched, so deleting the same id again gives 0.
    EXPECT_EQ(store->Delete(id, chat), 0);
}

TEST_F(ChatStoreTest, TheFirstStartTakesThePackagesDatabase) {
    store->CreateTable(chat);
    Message(1, 2, 3, 4, "shipped");
    store = nullptr;
    const std::string made = game.folder.path + "/sqlite/orvanedata.db";
    engine::TheFolders().package = game.folder.path + "/package";
    engine::MoveFile(made, engine::TheFolders().package + "/orvanedata.db");
    // Reading the log also empties it, so this drops earlier messages and each round below counts
    // just its own.
    game.Logged();
    for (int start : {1, 2}) {
        store = engine::Make<SQliteManager>();
        EXPECT_EQ(store->FindAllChatRecord().at(0)->text, "shipped");
        // The first start logs one line more than the second: the package's database is taken over
        // only while there is none in the game's folder.
        EXPECT_EQ(game.Logged(engine::LogLevel::Info).size(), start == 1 ? 2u : 1u);
        store = nullptr;
    }
}

TEST_F(ChatStoreTest, ADamagedDatabaseIsPutAside) {
    const std::string path = game.folder.path + "/sqlite/orvanedata.db";
    store->CreateTable(chat);
    // 200 texts of 500 characters make about 100000 bytes, enough for many pages.
    for (int i = 0; i < 200; ++i) Message(1, 2, 3, i, std::string(500, 'x'));
    store = nullptr;
    const std::string whole = *engine::ReadFile(path);
    ASSERT_GT(whole.size(), 50000u);
    // Three kinds of damage: no SQLite header at all, a true header with most pages cut off, and a
    // file shorter than the 100 bytes of a header.
    for (const std::string& damaged : {std::string(5000, 'x'), whole.substr(0, 20000), std::string("short")}) {
        engine::WriteFile(path, damaged);
        game.Logged();
        store = engine::Make<SQliteManager>();
        EXPECT_THAT(game.Logged(engine::LogLevel::Error),
                    ElementsAre(testing::HasSubstr("orvanedata.db is damaged; it is kept as orvanedata.db.damaged")));
        store->CreateTable(chat);
        Message(1, 2, 3, 4);
        store = nullptr;
        // The damaged bytes are kept exactly, and each round replaces the copy of the round
        // before.
        EXPECT_EQ(engine::ReadFile(path + ".damaged"), damaged);
        store = engine::Make<SQliteManager>();
        EXPECT_EQ(store->FindAllChatRecord().size(), 1u);
        store = nullptr;
    }
    EXPECT_TRUE(game.Logged(engine::LogLevel::Error).empty());
}

TEST_F(ChatStoreTest, DamageBehindTheFirstPageIsFoundLater) {
    const std::string path = game.folder.path + "/sqlite/orvanedata.db";
    store->CreateTable(chat);
    for (int i = 0; i < 200; ++i) Message(1, 2, 3, i, std::string(500, 'x'));
    store = nullptr;
    std::string damaged = *engine::ReadFile(path);
    // The first 4096 bytes, SQLite's usual page size, hold the header and the schema. They stay
    // intact, so opening and CreateTable notice nothing.
    std::fill(damaged.begin() + 4096, damaged.end(), '\x55');
    // The damage is met by a query in the first round and by an insert in the second; both ways
    // must end in a working store.
    for (bool reading : {true, false}) {
        engine::WriteFile(path, damaged);
        game.Logged();
        store = engine::Make<SQliteManager>();
        store->CreateTable(chat);
        if (reading) {
            EXPECT_TRUE(store->FindAllChatRecord().empty());
        }
        Message(1, 2, 3, 4);
        // The new database got its table without another CreateTable here, and the insert that met
        // the damage was not lost.
        EXPECT_EQ(store->FindAllChatRecord().size(), 1u);
        EXPECT_THAT(game.Logged(engine::LogLevel::Error), ElementsAre(testing::HasSubstr("a new one begins")));
        store = nullptr;
    }
}

TEST_F(ChatStoreTest, ALockedDatabaseIsAnErrorUntilItIsFree) {
    store->CreateTable(chat);
    Message(1, 2, 3, 4);
    auto other = engine::Make<SQliteManager>();
    other->ExecuteSql("begin exclusive");
    EXPECT_THROW(Message(1, 2, 3, 5), engine::ScriptError);
    // SQLite lets others read during an exclusive transaction only with a write-ahead log, so this
    // check depends on that journal mode.
    EXPECT_EQ(engine::Make<SQliteManager>()->FindAllChatRecord().size(), 1u);  // reading and opening go on
    other->ExecuteSql("rollback");
    Message(1, 2, 3, 6);
    // The records with times 4 and 6 are there; the refused one with time 5 was not stored later.
    EXPECT_EQ(store->FindAllChatRecord().size(), 2u);
}

TEST_F(ChatStoreTest, AConversationKeepsItsNewestRecords) {
    store->CreateTable(chat);
    // Stored from both sides, not in order of time, beside those of others.
    for (int64_t time : {5, 1, 4}) Message(1, 10, 20, time);
    for (int64_t time : {2, 6, 3}) Message(1, 20, 10, time);
    Message(2, 10, 20, 0), Message(1, 10, 30, 0);
    // The conversation has exactly six records, so a limit of 6 removes nothing and the answer is
    // false.
    EXPECT_FALSE(store->CheckChatRecordLimit(1, 10, 20, 6));
    EXPECT_TRUE(store->CheckChatRecordLimit(1, 20, 10, 4));
    // With a limit of 4 the oldest two, times 1 and 2, go, no matter which side stored them. The
    // rest keep their stored order, and the two records with time 0 survive because they belong to
    // other conversations.
    EXPECT_THAT(Times(store->FindAllChatRecord()), ElementsAre(5, 4, 6, 3, 0, 0));
    // Owner 1 with player or channel 10 matches times 5, 4, 6, 3 and 0. The newest three are
    // chosen, then returned in stored order.
    EXPECT_THAT(Times(store->FindRecordsByGbIdOrChannelID(1, 10, 10, 3)), ElementsAre(5, 4, 6));
    EXPECT_THAT(Times(store->FindRecordsByGbIdOrChannelID(1, 10, 30, 20)), ElementsAre(5, 4, 0));
}

TEST_F(ChatStoreTest, OldTablesGetTheNewColumns) {
    // The column is spelled Text here. SQLite ignores case in column names, so adding a second one
    // called text would fail.
    store->ExecuteSql("create table ChatRecord (id integer primary key autoincrement, Text varchar)");
    store->ExecuteSql("insert into ChatRecord (text) values (?)", {"old"});
    EXPECT_GT(store->CreateTable(chat), 0);
    // Nothing is missing any more, so a second call changes nothing and returns 0.
    EXPECT_EQ(store->CreateTable(chat), 0);
    Message(1, 2, 3, 4, "new");
    EXPECT_EQ(store->FindAllChatRecord().at(0)->text, "old");
    EXPECT_EQ(store->FindAllChatRecord().at(1)->mygbId, 1);
}

TEST_F(ChatStoreTest, ScriptsKeepRecords) {
    game.StartScripts();
    store = nullptr;
    // Record is local to each chunk and therefore put in front of every text, while store is a Lua
    // global that lasts from one run to the next.
    auto run = [&](const std::string& text) { return game.Lua().DoString("local Record = ZQ.Mgr.ChatRecord " + text); };
    // The result joins 3 stored, 1 + 1 replaced, 2 changed with a time above 1, and 3 records in
    // all, then the three texts. A total of 3 also shows that InsertAll gave list[2] its id;
    // without it, replacing would have added a fourth row.
    EXPECT_EQ(run(R"(
        store = ZQ.Mgr.SQliteManager()
        store:CreateTable(Record)
        local list = {}
        for i = 1, 3 do
            list[i] = Record()
            list[i].text, list[i].time = "t" .. i, i
        end
        local stored = store:InsertAll(list)
        list[2].text = "two"
        local replaced = store:InsertOrReplace(list[2]) + store:Update(list[3], Record)
        local changed = store:ExecuteSql("update ChatRecord set rolename = ? where time > ?", "O'Hara", 1)
        local all = store:FindAllChatRecord()
        return stored .. replaced .. changed .. #all .. all[2].text .. all[3].rolename .. store:Find(1, Record).text)")
                  [0]
                      .Text(),
              "3223twoO'Harat1");
    run("ZQ.AppFacade.instance:AddManager(ZQ.Mgr.SQliteManager, store)");
    EXPECT_EQ(ZQ::FrameworkFacade::sqliteManager()->FindAllChatRecord().size(), 3u);
    // A failure in the middle takes all of it back.
    EXPECT_ANY_THROW(run("store:InsertAll({Record(), ZQ.Mgr.InputManager()})"));
    EXPECT_EQ(run("return #store:FindAllChatRecord()")[0].Int(), 3);
    // Refused are a second statement in one call, a placeholder without a value, broken SQL and a
    // type that is no record.
    for (const char* wrong : {"store:ExecuteSql('delete from ChatRecord; drop table ChatRecord')",
                              "store:ExecuteSql('delete from ChatRecord where id = ?')", "store:ExecuteSql('nonsense')",
                              "store:CreateTable(ZQ.Mgr.InputManager)"})
        EXPECT_ANY_THROW(run(wrong)) << wrong;
    // Still 3, so the delete in front of the second statement didn't run either.
    EXPECT_EQ(run("return #store:FindAllChatRecord()")[0].Int(), 3);
    // The uneven spacing, as in mygbId =0, belongs to the expected text.
    EXPECT_EQ(run("return Record():ToString()")[0].Text(),
              "[ChatRecord: Id=0, mygbId =0 gbId=0, channelType=0, channelID=0, rolename=, school=0, headFrame=0, "
              "text=, voiceText=, time=0, "
              "vip=0, level=0, serverId=0, careerLevel=0, topLevel=0, hunterLevel=0, warGodBlessId=0]");
}
}  // namespace ZQ::Mgr
