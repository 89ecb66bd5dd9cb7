#pragma once
#include <functional>
#include <initializer_list>
#include <mutex>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "core/message.h"
#include "engine/base/text_map.h"

/// Maps message names to commands and listeners, and dispatches.
/// A registered command wins: while a name has one, its listeners receive nothing.
/// Threads: any; commands and listeners run on the sender's thread, outside the lock, and may register, remove and
/// send. Errors: what a command or listener throws reaches the sender, and later listeners are not asked. Example: see
/// ui_page.h for listeners, facade.h for sending.
namespace ZQ::Core {

class Facade;

/// Runs once for a message; a fresh one is made each time.
class ICommand : public engine::Counted {
public:
    virtual void Execute(IMessage& message) = 0;
};

class IView {
public:
    virtual ~IView() = default;
    virtual Facade* facade() const = 0;
    /// The names to subscribe.
    virtual std::vector<std::string> messages() = 0;
    virtual void OnMessage(IMessage& message) = 0;
};

/// What a class listens to: each name once, with the member that serves it. A derived class names its base's table.
///     static const MessageTable table{{"ON_BAG_OPEN", &BagView::OnBagOpen}, {"ON_BAG_CLOSE", &BagView::OnBagClose}};
class MessageTable {
public:
    struct Row {
        template <class T>
        Row(const char* name, void (T::*serve)(IMessage&))
            : name(name), call([serve](IView& view, IMessage& message) { (static_cast<T&>(view).*serve)(message); }) {}
        /// For members that don't look into the message.
        template <class T>
        Row(const char* name, void (T::*serve)())
            : name(name), call([serve](IView& view, IMessage&) { (static_cast<T&>(view).*serve)(); }) {}
        std::string name;
        std::function<void(IView&, IMessage&)> call;
    };
    MessageTable() = default;
    MessageTable(std::initializer_list<Row> rows) : rows_(rows) {}
    MessageTable(const MessageTable& base, std::initializer_list<Row> rows);

    std::vector<std::string> Names() const;
    /// Calls the member that serves the message's name; false when none does.
    bool Serve(IView& view, IMessage& message) const;

private:
    std::vector<Row> rows_;
};

class IController {
public:
    virtual ~IController() = default;
    virtual void RegisterCommand(std::string_view commandName, const engine::Type* commandType) = 0;
    virtual void RemoveCommand(std::string_view commandName) = 0;
    virtual void RegisterViewCommand(IView& view, const std::vector<std::string>& commandNames) = 0;
    virtual void RemoveViewCommand(IView& view, const std::vector<std::string>& commandNames) = 0;
    /// True when a command or at least one listener got it.
    virtual bool ExecuteCommand(IMessage& note) = 0;
    virtual bool HasCommand(std::string_view commandName) = 0;
};

class Controller : public IController {
public:
    static Controller& instance();

    void RegisterCommand(std::string_view commandName, const engine::Type* commandType) override;
    void RemoveCommand(std::string_view commandName) override;
    /// A listener keeps the place in the order that it took first. It leaves the table before it ends; one that is no
    /// component must be a Counted, or outlive every message that is on its way.
    void RegisterViewCommand(IView& view, const std::vector<std::string>& commandNames) override;
    void RemoveViewCommand(IView& view, const std::vector<std::string>& commandNames) override;
    bool ExecuteCommand(IMessage& note) override;
    bool HasCommand(std::string_view commandName) override;

    /// Takes it out of the table whatever it subscribed.
    void RemoveView(IView& view);

    /// For counters and tests.
    size_t ListenerCount();

private:
    Controller() = default;
    struct Entry {
        IView* view;
        uint64_t order;
        engine::Counted* counted;  // none for components
    };
    struct Receiver {
        IView* view;
        engine::Ptr<engine::Counted> keep;  // components outlive the calls on the stack without it
    };
    struct Listener {
        uint64_t order;
        std::set<std::string, std::less<>> names;
    };
    struct Name {
        bool isCommand = false;
        const engine::Type* command = nullptr;
        std::vector<Entry> receivers;  // in the order of their listeners
    };
    void DropUnused(std::string_view name);

    std::mutex syncRoot;
    engine::TextMap<Name> names;  // one lookup tells a message all
    std::unordered_map<IView*, Listener> viewCmdMap;
    uint64_t lastOrder_ = 0;
};
}  // namespace ZQ::Core
