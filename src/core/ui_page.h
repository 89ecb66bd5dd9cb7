#pragma once
#include "core/facade.h"
#include "engine/scene/component.h"

/// The bases through which objects receive messages.
///
///     class BagView : public ZQ::Core::UIPage {
///         const ZQ::Core::MessageTable& Handlers() const override {
///             static const ZQ::Core::MessageTable table{{"ON_BAG_OPEN", &BagView::OnBagOpen}};
///             return table;
///         }
///     };
///     DESCRIBE(BagView) { type.Base<ZQ::Core::UIPage>(); }
///
/// It receives from just before its WhenCreated until just after its WhenDestroyed, also while it is disabled.
/// `messages` is asked once at each end.
namespace ZQ::Core {

class UIPage : public engine::Component, public IView {
public:
    Facade* facade() const override { return Facade::instance(); }
    virtual const MessageTable& Handlers() const;
    /// The names of the table, and the member that it has for the message: to be overridden only where names change.
    std::vector<std::string> messages() override { return Handlers().Names(); }
    void OnMessage(IMessage& message) override { Handlers().Serve(*this, message); }

    void BeforeCreated() final;
    void AfterDestroyed() final;
};

/// The same for plain objects; their owner calls the two steps and holds a Ptr.
class Page_opt : public engine::Counted, public IView {
public:
    Page_opt(engine::SceneObject* sceneObject, engine::Transform* transform)
        : transform(transform), sceneObject(sceneObject) {}
    ~Page_opt() override;

    engine::Ref<engine::Transform> transform;
    engine::Ref<engine::SceneObject> sceneObject;

    Facade* facade() const override { return Facade::instance(); }
    virtual const MessageTable& Handlers() const;
    /// The names of the table, and the member that it has for the message: to be overridden only where names change.
    std::vector<std::string> messages() override { return Handlers().Names(); }
    void OnMessage(IMessage& message) override { Handlers().Serve(*this, message); }

    virtual void WhenCreated();
    virtual void WhenDestroyed();

private:
    bool subscribed_ = false;
};
}  // namespace ZQ::Core
