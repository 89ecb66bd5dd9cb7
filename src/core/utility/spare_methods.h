#pragma once
#include <map>
#include <string>

#include "engine/base/text.h"
#include "engine/script/describe.h"

/// Methods that do nothing, or little, until a patch of the running client fills them with script text. The scripts
/// call them by name and can't tell the difference.
///
///     static void SpareA(UIManager&) {}
///     type.Method<&SpareMethod<"ZQ.Mgr.UIManager.SpareFuncA", &SpareA>::Call>("SpareFuncA");
///
/// The text is the body of a function, which gets the object (unless the method is static) and the arguments as `...`.
/// Threads: main thread. Errors: those of the text are logged, and the call gives nothing.
namespace engine {
class World;
}
namespace ZQ::Utility {

class SpareMethods {
public:
    explicit SpareMethods(engine::World&) {}
    /// That of the current world; a new one begins without patches.
    static SpareMethods& Current();

    /// Whether the client has a spare method of this full name.
    static bool Exists(const std::string& method);
    void Fill(const std::string& method, const std::string& body) { bodies_[method] = {body, {}}; }
    /// None while no patch has filled it, and before there are scripts.
    engine::LuaFunction Find(std::string_view method);

private:
    struct Body {
        std::string text;
        engine::LuaFunction function;  // made at the first call
    };
    std::map<std::string, Body, std::less<>> bodies_;
};

template <engine::FixedName method, auto otherwise>
struct SpareMethod;
template <engine::FixedName method, class... A, void (*otherwise)(A...)>
struct SpareMethod<method, otherwise> {
    static void Call(A... arguments) {
        if (engine::LuaFunction patch = SpareMethods::Current().Find(method.name))
            patch.template CallLogged<void>(Given(arguments)...);
        else
            otherwise(arguments...);
    }

private:
    template <class T>
    static decltype(auto) Given(T& argument) {
        if constexpr (std::is_base_of_v<engine::Instance, std::remove_const_t<T>>)
            return &argument;
        else
            return (argument);
    }
};

/// The eighteen of a class whose bodies are empty: without arguments, with a text and a number, with a table.
/// Example: DESCRIBE(UIManager) { ...; ZQ::Utility::DescribeSpareMethods(type); }
template <class T, char letter, int number, class... A>
void CallSpare(T& self, A... arguments) {
    static const std::string name =
        engine::TypeFor<T>().name + ".SpareFunc" + letter + (number ? std::to_string(number) : "");
    if (engine::LuaFunction patch = SpareMethods::Current().Find(name))
        patch.template CallLogged<void>(&self, arguments...);
}
template <class T>
void DescribeSpareMethods(engine::Describer<T>& type) {
    [&]<int... n>(std::integer_sequence<int, n...>) {
        auto name = [](char letter, int number) {
            return std::string("SpareFunc") + letter + (number ? std::to_string(number) : "");
        };
        (type.template Method<&CallSpare<T, 'A', n>>(name('A', n)), ...);
        (type.template Method<&CallSpare<T, 'B', n, const std::string&, int>>(name('B', n)), ...);
        (type.template Method<&CallSpare<T, 'C', n, const engine::LuaTable&>>(name('C', n)), ...);
    }
    (std::make_integer_sequence<int, 6>());
}

/// Those of a class of static functions, or with bodies of their own.
#define DESCRIBE_SPARE_GROUP(member, owner, letter, otherwise)                                              \
    type.member<&ZQ::Utility::SpareMethod<owner ".SpareFunc" letter, otherwise>::Call>("SpareFunc" letter); \
    DESCRIBE_SPARE_REST(member, owner, letter, otherwise)
#define DESCRIBE_SPARE_REST(member, owner, letter, otherwise)                                                       \
    type.member<&ZQ::Utility::SpareMethod<owner ".SpareFunc" letter "1", otherwise>::Call>("SpareFunc" letter "1"); \
    type.member<&ZQ::Utility::SpareMethod<owner ".SpareFunc" letter "2", otherwise>::Call>("SpareFunc" letter "2"); \
    type.member<&ZQ::Utility::SpareMethod<owner ".SpareFunc" letter "3", otherwise>::Call>("SpareFunc" letter "3"); \
    type.member<&ZQ::Utility::SpareMethod<owner ".SpareFunc" letter "4", otherwise>::Call>("SpareFunc" letter "4"); \
    type.member<&ZQ::Utility::SpareMethod<owner ".SpareFunc" letter "5", otherwise>::Call>("SpareFunc" letter "5")
}  // namespace ZQ::Utility
