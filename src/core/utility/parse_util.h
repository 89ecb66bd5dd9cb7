#pragma once
#include <string>
#include <string_view>

#include "engine/script/convert.h"

/// Objects as JSON and XML texts, by their described fields. Enumerations are written as numbers.
///
///     <?xml version="1.0" encoding="utf-8"?>
///     <Options><volume>0.5</volume><names><string>a</string></names></Options>
///
/// Lists hold one element an entry, vectors one a part; an empty optional value has none, and what a text leaves out
/// keeps its default. References to engine objects, functions and values of no fixed kind have no XML form.
/// Threads: any. Errors: XmlError for what has no XML form, and for a text that doesn't fit the type.
/// Example:
///     std::string text = ParseUtil::ToXML(options);
///     auto read = ParseUtil::LoadFromXML<Options>(text);
namespace ZQ::Utility {

struct XmlError : std::runtime_error {
    using runtime_error::runtime_error;
};

class ParseUtil {
public:
    template <class T>
    static std::string ToJson(const T& obj, bool isPrettyPrint = false) {
        RecordReferences references;
        return JsonText(engine::Convert<T>::ToJson(obj, references), isPrettyPrint);
    }
    static std::string JsonText(const engine::Json& json, bool isPrettyPrint);
    /// Tables with the keys 1 to n are lists. A table inside itself ends there.
    static engine::Json TableToJson(const engine::LuaTable& table);

    template <class T>
    static std::string ToXML(const T& obj) {
        RecordReferences references;
        return XmlText(engine::Convert<T>::ToJson(obj, references), engine::Convert<T>::Name());
    }
    template <class T>
    static T LoadFromXML(std::string_view data) {
        RecordReferences references;
        T value{};
        engine::Convert<T>::FromJson(ReadXml(data, engine::Convert<T>::Name()), value, references);
        return value;
    }

    /// `kind` is the name of a described class or of a plain kind of value.
    static std::string XmlText(const engine::Json& json, std::string_view kind);
    static engine::Json ReadXml(std::string_view data, std::string_view kind);

private:
    struct RecordReferences : engine::References {
        RecordReferences() { enumNames = false; }
        void Complain(int line, const std::string& text) override { throw XmlError(text); }
    };
};

}  // namespace ZQ::Utility
