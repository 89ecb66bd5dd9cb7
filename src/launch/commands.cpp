/*
 * Carries out the application's own messages: it registers the managers with the facade, starts
 * what a newly entered scene needs, and shows or hides the frame counter. The commands keep
 * nothing in themselves; what lasts is held by the facade, by the objects in the scene and by the
 * static counter. Entering the init scene relies on the "GameManager" object and only warns when
 * it is missing.
 */
#include "launch/commands.h"

#include "assets/resources_manager.h"
#include "core/app_facade.h"
#include "core/frame_counter.h"
#include "core/game_log.h"
#include "core/ui_view.h"
#include "engine/base/log.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/script/pb/pb.h"
#include "launch/init_scene_entry.h"
#include "launch/start_up.h"
#include "platform/game_manager.h"

namespace ZQ::Command {
using engine::Type;

void StartUpCommand::Execute(Core::IMessage&) {
    Core::Facade& facade = *AppFacade::instance();
    for (const char* name :
         {"LuaResManager",    "AsyncRequestManager", "ResourcesManager", "LuaManager",         "GameManager",
          "UIManager",        "InputManager",        "NetworkManager",   "EntityManager",      "SpawnPool",
          "SocketManager",    "CutsceneManager",     "AreaManager",      "PerformanceManager", "AudioManager",
          "FootstepsManager", "DropItemManager",     "BatchManager",     "AndroidReceiver",    "RenderManager"}) {
        const Type& type = Core::Facade::OwnManagerType(name);
        // Some are plain objects, which are made here.
        engine::Ptr<engine::Counted> plain;
        // static_cast checks nothing, so the IsA test has to come first. For other types
        // AddManager gets the type with a null object.
        if (type.make && type.IsA(engine::TypeFor<engine::Counted>()))
            plain = static_cast<engine::Counted*>(type.make());
        facade.AddManager(&type, plain.Get());
        engine::Log("START_UP: {}", name);
    }
    // Only after the loop, which is what registers the resources manager.
    if (auto* resources = AppFacade::resManager()) resources->handler = engine::Make<Mgr::ResourcesManagerHandler>();
}

void EnterSceneCommand::Execute(Core::IMessage&) {
    Core::StartUp* start = Core::StartUp::instance.Get();
    if (!start) return;
    // Every scene but the init one is done here: it gets the view on the StartUp's own object.
    if (!start->IsInitScene()) return void(start->Owner().AddComponent<ZQScene::SceneView>());
    engine::SceneObject* home = AppFacade::instance()->Core::Facade::gameManager();
    if (!home) return engine::Warn("ENTER_SCENE: there is no object \"GameManager\" to launch from");
    // The phone's answer may have come first: the launch runs once, in one component.
    auto* launch = home->GetOrAddComponent<SceneEntry::InitSceneEntry>();
    if (auto* game = AppFacade::gameManager()) game->initSceneEntry = launch;
}

engine::Ref<Core::FrameCounter> ShowFPSCommand::counter;

void ShowFPSCommand::Execute(Core::IMessage& message) {
    const engine::Value& body = message.body();
    double number;
    // Text counts when it parses as a number. What doesn't is refused before the counter is made
    // or changed.
    if (!(body.IsText() ? engine::Parse(body.Text(), number) : body.IsNumber())) {
        throw engine::ScriptError(engine::Print("showFPS wants a number, not {}", body.Show()));
    }
    auto value = body.Int();
    // Made at the first number other than 0, so hiding a counter that never was creates nothing.
    // It outlives scene changes and is used again.
    if (!counter) {
        if (value == 0) return;
        engine::SceneObject* home = engine::World::Current().NewObject("FrameCounter");
        home->KeepAcrossScenes();
        counter = home->AddComponent<Core::FrameCounter>();
        counter->warningLevel = 26;
        counter->criticalLevel = 20;
    }
    counter->showDevice = value != 0 && value != 1;
    counter->SetEnabled(value != 0);
}

DESCRIBE(StartUpCommand) {
    type.Base<Core::ICommand>();
}
DESCRIBE(EnterSceneCommand) {
    type.Base<Core::ICommand>();
}
DESCRIBE(ShowFPSCommand) {
    type.Base<Core::ICommand>();
}
}  // namespace ZQ::Command
