#pragma once
#include "core/facade.h"
#include "engine/scene/component.h"

/// The bases through which objects receive messages.
///
///     class BagView : public ZQ::Core::UIPage {
///         std::vector<std::string> messages() override { return {"ON_BAG_OPEN", "ON_BAG_CLOSE"}; }
///         void OnMessage(ZQ::Core::IMessage& message) override { if (message.name() == "ON_BAG_OPEN") ... }
///         void WhenCreated() override { UIPage::WhenCreated(); ... }      // the base subscribes
///         void WhenDestroyed() override { ...; UIPage::WhenDestroyed(); } // and unsubscribes
///     };
///     DESCRIBE(BagView) { type.Base<ZQ::Core::UIPage>(); }
///
/// A disabled component still receives; a destroyed one does not. `messages` is asked once at each end.
namespace ZQ::Core {

class UIPage : public engine::Component, public IView {
public:
    Facade* facade() const override { return Facade::instance(); }
    std::vector<std::string> messages() override { return {}; }
    void OnMessage(IMessage& message) override {}

    void WhenCreated() override;
    void WhenDestroyed() override;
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
    std::vector<std::string> messages() override { return {}; }
    void OnMessage(IMessage& message) override {}

    virtual void WhenCreated();
    virtual void WhenDestroyed();

private:
    bool subscribed_ = false;
};
}  // namespace ZQ::Core
