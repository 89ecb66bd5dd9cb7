#pragma once
#include <string>
#include <string_view>
#include <utility>

#include "engine/base/object.h"
#include "engine/script/value.h"

/// A named message with its body, as commands, listeners and scripts receive it.
/// A received server packet is handed on without a copy: its address is valid until the send returns.
/// Example: facade->SendMessageCommand("CHANGE_SCENE", "login");
namespace ZQ::Core {

class IMessage : public engine::Counted {
public:
    virtual const std::string& name() const = 0;
    virtual const engine::Value& body() const = 0;
    virtual void SetBody(engine::Value body) = 0;
    virtual bool handled() const = 0;
    /// A listener that sets it ends the offer to later ones.
    virtual void SetHandled(bool handled) = 0;
    /// Sent by a script that doesn't want it back.
    virtual bool callFromLua() const = 0;
    virtual void SetCallFromLua(bool callFromLua) = 0;
};

class Message final : public IMessage {
public:
    explicit Message(std::string_view name) : _name(name) {}
    Message(std::string_view name, engine::Value&& body) : _name(name), _body(std::move(body)) {}
    Message(std::string_view name, const engine::Value& body) : _name(name), _body(body) {}
    Message(std::string name, int bodysize, int cmdid, void* pbody)
        : _name(std::move(name)), _pBody(pbody), _size(bodysize), _cmdId(cmdid) {}
    Message(std::string name, engine::Value body, bool callFromLua, void* ptr, int bodysize, int cmdid)
        : _name(std::move(name)),
          _body(std::move(body)),
          _callFromLua(callFromLua),
          _pBody(ptr),
          _size(bodysize),
          _cmdId(cmdid) {}

    const std::string& name() const override { return _name; }
    const engine::Value& body() const override { return _body; }
    void SetBody(engine::Value body) override { _body = std::move(body); }
    bool handled() const override { return _handled; }
    void SetHandled(bool handled) override { _handled = handled; }
    bool callFromLua() const override { return _callFromLua; }
    void SetCallFromLua(bool callFromLua) override { _callFromLua = callFromLua; }

    /// None, -1 and -1 unless it carries a raw body; a size of 0 is an empty one.
    void* pbody() const { return _pBody; }
    void SetPbody(void* address) { _pBody = address, lent_ = false; }
    int bodySize() const { return _size; }
    void SetBodySize(int size) { _size = size, lent_ = false; }
    int cmdId() const { return _cmdId; }
    void SetCmdId(int id) { _cmdId = id; }

    /// Whether scripts may read the raw body: only when the client itself sent it, never by a script's own figures.
    bool lent() const { return lent_; }
    void Lend() { lent_ = true; }

#ifndef SANITIZED  // which want to see every piece of memory go
    /// Most messages end before the next one begins, which takes over their memory.
    static void* operator new(size_t size) {
        void* memory = std::exchange(spare_, nullptr);
        return memory ? memory : ::operator new(size);
    }
    static void operator delete(void* memory) {
        ::operator delete(std::exchange(spare_, memory));
    }
#endif

private:
    static inline constinit thread_local void* spare_ = nullptr;
    std::string _name;
    engine::Value _body;
    bool _handled = false, _callFromLua = false;
    void* _pBody = nullptr;
    int _size = -1, _cmdId = -1;
    bool lent_ = false;
};
}  // namespace ZQ::Core
