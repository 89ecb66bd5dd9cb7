#pragma once
#include "engine/script/callback.h"
#include "engine/script/convert.h"
#include "engine/script/guard.h"

/// Describes a class once, for scripts, files, copies and calls by name. Stands in a source file of the class's own
/// folder; nothing else has to know it.
///
///     DESCRIBE(UIButton) {
///         type.Base<Selectable>();
///         type.Fields<&UIButton::longPressTime, &UIButton::sound>();  // saved in files, copied, seen by scripts
///         type.States<&UIButton::pressed>();                          // seen by scripts, lives at run time only
///         type.Methods<&UIButton::SetGray, &UIButton::Press>();
///         type.Statics<&UIButton::Find>();                            // a static function or a static field
///         type.Properties<&UIButton::visible>();                      // getters without a setter
///         type.Property<&UIButton::Text, &UIButton::SetText>("text"); // a name of its own; each of these takes one
///         type.After<Animator>();                                     // its frame calls come after those of Animators
///         type.Constructor<std::string, Value>();                     // counted classes: scripts call the class to make one
///     }
///     DESCRIBE(Side) { type.Value("LEFT", Side::Left); }           // an enumeration
///
/// The script's name is the C++ name with dots for "::"; `type.Name("...")` gives another. A class may be described in
/// several files. Overloads: describe each with its type, `type.Method<(void (X::*)(int))&X::Set>("Set")`.
/// Members that scripts call and that take `std::optional` arguments may be called without them; a `std::tuple` gives
/// several results; `Rest` takes all further arguments. Private members can't be described from outside.
namespace engine {

namespace detail {

/// What a bound function's first upvalue points to.
struct Bound {
    std::string name;  // "ZQ.AppFacade.RegisterLuaCommand"
    std::vector<const Method*> overloads;
};
[[noreturn]] void WrongCount(lua_State* L);
[[noreturn]] void WrongArgument(lua_State* L, int number, const std::exception& error);

template <class T>
constexpr bool isOptional = false;
template <class T>
constexpr bool isOptional<std::optional<T>> = true;

template <class F>
struct Signature;
template <class R, class C, class... A>
struct Signature<R (C::*)(A...)> {
    using Result = R;
    using Arguments = std::tuple<A...>;
};
template <class R, class C, class... A>
struct Signature<R (C::*)(A...) const> : Signature<R (C::*)(A...)> {};
template <class R, class C, class... A>
struct Signature<R (C::*)(A...) noexcept> : Signature<R (C::*)(A...)> {};
template <class R, class C, class... A>
struct Signature<R (C::*)(A...) const noexcept> : Signature<R (C::*)(A...)> {};
template <class R, class... A>
struct Signature<R (*)(A...)> {
    using Result = R;
    using Arguments = std::tuple<A...>;
};
template <class R, class... A>
struct Signature<R (*)(A...) noexcept> : Signature<R (*)(A...)> {};

/// Reads one argument in the form that the function wants it.
template <class T>
struct Argument {
    using Plain = std::remove_cvref_t<T>;
    static constexpr bool instance = std::is_base_of_v<Instance, Plain>;
    using Stored = std::conditional_t<instance, Plain*, Plain>;
    static Stored Take(lua_State* L, int index, int number) {
        try {
            if constexpr (instance) {
                Plain* object = Convert<Plain*>::Read(L, index);
                if (!object) WrongKind(L, index, Convert<Plain*>::Name());
                return object;
            } else {
                return Convert<Plain>::Read(L, index);
            }
        } catch (const std::exception& error) {
            WrongArgument(L, number, error);
        }
    }
    static decltype(auto) Give(Stored& stored) {
        if constexpr (instance)
            return (*stored);
        else if constexpr (std::is_lvalue_reference_v<T>)
            return (stored);
        else
            return std::move(stored);
    }
};

template <class A>
struct ArgumentList;
template <class... A>
struct ArgumentList<std::tuple<A...>> {
    static constexpr int count = sizeof...(A);
    static constexpr bool open = (std::is_same_v<std::remove_cvref_t<A>, Rest> || ...);
    static constexpr int Required() {
        int required = 0, i = 0;
        ((++i, (isOptional<std::remove_cvref_t<A>> || std::is_same_v<std::remove_cvref_t<A>, Rest>) ? 0 : required = i),
         ...);
        return required;
    }
    static bool Matches([[maybe_unused]] lua_State* L, [[maybe_unused]] int first, int given) {
        if (given < Required() || (!open && given > count)) return false;
        [[maybe_unused]] int i = 0;
        return (([&] {
                    int index = first + i++;
                    using Plain = std::remove_cvref_t<A>;
                    if constexpr (std::is_base_of_v<Instance, Plain>)
                        return !lua_isnil(L, index) && Convert<Plain*>::Matches(L, index);
                    else
                        return Convert<Plain>::Matches(L, index);
                }()) &&
                ...);
    }
    static std::string Text() {
        std::string text;
        ((text += text.empty() ? "" : ", ", text += ArgumentName<std::remove_cvref_t<A>>()), ...);
        return text;
    }
    template <class P>
    static std::string ArgumentName() {
        if constexpr (std::is_base_of_v<Instance, P>)
            return Convert<P*>::Name();
        else if constexpr (isOptional<P>)
            return std::string(Convert<P>::Name()) + "?";
        else
            return Convert<P>::Name();
    }
};

template <class T>
struct IsTuple : std::false_type {};
template <class... T>
struct IsTuple<std::tuple<T...>> : std::true_type {};

template <class R>
int PushResult(lua_State* L, R&& result) {
    using Plain = std::remove_cvref_t<R>;
    if constexpr (IsTuple<Plain>::value) {
        std::apply([L](const auto&... part) { (engine::Push(L, part), ...); }, result);
        return int(std::tuple_size_v<Plain>);
    } else if constexpr (std::is_same_v<Plain, Rest>) {
        engine::Push(L, result);
        return int(result.values.size());
    } else if constexpr (std::is_base_of_v<Instance, Plain>) {
        PushInstance(L, &result);
        return 1;
    } else {
        engine::Push(L, result);
        return 1;
    }
}

template <class List>
struct Invoker;
template <class... A>
struct Invoker<std::tuple<A...>> {
    using Arguments = ArgumentList<std::tuple<A...>>;
    template <class R, class F>
    static int Call(lua_State* L, int first, F&& function) {
        int given = lua_gettop(L) - first + 1;
        if (given < Arguments::Required() || (!Arguments::open && given > Arguments::count)) WrongCount(L);
        return Call<R>(L, first, function, std::index_sequence_for<A...>());
    }
    template <class R, class F, size_t... I>
    static int Call(lua_State* L, int first, F& function, std::index_sequence<I...>) {
        std::tuple<typename Argument<A>::Stored...> taken{Argument<A>::Take(L, first + int(I), int(I) + 1)...};
        if constexpr (std::is_void_v<R>) {
            function(Argument<A>::Give(std::get<I>(taken))...);
            return 0;
        } else {
            return PushResult(L, function(Argument<A>::Give(std::get<I>(taken))...));
        }
    }
};

template <class Owner, auto function>
int CallMethod(lua_State* L) {
    return Guarded(L, [L] {
        using F = decltype(function);
        using S = Signature<F>;
        Owner* self = static_cast<Owner*>(ReadSelf(L, TypeFor<Owner>()));
        if constexpr (std::is_member_function_pointer_v<F>) {
            return Invoker<typename S::Arguments>::template Call<typename S::Result>(
                L, 2,
                [self](auto&&... a) -> decltype(auto) { return (self->*function)(std::forward<decltype(a)>(a)...); });
        } else {  // a free function that takes the object first
            return [&]<class First, class... A>(std::type_identity<std::tuple<First, A...>>) {
                return Invoker<std::tuple<A...>>::template Call<typename S::Result>(
                    L, 2, [self](auto&&... a) -> decltype(auto) {
                        if constexpr (std::is_pointer_v<First>)
                            return function(self, std::forward<decltype(a)>(a)...);
                        else
                            return function(*self, std::forward<decltype(a)>(a)...);
                    });
            }(std::type_identity<typename S::Arguments>());
        }
    });
}
template <auto function>
int CallStatic(lua_State* L) {
    return Guarded(L, [L] {
        using S = Signature<decltype(function)>;
        return Invoker<typename S::Arguments>::template Call<typename S::Result>(
            L, 1, [](auto&&... a) -> decltype(auto) { return function(std::forward<decltype(a)>(a)...); });
    });
}
template <class Owner, class... A>
int CallConstructor(lua_State* L) {
    return Guarded(L, [L] {
        return Invoker<std::tuple<A...>>::template Call<Ptr<Owner>>(
            L, 2, [](auto&&... a) { return Make<Owner>(std::forward<decltype(a)>(a)...); });  // 1 is the class
    });
}

template <class T>
struct WithoutSelf;
template <class First, class... A>
struct WithoutSelf<std::tuple<First, A...>> {
    using Type = std::tuple<A...>;
};

/// Distance of a member from what `Field::Address` is given: the Instance inside the object, or the record itself.
template <class T, class F, class C>
ptrdiff_t OffsetOf(F C::*member) {
    F T::*mine = member;
    ptrdiff_t offset = std::bit_cast<ptrdiff_t>(mine);
    if constexpr (std::is_base_of_v<Instance, T>) {
        T* probe = reinterpret_cast<T*>(uintptr_t(1) << 20);  // never read: only the distance of its base is taken
        offset -= reinterpret_cast<char*>(static_cast<Instance*>(probe)) - reinterpret_cast<char*>(probe);
    }
    return offset;
}
template <class T>
T* OwnerFrom(const void* owner) {
    if constexpr (std::is_base_of_v<Instance, T>)
        return static_cast<T*>(static_cast<Instance*>(const_cast<void*>(owner)));
    else
        return static_cast<T*>(const_cast<void*>(owner));
}
template <class M>
struct MemberType;
template <class F, class C>
struct MemberType<F C::*> {
    using Type = F;
};
}  // namespace detail

/// "longPressTime" of &UIButton::longPressTime: members are named once.
template <auto member>
constexpr std::string_view MemberName() {
    std::string_view text = __PRETTY_FUNCTION__;
    text.remove_prefix(text.find("member = ") + 9);
    text = text.substr(0, text.find_first_of(";])"));  // g++ writes "(& A::x)" for static members
    return text.substr(text.find_last_of(":& ") + 1);
}

template <class T>
class Describer {
public:
    explicit Describer(Type& type) : type_(type) {}

    void Name(std::string name) { type_.name = std::move(name); }
    void Summary(std::string text) { type_.summary = std::move(text); }
    template <class B>
    void Base() {
        static_assert(std::is_base_of_v<B, T> && !std::is_same_v<B, T>);
        type_.base = &TypeOfBase<B>();
    }

    /// The frame calls of this class come after those of class B and its kin, whatever was made first.
    template <class B>
    void After() {
        type_.after.push_back(&TypeOfBase<B>());
    }

    /// Several members at once, each under its own name.
    template <auto... members>
    void Fields() {
        (Field<members>(), ...);
    }
    template <auto... members>
    void States() {
        (State<members>(), ...);
    }
    template <auto... functions>
    void Methods() {
        (Method<functions>(), ...);
    }
    template <auto... things>
    void Statics() {
        (Static<things>(), ...);
    }
    template <auto... getters>
    void Properties() {
        (Property<getters>(), ...);
    }

    template <auto member>
    engine::Field& Field(std::string name = Name<member>()) {
        auto& field = Add(std::move(name));
        using F = typename detail::MemberType<decltype(member)>::Type;
        field.kind = &KindOf<std::remove_const_t<F>>();
        field.offset = detail::OffsetOf<T>(member);
        field.readOnly = std::is_const_v<F>;
        field.saved = true;
        if constexpr (!std::is_base_of_v<Instance, T> && std::is_default_constructible_v<T> &&
                      std::is_copy_assignable_v<T>)
            type_.record = &KindOf<T>();
        return field;
    }
    template <auto member>
    engine::Field& State(std::string name = Name<member>()) {
        auto& field = Field<member>(std::move(name));
        field.saved = false;
        return field;
    }
    /// A getter with an optional setter: member functions, or free functions that take the object first.
    template <auto get, auto set = nullptr>
    engine::Field& Property(std::string name = Name<get>()) {
        auto& field = Add(std::move(name));
        using Value = std::remove_cvref_t<decltype(Get<get>(std::declval<T&>()))>;
        if constexpr (std::is_base_of_v<Instance, Value>) {
            field.kind = &KindOf<Value*>();
            field.get = [](const void* owner, void* to) {
                *static_cast<Value**>(to) = const_cast<Value*>(&Get<get>(*detail::OwnerFrom<T>(owner)));
            };
        } else {
            // Text that its owner keeps is copied: the getter's owner may change before the scripts read it.
            using Kept =
                std::conditional_t<std::is_same_v<Value, std::string_view> || std::is_same_v<Value, const char*>,
                                   std::string, Value>;
            field.kind = &KindOf<Kept>();
            field.get = [](const void* owner, void* to) {
                *static_cast<Kept*>(to) = Get<get>(*detail::OwnerFrom<T>(owner));
            };
            if constexpr (!std::is_same_v<decltype(set), std::nullptr_t>) {
                field.set = [](void* owner, const void* from) {
                    Set<set>(*detail::OwnerFrom<T>(owner), *static_cast<const Kept*>(from));
                };
            }
        }
        field.readOnly = !field.set;
        return field;
    }
    /// A property that files and copies hold, too.
    template <auto get, auto set>
    engine::Field& SavedProperty(std::string name = Name<get>()) {
        auto& field = Property<get, set>(std::move(name));
        field.saved = true;
        return field;
    }

    template <auto function>
    engine::Method& Method(std::string name = Name<function>()) {
        auto& method = Add(type_.methods, std::move(name));
        using F = decltype(function);
        using All = typename detail::Signature<F>::Arguments;
        if constexpr (std::is_member_function_pointer_v<F>)
            Describe<All, typename detail::Signature<F>::Result>(method);
        else
            Describe<typename detail::WithoutSelf<All>::Type, typename detail::Signature<F>::Result>(method);
        method.call = &detail::CallMethod<T, function>;
        return method;
    }
    template <auto thing>
    void Static(std::string name = Name<thing>()) {
        if constexpr (std::is_function_v<std::remove_pointer_t<decltype(thing)>>) {
            auto& method = Add(type_.methods, std::move(name));
            using S = detail::Signature<decltype(thing)>;
            Describe<typename S::Arguments, typename S::Result>(method);
            method.call = &detail::CallStatic<thing>;
            method.isStatic = true;
        } else {
            using F = std::remove_pointer_t<decltype(thing)>;
            auto& field = Add(std::move(name));
            field.kind = &KindOf<std::remove_const_t<F>>();
            field.address = const_cast<std::remove_const_t<F>*>(thing);
            field.readOnly = std::is_const_v<F>;
            field.isStatic = true;
        }
    }
    /// A property of the class itself: functions without an object.
    template <auto get, auto set = nullptr>
    engine::Field& StaticProperty(std::string name = Name<get>()) {
        auto& field = Add(std::move(name));
        using Value = std::remove_cvref_t<decltype(get())>;
        field.kind = &KindOf<Value>();
        field.get = [](const void*, void* to) { *static_cast<Value*>(to) = get(); };
        if constexpr (!std::is_same_v<decltype(set), std::nullptr_t>)
            field.set = [](void*, const void* from) { set(*static_cast<const Value*>(from)); };
        field.readOnly = !field.set;
        field.isStatic = true;
        return field;
    }
    /// A constant of the class.
    template <class V>
    void Constant(std::string name, V value) {
        static_assert(std::is_same_v<V, int> || std::is_same_v<V, double> || std::is_same_v<V, const char*>);
        using Kept = std::conditional_t<std::is_same_v<V, const char*>, std::string, V>;
        auto& field = Add(std::move(name));
        field.kind = &KindOf<Kept>();
        field.address = new Kept(value);  // lives as long as the types: to the end
        field.readOnly = field.isStatic = true;
    }
    template <class... A>
    void Constructor() {
        static_assert(std::is_base_of_v<Counted, T>,
                      "scripts make counted instances; objects are made by their owners");
        auto& method = Add(type_.constructors, type_.name);
        Describe<std::tuple<A...>, T*>(method);
        method.call = &detail::CallConstructor<T, A...>;
        method.isStatic = true;
    }
    /// A function on the plain Lua C API, for what no signature can say. It must not throw.
    void Raw(std::string name, lua_CFunction call, bool isStatic = false) {
        auto& method = Add(type_.methods, std::move(name));
        method.call = call;
        method.parameters = -1;
        method.isStatic = isStatic;
        method.signature = [] { return std::string("(...)"); };
    }
    void Value(std::string name, T value) requires std::is_enum_v<T> {
        type_.values.emplace_back(std::move(name), int64_t(value));
    }

private:
    template <auto member>
    static std::string Name() {
        return std::string(MemberName<member>());
    }
    template <class B>
    static const Type& TypeOfBase();
    template <auto get>
    static decltype(auto) Get(T& owner) {
        if constexpr (std::is_member_pointer_v<decltype(get)>)
            return std::invoke(get, owner);
        else if constexpr (std::is_invocable_v<decltype(get), T*>)
            return get(&owner);
        else
            return get(owner);
    }
    template <auto set, class V>
    static void Set(T& owner, const V& value) {
        if constexpr (std::is_member_pointer_v<decltype(set)>)
            (owner.*set)(value);
        else if constexpr (std::is_invocable_v<decltype(set), T*, const V&>)
            set(&owner, value);
        else
            set(owner, value);
    }
    engine::Field& Add(std::string name) {
        type_.fields.push_back(std::make_unique<engine::Field>());
        type_.fields.back()->name = std::move(name);
        type_.fields.back()->owner = &type_;
        return *type_.fields.back();
    }
    engine::Method& Add(std::vector<std::unique_ptr<engine::Method>>& list, std::string name) {
        list.push_back(std::make_unique<engine::Method>());
        list.back()->name = std::move(name);
        list.back()->owner = &type_;
        return *list.back();
    }
    template <class Arguments, class R>
    static void Describe(engine::Method& method) {
        using List = detail::ArgumentList<Arguments>;
        method.parameters = List::open ? -1 : List::count;
        method.required = List::Required();
        method.matches = &List::Matches;
        method.signature = [] {
            std::string text = "(" + List::Text() + ")";
            if constexpr (!std::is_void_v<R>) text += " -> " + ResultName<std::remove_cvref_t<R>>();
            return text;
        };
    }
    template <class R>
    static std::string ResultName() {
        if constexpr (detail::IsTuple<R>::value) {
            std::string text;
            [&]<class... P>(std::type_identity<std::tuple<P...>>) {
                ((text += text.empty() ? "" : ", ", text += ResultName<std::remove_cvref_t<P>>()), ...);
            }(std::type_identity<R>());
            return text;
        } else if constexpr (std::is_base_of_v<Instance, R>) {
            return Convert<R*>::Name();
        } else {
            return Convert<R>::Name();
        }
    }
    Type& type_;
};

/// One description, linked into a list when the program loads and run at first use of the types.
struct Description {
    Description(Type*& slot, const std::type_info& cpp, void (*make)(Type&), void (*run)(Type&));
    Type*& slot;
    const std::type_info& cpp;
    void (*make)(Type&);
    void (*run)(Type&);
    Description* next;
};

namespace detail {
Type& SlotType(Type*& slot, const std::type_info& cpp);
template <class T>
void MakeType(Type& type) {
    type.isEnum = std::is_enum_v<T>;
    type.isRecord = !std::is_enum_v<T> && !std::is_base_of_v<Instance, T>;
    if constexpr (std::is_base_of_v<Instance, T>) {
        type.holds = [](const Instance* instance) { return dynamic_cast<const T*>(instance) != nullptr; };
        if constexpr (std::is_default_constructible_v<T> && !std::is_abstract_v<T>)
            type.make = []() -> Instance* { return new T; };
    }
}
}  // namespace detail

template <class T>
template <class B>
const Type& Describer<T>::TypeOfBase() {
    return detail::SlotType(TypeSlot<B>::type, typeid(B));  // its own description may still be to come
}
}  // namespace engine

#define DESCRIBE_JOIN2(a, b) a##b
#define DESCRIBE_JOIN(a, b) DESCRIBE_JOIN2(a, b)
#define DESCRIBE_NUMBERED(Class, number)                                                                            \
    static void DESCRIBE_JOIN(Describe_, number)(::engine::Describer<Class> & type);                                \
    static ::engine::Description DESCRIBE_JOIN(description_, number){                                               \
        ::engine::TypeSlot<Class>::type, typeid(Class), &::engine::detail::MakeType<Class>, [](::engine::Type& t) { \
            ::engine::Describer<Class> describer(t);                                                                \
            DESCRIBE_JOIN(Describe_, number)(describer);                                                            \
        }};                                                                                                         \
    static void DESCRIBE_JOIN(Describe_, number)([[maybe_unused]] ::engine::Describer<Class> & type)
#define DESCRIBE(Class) DESCRIBE_NUMBERED(Class, __COUNTER__)
