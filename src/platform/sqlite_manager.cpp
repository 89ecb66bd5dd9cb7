#include "platform/sqlite_manager.h"

#include <sqlite3.h>

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/facade.h"
#include "core/game_log.h"
#include "engine/base/files.h"
#include "engine/script/describe.h"

namespace ZQ::Mgr {
using engine::Field;
using engine::Instance;
using engine::ScriptError;
using engine::Value;
using Utility::GameLog;

namespace {
/// Any page of the file may show it, long after the start.
struct DamagedStore : ScriptError {
    using ScriptError::ScriptError;
};
bool IsDamage(int code) {
    return (code & 0xFF) == SQLITE_NOTADB || (code & 0xFF) == SQLITE_CORRUPT;
}
[[noreturn]] void FailDatabase(sqlite3* database, const std::string& what) {
    std::string text = engine::Print("chat store: {}: {}", what, database ? sqlite3_errmsg(database) : "no memory");
    if (database && IsDamage(sqlite3_errcode(database))) throw DamagedStore(text);
    throw ScriptError(text);
}

std::string Quoted(std::string_view name) {
    return '"' + engine::Replace(name, "\"", "\"\"") + '"';
}

/// How a field is kept; none for what no column can hold.
const char* ColumnKind(const Field& field) {
    if (!field.saved || field.offset < 0) return nullptr;
    auto is = [&]<class T>(std::type_identity<T>) { return field.kind == &engine::KindOf<T>(); };
    if (is(std::type_identity<int32_t>()) || is(std::type_identity<bool>())) return "integer";
    if (is(std::type_identity<int64_t>())) return "bigint";
    if (is(std::type_identity<float>()) || is(std::type_identity<double>())) return "float";
    return is(std::type_identity<std::string>()) ? "varchar" : nullptr;
}

Value ReadField(const Field& field, Instance& record) {
    void* at = field.Address(&record);
    if (field.kind == &engine::KindOf<int32_t>()) return *static_cast<int32_t*>(at);
    if (field.kind == &engine::KindOf<bool>()) return *static_cast<bool*>(at);
    if (field.kind == &engine::KindOf<int64_t>()) return *static_cast<int64_t*>(at);
    if (field.kind == &engine::KindOf<float>()) return *static_cast<float*>(at);
    if (field.kind == &engine::KindOf<double>()) return *static_cast<double*>(at);
    return *static_cast<std::string*>(at);
}

void WriteField(const Field& field, Instance& record, sqlite3_stmt* row, int column) {
    void* at = field.Address(&record);
    if (field.kind == &engine::KindOf<int32_t>())
        *static_cast<int32_t*>(at) = sqlite3_column_int(row, column);
    else if (field.kind == &engine::KindOf<bool>())
        *static_cast<bool*>(at) = sqlite3_column_int(row, column) != 0;
    else if (field.kind == &engine::KindOf<int64_t>())
        *static_cast<int64_t*>(at) = sqlite3_column_int64(row, column);
    else if (field.kind == &engine::KindOf<float>())
        *static_cast<float*>(at) = float(sqlite3_column_double(row, column));
    else if (field.kind == &engine::KindOf<double>())
        *static_cast<double*>(at) = sqlite3_column_double(row, column);
    else if (auto* text = reinterpret_cast<const char*>(sqlite3_column_text(row, column)))
        static_cast<std::string*>(at)->assign(text, size_t(sqlite3_column_bytes(row, column)));
}

/// A record class as a table.
struct RecordTable {
    std::string name;
    const engine::Type* type;
    const Field* key = nullptr;
    std::vector<const Field*> columns;

    explicit RecordTable(const engine::Type* of) : type(of) {
        if (!of) throw ScriptError("chat store: there is no record class");
        name = Quoted(Core::Facade::SimpleName(*of));
        for (const Field* field : of->AllFields())
            if (ColumnKind(*field)) columns.push_back(field);
        key = of->FindField("id");
        if (!key || !ColumnKind(*key) || !of->make || !of->IsA(engine::TypeFor<engine::Counted>()))
            throw ScriptError(engine::Print("chat store: {} is no record class with an \"id\"", of->name));
    }
    std::string Column(const Field& field) const {
        std::string text = Quoted(field.name) + " " + ColumnKind(field);
        return &field == key ? text + " primary key autoincrement not null" : text;
    }
};
}  // namespace

// --- statements -----------------------------------------------------------------------------------------------------

class SQliteManager::Statement {
public:
    Statement(sqlite3* database, const std::string& sql, const std::vector<Value>& values)
        : database_(database), sql_(sql) {
        const char* rest = nullptr;
        if (sqlite3_prepare_v2(database, sql.data(), int(sql.size()), &row_, &rest) != SQLITE_OK)
            FailDatabase(database, sql);
        try {
            Check(rest, values);
            for (size_t i = 0; i < values.size(); ++i) Bind(int(i) + 1, values[i]);
        } catch (...) {
            sqlite3_finalize(row_);
            throw;
        }
    }
    Statement(const Statement&) = delete;
    ~Statement() { sqlite3_finalize(row_); }

    /// False behind the last row.
    bool Step() {
        int result = sqlite3_step(row_);
        if (result != SQLITE_ROW && result != SQLITE_DONE) FailDatabase(database_, sql_);
        return result == SQLITE_ROW;
    }
    sqlite3_stmt* Row() const { return row_; }

private:
    void Check(const char* rest, const std::vector<Value>& values) {
        if (!row_) throw ScriptError("chat store: there is no statement");
        if (!engine::Trim(rest).empty() && engine::Trim(rest) != ";")
            throw ScriptError(engine::Print("chat store: more than one statement: {}", sql_));
        if (sqlite3_bind_parameter_count(row_) != int(values.size()))
            throw ScriptError(engine::Print("chat store: {} values for {} question marks: {}", values.size(),
                                            sqlite3_bind_parameter_count(row_), sql_));
    }
    void Bind(int place, const Value& value) {
        int result;
        if (value.IsNone())
            result = sqlite3_bind_null(row_, place);
        else if (value.IsText()) {
            std::string text = value.Text();
            result = sqlite3_bind_text(row_, place, text.data(), int(text.size()), SQLITE_TRANSIENT);
        } else if (auto* flag = std::get_if<bool>(&value.any))
            result = sqlite3_bind_int(row_, place, *flag);
        else if (auto* whole = std::get_if<int64_t>(&value.any))
            result = sqlite3_bind_int64(row_, place, *whole);
        else if (std::holds_alternative<uint64_t>(value.any))
            result = sqlite3_bind_int64(row_, place, value.Int());
        else if (auto* number = std::get_if<double>(&value.any)) {
            // The scripts' whole numbers are whole in the database, too.
            bool isWhole = std::abs(*number) <= 9007199254740992.0 && std::trunc(*number) == *number;
            result =
                isWhole ? sqlite3_bind_int64(row_, place, int64_t(*number)) : sqlite3_bind_double(row_, place, *number);
        } else
            throw ScriptError(engine::Print("chat store: a column can't hold {}", value.Show()));
        if (result != SQLITE_OK) FailDatabase(database_, sql_);
    }
    sqlite3* database_;
    std::string sql_;
    sqlite3_stmt* row_ = nullptr;
};

/// Taken back unless it was finished.
class SQliteManager::Transaction {
public:
    explicit Transaction(SQliteManager& store) : store_(store) { store_.Run("begin immediate", {}); }
    Transaction(const Transaction&) = delete;
    ~Transaction() {
        if (!done_) sqlite3_exec(store_._connection, "rollback", nullptr, nullptr, nullptr);
    }
    void Finish() {
        // It ended with the damaged file when the store began anew meanwhile.
        if (!sqlite3_get_autocommit(store_._connection)) store_.Run("commit", {});
        done_ = true;
    }

private:
    SQliteManager& store_;
    bool done_ = false;
};

template <class F>
auto SQliteManager::Mending(F&& run) {
    if (beginning_) return run();
    try {
        return run();
    } catch (const DamagedStore&) {
        BeginAnew();
    }
    return run();
}

int32_t SQliteManager::Run(const std::string& sql, const std::vector<Value>& values) {
    return Mending([&] {
        Statement statement(_connection, sql, values);
        int before = sqlite3_total_changes(_connection);
        while (statement.Step()) {
        }
        return sqlite3_total_changes(_connection) - before;
    });
}

std::vector<SQliteManager::Record> SQliteManager::Select(RecordType type, const std::string& rest,
                                                         const std::vector<Value>& values) {
    return Mending([&] { return SelectNow(type, rest, values); });
}
std::vector<SQliteManager::Record> SQliteManager::SelectNow(RecordType type, const std::string& rest,
                                                            const std::vector<Value>& values) {
    RecordTable table(type);
    Statement statement(_connection, "select * from " + table.name + " " + rest, values);
    std::vector<const Field*> fields;  // by column; the table may be older than the class
    for (int i = 0; i < sqlite3_column_count(statement.Row()); ++i) {
        const Field* found = nullptr;
        for (const Field* field : table.columns)
            if (engine::EqualNoCase(field->name, sqlite3_column_name(statement.Row(), i))) found = field;
        fields.push_back(found);
    }
    std::vector<Record> records;
    while (statement.Step()) {
        Record record(static_cast<engine::Counted*>(type->make()));
        for (size_t i = 0; i < fields.size(); ++i)
            if (fields[i]) WriteField(*fields[i], *record, statement.Row(), int(i));
        records.push_back(std::move(record));
    }
    return records;
}

// --- the store ------------------------------------------------------------------------------------------------------

/// The database with the two files that SQLite keeps beside it while it is
/// open; one must never meet another's.
static constexpr const char* databaseFiles[] = {"", "-wal", "-shm"};

SQliteManager::SQliteManager() {
    std::string folder = engine::Print("{}/{}", engine::TheFolders().data, SQLITE_STR);
    path_ = engine::Print("{}/{}", folder, DB_NAME);
    engine::MakeFolders(folder);
    if (!Open()) BeginAnew();
}

void SQliteManager::BeginAnew() {
    // It would be refused from now on: the history begins anew, and the old file
    // stays for those who can mend it.
    engine::Error(
        "the chat history {} is damaged; it is kept as {}.damaged, and "
        "a new one begins",
        path_, engine::NameOf(path_));
    sqlite3_close_v2(std::exchange(_connection, nullptr));
    for (const char* part : databaseFiles) {
        engine::Delete(path_ + ".damaged" + part);
        engine::MoveFile(path_ + part, path_ + ".damaged" + part);
    }
    if (!Open()) throw ScriptError(engine::Print("chat store: {} is damaged", path_));
    beginning_ = true;
    for (RecordType type : std::exchange(tables_, {})) CreateTable(type);
    beginning_ = false;
}

bool SQliteManager::Open() {
    const std::string& path = path_;
    if (!engine::FileExists(path)) {
        for (const char* part : databaseFiles) engine::Delete(path + part);
        // As a whole or not at all: half a database would stay for good.
        std::string shipped = engine::Print("{}/{}", engine::TheFolders().package, DB_NAME);
        if (engine::FileExists(shipped) && engine::CopyFile(shipped, path))
            GameLog::Log("Sqlite copy from StreamingAssets");
    }
    GameLog::Log("Sqlite Final PATH " + path);
    if (sqlite3_open_v2(path.c_str(), &_connection, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE, nullptr) != SQLITE_OK) {
        std::string reason = _connection ? sqlite3_errmsg(_connection) : "no memory";
        sqlite3_close(std::exchange(_connection, nullptr));
        throw ScriptError(engine::Print("chat store: {} can't be opened: {}", path, reason));
    }
    sqlite3_busy_timeout(_connection, 1000);
    // Messages are stored one by one during the game: a write must not wait for
    // the disk.
    const int result =
        sqlite3_exec(_connection, "pragma synchronous = normal; pragma journal_mode = wal", nullptr, nullptr, nullptr);
    if (!IsDamage(result)) return true;
    sqlite3_close(std::exchange(_connection, nullptr));
    return false;
}

SQliteManager::~SQliteManager() {
    sqlite3_close(_connection);
}

int32_t SQliteManager::ExecuteSql(const std::string& sqlStr, const std::vector<Value>& values) {
    return Run(sqlStr, values);
}

int32_t SQliteManager::CreateTable(RecordType type) {
    RecordTable table(type);
    if (std::find(tables_.begin(), tables_.end(), type) == tables_.end()) tables_.push_back(type);
    std::vector<std::string> there = Mending([&] {
        std::vector<std::string> names;
        Statement columns(_connection, "select name from pragma_table_info(?)", {Core::Facade::SimpleName(*type)});
        while (columns.Step()) names.push_back(reinterpret_cast<const char*>(sqlite3_column_text(columns.Row(), 0)));
        return names;
    });
    if (there.empty()) {
        std::vector<std::string> columns;
        for (const Field* field : table.columns) columns.push_back(table.Column(*field));
        Run("create table " + table.name + " (" + engine::Join(columns, ", ") + ")", {});
        return 1;
    }
    int32_t added = 0;
    for (const Field* field : table.columns) {
        bool known =
            std::any_of(there.begin(), there.end(), [&](auto& name) { return engine::EqualNoCase(name, field->name); });
        if (!known) Run("alter table " + table.name + " add column " + table.Column(*field), {}), ++added;
    }
    return added;
}

int32_t SQliteManager::DropTable(RecordType type) {
    Run("drop table if exists " + RecordTable(type).name, {});
    return 0;
}

/// Without an id yet, the database gives the next one.
static std::pair<std::string, std::vector<Value>> InsertStatement(const char* verb, const RecordTable& table,
                                                                  Instance& record, bool newId) {
    std::vector<std::string> names, marks;
    std::vector<Value> values;
    for (const Field* field : table.columns) {
        if (newId && field == table.key) continue;
        names.push_back(Quoted(field->name));
        marks.push_back("?");
        values.push_back(ReadField(*field, record));
    }
    return {engine::Print("{} into {} ({}) values ({})", verb, table.name, engine::Join(names, ", "),
                          engine::Join(marks, ", ")),
            values};
}
static void SetKey(const RecordTable& table, Instance& record, int64_t key) {
    void* at = table.key->Address(&record);
    if (table.key->kind == &engine::KindOf<int64_t>())
        *static_cast<int64_t*>(at) = key;
    else if (table.key->kind == &engine::KindOf<int32_t>())
        *static_cast<int32_t*>(at) = int32_t(key);
}

int32_t SQliteManager::Insert(engine::Counted& obj) {
    RecordTable table(&TypeOf(obj));
    auto [sql, values] = InsertStatement("insert", table, obj, true);
    int32_t rows = Run(sql, values);
    SetKey(table, obj, sqlite3_last_insert_rowid(_connection));
    return rows;
}

int32_t SQliteManager::InsertOrReplace(engine::Counted& obj) {
    RecordTable table(&TypeOf(obj));
    if (ReadField(*table.key, obj).Int() == 0) return Insert(obj);
    auto [sql, values] = InsertStatement("insert or replace", table, obj, false);
    return Run(sql, values);
}

int32_t SQliteManager::InsertAll(const std::vector<Record>& luatable) {
    Transaction transaction(*this);
    int32_t rows = 0;
    for (const Record& record : luatable) {
        if (!record) throw ScriptError("chat store: the list has a gap");
        rows += Insert(*record);
    }
    transaction.Finish();
    return rows;
}

int32_t SQliteManager::Delete(const Value& primaryKey, RecordType type) {
    return Run("delete from " + RecordTable(type).name + " where id = ?", {primaryKey});
}
int32_t SQliteManager::DeleteAll(RecordType type) {
    return Run("delete from " + RecordTable(type).name, {});
}

int32_t SQliteManager::Update(engine::Counted& obj) {
    RecordTable table(&TypeOf(obj));
    std::vector<std::string> parts;
    std::vector<Value> values;
    for (const Field* field : table.columns) {
        if (field == table.key) continue;
        parts.push_back(Quoted(field->name) + " = ?");
        values.push_back(ReadField(*field, obj));
    }
    values.push_back(ReadField(*table.key, obj));
    return Run(engine::Print("update {} set {} where id = ?", table.name, engine::Join(parts, ", ")), values);
}

int32_t SQliteManager::UpdateAll(const std::vector<Record>& objtable) {
    Transaction transaction(*this);
    int32_t rows = 0;
    for (const Record& record : objtable) {
        if (!record) throw ScriptError("chat store: the list has a gap");
        rows += Update(*record);
    }
    transaction.Finish();
    return rows;
}

SQliteManager::Record SQliteManager::Find(const Value& primaryKey, RecordType type) {
    auto found = Select(type, "where id = ?", {primaryKey});
    return found.empty() ? nullptr : found[0];
}

// --- chat -----------------------------------------------------------------------------------------------------------

std::vector<engine::Ptr<ChatRecord>> SQliteManager::SelectChat(const std::string& rest,
                                                               const std::vector<Value>& values) {
    std::vector<engine::Ptr<ChatRecord>> records;
    for (Record& record : Select(&engine::TypeFor<ChatRecord>(), rest, values))
        records.push_back(static_cast<ChatRecord*>(record.Get()));
    return records;
}

std::vector<engine::Ptr<ChatRecord>> SQliteManager::FindAllChatRecord() {
    return SelectChat("order by id", {});
}

std::vector<engine::Ptr<ChatRecord>> SQliteManager::FindRecordsByGbIdOrChannelID(int64_t mygbId, int64_t gbid,
                                                                                 int64_t channelID, int32_t cnt) {
    return SelectChat("where mygbId = ? and (gbId = ? or channelID = ?) order by id limit ?",
                      {mygbId, gbid, channelID, std::max(0, cnt)});
}

bool SQliteManager::CheckChatRecordLimit(int64_t mygbId, int64_t gbid, int64_t channelID, int32_t limit) {
    const std::string conversation =
        "from ChatRecord where mygbId = ? and ((gbId = ? and channelID = ?) or "
        "(gbId = ? and channelID = ?))";
    std::vector<Value> values{mygbId, gbid, channelID, channelID, gbid};
    int64_t count = Mending([&] {
        Statement counted(_connection, "select count(*) " + conversation, values);
        return counted.Step() ? sqlite3_column_int64(counted.Row(), 0) : 0;
    });
    int64_t surplus = count - std::max(0, limit);
    if (surplus <= 0) return false;
    values.push_back(surplus);
    Run("delete from ChatRecord where id in (select id " + conversation + " order by time, id limit ?)", values);
    return true;
}

// --- what scripts see -----------------------------------------------------------------------------------------------

static int32_t ExecuteSqlFor(SQliteManager& store, const std::string& sql, const engine::Rest& rest) {
    return store.ExecuteSql(sql, rest.values);
}
static int32_t UpdateFor(SQliteManager& store, engine::Counted& record, std::optional<const engine::Type*>) {
    return store.Update(record);
}

DESCRIBE(SQliteManager) {
    type.Base<engine::Counted>();
    type.Summary("The chat history, and tables of other records.");
    type.Constructor<>();
    type.Method<&ExecuteSqlFor>("ExecuteSql");
    type.Methods<&SQliteManager::CreateTable, &SQliteManager::DropTable, &SQliteManager::Insert,
                 &SQliteManager::InsertOrReplace, &SQliteManager::InsertAll, &SQliteManager::Delete,
                 &SQliteManager::DeleteAll>();
    type.Method<&UpdateFor>("Update");
    type.Methods<&SQliteManager::UpdateAll, &SQliteManager::Find, &SQliteManager::FindAllChatRecord,
                 &SQliteManager::FindRecordsByGbIdOrChannelID, &SQliteManager::CheckChatRecordLimit>();
}

}  // namespace ZQ::Mgr
