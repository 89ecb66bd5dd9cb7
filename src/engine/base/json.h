#pragma once
#include <atomic>
#include <cstdint>
#include <initializer_list>
#include <stdexcept>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <variant>
#include <vector>

/// JSON as a tree of plain values. Objects keep the order of their members and find one fast in lists of 100,000.
/// Threads: any number of threads may read one tree; changing it needs it alone.
/// Errors: only `Parse` throws. Reading what is absent or of another kind gives the fallback, at any depth.
/// Example:
///     Json scene = Json::Parse(text, "town/square.scene", JsonRules::Written);
///     for (const Json& object : scene["objects"])
///         if (!object["name"].IsText()) Warn("town/square.scene:{}: an object without a name", object.line);
///     Json answer;
///     answer.Set("id", 7);
///     answer.Set("names", Json::Array{"a", "b"});
///     WriteFile(path, answer.Pretty());
namespace engine {

/// What `Parse` accepts. Written is for files that people write: comments from `//` to the line's end, a comma after
/// the last entry, tabs inside texts.
enum class JsonRules { Strict, Written };

struct JsonError : std::runtime_error {  // "name:line:column: what is wrong"
    using runtime_error::runtime_error;
};

class Json;

namespace detail {
struct JsonIndex;
class JsonMembers {
public:
    JsonMembers() = default;
    JsonMembers(const JsonMembers& other);
    JsonMembers(JsonMembers&& other) noexcept;
    JsonMembers& operator=(JsonMembers other) noexcept;
    ~JsonMembers();
    const Json* Find(std::string_view key) const;
    Json& Add(std::string key, Json value);
    bool Remove(std::string_view key);
    std::vector<std::pair<std::string, Json>> list;

private:
    void DropIndex();
    mutable std::atomic<JsonIndex*> index_ = nullptr;  // made by the first search in a long list
};
}  // namespace detail

class Json {
public:
    using Array = std::vector<Json>;
    using Member = std::pair<std::string, Json>;

    Json() = default;
    Json(std::nullptr_t) {}
    Json(bool value) : value_(value) {}
    template <class T>
    requires(std::is_integral_v<T> && !std::is_same_v<T, bool>) Json(T number) {
        if constexpr (std::is_signed_v<T>)
            value_ = int64_t(number);
        else
            value_ = uint64_t(number);
    }
    Json(double number) : value_(number) {}
    Json(float number);  // keeps the float's shortest text: 0.1f is written as 0.1
    Json(std::string text) : value_(std::move(text)) {}
    Json(std::string_view text) : value_(std::string(text)) {}
    Json(const char* text) : value_(std::string(text)) {}
    Json(Array items) : value_(std::move(items)) {}
    explicit Json(detail::JsonMembers members) : value_(std::move(members)) {}
    static Json Object() { return Json(detail::JsonMembers()); }

    /// A byte order mark is skipped, broken UTF-8 becomes U+FFFD. Of members with the same name the last one is found.
    static Json Parse(std::string_view text, std::string_view sourceName, JsonRules rules = JsonRules::Strict);

    /// UTF-8; infinite numbers and NaN, which JSON can't hold, are written as null.
    std::string Compact() const;
    std::string Pretty() const;  // indented by two spaces, short lists of numbers on one line, a line end at the end

    bool IsNull() const { return value_.index() == 0; }
    bool IsBool() const { return std::holds_alternative<bool>(value_); }
    bool IsNumber() const { return value_.index() >= 2 && value_.index() <= 4; }
    bool IsInteger() const { return value_.index() == 3 || value_.index() == 4; }  // no fraction, no exponent
    bool IsText() const { return std::holds_alternative<std::string>(value_); }
    bool IsArray() const { return std::holds_alternative<Array>(value_); }
    bool IsObject() const { return std::holds_alternative<detail::JsonMembers>(value_); }
    const char* KindName() const;  // "a number", "a list" and so on, for messages

    bool Bool(bool fallback = false) const;
    double Number(double fallback = 0) const;
    float Float(float fallback = 0) const { return float(Number(fallback)); }
    /// Fractions are cut off; a number that doesn't fit gives the fallback.
    int64_t Int(int64_t fallback = 0) const;
    uint64_t UInt(uint64_t fallback = 0) const;
    std::string Text(std::string_view fallback = {}) const;

    /// Members of an object. The const forms give a null value, or null, when there is none.
    const Json& operator[](std::string_view key) const;
    const Json* Find(std::string_view key) const;
    Json* Find(std::string_view key);
    bool Has(std::string_view key) const { return Find(key) != nullptr; }
    const std::vector<Member>& Members() const;  // in order; empty for what is no object
    /// Changes or appends a member; what was no object becomes one. The answer lives until the next change.
    Json& Set(std::string_view key, Json member);
    bool Remove(std::string_view key);

    /// Entries of a list. Iterating over anything else walks nothing.
    const Json& operator[](size_t index) const;
    const Array& Items() const;
    Array::const_iterator begin() const { return Items().begin(); }
    Array::const_iterator end() const { return Items().end(); }
    size_t size() const;  // entries or members
    bool empty() const { return size() == 0; }
    /// Appends an entry; what was no list becomes one.
    Json& Add(Json item);

    /// Same kind and content; numbers compare by value, members also by order; lines don't count.
    bool operator==(const Json& other) const;

    /// Warns of those members that are there and have another `KindName`: `"fog" wants true or false, not a text`.
    void Expect(std::string_view kind, std::initializer_list<std::string_view> keys, std::string_view file) const;

    int line = 0;  // in the source, from 1; 0 when it was made by hand

private:
    std::variant<std::monostate, bool, double, int64_t, uint64_t, std::string, Array, detail::JsonMembers> value_;
};
}  // namespace engine
