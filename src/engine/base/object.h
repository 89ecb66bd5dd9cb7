#pragma once
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

/// The roots of everything that descriptions, files and scripts can hold, and the handles on it.
///
///   Instance            has a described type (engine/script/type.h)
///   ├─ Object           has a slot and can be destroyed while others still hold it: scene objects, components, assets
///   └─ Counted          lives as long as a `Ptr` holds it: messages, requests, load handles
///
/// Keep `Ref<T>` to an Object and `Ptr<T>` to a Counted; raw pointers live for a call.
///   Ref<Camera> camera = found;          // sixteen bytes
///   if (Camera* c = camera.Get()) ...    // none once it was destroyed, for ever, even when the slot is used again
///   camera->Render();                    // throws "the engine::Camera that is needed here is missing" instead
/// Threads: Objects belong to the main thread; the counts of a Counted are safe from any thread.
namespace engine {

class Type;

class Instance {
public:
    Instance() = default;
    Instance(const Instance&) {}  // a copy finds its own type
    Instance& operator=(const Instance&) { return *this; }
    virtual ~Instance() = default;

private:
    friend const Type& TypeOf(const Instance&);
    mutable const Type* type_ = nullptr;  // found at first use
};

class Object;

namespace detail {
/// How often each slot was left. So small, the table stays in the processor's cache. Slot 0 is never used: a Ref full
/// of zeros reads as missing.
extern uint32_t* generations;
}  // namespace detail

/// Whether the object that had this slot and generation is still there.
inline bool IsLive(uint32_t slot, uint32_t generation) {
    return detail::generations[slot] == generation;
}

class Object : public Instance {
public:
    Object();
    Object(const Object&) = delete;
    Object& operator=(const Object&) = delete;
    ~Object() override;

    /// Objects come and go by the thousand, and many at once: memory of the common sizes is kept for the next one. Each
    /// begins with a cache line, so a class that declares first what every frame reads has it in few of them.
    static void* operator new(size_t size);
    static void operator delete(void* memory, size_t size);

    /// False from the moment the object reads as missing. The memory lives on until no engine call is on the stack.
    bool Alive() const { return IsLive(slot_, generation_); }

    /// A number that no other object of this run has or had.
    int64_t Id() const { return int64_t(generation_) << 32 | slot_; }
    uint32_t Slot() const { return slot_; }
    uint32_t Generation() const { return generation_; }

    /// A component is called as its object is.
    virtual std::string GetName() const { return {}; }
    virtual void SetName(const std::string& name) {}
    /// How an error message names it: its kind of place in the game ("UICanvas/Login/Button").
    virtual std::string Describe() const { return GetName(); }

protected:
    friend void Destroy(Object*);
    friend void DestroyNow(Object*);
    /// Runs the destruction calls and lets go of what belongs to it; `later` marks only, for the next fixed point.
    /// What has no calls of its own just ends.
    virtual void BeDestroyed(bool later);
    /// From here on every handle reads as missing; the memory is freed at the next safe point.
    void End();

private:
    friend void FreeEnded();
    friend void NameWhenEnded(const Object&);
    void LeaveSlot();
    uint32_t slot_, generation_;
    mutable bool nameWhenEnded_ = false;
};

class NamedObject : public Object {
public:
    std::string name;
    std::string GetName() const override { return name; }
    void SetName(const std::string& to) override { name = to; }
};

/// Destroys at the end of the frame, with all that belongs to it; `DestroyNow` before it returns. None is fine.
void Destroy(Object* object);
void DestroyNow(Object* object);

/// "Town/Boss (4711) was destroyed in frame 902" for objects that were marked with `NameWhenEnded` (as those that
/// scripts hold are) and ended lately; else a general text.
void NameWhenEnded(const Object& object);
std::string DescribeEnded(uint32_t slot, uint32_t generation);
std::string NameOfEnded(uint32_t slot, uint32_t generation);  // "Boss"; empty where there is only the general text
void SetFrameForReports(int64_t frame);

/// Frees the memory of ended objects unless an engine call is on the stack. The frame calls it.
void FreeEnded();

/// Stands on the stack while calls go out to components, receivers or scripts: keeps ended objects' memory.
class CallScope {
public:
    CallScope() { ++depth; }
    ~CallScope() { --depth; }
    CallScope(const CallScope&) = delete;
    static inline constinit thread_local int depth = 0;  // of this thread: others may send messages, too
};

/// Slots ever used, freed ones included; for counters and tests.
size_t ObjectSlotCount();
size_t LiveObjectCount();

namespace detail {
[[noreturn]] void ThrowMissing(std::string_view function);
/// What `->` and `*` do on a handle that reads as missing: the call under way ends with an error, the client goes on.
template <class T>
[[noreturn, gnu::cold, gnu::noinline]] void Missing() {
    ThrowMissing(__PRETTY_FUNCTION__);
}
}  // namespace detail

template <class T>
class Ref {
public:
    Ref() = default;
    Ref(std::nullptr_t) {}
    Ref(T* object) {
        if (object) object_ = object, slot_ = object->Slot(), generation_ = object->Generation();
    }
    template <class U>
    requires std::is_convertible_v<U*, T*> Ref(const Ref<U>& other) : Ref(other.Get()) {}

    T* Get() const { return IsLive(slot_, generation_) ? object_ : nullptr; }
    T* operator->() const { return &**this; }
    T& operator*() const {
        if (!IsLive(slot_, generation_)) [[unlikely]]
            detail::Missing<T>();
        return *object_;
    }
    explicit operator bool() const { return IsLive(slot_, generation_); }
    /// True when it once held an object that is gone now.
    bool Ended() const { return slot_ && !*this; }
    uint32_t Slot() const { return slot_; }
    uint32_t Generation() const { return generation_; }

    /// Two handles on the same object, or two that both read as missing.
    friend bool operator==(const Ref& a, const Ref& b) { return a.Get() == b.Get(); }
    friend bool operator==(const Ref& a, const T* b) { return a.Get() == b; }
    friend bool operator==(const Ref& a, std::nullptr_t) { return !a; }

private:
    // The object is found without the table: both are read at once, which costs hardly more than a plain pointer.
    T* object_ = nullptr;
    uint32_t slot_ = 0, generation_ = 0;
};

/// A handle on a pure interface that an Object implements.
template <class I>
class InterfaceRef {
public:
    InterfaceRef() = default;
    template <class T>
    requires std::is_base_of_v<Object, T> && std::is_convertible_v<T*, I*> InterfaceRef(T* object)
        : pointer_(object), object_(object) {}
    InterfaceRef(I* pointer, Object* object) : pointer_(pointer), object_(object) {}
    I* Get() const { return object_ ? pointer_ : nullptr; }
    I* operator->() const {
        if (!object_) [[unlikely]]
            detail::Missing<I>();
        return pointer_;
    }
    explicit operator bool() const { return bool(object_); }
    Object* Owner() const { return object_.Get(); }
    friend bool operator==(const InterfaceRef& a, const InterfaceRef& b) { return a.Get() == b.Get(); }

private:
    I* pointer_ = nullptr;
    Ref<Object> object_;
};

class Counted : public Instance {
public:
    Counted() = default;
    Counted(const Counted& other) : Instance(other) {}
    Counted& operator=(const Counted&) { return *this; }
    void Hold() const {
        // The first to hold it is who made it: no other thread knows it yet.
        if (holders_.load(std::memory_order_relaxed) == 0)
            holders_.store(1, std::memory_order_relaxed);
        else
            holders_.fetch_add(1, std::memory_order_relaxed);
    }
    void Release() const {
        // The only holder needs no locked operation, unless another thread may take hold by the address.
        if (!listed_ && holders_.load(std::memory_order_acquire) == 1)
            holders_.store(0, std::memory_order_relaxed);
        else if (holders_.fetch_sub(1, std::memory_order_acq_rel) != 1)
            return;
        const_cast<Counted*>(this)->Unheld();
    }
    int Holders() const { return holders_.load(std::memory_order_relaxed); }

    /// For lists that keep the address only, and that the destructor leaves under the list's own lock: mark it when it
    /// is put there; under the lock HoldIfHeld answers false once its last holder has let go.
    void MarkListed() const { listed_ = true; }
    bool HoldIfHeld() const {
        int holders = holders_.load(std::memory_order_relaxed);
        while (holders > 0 && !holders_.compare_exchange_weak(holders, holders + 1, std::memory_order_acq_rel)) {
        }
        return holders > 0;
    }

protected:
    virtual void Unheld() { delete this; }

private:
    mutable std::atomic<int> holders_{0};
    mutable bool listed_ = false;
};

template <class T>
class Ptr {
public:
    Ptr() = default;
    Ptr(std::nullptr_t) {}
    Ptr(T* object) : object_(object) {
        if (object_) object_->Counted::Hold();
    }
    Ptr(const Ptr& other) : Ptr(other.object_) {}
    Ptr(Ptr&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
    template <class U>
    requires std::is_convertible_v<U*, T*> Ptr(const Ptr<U>& other) : Ptr(other.Get()) {}
    ~Ptr() {
        if (object_) object_->Counted::Release();  // a class may have a `Release` of its own
    }
    /// Takes over a hold that is there already.
    static Ptr Adopt(T* held) {
        Ptr made;
        made.object_ = held;
        return made;
    }
    Ptr& operator=(Ptr other) noexcept {
        std::swap(object_, other.object_);
        return *this;
    }
    T* Get() const { return object_; }
    T* operator->() const { return &**this; }
    T& operator*() const {
        if (!object_) [[unlikely]]
            detail::Missing<T>();
        return *object_;
    }
    explicit operator bool() const { return object_ != nullptr; }
    friend bool operator==(const Ptr& a, const Ptr& b) { return a.object_ == b.object_; }
    friend bool operator==(const Ptr& a, std::nullptr_t) { return !a.object_; }

private:
    T* object_ = nullptr;
};

template <class T, class... A>
Ptr<T> Make(A&&... arguments) {
    return Ptr<T>(new T(std::forward<A>(arguments)...));
}

/// For a call that uses `maker` and is kept by others, who may outlive it: once an Object is gone nothing happens, and
/// a Counted lives as long as the call. Scripts can part any two that files put together.
/// Example: button->onClick.Add(While(this, [this] { Close(); }));
template <class T, class F>
auto While(T* maker, F call) {
    using Handle = std::conditional_t<std::is_base_of_v<Counted, T>, Ptr<T>, Ref<T>>;
    return [maker = Handle(maker),
            call = std::move(call)]<class... A>(A&&... arguments) -> std::invoke_result_t<const F&, A...> {
        if (maker) return call(std::forward<A>(arguments)...);
        return std::invoke_result_t<const F&, A...>();
    };
}
}  // namespace engine

template <class T>
struct std::hash<engine::Ref<T>> {
    size_t operator()(const engine::Ref<T>& r) const { return size_t(r.Generation()) << 32 ^ r.Slot(); }
};
template <class T>
struct std::hash<engine::Ptr<T>> {
    size_t operator()(const engine::Ptr<T>& p) const { return std::hash<T*>()(p.Get()); }
};
